#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace pdf_editor::convert::html {

struct Attribute {
  std::string name, value;
};

struct Token {
  enum class Kind : uint8_t { Start, End, Text };
  Kind kind;
  std::string name;  ///< of the element, in small letters; or the text
  std::vector<Attribute> attributes = {};
  bool self_closing = false;

  std::string_view attribute(std::string_view name) const;
  bool has(std::string_view name) const;
};

/// Calls `use` for each tag and text until it answers false. Comments, scripts and styles are left
/// out.
void each_token(std::string_view page, const std::function<bool(const Token&)>& use);

enum class Place : bool { Text, Attribute };
/// "&amp;" is "&". What means nothing stays as it is.
std::string decode_entities(std::string_view text, Place place = Place::Text);

}  // namespace pdf_editor::convert::html
