#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <vector>

// What fonts in the Compact Font Format are written with.
namespace pdf_editor::pdf::fonts {

/// 65536 is one unit of the letter's grid.
using Fixed = int64_t;
constexpr Fixed fixed_one = 0x10000;

struct FixedPoint {
  Fixed x = 0, y = 0;
  FixedPoint operator-(FixedPoint by) const { return {x - by.x, y - by.y}; }
  bool operator==(const FixedPoint&) const = default;
};

/// Where a letter has an edge or a stroke that should fall on whole pixels.
struct Stem {
  bool is_vertical;
  Fixed at, width;
  auto operator<=>(const Stem&) const = default;
};
using Stems = std::set<Stem>;

struct CompactLetter {
  struct Piece {
    enum class Kind : uint8_t { Move, Line, Curve, Stems } kind;
    std::array<FixedPoint, 3> points = {};  ///< the last one used is where it goes
    size_t stems = 0;                       ///< those that count from here on
  };
  Fixed width = 0;
  std::vector<Piece> pieces;  ///< the first one that draws is a move
  std::vector<Stems> stems{1};
};

/// A letter's program. Nothing when it has more stems than the format can hold, or does not fit its
/// numbers.
std::optional<std::string> write_letter(const CompactLetter& letter, Fixed usual_width);

void add_bytes(std::string& bytes, uint64_t value, size_t count);
std::string write_list(const std::vector<std::string>& items);

/// Entries of a dictionary: the numbers, and what they are. Keys of two bytes are 1200 and the
/// second.
class DictionaryWriter {
 public:
  void add(const std::vector<double>& numbers, int key);
  /// Always of the same length, as they are known last.
  void add_places(std::initializer_list<size_t> places, int key);

  std::string bytes;

 private:
  void add_real(double number);
  void finish(int key);
};

}  // namespace pdf_editor::pdf::fonts
