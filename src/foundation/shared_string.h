#pragma once

#include <fmt/format.h>

#include <compare>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace foundation {

/// Immutable UTF-8 text that is cheap to copy and may be shared between threads.
/// A string literal is kept as it is; any other text is copied once.
class SharedString {
 public:
  SharedString() = default;
  template <size_t N>
  SharedString(const char (&literal)[N]) : view_(literal, N - 1) {}
  template <size_t N>
  SharedString(char (&buffer)[N]) : SharedString(std::string(buffer)) {}
  SharedString(std::string text) {
    if (text.empty()) return;
    auto owned = std::make_shared<const std::string>(std::move(text));
    view_ = *owned;
    owner_ = std::move(owned);
  }
  SharedString(std::string_view text) : SharedString(std::string(text)) {}

  /// `text` is kept as it is: it must live as long as the program.
  static SharedString from_static(std::string_view text) {
    SharedString result;
    result.view_ = text;
    return result;
  }

  std::string_view view() const { return view_; }
  operator std::string_view() const { return view_; }
  std::string str() const { return std::string(view_); }
  bool empty() const { return view_.empty(); }
  size_t size() const { return view_.size(); }

  friend bool operator==(const SharedString& a, const SharedString& b) {
    return a.view_ == b.view_;
  }
  friend auto operator<=>(const SharedString& a, const SharedString& b) {
    return a.view_ <=> b.view_;
  }
  friend bool operator==(const SharedString& a, std::string_view b) { return a.view_ == b; }
  friend bool operator==(const SharedString& a, const std::string& b) { return a.view_ == b; }
  template <size_t N>
  friend bool operator==(const SharedString& a, const char (&b)[N]) {
    return a.view_ == std::string_view(b, N - 1);
  }

 private:
  std::string_view view_;
  std::shared_ptr<const void> owner_;
};

}  // namespace foundation

using foundation::SharedString;

template <>
struct std::hash<SharedString> {
  size_t operator()(const SharedString& text) const {
    return std::hash<std::string_view>()(text.view());
  }
};

template <>
struct fmt::formatter<SharedString> : fmt::formatter<std::string_view> {
  auto format(const SharedString& text, fmt::format_context& context) const {
    return fmt::formatter<std::string_view>::format(text.view(), context);
  }
};
