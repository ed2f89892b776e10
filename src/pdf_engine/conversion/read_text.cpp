#include <unicode/ucnv.h>
#include <unicode/ucsdet.h>

#include <algorithm>
#include <memory>

#include "foundation/lower_case.h"
#include "pdf_engine/conversion/readers.h"

namespace pdf_editor::convert {
namespace {

std::string convert(std::string_view bytes, const char* encoding) {
  UErrorCode error = U_ZERO_ERROR;
  std::unique_ptr<UConverter, decltype(&ucnv_close)> from(ucnv_open(encoding, &error), ucnv_close);
  std::unique_ptr<UConverter, decltype(&ucnv_close)> to(ucnv_open("UTF-8", &error), ucnv_close);
  if (U_FAILURE(error)) return std::string(bytes);
  std::string text(bytes.size() * 3 + 16, '\0');
  char* target = text.data();
  const char* source = bytes.data();
  ucnv_convertEx(to.get(), from.get(), &target, text.data() + text.size(), &source,
                 bytes.data() + bytes.size(), nullptr, nullptr, nullptr, nullptr, true, true,
                 &error);
  text.resize(static_cast<size_t>(target - text.data()));
  return text;
}

bool is_utf8(std::string_view bytes) {
  for (size_t i = 0; i < bytes.size();) {
    const auto c = static_cast<uint8_t>(bytes[i]);
    const size_t length = c < 0x80                ? 1
                          : c >= 0xc2 && c < 0xe0 ? 2
                          : c >= 0xe0 && c < 0xf0 ? 3
                          : c >= 0xf0 && c < 0xf5 ? 4
                                                  : 0;
    if (length == 0 || i + length > bytes.size()) return false;
    for (size_t k = 1; k < length; ++k)
      if ((bytes[i + k] & 0xc0) != 0x80) return false;
    i += length;
  }
  return true;
}

/// Files without a mark whose every second byte is zero.
const char* unmarked_utf16(std::string_view bytes) {
  if (bytes.size() < 4 || bytes.size() % 2 != 0) return nullptr;
  const size_t sample = std::min<size_t>(bytes.size(), 4096);
  size_t even = 0, odd = 0;
  for (size_t i = 0; i < sample; ++i)
    if (bytes[i] == '\0') ++(i % 2 == 0 ? even : odd);
  if (10 * even < sample / 2 && 10 * odd >= 2 * sample) return "UTF-16LE";
  if (10 * odd < sample / 2 && 10 * even >= 2 * sample) return "UTF-16BE";
  return nullptr;
}

/// Western and Central European letters share their bytes: the Hungarian ő and ű decide.
bool is_central_european(std::string_view bytes) {
  auto count = [&](std::string_view set) {
    return std::ranges::count_if(bytes, [&](char c) { return set.find(c) != set.npos; });
  };
  const auto hungarian = count("\xd5\xdb\xf5\xfb"), western = count("\xc3\xc7\xe3\xe7");
  const auto shared = count("\xc1\xc9\xd3\xd6\xda\xdc\xe1\xe9\xed\xf3\xf6\xfa\xfc");
  return western < hungarian && shared >= hungarian;
}

bool holds(std::string_view bytes, std::string_view any_of) {
  return bytes.find_first_of(any_of) != bytes.npos;
}

/// Short texts tell a detector nothing, but no Western language has "ú" or "ý" beside
/// "è" or "ò", which are "č" and "ň" here, nor a fraction in a word: "ľ".
bool is_slovak(std::string_view bytes) {
  const auto is_letter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
  for (size_t i = 0; i + 1 < bytes.size(); ++i)
    if ((bytes[i] == '\xbe' || bytes[i] == '\xbc') && is_letter(bytes[i + 1])) return true;
  return holds(bytes, "\x8d\x9d") || (holds(bytes, "\xc1\xcd\xda\xdd\xe1\xed\xf3\xfa\xfd") &&
                                      holds(bytes, "\xc8\xcf\xd2\xe8\xef\xf2"));
}

struct Guess {
  std::string encoding, language;
  int confidence = 0;
};

/// Of a text without marks. With hardly any confidence the detector names whatever is possible.
Guess guess_encoding(std::string_view bytes) {
  constexpr int hardly_any = 10;
  UErrorCode error = U_ZERO_ERROR;
  const std::unique_ptr<UCharsetDetector, decltype(&ucsdet_close)> detector(ucsdet_open(&error),
                                                                            ucsdet_close);
  ucsdet_setText(detector.get(), bytes.data(),
                 static_cast<int32_t>(std::min<size_t>(bytes.size(), 1 << 20)), &error);
  int32_t count = 0;
  const UCharsetMatch** matches = ucsdet_detectAll(detector.get(), &count, &error);
  for (int32_t i = 0; U_SUCCESS(error) && i < count; ++i) {
    const Guess guess{ucsdet_getName(matches[i], &error), ucsdet_getLanguage(matches[i], &error),
                      ucsdet_getConfidence(matches[i], &error)};
    if (guess.confidence > hardly_any && !guess.encoding.starts_with("UTF-16") &&
        !guess.encoding.starts_with("UTF-32"))
      return guess;
  }
  return {"windows-1252", "", 0};
}

std::string encoding_of(std::string_view bytes) {
  constexpr int sure = 50;
  const Guess guess = guess_encoding(bytes);
  const bool is_central = guess.encoding == "ISO-8859-2" || guess.encoding == "windows-1250";
  if (!is_central && guess.encoding != "ISO-8859-1" && guess.encoding != "UTF-8" &&
      guess.encoding != "windows-1252")
    return guess.encoding;
  // "août" has the byte of the Hungarian "ű".
  if (guess.language == "fr" && guess.confidence >= sure) return "windows-1252";
  if (is_central_european(bytes) || is_slovak(bytes)) return "windows-1250";
  // "mañana" is taken for Polish, "naïve" for Romanian.
  const bool is_doubtful = (guess.language == "pl" && guess.confidence < sure) ||
                           (guess.language == "ro" && !holds(bytes, "\xaa\xba\xc3\xde\xe3\xfe"));
  return is_central && !is_doubtful ? "windows-1250" : "windows-1252";
}

}  // namespace

std::string decode_text(std::string_view bytes, std::string_view label) {
  if (bytes.starts_with("\xef\xbb\xbf")) return convert(bytes.substr(3), "UTF-8");
  if (bytes.starts_with("\xff\xfe")) return convert(bytes.substr(2), "UTF-16LE");
  if (bytes.starts_with("\xfe\xff")) return convert(bytes.substr(2), "UTF-16BE");
  if (!label.empty()) {
    std::string name = foundation::lower_case(label);
    // Web pages mean the larger sets by these names, and cannot be UTF-16 when this was readable.
    if (name == "iso-8859-1" || name == "latin1" || name == "us-ascii" || name == "ascii")
      name = "windows-1252";
    if (name.starts_with("utf-16")) name = "UTF-8";
    UErrorCode error = U_ZERO_ERROR;
    UConverter* known = ucnv_open(name.c_str(), &error);
    if (known) ucnv_close(known);
    if (U_SUCCESS(error)) return convert(bytes, name.c_str());
  }
  if (const char* encoding = unmarked_utf16(bytes)) return convert(bytes, encoding);
  if (is_utf8(bytes)) return std::string(bytes);

  return convert(bytes, encoding_of(bytes).c_str());
}

Result<Document, Failure> read_text(std::string_view text, ParagraphKind kind) {
  Document document;
  Budget budget;
  auto add = [&](std::string_view piece) {
    Paragraph paragraph{.kind = kind};
    push_run(paragraph, piece);
    document.blocks.push_back(std::move(paragraph));
    budget.block();
  };
  const char line_end = text.contains('\n') ? '\n' : '\r';  // some programs still write the latter
  while (!text.empty()) {
    const size_t end = std::min(text.find(line_end), text.size());
    std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    for (bool is_first = true;; is_first = false) {
      const size_t feed = line.find('\f');
      const std::string_view piece = line.substr(0, feed);
      if (is_first || !piece.empty()) add(piece);
      if (feed == line.npos) break;
      document.blocks.push_back(PageBreak{});
      budget.block();
      line.remove_prefix(feed + 1);
    }
    if (budget.is_spent()) return Err(Failure::TooLarge);
  }
  auto is_blank = [](const Block& block) {
    const auto* paragraph = std::get_if<Paragraph>(&block);
    return paragraph && paragraph->runs.empty();
  };
  while (!document.blocks.empty() && is_blank(document.blocks.back())) document.blocks.pop_back();
  return document;
}

}  // namespace pdf_editor::convert
