#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace pdf_editor::pdf::fonts {

/// The outline of a letter of size 1, on its base line and with y upwards.
struct LetterShape {
  struct Point {
    float x = 0, y = 0;
    bool operator==(const Point&) const = default;
  };
  struct Step {
    enum class Kind : uint8_t { Move, Line, Curve, Close } kind;
    std::array<Point, 3> points = {};  ///< the last one used is where it goes
    bool operator==(const Step&) const = default;
  };
  std::vector<Step> steps;
  float advance = 0;
  bool is_dotted = false;  ///< a picture of the letter, a box for dots side by side
};

}  // namespace pdf_editor::pdf::fonts
