#include "pdf_engine/engine/read_letters.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <algorithm>

#include "foundation/utf8.h"
#include "pdf_engine/engine/bent_text.h"
#include "pdf_engine/engine/laid_over.h"
#include "pdf_engine/engine/leftward_text.h"
#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/engine/word_gaps.h"
#include "pdf_engine/fonts/line_breaks.h"

namespace pdf_editor::engine {

char32_t accent_of(uint32_t sign) {
  constexpr std::pair<char32_t, char32_t> accents[] = {
      {U'`', 0x300},  {0xa8, 0x308},  {0xaf, 0x304},  {0xb4, 0x301},  {0xb8, 0x327},
      {0x2c6, 0x302}, {0x2c7, 0x30c}, {0x2d8, 0x306}, {0x2d9, 0x307}, {0x2da, 0x30a},
      {0x2db, 0x328}, {0x2dc, 0x303}, {0x2dd, 0x30b}};
  const auto found = std::ranges::find(accents, sign, &std::pair<char32_t, char32_t>::first);
  return found == std::end(accents) ? 0 : found->second;
}

char32_t composed(uint32_t letter, char32_t accent) {
  if (letter == 0x131) letter = 'i';  // without its dot, which the accent replaces
  if (letter == 0x237) letter = 'j';
  UErrorCode error = U_ZERO_ERROR;
  const icu::Normalizer2* normalizer = icu::Normalizer2::getNFCInstance(error);
  const UChar32 both = U_SUCCESS(error) ? normalizer->composePair(static_cast<UChar32>(letter),
                                                                  static_cast<UChar32>(accent))
                                        : -1;
  return both < 0 ? 0 : static_cast<char32_t>(both);
}

namespace {

bool overlap(float from, float to, float other_from, float other_to) {
  const float least = std::min(to - from, other_to - other_from);
  return std::min(to, other_to) - std::max(from, other_from) > least / 2;
}

/// Puts accents that were drawn by themselves on their letters.
class AccentJoiner {
 public:
  AccentJoiner(FPDF_TEXTPAGE text, std::vector<ReadLetter>& letters) : letters_(letters) {
    for (const ReadLetter& letter : letters) {
      FS_RECTF& box = boxes_.emplace_back();
      if (!letter.separates) pdfium.FPDFText_GetLooseCharBox(text, letter.first, &box);
    }
  }

  void run() {
    for (size_t i = 0; i < letters_.size(); ++i)
      if (!letters_[i].separates && accent_of(letters_[i].code) && join(i)) close_gap(i);
    std::erase_if(letters_, [](const ReadLetter& it) { return it.last < 0; });
  }

 private:
  /// Most stand next to their letter; some were drawn when the line was finished.
  bool join(size_t accent) {
    constexpr size_t furthest = 300;
    for (size_t away = 1; away <= furthest; ++away)
      for (const size_t letter : {accent + away, accent - away})
        if (letter < letters_.size() && lies_on(accent, letter))
          if (const char32_t both =
                  composed(letters_[letter].code, accent_of(letters_[accent].code))) {
            ReadLetter& it = letters_[letter];
            it.code = both, it.is_own = it.is_joined = true;
            if (away == 1) {
              it.first = std::min(it.first, letters_[accent].first);
              it.last = std::max(it.last, letters_[accent].last);
            }
            letters_[accent].last = -1;
            return true;
          }
    return false;
  }

  /// A quotation mark stands beside the letter.
  bool lies_on(size_t accent, size_t letter) const {
    const FS_RECTF &a = boxes_[accent], &b = boxes_[letter];
    return letters_[letter].last >= 0 && !letters_[letter].separates &&
           overlap(a.left, a.right, b.left, b.right) && overlap(a.bottom, a.top, b.bottom, b.top);
  }

  /// PDFium takes a word for two where an accent of another one stands between its letters.
  void close_gap(size_t accent) {
    size_t before = accent, behind = accent + 1;
    const auto is_blank = [&](size_t i) {
      return letters_[i].last < 0 || (letters_[i].separates && letters_[i].code == ' ');
    };
    while (before > 0 && is_blank(before)) --before;
    while (behind < letters_.size() && is_blank(behind)) ++behind;
    if (behind == letters_.size()) return;
    const FS_RECTF &a = boxes_[before], &b = boxes_[behind];
    const float gap = std::max(std::max(a.left, b.left) - std::min(a.right, b.right),
                               std::max(a.bottom, b.bottom) - std::min(a.top, b.top));
    if (gap > 0.1f * std::min(b.right - b.left, b.top - b.bottom)) return;
    for (size_t i = before + 1; i < behind; ++i) letters_[i].last = -1;
  }

  std::vector<ReadLetter>& letters_;
  std::vector<FS_RECTF> boxes_;  // in the page's own space
};

/// Whether the word that ends before `end` is the beginning of "DeclareCaption" or "\CaptionType".
bool begins_name_of_code(const std::vector<ReadLetter>& letters, size_t end) {
  const auto at = [&](size_t i) { return static_cast<UChar32>(letters[i].code); };
  for (size_t i = end; i-- > 1 && u_isalpha(at(i));)
    if (at(i - 1) == '\\' || (u_isUUppercase(at(i)) && u_isULowercase(at(i - 1)))) return true;
  return false;
}

/// "Mathe-" and "oder Physikbuch": the word is not whole, its other half comes later.
bool leaves_half_out(const std::vector<ReadLetter>& letters, size_t next) {
  constexpr size_t enough = 6;  // the longest joint and what follows it
  std::u32string text;
  for (; next < letters.size() && text.size() < enough; ++next)
    text += static_cast<char32_t>(letters[next].code);
  return pdf::fonts::joins_half_words(text);
}

/// "Nassi-" and "Shneiderman", "PDF-" and "Datei", "GPL-" and "3" have their hyphen on one line,
/// too; "INTRO-" and "DUCTION" don't.
void keep_own_hyphens(std::vector<ReadLetter>& letters) {
  const auto at = [&](size_t i) {
    return i < letters.size() ? static_cast<UChar32>(letters[i].code) : 0;
  };
  for (size_t i = 1; i < letters.size(); ++i) {
    if (letters[i].code != line_hyphen) continue;
    const bool begins_name = u_isUUppercase(at(i + 1)) &&
                             (u_isULowercase(at(i - 1)) || u_isULowercase(at(i + 2))) &&
                             !begins_name_of_code(letters, i);
    const bool is_half = leaves_half_out(letters, i + 1);
    if (!begins_name && !is_half && u_isdigit(at(i + 1)) == 0) continue;
    letters[i].code = '-', letters[i].is_own = true;
    if (!is_half) continue;
    const int place = letters[i].last;
    letters.insert(
        letters.begin() + static_cast<ptrdiff_t>(i) + 1,
        {.code = ' ', .first = place, .last = place, .separates = true, .is_missing = true});
  }
}

/// Recognised text of a scan that leans has an unseen blank between two lines, see
/// `recognition/text_layer.cpp`, which PDFium takes for a line of its own. A word that runs over
/// both lines becomes whole, as it does on other pages. Answers whether there were such lines.
bool join_leaning_lines(FPDF_TEXTPAGE text, std::vector<ReadLetter>& letters) {
  const auto ends_line = [&](size_t i) { return letters[i].separates && letters[i].code == '\n'; };
  const auto is_seen = [&](const ReadLetter& letter) {
    const FPDF_PAGEOBJECT object = pdfium.FPDFText_GetTextObject(text, letter.first);
    return !object || pdfium.FPDFTextObj_GetTextRenderMode(object) != FPDF_TEXTRENDERMODE_INVISIBLE;
  };
  std::vector<ReadLetter> joined;
  size_t kept = 0;  // what stands before it is in `joined`
  for (size_t i = 1; i + 3 < letters.size(); ++i) {
    if (letters[i].code != ' ' || letters[i].separates || !ends_line(i - 1) ||
        letters[i + 1].code != '\r' || !ends_line(i + 2) || is_seen(letters[i]))
      continue;
    joined.insert(joined.end(), letters.begin() + static_cast<ptrdiff_t>(kept),
                  letters.begin() + static_cast<ptrdiff_t>(i));
    kept = i + 3;
    letters[kept].is_behind_other = true;
    size_t end = joined.size();
    while (end > 0 && is_white_space(joined[end - 1].code)) --end;
    if (end > 1 && joined[end - 1].code == '-' &&
        u_isalpha(static_cast<UChar32>(joined[end - 2].code)) &&
        u_isalpha(static_cast<UChar32>(letters[kept].code))) {
      joined.resize(end);
      joined.back().code = line_hyphen, joined.back().is_own = true;
    }
  }
  if (kept == 0) return false;
  joined.insert(joined.end(), letters.begin() + static_cast<ptrdiff_t>(kept), letters.end());
  letters = std::move(joined);
  return true;
}

/// What is neither an accent nor has another meaning than PDFium says.
constexpr bool is_plain(uint32_t code) {
  return code >= ' ' && code < 0x7f && code != '`';
}

/// Some programs write letters many times larger than the page shows them. PDFium takes such lines
/// below each other for one. Answers whether one of them ended with a hyphen.
bool part_joined_lines(FPDF_TEXTPAGE text, std::vector<ReadLetter>& letters) {
  constexpr double large = 40;
  const auto is_below = [&](const ReadLetter& letter, const ReadLetter& next) {
    FS_RECTF a{}, b{};
    return pdfium.FPDFText_GetFontSize(text, letter.last) > large &&
           pdfium.FPDFText_GetLooseCharBox(text, letter.last, &a) &&
           pdfium.FPDFText_GetLooseCharBox(text, next.first, &b) && b.left < a.left &&
           b.top < a.bottom + 0.3f * (a.top - a.bottom) && a.top - a.bottom < large;
  };
  std::vector<ReadLetter> parted;
  size_t kept = 0;  // what stands before it is in `parted`
  bool has_hyphens = false;
  for (size_t i = 2; i + 1 < letters.size(); ++i) {
    if (!letters[i].separates || letters[i].code != ' ' || letters[i].is_missing ||
        letters[i - 1].separates || letters[i + 1].separates ||
        !is_below(letters[i - 1], letters[i + 1]))
      continue;
    parted.insert(parted.end(), letters.begin() + static_cast<ptrdiff_t>(kept),
                  letters.begin() + static_cast<ptrdiff_t>(i));
    kept = i + 1;
    const bool divides_word = letters[i - 1].code == '-' &&
                              u_isalpha(static_cast<UChar32>(letters[i - 2].code)) &&
                              u_islower(static_cast<UChar32>(letters[i + 1].code));
    if (divides_word) {
      parted.back().code = line_hyphen, parted.back().is_own = true;
      has_hyphens = true;
      continue;
    }
    for (const char32_t code : {U'\r', U'\n'}) {
      parted.push_back(letters[i]);
      parted.back().code = code;
    }
  }
  if (kept == 0) return false;
  parted.insert(parted.end(), letters.begin() + static_cast<ptrdiff_t>(kept), letters.end());
  letters = std::move(parted);
  return has_hyphens;
}

/// A letter has the code of a blank, so that PDFium sees no need for another one behind it.
bool is_before_gap(FPDF_TEXTPAGE text, int letter) {
  FS_RECTF box{}, next{};
  return pdfium.FPDFText_IsGenerated(text, letter + 1) == 0 &&
         pdfium.FPDFText_GetLooseCharBox(text, letter, &box) &&
         pdfium.FPDFText_GetLooseCharBox(text, letter + 1, &next) &&
         std::max({next.left - box.right, next.bottom - box.top, box.bottom - next.top}) >
             0.15f * std::max(box.right - box.left, box.top - box.bottom);
}

/// What PDFium says of its characters; 0xffff for those behind.
std::u16string read_codes(FPDF_TEXTPAGE text) {
  const int count = std::max(0, pdfium.FPDFText_CountChars(text));
  std::u16string codes(static_cast<size_t>(count) + 1, u'\0');
  const int length =
      pdfium.FPDFText_GetText(text, 0, count, reinterpret_cast<FPDF_WCHAR*>(codes.data()));
  codes.pop_back();  // the final zero
  // One call gives all, but leaves out control characters.
  if (length != count + 1)
    for (int i = 0; i < count; ++i)
      codes[static_cast<size_t>(i)] =
          static_cast<char16_t>(std::min(pdfium.FPDFText_GetUnicode(text, i), 0xffffu));
  return codes;
}

/// Adds the letters from this place on that are what PDFium says, nearly all of most pages. Answers
/// the place behind them.
int add_plain(FPDF_TEXTPAGE text, std::u16string_view codes, int place, bool has_odd_letters,
              std::vector<ReadLetter>& letters) {
  for (; place < static_cast<int>(codes.size()); ++place) {
    const char16_t code = codes[static_cast<size_t>(place)];
    const bool separates = (code == ' ' || code == '\n' || code == '\r') &&
                           pdfium.FPDFText_IsGenerated(text, place) == 1;
    const bool is_odd = !is_plain(code) || (code == ' ' && has_odd_letters);
    if (!separates && (is_odd || pdfium.FPDFText_HasUnicodeMapError(text, place) == 1)) break;
    // Field by field: a whole one would be put together in memory and read again at once.
    ReadLetter& letter = letters.emplace_back();
    letter.code = code;
    letter.first = letter.last = place;
    letter.separates = separates;
  }
  return place;
}

/// Adds it behind the others, where only blanks and the end of a line may stand between.
void add_left_out(const GlyphTexts::LeftOut& left_out, int place,
                  std::vector<ReadLetter>& letters) {
  const auto is_blank = [](const ReadLetter& it) { return it.separates && it.code == ' '; };
  const ReadLetter blank{.code = ' ', .first = place, .last = place, .separates = true};
  while (!letters.empty() && is_blank(letters.back())) letters.pop_back();
  auto at = letters.end();
  if (left_out.ends_word)  // the line may have ended behind it
    while (at != letters.begin() && std::prev(at)->separates) --at;
  const bool ends_line = at != letters.end();
  std::vector<ReadLetter> added;
  if (!left_out.ends_word && left_out.is_apart && !letters.empty() && !letters.back().separates)
    added.push_back(blank);
  // It takes the room of its neighbours in the word.
  const int before = at == letters.begin() ? place : std::prev(at)->last;
  const int first = left_out.is_apart && !left_out.ends_word ? place : before;
  const int last = left_out.is_apart && left_out.ends_word ? before : place;
  for (const char32_t code : left_out.text)
    added.push_back({.code = code, .first = first, .last = last, .is_own = true});
  if (left_out.ends_word && left_out.is_apart && !ends_line) added.push_back(blank);
  letters.insert(at, added.begin(), added.end());
}

}  // namespace

std::vector<ReadLetter> read_letters(FPDF_TEXTPAGE text, EngineDocument& document,
                                     uint32_t engine_page) {
  GlyphTexts glyphs(text, document, engine_page);
  const std::u16string codes = read_codes(text);
  const int count = static_cast<int>(codes.size());
  std::vector<ReadLetter> letters;
  letters.reserve(codes.size());
  bool has_accents = false, has_hyphens = false, has_leftward = false;
  for (int i = 0; (i = add_plain(text, codes, i, glyphs.has_odd_letters(), letters)) < count; ++i) {
    const GlyphTexts::Glyph glyph = glyphs.at(i);
    if (glyph.is_said) {
      i += glyph.count - 1;
      // PDFium's search misses "a b" then.
      if (!letters.empty()) letters.back().last = i, letters.back().is_own = true;
      continue;
    }
    if (glyphs.has_odd_letters())
      for (const auto& left_out : glyphs.left_out_before(i)) add_left_out(left_out, i, letters);
    const int last = std::min(i + glyph.count, count) - 1;
    const bool separates = pdfium.FPDFText_IsGenerated(text, i) == 1;
    const bool is_own =
        glyph.text.size() != 1 || glyph.text[0] != pdfium.FPDFText_GetUnicode(text, i);
    if (glyph.text.empty()) letters.push_back({0, i, last, separates, false});
    for (const char32_t letter : glyph.text) {
      letters.push_back({letter, i, last, separates, is_own});
      has_accents |= accent_of(letter) != 0;
      has_hyphens |= letter == line_hyphen;
      has_leftward |= letter >= 0x590 && is_read_leftwards(letter);
    }
    if (is_own && codes[static_cast<size_t>(i)] == ' ' && is_before_gap(text, i)) {
      letters.push_back({.code = ' ', .first = i, .last = i, .separates = true});
      letters.back().is_missing = true;
    }
    i = last;
  }
  if (has_accents) AccentJoiner(text, letters).run();
  has_hyphens |= part_joined_lines(text, letters);
  has_hyphens |= join_leaning_lines(text, letters);
  if (has_hyphens) keep_own_hyphens(letters);
  if (take_out_laid_over(text, letters)) read_along_curves(text, letters);
  mend_blanks(text, letters);
  if (has_leftward) read_leftwards(text, letters, glyphs);
  return letters;
}

std::string text_of(const std::vector<ReadLetter>& letters) {
  std::string text;
  text.reserve(letters.size());
  for (size_t i = 0; i < letters.size(); ++i) {
    const size_t start = i, length = text.size();
    while (i < letters.size() && is_plain(letters[i].code)) ++i;
    text.resize(length + i - start);
    for (size_t k = start; k < i; ++k)
      text[length + k - start] = static_cast<char>(letters[k].code);
    if (i < letters.size() && letters[i].code != 0 && letters[i].code != line_hyphen)
      add_character(text, letters[i].code);
  }
  return text;
}

}  // namespace pdf_editor::engine
