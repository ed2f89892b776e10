#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pdf_engine/fonts/letter_shape.h"

namespace pdf_editor::pdf::fonts {

/// What the simple cipher of a Type 1 font hides: its letters, and what they share.
std::string type1_private_part(std::string_view font);

/// The cipher itself, with the meaningless bytes that stand in front.
std::string type1_decipher(std::string_view bytes, uint32_t key);
std::string type1_encipher(std::string_view clear, uint32_t key);

/// The number that a letter's program says with a code from 32 on; `next` gives its further bytes.
template <class Next>
int32_t type1_number(int code, Next next) {
  if (code < 247) return code - 139;
  if (code < 251) return (code - 247) * 256 + next() + 108;
  if (code < 255) return -(code - 251) * 256 - next() - 108;
  uint32_t whole = 0;
  for (int i = 0; i < 4; ++i) whole = whole << 8 | static_cast<uint32_t>(next());
  return static_cast<int32_t>(whole);
}

/// Draws the letters of a Type 1 font.
class Type1Letters {
 public:
  static std::optional<Type1Letters> read(std::string_view font);
  LetterShape letter(std::string_view name) const;
  /// What draws each letter, in the clear, and the parts that several of them share.
  const auto& programs() const { return letters_; }
  const std::vector<std::string>& parts() const { return parts_; }
  /// The program of the letter that the standard encoding has there; null when it is missing.
  const std::string* standard_letter(int64_t code) const;
  /// Both have the same letters.
  bool looks_like(const Type1Letters& other) const;

 private:
  std::map<std::string, std::string, std::less<>> letters_;
  std::vector<std::string> parts_;  ///< that several letters share
  float scale_ = 0.001f;
};

}  // namespace pdf_editor::pdf::fonts
