/*
 * Chooses the words for a model from its id: "assistant" has its own texts, a translation id has a
 * text filled with two language names, and any other id gets a fallback from the caller. The texts
 * come from tr(), so they are looked up anew at each call.
 */
#include "shell/ml/model_texts.h"

#include <unicode/unistr.h>

#include <algorithm>
#include <optional>

#include "foundation/texts.h"

namespace shell::ml {

namespace {

struct Pair {
  SharedString from, to;
};

/// "translate-en-hu"
std::optional<Pair> languages_of(std::string_view id) {
  constexpr std::string_view prefix = "translate-";
  if (!id.starts_with(prefix)) return std::nullopt;
  // "translate-en-hu" leaves "en-hu"; the dash at 2 splits it into "en" and "hu". An id without a
  // second dash is no pair.
  id.remove_prefix(prefix.size());
  const size_t dash = id.find('-');
  if (dash == id.npos) return std::nullopt;
  return Pair{language_name(id.substr(0, dash)), language_name(id.substr(dash + 1))};
}

SharedString text_of(std::string_view id, const foundation::TextKey& assistant,
                     const foundation::TextKey& translation, SharedString other) {
  if (id == "assistant") return tr(assistant);
  const auto pair = languages_of(id);
  return pair ? tr(translation, {{"from", pair->from}, {"to", pair->to}}) : other;
}

}  // namespace

SharedString language_name(std::string_view code) {
  static constexpr std::pair<std::string_view, foundation::TextKey> names[] = {
      {"hu", "language.hungarian"_text},
      {"ro", "language.romanian"_text},
      {"de", "language.german"_text},
      {"fr", "language.french"_text},
      {"es", "language.spanish"_text}};
  for (const auto& [known, name] : names)
    if (known == code) return tr(name);
  // Reached by "en" and also by every code that the table lacks, so a new language needs an entry
  // above.
  return tr("language.english");
}

SharedString language_title(std::string_view code) {
  const auto name = icu::UnicodeString::fromUTF8(language_name(code).str());
  // Moves by a whole code point, so a character of two UTF-16 units is not split. For "anglais"
  // this is 1: "A" is joined with "nglais". An empty name gives 0 and stays empty.
  const int32_t second = name.moveIndex32(0, 1);
  std::string title;
  icu::UnicodeString(name, 0, second)
      .toUpper()
      .append(name, second, name.length() - second)
      .toUTF8String(title);
  return SharedString(title);
}

SharedString model_name(std::string_view id) {
  return text_of(id, "models.assistant"_text, "models.translation"_text, SharedString(id));
}
SharedString model_about(std::string_view id) {
  return text_of(id, "models.assistant_about"_text, "models.translation_about"_text, {});
}
SharedString model_question(std::string_view id) {
  return text_of(id, "models.assistant_question"_text, "models.translation_question"_text,
                 tr("models.other_question", {{"name", id}}));
}

}  // namespace shell::ml
