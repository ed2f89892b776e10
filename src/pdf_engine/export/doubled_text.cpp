#include "pdf_engine/export/doubled_text.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>

namespace pdf_editor::exports {
namespace {

/// Finds letters by their places on the page.
class SeenLetters {
 public:
  void add(const Letter& letter, int turn) {
    if (has_place(letter))
      cells_[key(letter.code, turn, column(letter.x), column(letter.base))].push_back(
          {letter.x, letter.base, letter.size});
  }

  /// Whether the same letter stands there already. A shadow lies a bit lower.
  bool has(const Letter& letter, int turn) const {
    if (!has_place(letter)) return false;
    for (int x = -1; x <= 1; ++x)
      for (int y = -1; y <= 1; ++y) {
        const auto cell =
            cells_.find(key(letter.code, turn, column(letter.x) + x, column(letter.base) + y));
        if (cell != cells_.end() && std::ranges::any_of(cell->second, [&](const Place& it) {
              return std::abs(it.size - letter.size) < 0.05f * letter.size &&
                     std::abs(it.x - letter.x) < 0.1f * letter.size &&
                     std::abs(it.base - letter.base) < 0.2f * letter.size;
            }))
          return true;
      }
    return false;
  }

 private:
  struct Place {
    float x, base, size;
  };
  static constexpr float cell_size = 8;

  /// All letters of a text that stands for a drawing may be at one place.
  static bool has_place(const Letter& letter) {
    return letter.size > least_size && letter.width > 0.15f * letter.size;
  }
  static int64_t column(float at) { return std::llround(std::clamp(at, -1e5f, 1e5f) / cell_size); }
  static uint64_t key(char32_t code, int turn, int64_t x, int64_t y) {
    return uint64_t{code} << 40 ^ static_cast<uint64_t>(turn & 3) << 38 ^
           static_cast<uint64_t>(x + (1 << 18)) << 19 ^ static_cast<uint64_t>(y + (1 << 18));
  }

  std::unordered_map<uint64_t, std::vector<Place>> cells_;
};

/// Whether any two lines, or parts of one, stand over each other: on most pages none do.
bool may_be_doubled(const std::vector<TextLine>& lines) {
  struct Span {
    int turn = 0;
    float base = 0, left = 0, right = 0, size = 0;
  };
  std::vector<Span> spans;
  for (const TextLine& line : lines) {
    constexpr float back = 0.3f;
    std::optional<Span> span;
    for (const Letter& it : line.letters) {
      if (it.is_blank()) continue;
      if (!span) span = {line.turn, it.base, it.x, it.right(), it.size};
      if (it.right() < span->right - back * it.size) return true;
      span->right = std::max(span->right, it.right());
    }
    if (span) spans.push_back(*span);
  }
  std::ranges::sort(spans, {}, [](const Span& it) { return std::pair(it.turn, it.base); });
  for (size_t i = 0; i < spans.size(); ++i)
    for (size_t k = i + 1; k < spans.size() && spans[k].turn == spans[i].turn &&
                           spans[k].base - spans[i].base < 0.25f * spans[i].size;
         ++k)
      if (spans[k].left < spans[i].right && spans[k].right > spans[i].left) return true;
  return false;
}

}  // namespace

void take_out_doubled_words(std::vector<TextLine>& lines) {
  if (!may_be_doubled(lines)) return;
  SeenLetters seen;
  for (TextLine& line : lines) {
    std::vector<Letter>& letters = line.letters;
    std::vector<Letter> kept;
    kept.reserve(letters.size());
    for (auto word = letters.begin(); word != letters.end();) {
      const auto end =
          std::find_if(word, letters.end(), [](const Letter& it) { return it.is_blank(); });
      const auto next =
          std::find_if_not(end, letters.end(), [](const Letter& it) { return it.is_blank(); });
      const bool is_doubled = word != end && std::all_of(word, end, [&](const Letter& it) {
                                return seen.has(it, line.turn);
                              });
      if (!is_doubled) {
        kept.insert(kept.end(), word, next);
        for (; word != end; ++word) seen.add(*word, line.turn);
      }
      word = next;
    }
    letters = std::move(kept);
  }
  std::erase_if(lines, [](const TextLine& line) {
    return std::ranges::all_of(line.letters, &Letter::is_blank);
  });
}

}  // namespace pdf_editor::exports
