#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "pdf_engine/pdf/page_tree.h"

namespace pdf_editor::content {

/// A place in the page's own space: points, from its origin up and to the right.
struct Place {
  double x = 0, y = 0;

  friend Place operator+(Place a, Place b) { return {a.x + b.x, a.y + b.y}; }
  friend Place operator-(Place a, Place b) { return {a.x - b.x, a.y - b.y}; }
  friend Place operator*(Place a, double by) { return {a.x * by, a.y * by}; }
  /// std::hypot also knows lengths that no page has, and is much slower.
  double length() const { return std::sqrt(x * x + y * y); }
};
inline double dot(Place a, Place b) {
  return a.x * b.x + a.y * b.y;
}

/// (x, y) comes to (a x + c y + e, b x + d y + f).
struct Matrix {
  double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

  static Matrix of(const std::array<double, 6>& m) { return {m[0], m[1], m[2], m[3], m[4], m[5]}; }

  /// First this one, then `next`.
  Matrix then(const Matrix& next) const {
    return {a * next.a + b * next.c,          a * next.b + b * next.d,
            c * next.a + d * next.c,          c * next.b + d * next.d,
            e * next.a + f * next.c + next.e, e * next.b + f * next.d + next.f};
  }
  Place operator()(double x, double y) const { return {a * x + c * y + e, b * x + d * y + f}; }
  Place operator()(Place p) const { return (*this)(p.x, p.y); }
  /// Without the shift.
  Place turn(double x, double y) const { return {a * x + c * y, b * x + d * y}; }
  std::optional<Matrix> inverse() const {
    double size = a * d - b * c;
    if (!std::isfinite(size) || std::abs(size) < 1e-12) return std::nullopt;
    return Matrix{
        d / size, -b / size, -c / size, a / size, (c * f - d * e) / size, (b * e - a * f) / size};
  }
  friend bool operator==(const Matrix&, const Matrix&) = default;
};

/// The upright box around what `box` becomes.
inline pdf::Rect bounds(const Matrix& matrix, const pdf::Rect& box) {
  pdf::Rect around{INFINITY, INFINITY, -INFINITY, -INFINITY};
  for (double x : {box.left, box.right})
    for (double y : {box.bottom, box.top}) {
      Place p = matrix(x, y);
      around = {std::min(around.left, p.x), std::min(around.bottom, p.y),
                std::max(around.right, p.x), std::max(around.top, p.y)};
    }
  return around;
}

/// Around both.
inline pdf::Rect united(const pdf::Rect& a, const pdf::Rect& b) {
  return {std::min(a.left, b.left), std::min(a.bottom, b.bottom), std::max(a.right, b.right),
          std::max(a.top, b.top)};
}
/// Where they lie over each other; apart, it has no width or no height.
inline pdf::Rect common_part(const pdf::Rect& a, const pdf::Rect& b) {
  return {std::max(a.left, b.left), std::max(a.bottom, b.bottom), std::min(a.right, b.right),
          std::min(a.top, b.top)};
}

/// The /Matrix of a form or a pattern. One that has not six numbers counts for nothing.
inline Matrix form_matrix(const pdf::Reader& reader, const pdf::Dictionary& form) {
  const auto numbers = pdf::read_numbers(reader, reader.resolve(form, "Matrix"));
  if (!numbers || numbers->size() != 6) return {};
  const auto& n = *numbers;
  return {n[0], n[1], n[2], n[3], n[4], n[5]};
}

}  // namespace pdf_editor::content
