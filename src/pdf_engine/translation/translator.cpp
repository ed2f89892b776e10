/*
 * Translates lists of texts through a chain of models, where each takes what the one before it
 * gave. `Translator::translate` picks out the texts it has not met yet, which are then taken apart
 * into lines, sentences and, where needed, halves. Line breaks and the blanks around sentences are
 * put back as they were. Results are remembered by source text, so a text that comes again reads
 * the same and costs no further work. A failure is passed up at once, and nothing from that call
 * is remembered.
 */
#include "pdf_engine/translation/translator.h"

#include <algorithm>

#include "foundation/trim.h"
#include "pdf_engine/translation/sentences.h"

namespace pdf_editor::translation {

namespace {

using Texts = std::vector<std::string>;

// A colon or a semicolon counts as well: behind a text with such an end, a full stop from the
// model is kept.
bool ends_sentence(std::string_view text) {
  return std::ranges::any_of(std::initializer_list<std::string_view>{".", "!", "?", ":", ";", "…"},
                             [&](std::string_view end) { return text.ends_with(end); });
}

/// The text without blanks at its ends, in another language.
Result<std::string, Failure> translate_core(const MarianModel& model, std::string_view core,
                                            const JobControl& job) {
  if (model.is_too_long(core)) {
    // The place lies inside the text, so both halves are shorter and the recursion ends.
    if (const size_t middle = middle_of(core)) {
      const std::string_view first = foundation::trimmed(core.substr(0, middle));
      const std::string_view second = foundation::trimmed(core.substr(middle));
      // The text has no blanks at its ends, so all that the trimming took off lies between the
      // halves: "Hello, dear" has 11 characters, 6 and 4 of them in the halves, which leaves 1
      // blank.
      const size_t blanks = core.size() - first.size() - second.size();
      std::string text = TRY(translate_core(model, first, job));
      text += core.substr(first.size(), blanks);
      return text + TRY(translate_core(model, second, job));
    }
    // Too long and with no place to part it, the text stays in its own language.
    return std::string(core);
  }
  std::string text = TRY(model.translate(core, job));
  // Models like to end a heading as if it were a sentence.
  if (text.ends_with('.') && !text.ends_with("..") && !ends_sentence(core)) text.pop_back();
  // Where a model has no answer, the text must not disappear.
  return text.empty() ? std::string(core) : text;
}

Result<std::string, Failure> translate_line(const MarianModel& model, std::string_view line,
                                            const JobControl& job) {
  std::string text;
  for (const std::string_view sentence : sentences_of(line)) {
    const std::string_view core = foundation::trimmed(sentence);
    // Numbers, bullets and the like go through as they stand, blanks included.
    if (!has_words(core)) {
      text += sentence;
      continue;
    }
    // `core` is a view into `sentence`, so the distance between their starts is the number of
    // bytes in front of it.
    const auto start = static_cast<size_t>(core.data() - sentence.data());
    text += sentence.substr(0, start);
    const std::string translated = TRY(translate_core(model, core, job));
    // The original is better than a wrong amount: if "5 €" comes back without its sign, the whole
    // sentence stays untranslated.
    text += has_lost_signs(core, translated) ? core : translated;
    text += sentence.substr(start + core.size());
  }
  return text;
}

Result<Texts, Failure> translate_texts(const MarianModel& model, const Texts& texts,
                                       const JobControl& job) {
  // Progress is counted in bytes, so that a long text moves it further than a short one.
  size_t total = 0, done = 0;
  for (const std::string& text : texts) total += text.size();
  Texts answer;
  for (const std::string& text : texts) {
    std::string& translated = answer.emplace_back();
    // `start` may equal the size: after "a\n" comes one more, empty line, and an empty text is one
    // empty line. The last line has `end` at the size, which puts `start` beyond it and ends the
    // loop.
    for (size_t start = 0; start <= text.size();) {
      const size_t end = std::min(text.find('\n', start), text.size());
      translated +=
          TRY(translate_line(model, std::string_view(text).substr(start, end - start), job));
      if (end < text.size()) translated += '\n';
      start = end + 1;
    }
    done += text.size();
    // If all texts are empty the total is 0, and 1 stands in to avoid 0 / 0.
    job.report(static_cast<float>(done) / static_cast<float>(std::max<size_t>(total, 1)));
  }
  return answer;
}

/// Old models write Romanian with the letters of other languages.
void use_romanian_letters(std::string& text) {
  constexpr std::pair<std::string_view, std::string_view> letters[] = {
      {"Ş", "Ș"}, {"ş", "ș"}, {"Ţ", "Ț"}, {"ţ", "ț"}};
  for (const auto& [from, to] : letters)
    for (size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size())
      text.replace(at, from.size(), to);
}

}  // namespace

// The models are used in the order given here, and the first that fails to load ends it.
Result<Translator, Failure> Translator::load(const std::vector<ModelFiles>& models, Language to) {
  Translator translator(to);
  for (const ModelFiles& files : models)
    translator.models_.push_back(TRY(MarianModel::load(files)));
  return translator;
}

Result<Texts, Failure> Translator::translate(const Texts& texts, const JobControl& job) {
  // Each new text once, however often it is asked for, so no model sees it twice.
  Texts missing;
  for (const std::string& text : texts)
    if (!known_.contains(text) && std::ranges::find(missing, text) == missing.end())
      missing.push_back(text);
  if (!missing.empty()) {
    Texts current = missing;
    // Models share the progress equally: the second of two runs from 0.5 to 1. With no models the
    // loop is skipped and the texts come back in their own words.
    const auto count = static_cast<float>(models_.size());
    for (size_t i = 0; i < models_.size(); ++i)
      current = TRY(translate_texts(
          models_[i], current,
          job.part(static_cast<float>(i) / count, static_cast<float>(i + 1) / count)));
    for (size_t i = 0; i < missing.size(); ++i) {
      // Only after the last model, so that no model gets letters changed by this step.
      if (to_ == Language::Romanian) use_romanian_letters(current[i]);
      known_[missing[i]] = std::move(current[i]);
    }
  }
  Texts answer;
  // Every text is known by now, so the lookup adds no empty entry. The answers keep the order of
  // `texts`, repeated ones included.
  for (const std::string& text : texts) answer.push_back(known_[text]);
  return answer;
}

}  // namespace pdf_editor::translation
