#include "pdf_engine/content/marks/text_look.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "foundation/trim.h"
#include "pdf_engine/content/lexer.h"
#include "pdf_engine/pdf/text_string.h"

namespace pdf_editor::content::marks {

using foundation::trimmed;
using pdf::Dictionary;
using pdf::Reader;

namespace {

std::string lower(std::string_view text) {
  std::string result(text);
  for (char& letter : result)
    if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
  return result;
}

/// "12pt", "16px", "12"
std::optional<float> read_size(std::string_view text) {
  const std::string value(text);
  char* end = nullptr;
  const float number = std::strtof(value.c_str(), &end);
  if (end == value.c_str() || !(number > 0)) return std::nullopt;
  const std::string_view unit = trimmed(std::string_view(end));
  if (unit == "px") return number * 0.75f;
  if (unit.empty() || unit == "pt") return number;
  return std::nullopt;
}

/// "#FF8000", "#f80", "rgb(255, 128, 0)"
std::optional<Rgb> read_web_colour(std::string_view text) {
  std::vector<double> parts;
  if (text.starts_with('#') && (text.size() == 4 || text.size() == 7)) {
    const size_t digits = text.size() / 3;
    for (size_t i = 0; i < 3; ++i) {
      const std::string part(text.substr(1 + i * digits, digits));
      parts.push_back(std::strtod(("0x" + part + (digits == 1 ? part : "")).c_str(), nullptr));
    }
  } else if (text.starts_with("rgb(")) {
    const std::string numbers(text.substr(4));
    for (const char* at = numbers.c_str(); parts.size() < 3; ++at) {
      char* end = nullptr;
      parts.push_back(std::strtod(at, &end));
      if (end == at || (*end != ',' && parts.size() < 3)) return std::nullopt;
      at = end;
    }
  }
  if (parts.size() != 3) return std::nullopt;
  for (double& part : parts) part = std::clamp(part / 255, 0., 1.);
  return colour_of(parts);
}

void set_family(TextLook& look, std::string_view families) {
  std::string first(trimmed(families.substr(0, families.find(','))));
  std::erase_if(first, [](char it) { return it == '\'' || it == '"'; });
  if (first.empty()) return;
  const auto named = pdf::fonts::classify_font_name(first);
  look.font.generic = named.generic;
  look.font.bold |= named.bold;
  look.font.italic |= named.italic;
}

/// "italic bold 12.0pt Helvetica,sans-serif", also with the size behind the family
void read_font(std::string_view value, TextLook& look) {
  std::string family;
  look.font.bold = look.font.italic = false;
  for (std::string_view rest = value; !rest.empty();) {
    const size_t end = std::min(rest.find(' '), rest.size());
    const std::string_view word = rest.substr(0, end);
    rest.remove_prefix(std::min(end + 1, rest.size()));
    if (word == "bold") {
      look.font.bold = true;
    } else if (word == "italic" || word == "oblique") {
      look.font.italic = true;
    } else if (const auto size = read_size(word.substr(0, word.find('/')))) {
      look.size = *size;
    } else if (word != "normal") {
      family += (family.empty() ? "" : " ") + std::string(word);
    }
  }
  set_family(look, family);
}

void read_style(std::string_view style, TextLook& look) {
  while (!style.empty()) {
    const size_t end = std::min(style.find(';'), style.size());
    const std::string_view property = style.substr(0, end);
    style.remove_prefix(std::min(end + 1, style.size()));
    const size_t colon = property.find(':');
    if (colon == property.npos) continue;
    const std::string name = lower(trimmed(property.substr(0, colon)));
    const std::string_view value = trimmed(property.substr(colon + 1));
    const std::string word = lower(value);
    if (name == "font") read_font(value, look);
    if (name == "font-size") look.size = read_size(word).value_or(look.size);
    if (name == "font-family") set_family(look, value);
    if (name == "font-weight") look.font.bold = word == "bold" || std::atoi(word.c_str()) >= 600;
    if (name == "font-style") look.font.italic = word == "italic" || word == "oblique";
    if (name == "color") look.colour = read_web_colour(word).value_or(look.colour);
    if (name == "text-align")
      look.alignment = word == "center"  ? Alignment::Centre
                       : word == "right" ? Alignment::Right
                                         : Alignment::Left;
  }
}

/// The styles of all elements around the first letter.
void read_rich_text(std::string_view text, TextLook& look) {
  for (size_t at = 0; at < text.size(); ++at) {
    if (text[at] != '<') {
      if (static_cast<unsigned char>(text[at]) > ' ') return;
      continue;
    }
    const size_t end = std::min(text.find('>', at), text.size());
    const std::string_view tag = text.substr(at, end - at);
    if (tag == "<b") look.font.bold = true;
    if (tag == "<i") look.font.italic = true;
    if (const size_t style = tag.find("style="); style != tag.npos && style + 7 < tag.size()) {
      const size_t start = style + 7;
      read_style(tag.substr(start, tag.find(tag[start - 1], start) - start), look);
    }
    at = end;
  }
}

/// What "a b c d" make of a direction.
struct Turn {
  double a = 1, b = 0, c = 0, d = 1;
  Turn then(const Turn& next) const {
    return {a * next.a + b * next.c, a * next.b + b * next.d, c * next.a + d * next.c,
            c * next.b + d * next.d};
  }
};

/// The way in which the first text runs, in the space of the page.
std::optional<Turn> way_of_text(const Reader& reader, const Dictionary& annotation) {
  const auto look = normal_appearance(reader, annotation);
  const auto content = look ? reader.stream_data(*look)
                            : Result<pdf::SourceBytes, pdf::ReadError>(pdf::SourceBytes());
  const auto tokens = content ? lexer::tokenize(*content) : std::nullopt;
  if (!tokens) return std::nullopt;
  const auto turn_of = [](const std::vector<double>& numbers) {
    const size_t first = numbers.size() - 6;
    return Turn{numbers[first], numbers[first + 1], numbers[first + 2], numbers[first + 3]};
  };
  Turn now, text;
  std::vector<Turn> kept;
  std::vector<double> numbers;
  for (const lexer::Token& token : *tokens) {
    if (token.kind == lexer::Token::Kind::Number) numbers.push_back(token.number);
    if (token.kind != lexer::Token::Kind::Operator) continue;
    const bool is_matrix = numbers.size() >= 6;
    if (token.text == "q") kept.push_back(now);
    if (token.text == "Q" && !kept.empty()) now = kept.back(), kept.pop_back();
    if (token.text == "cm" && is_matrix) now = turn_of(numbers).then(now);
    if (token.text == "BT") text = {};
    if (token.text == "Tm" && is_matrix) text = turn_of(numbers);
    if (token.text == "Tj" || token.text == "TJ" || token.text == "'" || token.text == "\"") {
      const auto matrix = pdf::read_numbers(reader, reader.resolve(*look->dictionary(), "Matrix"));
      return text.then(now).then(matrix && matrix->size() == 6 ? turn_of(*matrix) : Turn());
    }
    numbers.clear();
  }
  return std::nullopt;
}

}  // namespace

TextLook look_of_text(const Reader& reader, const Dictionary& annotation) {
  const auto text_of = [&](const char* key) {
    const auto value = reader.resolve(annotation, key);
    return value.string() ? *value.string() : std::string();
  };
  const DefaultAppearance simple = read_default_appearance(text_of("DA"));
  TextLook look{.size = simple.size,
                .font = pdf::fonts::classify_font_name(simple.font),
                .colour = simple.colour};
  read_style(pdf::decode_text_string(text_of("DS")), look);
  read_rich_text(pdf::decode_text_string(text_of("RC")), look);
  return look;
}

ShownPage page_for_text(const Reader& reader, const Dictionary& annotation, const ShownPage& page) {
  const auto way = way_of_text(reader, annotation);
  if (!way) return page;
  const Point start = page.to_shown(0, 0), end = page.to_shown(way->a, way->b);
  const double angle = std::atan2(end.y - start.y, end.x - start.x);
  return page.turned(-static_cast<int>(std::lround(angle / std::acos(0.))));
}

}  // namespace pdf_editor::content::marks
