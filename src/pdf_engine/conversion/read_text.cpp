#include <unicode/ucnv.h>
#include <unicode/ucsdet.h>

#include <algorithm>
#include <memory>

#include "foundation/lower_case.h"
#include "foundation/split.h"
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

bool is_letter(char c) {
  return static_cast<uint8_t>(c) >= 0xc0 || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z');
}

bool holds(std::string_view bytes, std::string_view any_of) {
  return bytes.find_first_of(any_of) != bytes.npos;
}

// Western and Central European letters share their bytes. What languages have beyond a to z, each
// in its own code page:
constexpr std::string_view western =  // German, French, Spanish
    "\xc0\xc1\xc2\xc4\xc5\xc6\xc7\xc8\xc9\xca\xcb\xcd\xce\xcf\xd1\xd3\xd4\xd6\xd9\xda\xdb\xdc\xdf"
    "\xe0\xe1\xe2\xe4\xe5\xe6\xe7\xe8\xe9\xea\xeb\xed\xee\xef\xf1\xf3\xf4\xf6\xf9\xfa\xfb\xfc\xff"
    "\x8c\x9c\x9f\xa1\xbf\xbc\xbd\xbe\xaa\xba";
constexpr std::string_view hungarian =
    "\xc1\xc9\xcd\xd3\xd5\xd6\xda\xdb\xdc\xe1\xe9\xed\xf3\xf5\xf6\xfa\xfb\xfc";
constexpr std::string_view slovak =
    "\xc1\xc4\xc5\xc8\xc9\xcd\xcf\xd2\xd3\xd4\xda\xdd\x8d\xbc"
    "\xe1\xe4\xe5\xe8\xe9\xed\xef\xf2\xf3\xf4\xfa\xfd\x9d\xbe";
constexpr std::string_view romanian = "\xaa\xba\xc2\xc3\xce\xde\xe2\xe3\xee\xfe";
/// Quotes, dashes and the like, "š" and "ž": the same in both.
constexpr std::string_view same =
    "\x80\x82\x84\x85\x86\x87\x89\x8a\x8b\x8e\x91\x92\x93\x94\x95\x96\x97\x99\x9a\x9b\x9e"
    "\xa0\xa4\xa6\xa7\xa8\xa9\xab\xac\xad\xae\xb0\xb1\xb4\xb5\xb6\xb7\xb8\xbb\xd7\xf7";

bool is_written_with(std::string_view bytes, std::string_view letters) {
  return std::ranges::all_of(bytes, [&](char c) {
    return static_cast<uint8_t>(c) < 0x80 || letters.contains(c) || same.contains(c);
  });
}

/// No Western word has a fraction or the signs of "1ª" and "nº" in it: there they are "ľ" and "ş".
/// French "è" stands before consonants, other than k, and "ï" seldom before "a".
bool has_central_words(std::string_view bytes) {
  for (size_t i = 0; i < bytes.size(); ++i) {
    const char c = bytes[i], next = i + 1 < bytes.size() ? bytes[i + 1] : ' ';
    const bool is_fraction = c == '\xbc' || c == '\xbe', is_sign = c == '\xaa' || c == '\xba';
    if ((is_fraction || is_sign) && is_letter(next)) return true;
    if (is_fraction && i > 0 && is_letter(bytes[i - 1])) return true;
    if ((c == '\xe8' || c == '\xc8') && std::string_view("aiouk").contains(next)) return true;
    if ((c == '\xef' || c == '\xcf') && next == 'a') return true;
  }
  return false;
}

/// What both could be: the Hungarian "ő" and "ű" decide, but no Hungarian word has "oű" like
/// "août".
bool is_hungarian(std::string_view bytes) {
  const auto count = [&](std::string_view set) {
    return std::ranges::count_if(bytes, [&](char c) { return set.contains(c); });
  };
  return !bytes.contains("o\xfb") && count("\xc3\xc7\xe3\xe7") < count("\xd5\xdb\xf5\xfb") &&
         count("\xc1\xc9\xd3\xd6\xda\xdc\xe1\xe9\xed\xf3\xf6\xfa\xfc") >= count("\xd5\xdb\xf5\xfb");
}

/// No Western language has "ú" or "ý" beside "è" or "ò", which are "č" and "ň" here.
bool is_slovak(std::string_view bytes) {
  return holds(bytes, "\xc1\xcd\xda\xdd\xe1\xed\xf3\xfa\xfd") &&
         holds(bytes, "\xc8\xcf\xd2\xe8\xef\xf2");
}

/// Both have most letters at the same place. ISO-8859-2 has "ľ", "ť" and "š" where the other has
/// signs or the Polish "ą", and nothing below 0xa0.
const char* central_encoding(std::string_view bytes, bool is_polish) {
  bool has_letters = false;
  for (size_t i = 1; i + 1 < bytes.size(); ++i) {
    const auto c = static_cast<uint8_t>(bytes[i]);
    if (c >= 0x80 && c < 0xa0) return "windows-1250";
    has_letters |= is_letter(bytes[i - 1]) && is_letter(bytes[i + 1]) &&
                   (c == 0xb5 || c == 0xbb || (c == 0xb9 && !is_polish));
  }
  return has_letters ? "ISO-8859-2" : "windows-1250";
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
    // Those of IBM are in no list of encodings but the detector's.
    if (guess.confidence <= hardly_any || guess.encoding.starts_with("UTF-16") ||
        guess.encoding.starts_with("UTF-32") || guess.encoding.starts_with("IBM"))
      continue;
    // Short texts may even be taken for a few Chinese letters and a broken one.
    if (bytes.size() > 1000 || !convert(bytes, guess.encoding.c_str()).contains("\ufffd"))
      return guess;
  }
  return {"windows-1252", "", 0};
}

std::string encoding_of(std::string_view bytes) {
  constexpr int sure = 50;
  const Guess guess = guess_encoding(bytes);
  const bool is_central = guess.encoding == "ISO-8859-2" || guess.encoding == "windows-1250";
  // Short texts are taken for Turkish, too.
  const bool is_latin = is_central || guess.encoding == "ISO-8859-1" ||
                        guess.encoding == "windows-1252" || guess.encoding == "ISO-8859-9" ||
                        guess.encoding == "windows-1254" || guess.encoding == "UTF-8";
  if (!is_latin) return guess.encoding;
  const std::string central = central_encoding(bytes, guess.language == "pl");
  if (central == "ISO-8859-2") return central;
  const bool may_be_western = is_written_with(bytes, western) && !has_central_words(bytes);
  const bool may_be_central = is_written_with(bytes, hungarian) || is_written_with(bytes, slovak) ||
                              is_written_with(bytes, romanian);
  if (may_be_central && !may_be_western) return central;
  if (may_be_western && !may_be_central && guess.confidence < sure) return "windows-1252";
  if (guess.language == "tr") return guess.encoding;
  // "août" has the byte of the Hungarian "ű".
  if (guess.language == "fr" && guess.confidence >= sure) return "windows-1252";
  if (is_hungarian(bytes) || is_slovak(bytes)) return central;
  // "mañana" is taken for Polish, "naïve" for Romanian.
  const bool is_doubtful = (guess.language == "pl" && guess.confidence < sure) ||
                           (guess.language == "ro" && !holds(bytes, "\xaa\xba\xc3\xde\xe3\xfe"));
  return is_central && !is_doubtful ? central : "windows-1252";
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
    std::string_view line = foundation::take_until(text, line_end);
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
