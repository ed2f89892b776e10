#pragma once

#include <cstring>
#include <memory>
#include <string>
#include <string_view>

namespace platform {

/// Overwrites a text and all the room that it has.
inline void wipe(std::string& text) {
  text.resize(text.capacity());
  ::explicit_bzero(text.data(), text.size());
  text.clear();
}

/// A PIN or a password: overwritten before its memory goes back. Copies share one buffer.
class Secret {
 public:
  Secret() = default;
  explicit Secret(std::string_view text) : size_(text.size()) {
    if (text.empty()) return;
    bytes_ = std::shared_ptr<char[]>(new char[size_], [size = size_](char* bytes) {
      ::explicit_bzero(bytes, size);
      delete[] bytes;
    });
    std::memcpy(bytes_.get(), text.data(), size_);
  }

  /// Leaves `text` empty and its memory overwritten.
  static Secret take(std::string& text) {
    Secret secret{std::string_view(text)};
    wipe(text);
    return secret;
  }

  std::string_view view() const { return {bytes_.get(), size_}; }
  bool empty() const { return size_ == 0; }
  friend bool operator==(const Secret& a, const Secret& b) { return a.view() == b.view(); }

 private:
  std::shared_ptr<char[]> bytes_;
  size_t size_ = 0;
};

}  // namespace platform

using platform::Secret;
