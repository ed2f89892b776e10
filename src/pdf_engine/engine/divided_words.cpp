#include "pdf_engine/engine/divided_words.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <string>

#include "pdf_engine/engine/text_page.h"

namespace pdf_editor::engine {

namespace {

constexpr uint32_t line_hyphen = 2;  // what PDFium makes of it

/// Letters to compare, and where each comes from. White space is one blank, however much there is.
struct Letters {
  std::u32string text;
  std::vector<int> sources;
  bool match_case = false;

  void add(uint32_t code, int source) {
    const bool is_blank = is_white_space(code);
    if (is_blank && (text.empty() || text.back() == U' ')) return;
    if (!match_case) code = static_cast<uint32_t>(u_foldCase(static_cast<UChar32>(code), 0));
    text += is_blank ? U' ' : static_cast<char32_t>(code);
    sources.push_back(source);
  }
};

bool is_letter(char32_t code) {
  return u_isalnum(static_cast<UChar32>(code));
}

}  // namespace

std::vector<TextRange> find_divided(FPDF_TEXTPAGE text, const SearchQuery& query) {
  const int count = std::max(0, pdfium.FPDFText_CountChars(text));
  Letters page{.match_case = query.match_case}, wanted{.match_case = query.match_case};
  // It may also be the hyphen of "well-known".
  const bool keeps_hyphens = query.text.find('-') != std::string::npos;
  std::vector<int> hyphens;
  for (int i = 0; i < count; ++i) {
    const uint32_t code = pdfium.FPDFText_GetUnicode(text, i);
    if (code == line_hyphen) hyphens.push_back(i);
    if (code != line_hyphen && is_scalar(code)) page.add(code, i);
    if (code == line_hyphen && keeps_hyphens) page.add('-', i);
  }
  if (hyphens.empty()) return {};
  for (std::string_view left = query.text; !left.empty();) wanted.add(take_character(left), 0);
  if (wanted.text.empty()) return {};

  std::vector<TextRange> found;
  for (size_t at = page.text.find(wanted.text); at != std::u32string::npos;
       at = page.text.find(wanted.text, at + 1)) {
    const size_t end = at + wanted.text.size();
    const int first = page.sources[at], last = page.sources[end - 1];
    const auto hyphen = std::ranges::upper_bound(hyphens, first);
    const bool is_divided = hyphen != hyphens.end() && *hyphen < last;
    const bool is_word = (at == 0 || !is_letter(page.text[at - 1])) &&
                         (end == page.text.size() || !is_letter(page.text[end]));
    if (is_divided && (is_word || !query.whole_word)) found.push_back({first, last - first + 1});
  }
  return found;
}

}  // namespace pdf_editor::engine
