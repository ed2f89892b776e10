#include "pdf_engine/redaction/hidden_streams.h"

#include <algorithm>

#include "foundation/utf8.h"
#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/redaction/appearances.h"
#include "pdf_engine/walk/lexer.h"

namespace pdf_editor::redact {
namespace {

/// Pictures, fonts, colours, patterns and drawings. They have no such texts, or are looked through
/// elsewhere.
bool is_known(const pdf::Reader& reader, const pdf::Dictionary& entries) {
  constexpr const char* signs[] = {"Width",       "Length1",     "N",
                                   "PatternType", "ShadingType", "FunctionType"};
  const pdf::Object kind = reader.resolve(entries, "Subtype");
  return (kind.name() && !kind.is_name("XML")) ||
         reader.resolve(entries, "Type").is_name("EmbeddedFile") ||
         std::ranges::any_of(signs, [&](const char* key) { return entries.get(key); });
}

/// Not the bytes of a list of colours.
bool is_text(std::string_view data) {
  return std::ranges::none_of(
      data, [](char it) { return static_cast<uint8_t>(it) < ' ' && (it < '\t' || it > '\r'); });
}

/// A letter of a font may stand for a whole word. Ligatures are shorter.
std::string meanings_without(const Words& words, std::string_view map) {
  constexpr size_t shortest = 4;
  std::string left;
  size_t position = 0;
  uint64_t copied = 0;
  for (content::lexer::Token token; content::lexer::next_token(map, position, token);) {
    if (token.kind != content::lexer::Token::Kind::String || token.text.size() < 2 * shortest)
      continue;
    std::string text = pdf::decode_text_string("\xfe\xff" + token.text);
    if (!words.take_out_of(text)) continue;
    left.append(map.substr(copied, token.span.start - copied)).append("<0020>");
    copied = token.span.end;
  }
  return left.append(map.substr(copied));
}

/// What draws a letter of a font begins with its size. Its pictures say "true" of themselves.
bool is_letter(std::string_view data) {
  size_t position = 0;
  content::lexer::Token token;
  while (content::lexer::next_token(data, position, token))
    if (token.kind != content::lexer::Token::Kind::Number)
      return token.is_operator("d0") || token.is_operator("d1");
  return false;
}

bool draws(const Words& words, content::walk::Walk& walk, pdf::Reference stream) {
  return !places_of(text_edit::read_form_text(walk, stream, {}), words).empty();
}

}  // namespace

bool has_name(const Words& words, std::string_view certificate) {
  // In UTF-8, or with one or two bytes a letter.
  std::string bytes(certificate);
  std::erase(bytes, '\0');
  std::u32string letters;
  for (const char it : bytes) letters += static_cast<uint8_t>(it);
  return !words.find(foundation::to_utf32(bytes)).empty() || !words.find(letters).empty();
}

std::optional<std::string> data_without(const Words& words, content::walk::Walk& walk,
                                        const pdf::FetchedObject& stream) {
  constexpr size_t longest = 16 << 20;  // nobody writes more
  const pdf::Reader& reader = walk.reader();
  if (words.empty() || is_known(reader, *stream.dictionary())) return std::nullopt;
  const auto data = reader.decode_stream(stream);
  if (!data || data->data.size() > longest) return std::nullopt;
  const std::string_view bytes = data->data.view();
  using namespace std::string_view_literals;
  const std::string_view mark = bytes.starts_with("\0<"sv)   ? "\xfe\xff"sv
                                : bytes.starts_with("<\0"sv) ? "\xff\xfe"sv
                                                             : ""sv;  // properties may lack it
  if (!mark.empty() || bytes.starts_with("\xfe\xff") || bytes.starts_with("\xff\xfe")) {
    std::string text = pdf::decode_text_string(std::string(mark).append(bytes));
    return words.take_out_of(text) ? std::optional(pdf::text_string(text)) : std::nullopt;
  }
  // Of signatures that are no longer valid.
  if (bytes.starts_with("\x30\x82"))
    return has_name(words, bytes) ? std::optional("") : std::nullopt;
  if (!is_text(bytes)) return std::nullopt;
  if (bytes.find("begincmap") != bytes.npos) {
    std::string left = meanings_without(words, bytes);
    return left == bytes ? std::nullopt : std::optional(std::move(left));
  }
  if (bytes.find("Tj") != bytes.npos || bytes.find("TJ") != bytes.npos)
    if (draws(words, walk, stream.id)) return "0 0 d0 ";  // an empty letter
  if (is_letter(bytes)) return std::nullopt;
  std::string text(bytes);
  return words.take_out_of(text) ? std::optional(std::move(text)) : std::nullopt;
}

}  // namespace pdf_editor::redact
