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
  class Pen;
  std::map<std::string, std::string, std::less<>> letters_;
  std::vector<std::string> parts_;  ///< that several letters share
  float scale_ = 0.001f;
};

}  // namespace pdf_editor::pdf::fonts
