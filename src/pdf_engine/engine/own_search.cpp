#include "pdf_engine/engine/own_search.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <string>

#include "foundation/utf8.h"
#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/engine/typed_signs.h"

namespace pdf_editor::engine {

namespace {

/// Letters to compare, and where each comes from. White space is one blank, however much there is.
struct Letters {
  std::u32string text;
  struct Source {
    int first, last;
    bool is_behind_other = false;
    bool is_missing = false;  ///< a blank that PDFium does not see
    bool is_half = false;     ///< "s" of "ß"
    bool is_second = false;
  };
  std::vector<Source> sources;
  bool match_case = false;

  void add(uint32_t code, Source source) {
    const bool is_blank = is_white_space(code);
    if (is_blank && (text.empty() || text.back() == U' ')) return;
    if (const auto two = as_two_letters(code); !match_case && !two.empty()) {
      source.is_half = true;
      text += two;
      sources.push_back(source);
      source.is_second = true;
      sources.push_back(source);
      return;
    }
    if (!match_case) code = static_cast<uint32_t>(u_foldCase(static_cast<UChar32>(code), 0));
    text += is_blank ? U' ' : static_cast<char32_t>(code);
    sources.push_back(source);
  }
};

bool is_letter(char32_t code) {
  return u_isalnum(static_cast<UChar32>(code));
}

void append_letter(std::string& letters, uint32_t code) {
  if (!is_scalar(code) || !is_letter(code)) return;
  if (const auto two = as_two_letters(code); !two.empty()) {
    for (const char32_t letter : two) letters += static_cast<char>(letter);
    return;
  }
  const UChar32 small = u_tolower(static_cast<UChar32>(code));
  add_character(letters, static_cast<uint32_t>(u_foldCase(small, 0)));
}

constexpr size_t shortest_spaced = 3;

/// Takes the blanks out of words like "S E C R E T", and says where.
void join_spaced_letters(Letters& page, std::vector<int>& joined) {
  const std::u32string& text = page.text;
  const auto stands_alone = [&](size_t at) {
    return at < text.size() && is_letter(text[at]) && (at == 0 || text[at - 1] == U' ') &&
           (at + 1 == text.size() || text[at + 1] == U' ');
  };
  Letters result{.match_case = page.match_case};
  for (size_t at = 0; at < text.size();) {
    size_t count = 0;
    while (stands_alone(at + 2 * count)) ++count;
    const size_t end = count > 0 ? at + 2 * count - 1 : at + 1,
                 step = count < shortest_spaced ? 1 : 2;
    for (; at < end; at += step) {
      result.text += text[at];
      result.sources.push_back(page.sources[at]);
      if (step == 2) joined.push_back(page.sources[at].last);
    }
    at = end;
  }
  page = std::move(result);
}

}  // namespace

std::optional<std::string> letters_alone(const std::vector<ReadLetter>& page) {
  std::string letters;
  letters.reserve(page.size());
  for (const ReadLetter& letter : page) {
    // Its own search may find the letter alone.
    if (accent_of(letter.code) != 0 || letter.is_joined) return std::nullopt;
    append_letter(letters, letter.code);
  }
  return letters;
}

std::string letters_alone(std::string_view query) {
  std::string letters;
  while (!query.empty()) append_letter(letters, take_character(query));
  return letters;
}

std::vector<FoundText> find_own(const std::vector<ReadLetter>& letters, const SearchQuery& query) {
  Letters page{.match_case = query.match_case}, wanted{.match_case = query.match_case};
  std::u32string written, typed;  // the query
  for (std::string_view left = query.text; !left.empty();) {
    written += static_cast<char32_t>(take_character(left));
    typed += as_typed(written.back());
    wanted.add(typed.back(), {});
  }
  // It may also be the hyphen of "well-known".
  const bool keeps_hyphens = typed.contains(U'-');
  std::vector<int> own;  // what PDFium takes for something else
  bool has_missing = false;
  for (size_t i = 0; i < letters.size(); ++i) {
    const int first = letters[i].first;
    char32_t code = letters[i].code;
    if (code == line_hyphen || letters[i].is_own) own.push_back(letters[i].last);
    if (letters[i].is_behind_needless) own.push_back(first - 1);
    has_missing |= letters[i].is_missing;
    if (const char32_t accent = i + 1 < letters.size() ? accent_of(code) : 0)
      if (const char32_t both = composed(letters[i + 1].code, accent))
        code = both, own.push_back(letters[++i].last);
    if (code == line_hyphen && keeps_hyphens) code = U'-';
    const char32_t sign = as_typed(code);
    if (typed.contains(sign) && !written.contains(code)) own.push_back(letters[i].last);
    code = sign;
    if (code != line_hyphen && code != 0)
      page.add(code, {first, letters[i].last, letters[i].is_behind_other, letters[i].is_missing});
  }
  if (wanted.text.size() >= shortest_spaced && !wanted.text.contains(U' '))
    join_spaced_letters(page, own);
  const auto has_halves = [](const Letters& all) {
    return std::ranges::any_of(all.sources, &Letters::Source::is_half);
  };
  if (wanted.text.empty() ||
      (own.empty() && !has_missing && !has_halves(page) && !has_halves(wanted) &&
       std::ranges::none_of(letters, &ReadLetter::is_behind_other)))
    return {};

  std::ranges::sort(own);
  std::vector<FoundText> found;
  for (size_t at = page.text.find(wanted.text); at != std::u32string::npos;
       at = page.text.find(wanted.text, at + 1)) {
    const size_t end = at + wanted.text.size();
    if (page.sources[at].is_second || (end < page.text.size() && page.sources[end].is_second))
      continue;
    const auto source = page.sources.begin() + static_cast<ptrdiff_t>(at);
    // "ss" for "ß", or the other way round.
    const bool is_spelt_otherwise =
        !std::equal(wanted.sources.begin(), wanted.sources.end(), source,
                    [](const auto& a, const auto& b) { return a.is_half == b.is_half; });
    FoundText parts;
    for (size_t start = at, i = at + 1; i <= end; ++i)
      if (i == end || page.sources[i].is_behind_other) {
        const int first = page.sources[start].first;
        parts.push_back({first, page.sources[i - 1].last - first + 1});
        start = i;
      }
    // What ends at a missing blank is only part of a word for PDFium.
    const size_t beside = query.whole_word ? 1 : 0;
    const auto first_source =
        page.sources.begin() + static_cast<ptrdiff_t>(at - std::min(at, beside));
    const auto last_source =
        page.sources.begin() + static_cast<ptrdiff_t>(std::min(end + beside, page.sources.size()));
    const bool has_own =
        parts.size() > 1 || is_spelt_otherwise ||
        std::any_of(first_source, last_source, [](const auto& it) { return it.is_missing; }) ||
        std::ranges::any_of(parts, [&](TextRange part) {
          const auto next = std::ranges::lower_bound(own, part.start);
          return next != own.end() && *next < part.start + part.count;
        });
    const bool is_word = (at == 0 || !is_letter(page.text[at - 1])) &&
                         (end == page.text.size() || !is_letter(page.text[end]));
    if (has_own && (is_word || !query.whole_word)) found.push_back(std::move(parts));
  }
  return found;
}

}  // namespace pdf_editor::engine
