#include "pdf_engine/text_edit/korean_words.h"

#include <algorithm>
#include <cmath>

namespace pdf_editor::text_edit {
namespace {

/// Which syllables words end and begin with: most are particles or endings of verbs.
class KoreanWords {
 public:
  explicit KoreanWords(const Words& words) : words_(words) {
    for (const std::u32string& word : words) {
      if (word.empty() || !std::ranges::all_of(word, is_hangul)) continue;
      for (size_t place = 0; place <= word.size(); ++place) {
        const std::u32string_view before = std::u32string_view(word).substr(0, place),
                                  behind = std::u32string_view(word).substr(place);
        const bool is_blank = before.empty() || behind.empty();
        if (!before.empty()) count(endings_, before.substr(before.size() - 1), is_blank);
        if (before.size() > 1) count(endings_, before.substr(before.size() - 2), is_blank);
        if (!behind.empty()) count(beginnings_, behind.substr(0, 1), is_blank);
        if (behind.size() > 1) count(beginnings_, behind.substr(0, 2), is_blank);
        if (!before.empty()) (is_blank ? all_.blanks : all_.letters) += 1;
      }
    }
  }

  bool are_enough() const {
    constexpr double fewest = 30;
    return all_.blanks > fewest && all_.letters > fewest;
  }

  /// Logarithm of how many times as likely a blank is between the two as none, if words are ended
  /// and divided with the same ease.
  double blank_odds(const std::u32string& first, const std::u32string& second) const {
    double blank = 0;
    blank += odds(endings_, first.substr(first.size() - 1),
                  first.size() > 1 ? first.substr(first.size() - 2) : U"");
    blank += odds(beginnings_, second.substr(0, 1), second.size() > 1 ? second.substr(0, 2) : U"");
    const bool has_first = words_.contains(first), has_second = words_.contains(second);
    if (first.size() + second.size() > 2 && words_.contains(first + second)) blank -= 3;
    if (has_first && has_second) blank += 2;
    if (!has_first && !has_second) blank -= 0.7;
    return blank;
  }
  /// How many blanks stand in sentences for each place inside of a word.
  double usual() const { return all_.blanks / all_.letters; }

 private:
  struct Count {
    double blanks = 0, letters = 0;  ///< that stand beside it
  };
  using Counts = std::map<std::u32string, Count, std::less<>>;

  static void count(Counts& counts, std::u32string_view syllables, bool is_blank) {
    Count& it = counts[std::u32string(syllables)];
    (is_blank ? it.blanks : it.letters) += 1;
  }
  /// Two syllables tell more than one, when they are frequent enough.
  double odds(const Counts& counts, const std::u32string& one, const std::u32string& two) const {
    const auto find = [&](const std::u32string& syllables) {
      const auto found = counts.find(syllables);
      return found == counts.end() ? Count() : found->second;
    };
    const Count single = find(one), both = find(two);
    const double share = (single.blanks + usual()) / (single.blanks + single.letters + usual() + 1);
    return std::log((both.blanks + 2 * share) / (both.letters + 2 * (1 - share)) / usual());
  }

  const Words& words_;
  Counts endings_, beginnings_;
  Count all_;
};

std::u32string last_syllables(const std::u32string& text) {
  size_t start = text.size();
  while (start > 0 && is_hangul(text[start - 1])) --start;
  return text.substr(start);
}
std::u32string first_syllables(const std::u32string& text) {
  return text.substr(0,
                     static_cast<size_t>(std::ranges::find_if_not(text, is_hangul) - text.begin()));
}

}  // namespace

bool is_hangul(char32_t character) {
  return character >= 0xac00 && character < 0xd7a4;
}

void find_divided_korean(std::vector<Line>& lines, const std::vector<Paragraph>& paragraphs,
                         const std::function<Words()>& words_of_more_pages) {
  std::vector<std::pair<Line*, const Line*>> ends;
  for (const Paragraph& paragraph : paragraphs)
    for (size_t i = 0; i + 1 < paragraph.lines.size(); ++i) {
      Line& line = lines[paragraph.lines[i]];
      const Line& next = lines[paragraph.lines[i + 1]];
      if (!paragraph.ends_early[i] && !line.text.empty() && !next.text.empty() &&
          is_hangul(line.text.back()) && is_hangul(next.text.front()))
        ends.emplace_back(&line, &next);
    }
  if (ends.empty()) return;
  Words known = words_of_more_pages();
  add_words(lines, known);
  const KoreanWords words(known);
  if (!words.are_enough()) return;
  std::vector<double> odds;
  for (const auto& [line, next] : ends)
    odds.push_back(words.blank_odds(last_syllables(line->text), first_syllables(next->text)));
  // Some programs end lines behind words only, others rather there. Each look at all ends tells
  // more of it, so that the next one sees them better.
  double ease = std::log(words.usual());
  constexpr int looks = 10;
  for (int i = 0; i < looks; ++i) {
    double blanks = 1, places = 2;
    for (const double it : odds) blanks += 1 / (1 + std::exp(-it - ease)), places += 1;
    ease = std::log(blanks / (places - blanks));
  }
  for (size_t i = 0; i < ends.size(); ++i) ends[i].first->goes_on = odds[i] + ease < 0;
}

}  // namespace pdf_editor::text_edit
