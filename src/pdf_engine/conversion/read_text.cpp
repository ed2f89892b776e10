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

  std::string encoding = "windows-1252";
  UErrorCode error = U_ZERO_ERROR;
  UCharsetDetector* detector = ucsdet_open(&error);
  ucsdet_setText(detector, bytes.data(),
                 static_cast<int32_t>(std::min<size_t>(bytes.size(), 1 << 20)), &error);
  if (const UCharsetMatch* match = ucsdet_detect(detector, &error); match && U_SUCCESS(error))
    encoding = ucsdet_getName(match, &error);
  ucsdet_close(detector);
  if (encoding == "ISO-8859-1" || encoding == "UTF-8" || encoding == "windows-1252" ||
      encoding == "ISO-8859-2" || encoding == "windows-1250")
    encoding = is_central_european(bytes) || encoding == "ISO-8859-2" || encoding == "windows-1250"
                   ? "windows-1250"
                   : "windows-1252";
  return convert(bytes, encoding.c_str());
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
  while (!text.empty()) {
    const size_t end = std::min(text.find('\n'), text.size());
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
