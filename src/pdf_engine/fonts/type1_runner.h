#pragma once

#include <cstdint>
#include <string_view>
#include <type_traits>
#include <vector>

#include "pdf_engine/fonts/type1.h"

namespace pdf_editor::pdf::fonts {

/// Follows the program of one letter of a Type 1 font and tells what it does. What makes no sense
/// is passed over.
///
/// `Number` is `float`, for units of the letter's grid, or `int64_t`, for parts of them: 65536 are
/// one unit. With these, it stops at what is not plain.
template <class Number>
class Type1Runner {
 public:
  static constexpr Number one = std::is_integral_v<Number> ? 0x10000 : 1;

  explicit Type1Runner(const Type1Letters& font) : font_(font) {}
  virtual ~Type1Runner() = default;
  Type1Runner(const Type1Runner&) = delete;
  Type1Runner& operator=(const Type1Runner&) = delete;

  void run(std::string_view program);
  /// The letter is whole, and nothing was passed over or is only known to Type 1 fonts.
  bool was_plain() const { return is_done_ && is_plain_; }

 protected:
  struct Point {
    Number x = 0, y = 0;
    Point operator+(Point by) const { return {x + by.x, y + by.y}; }
  };

 private:
  virtual void move_to(Point to) = 0;
  virtual void line_to(Point to) = 0;
  virtual void curve_to(Point first, Point second, Point to) = 0;
  virtual void close() {}
  virtual void set_advance(Number advance) = 0;
  /// An edge or a stroke that should fall on whole pixels.
  virtual void add_stem(bool /*is_vertical*/, Number /*at*/, Number /*width*/) {}
  /// Those that follow count in place of those before.
  virtual void start_stems() {}

  void push(Number value);
  Number pop();
  int pop_whole();
  Number operand(size_t i) const { return i < stack_.size() ? stack_[i] : 0; }
  void go_to(Point to);
  void move(Point by);
  void line(Point by);
  void curve(Point first, Point second, Point third);
  void stem(bool is_vertical, size_t i);
  void advance(Number width);
  void call_part();
  void run_one(int code);
  void run_rare(int code);
  void divide();
  void join_letters();
  void call_other();

  const Type1Letters& font_;
  std::vector<Number> stack_, answers_;
  std::vector<Point> flat_curve_;
  Point at_, origin_, offset_;
  Number advance_ = 0;
  size_t steps_ = 0;
  int depth_ = 0;
  bool is_flat_curve_ = false, is_open_ = false, is_done_ = false, is_plain_ = true;
};

extern template class Type1Runner<float>;
extern template class Type1Runner<int64_t>;

}  // namespace pdf_editor::pdf::fonts
