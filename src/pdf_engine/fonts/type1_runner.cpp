/*
 * Interprets the byte program of one letter and turns it into calls of the virtual drawing
 * functions. run() reads the bytes: numbers pile up on a stack, and commands take them from its
 * bottom through operand() or from its top through pop(). Parts and joined letters come back into
 * run(), so nested runs share the pen, the stack, the step count and the flags. What cannot be
 * followed clears is_plain_, which ends the loop of the integer runner but not that of the float
 * one.
 */
#include "pdf_engine/fonts/type1_runner.h"

#include <algorithm>
#include <cmath>

namespace pdf_editor::pdf::fonts {
namespace {

enum Code : int {
  HorizontalStem = 1,
  VerticalStem = 3,
  MoveUp = 4,
  Line = 5,
  FlatLine = 6,
  UprightLine = 7,
  Curve = 8,
  Close = 9,
  CallPart = 10,
  Return = 11,
  Rare = 12,
  Start = 13,
  End = 14,
  Move = 21,
  MoveRight = 22,
  UprightCurve = 30,  ///< that ends flat
  FlatCurve = 31,
  FirstNumber = 32
};

enum RareCode : int {
  Dots = 0,
  VerticalStems = 1,
  HorizontalStems = 2,
  Join = 6,
  StartAnywhere = 7,
  Divide = 12,
  CallOther = 16,
  TakeAnswer = 17,
  SetPoint = 33
};

constexpr int farthest = INT16_MAX;

// Cuts fractions off: 229376 parts are 3.5 units and give 3. Clamping comes before the cast
// because a float outside the range of int has no defined conversion.
template <class Number>
int whole(Number value) {
  const auto units = static_cast<double>(value / Type1Runner<Number>::one);
  return static_cast<int>(std::fmax(INT32_MIN, std::fmin(units, INT32_MAX)));
}

}  // namespace

template <class Number>
void Type1Runner<Number>::run(std::string_view program) {
  constexpr int deepest = 10;
  constexpr size_t most_steps = 100'000;  // parts may call each other again and again
  if (depth_ == deepest) {
    is_plain_ = false;
    return;
  }
  ++depth_;
  size_t at = 0;
  const auto next = [&] { return at < program.size() ? static_cast<uint8_t>(program[at++]) : 0; };
  // End sets is_done_ and so stops all nested runs, while Return below leaves only the current
  // one.
  while (at < program.size() && !is_done_ && (is_plain_ || !std::is_integral_v<Number>)) {
    // steps_ is never set back, so the limit holds for a letter together with its parts.
    if (++steps_ >= most_steps) {
      is_plain_ = false;
      break;
    }
    const int code = next();
    if (code == Return) break;
    if (code >= FirstNumber) {
      push(static_cast<Number>(type1_number(code, next)) * one);
    } else if (code == CallPart) {
      call_part();
    } else if (code == Rare) {
      run_rare(next());
    } else {
      run_one(code);
      // A command uses up the whole stack. After a part or a rare code nothing is cleared here,
      // since operands may have to outlive them.
      stack_.clear();
    }
  }
  --depth_;
}

template <class Number>
void Type1Runner<Number>::push(Number value) {
  constexpr size_t most = 100;
  if (stack_.size() < most)
    stack_.push_back(value);
  else
    is_plain_ = false;
}

template <class Number>
Number Type1Runner<Number>::pop() {
  if (stack_.empty()) return 0;
  const Number value = stack_.back();
  stack_.pop_back();
  return value;
}

template <class Number>
int Type1Runner<Number>::pop_whole() {
  return whole(pop());
}

template <class Number>
void Type1Runner<Number>::go_to(Point to) {
  at_ = to;
  // The integer runner stops at the next code once a coordinate reaches 32767 units, which keeps
  // its positions far from overflow.
  is_plain_ &= std::max(std::abs(at_.x), std::abs(at_.y)) < farthest * one;
}

template <class Number>
void Type1Runner<Number>::move(Point by) {
  go_to(at_ + by);
  is_open_ = true;
  // Between StartFlatCurve and EndFlatCurve a move only notes a point; the pen still advances, so
  // the points are absolute.
  if (is_flat_curve_)
    flat_curve_.push_back(at_);
  else
    move_to(at_);
}

template <class Number>
void Type1Runner<Number>::line(Point by) {
  go_to(at_ + by);
  is_plain_ &= is_open_;
  line_to(at_);
}

template <class Number>
void Type1Runner<Number>::curve(Point first, Point second, Point third) {
  first = at_ + first, second = first + second;
  go_to(second + third);
  is_plain_ &= is_open_;
  curve_to(first, second, at_);
}

template <class Number>
void Type1Runner<Number>::stem(bool is_vertical, size_t i) {
  add_stem(is_vertical, (is_vertical ? origin_.x : origin_.y) + operand(i), operand(i + 1));
}

template <class Number>
void Type1Runner<Number>::advance(Number width) {
  advance_ = width;
  set_advance(width);
}

template <class Number>
void Type1Runner<Number>::call_part() {
  const int part = pop_whole();
  if (part >= 0 && part < std::ssize(font_.parts()))
    run(font_.parts()[static_cast<size_t>(part)]);
  else
    is_plain_ = false;
}

template <class Number>
void Type1Runner<Number>::run_one(int code) {
  switch (code) {
    case HorizontalStem:
    case VerticalStem:
      return stem(code == VerticalStem, 0);
    case MoveUp:
      return move({0, operand(0)});
    case Line:
      return line({operand(0), operand(1)});
    case FlatLine:
      return line({operand(0), 0});
    case UprightLine:
      return line({0, operand(0)});
    case Curve:
      return curve({operand(0), operand(1)}, {operand(2), operand(3)}, {operand(4), operand(5)});
    case Close:
      is_open_ = false;
      return close();
    case Start:
      // offset_ is zero until join_letters sets it for an accent. The origin is kept apart from
      // the pen because stems and accents are measured from it.
      at_ = origin_ = {offset_.x + operand(0), offset_.y};
      return advance(operand(1));
    case End:
      is_done_ = true;
      return;
    case Move:
      return move({operand(0), operand(1)});
    case MoveRight:
      return move({operand(0), 0});
    case UprightCurve:
      return curve({0, operand(0)}, {operand(1), operand(2)}, {operand(3), 0});
    case FlatCurve:
      return curve({operand(0), 0}, {operand(1), operand(2)}, {0, operand(3)});
    default:
      is_plain_ = false;
  }
}

template <class Number>
void Type1Runner<Number>::run_rare(int code) {
  switch (code) {
    case Divide:
      return divide();
    case CallOther:
      return call_other();
    case TakeAnswer:
      push(answers_.empty() ? 0 : answers_.back());
      if (!answers_.empty()) answers_.pop_back();
      return;
    case Join:
      return join_letters();
    case VerticalStems:
    case HorizontalStems:
      for (const size_t i : {0, 2, 4}) stem(code == VerticalStems, i);
      break;
    case StartAnywhere:  // for letters that lead upwards
      at_ = {operand(0), operand(1)};
      advance(operand(2));
      is_plain_ = false;
      break;
    case Dots:      // a hint of old
    case SetPoint:  // where a flat curve ended
      break;
    default:
      is_plain_ = false;
  }
  stack_.clear();
}

template <class Number>
void Type1Runner<Number>::divide() {
  const Number by = pop(), value = pop();
  is_plain_ &= by != 0;
  if constexpr (std::is_integral_v<Number>) {
    // Both numbers carry the factor 65536, which cancels, so the quotient is scaled again: 7 / 2
    // is 458752 / 131072 = 3.5 and is pushed as 229376.
    const double result = by != 0 ? static_cast<double>(value) / static_cast<double>(by) : 0;
    is_plain_ &= std::abs(result) < farthest;
    push(is_plain_ ? std::llround(result * one) : 0);
  } else {
    push(by != 0 ? value / by : 0);
  }
}

/// A letter and its accent.
template <class Number>
void Type1Runner<Number>::join_letters() {
  // The Start of each letter overwrites advance_ and origin_, so the width and the accent's place
  // are worked out first. With the origin at 50 and operands 40 and 210, the offset is 50 + 210 -
  // 40 = 220; an accent whose own Start says 40 then begins at 260.
  const Number width = advance_;
  const Point accent{origin_.x + operand(1) - operand(0), origin_.y + operand(2)};
  const std::string* programs[] = {font_.standard_letter(whole(operand(3))),
                                   font_.standard_letter(whole(operand(4)))};
  for (const std::string* program : programs) {
    offset_ = program == programs[0] ? Point() : accent;
    start_stems();
    stack_.clear();
    // The End of the first letter would otherwise keep the second from running. A missing letter,
    // or one without End, leaves this false and the result not plain.
    is_done_ = false;
    if (program) run(*program);
    is_plain_ &= is_done_;
  }
  advance(width);
  is_done_ = true;
}

/// Programs outside the font: flat curves, which coarse screens show as lines, and hints.
template <class Number>
void Type1Runner<Number>::call_other() {
  enum : int { EndFlatCurve, StartFlatCurve, AddPoint, ChangeStems };
  constexpr int most = 100;
  const int which = pop_whole(), count = pop_whole();
  is_plain_ &= count >= 0 && count <= std::ssize(stack_) && which >= 0 && which <= ChangeStems;
  answers_.clear();
  // Popping turns the order round: of 7 8 with count 2, answers_ holds 8 7, and TakeAnswer gives 7
  // first. With 7 1 3 on the stack, ChangeStems hands back 7, which CallPart can then run.
  for (int i = 0; i < std::min(count, most); ++i) answers_.push_back(pop());
  if (which == StartFlatCurve) is_flat_curve_ = true, flat_curve_.clear();
  if (which == ChangeStems) start_stems();
  if (which != EndFlatCurve) return;
  // Seven moves make two curves, from points 1 to 3 and 4 to 6; the moves have already brought the
  // pen to point 6.
  is_flat_curve_ = false;
  // The first point is only there to measure from.
  if (flat_curve_.size() == 7)
    for (const size_t i : {1, 4}) curve_to(flat_curve_[i], flat_curve_[i + 1], flat_curve_[i + 2]);
  else
    is_plain_ = false;
}

// The members are defined only here, so a further Number type needs its own line to link.
template class Type1Runner<float>;
template class Type1Runner<int64_t>;

}  // namespace pdf_editor::pdf::fonts
