#include "ui/number_text.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "foundation/read_number.h"

namespace ui {

std::string format_value(double value, unsigned decimals) {
  std::string text = fmt::format("{:.{}f}", value, decimals);
  if (text.find('.') != std::string::npos) {
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
  }
  return text == "-0" ? "0" : text;
}

namespace {

/// Reads a sum from left to right.
class Sum {
 public:
  Sum(std::string_view text, double current) : rest_(text), current_(current) {}

  std::optional<double> read() {
    auto value = expression();
    if (!value || !rest_.empty() || !std::isfinite(*value)) return std::nullopt;
    return value;
  }

 private:
  static constexpr int kDeepest = 16;

  bool take(std::string_view sign) {
    if (!rest_.starts_with(sign)) return false;
    rest_.remove_prefix(sign.size());
    return true;
  }

  std::optional<double> expression() {
    auto value = term();
    while (value) {
      double sign = take("+") ? 1 : take("-") ? -1 : 0;
      if (sign == 0) break;
      auto next = term();
      if (!next) return std::nullopt;
      *value += sign * *next;
    }
    return value;
  }

  std::optional<double> term() {
    auto value = factor();
    while (value) {
      bool divides = take("/");
      if (!divides && !take("*") && !take("x") && !take("×")) break;
      auto next = factor();
      if (!next || (divides && *next == 0)) return std::nullopt;
      *value = divides ? *value / *next : *value * *next;
    }
    return value;
  }

  std::optional<double> factor() {
    if (++depth_ > kDeepest) return std::nullopt;
    std::optional<double> value;
    if (take("(")) {
      value = expression();
      if (!take(")")) return std::nullopt;
    } else if (take("+")) {
      value = factor();
    } else if (take("-")) {
      value = factor();
      if (value) value = -*value;
    } else {
      value = number();
    }
    --depth_;
    if (value && take("%")) *value *= current_ / 100;
    return value;
  }

  std::optional<double> number() {
    std::string_view digits = rest_.substr(0, rest_.find_first_not_of("0123456789."));
    const auto value = foundation::read_number<double>(digits);
    if (value) rest_.remove_prefix(digits.size());
    return value;
  }

  std::string_view rest_;
  double current_;
  int depth_ = 0;
};

}  // namespace

std::optional<double> parse_value(std::string_view typed, double current, std::string_view unit) {
  std::string text;
  for (size_t i = 0; i < typed.size(); ++i) {
    // Blanks say nothing, whichever they are.
    if (typed.substr(i).starts_with("\u00a0") || typed.substr(i).starts_with("\u2009")) {
      i += typed[i] == '\xc2' ? 1 : 2;
      continue;
    }
    char it = typed[i];
    if (std::string_view(" \t\r\n").find(it) != std::string_view::npos) continue;
    text += it == ',' ? '.' : it >= 'A' && it <= 'Z' ? static_cast<char>(it + 32) : it;
  }
  if (text.empty() || text.size() > 64) return std::nullopt;
  if (!unit.empty() && unit != "%" && text.ends_with(unit)) text.resize(text.size() - unit.size());
  if (text.starts_with('*') || text.starts_with('/')) text = fmt::format("{}{}", current, text);
  return Sum(text, current).read();
}

}  // namespace ui
