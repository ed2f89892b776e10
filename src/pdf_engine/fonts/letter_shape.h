#pragma once

#include <algorithm>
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

  /// How far it reaches up.
  float top() const {
    float top = 0;
    for (const Step& step : steps)
      if (step.kind != Step::Kind::Close)
        top = std::max(top, step.points[step.kind == Step::Kind::Curve ? 2 : 0].y);
    return top;
  }
};

}  // namespace pdf_editor::pdf::fonts
