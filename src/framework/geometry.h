#pragma once

#include <algorithm>
#include <cmath>
#include <compare>

// Lengths are logical pixels unless a name says otherwise; y grows downwards.

namespace framework {

struct Point {
  float x = 0, y = 0;
  friend Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
  friend Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
  friend Point operator*(Point a, float factor) { return {a.x * factor, a.y * factor}; }
  Point operator-() const { return {-x, -y}; }
  Point& operator+=(Point other) { return *this = *this + other; }
  Point& operator-=(Point other) { return *this = *this - other; }
  float length() const { return std::hypot(x, y); }
  bool operator==(const Point&) const = default;
};

struct Size {
  float width = 0, height = 0;
  friend Size operator*(Size a, float factor) { return {a.width * factor, a.height * factor}; }
  bool operator==(const Size&) const = default;
};

template <class T>
struct Edges {
  T top{}, right{}, bottom{}, left{};
  static constexpr Edges all(T value) { return {value, value, value, value}; }
  bool operator==(const Edges&) const = default;
};

template <class T>
struct Corners {
  T top_left{}, top_right{}, bottom_right{}, bottom_left{};
  static constexpr Corners all(T value) { return {value, value, value, value}; }
  bool operator==(const Corners&) const = default;
};

/// A rectangle. Its left and top edges belong to it, its right and bottom edges do not.
struct Bounds {
  Point origin;
  Size size;

  static Bounds from_edges(float left, float top, float right, float bottom) {
    return {{left, top}, {right - left, bottom - top}};
  }

  float left() const { return origin.x; }
  float top() const { return origin.y; }
  float right() const { return origin.x + size.width; }
  float bottom() const { return origin.y + size.height; }
  Point center() const { return {origin.x + size.width / 2, origin.y + size.height / 2}; }
  Point bottom_right() const { return {right(), bottom()}; }
  bool is_empty() const { return !(size.width > 0 && size.height > 0); }

  bool contains(Point p) const {
    return p.x >= left() && p.x < right() && p.y >= top() && p.y < bottom();
  }
  bool intersects(const Bounds& other) const {
    return left() < other.right() && other.left() < right() && top() < other.bottom() &&
           other.top() < bottom();
  }
  /// The common part; where there is none its size is zero.
  Bounds intersect(const Bounds& other) const {
    float l = std::max(left(), other.left()), t = std::max(top(), other.top());
    return from_edges(l, t, std::max(l, std::min(right(), other.right())),
                      std::max(t, std::min(bottom(), other.bottom())));
  }
  /// The smallest rectangle around both; an empty one counts for nothing.
  Bounds unite(const Bounds& other) const {
    if (is_empty()) return other;
    if (other.is_empty()) return *this;
    return from_edges(std::min(left(), other.left()), std::min(top(), other.top()),
                      std::max(right(), other.right()), std::max(bottom(), other.bottom()));
  }
  Bounds expand(float by) const {
    return from_edges(left() - by, top() - by, right() + by, bottom() + by);
  }
  Bounds inset(const Edges<float>& by) const {
    return from_edges(left() + by.left, top() + by.top, right() - by.right, bottom() - by.bottom);
  }
  Bounds moved(Point by) const { return {origin + by, size}; }
  bool operator==(const Bounds&) const = default;
};

enum class Axis { Horizontal, Vertical };
enum class Corner { TopLeft, TopRight, BottomRight, BottomLeft };
/// Clockwise from the top, as window resizing counts them.
enum class ResizeEdge { Top, TopRight, Right, BottomRight, Bottom, BottomLeft, Left, TopLeft };

}  // namespace framework
