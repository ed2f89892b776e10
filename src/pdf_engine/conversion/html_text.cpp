/*
 * Cuts a web page into start tags, end tags and texts, and hands them to a callback one after
 * another. The scan keeps two positions: where it is, and where the text not yet handed over
 * begins. A tag first sends off the text before it, then both positions move behind the tag. Start
 * tags are read into a lower-case name and attributes, and entities are decoded in attribute
 * values and texts alike. Broken markup is no error: whatever is left open runs to the end of the
 * page.
 */
#include "pdf_engine/conversion/html_text.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>

#include "foundation/ascii.h"
#include "foundation/lower_case.h"
#include "foundation/utf8.h"

namespace pdf_editor::convert::html {
using foundation::is_digit;
using foundation::is_space;

namespace {

bool is_letter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}
// The map is built at the first call and never deleted, so it stays usable while other static
// objects are destroyed. Spaces of special widths become plain ones, and the invisible joiners and
// direction marks all become 0x200b.
const std::unordered_map<std::string_view, uint32_t>& names() {
  static const auto* all = [] {
    auto* map = new std::unordered_map<std::string_view, uint32_t>{
        {"lt", '<'},        {"LT", '<'},        {"gt", '>'},        {"GT", '>'},
        {"amp", '&'},       {"AMP", '&'},       {"quot", '"'},      {"QUOT", '"'},
        {"apos", '\''},     {"le", 0x2264},     {"ge", 0x2265},     {"ne", 0x2260},
        {"OElig", 0x152},   {"oelig", 0x153},   {"Scaron", 0x160},  {"scaron", 0x161},
        {"Yuml", 0x178},    {"Zcaron", 0x17d},  {"zcaron", 0x17e},  {"Ccaron", 0x10c},
        {"ccaron", 0x10d},  {"Odblac", 0x150},  {"odblac", 0x151},  {"Udblac", 0x170},
        {"udblac", 0x171},  {"fnof", 0x192},    {"circ", 0x2c6},    {"tilde", 0x2dc},
        {"ensp", ' '},      {"emsp", ' '},      {"thinsp", ' '},    {"zwnj", 0x200b},
        {"zwj", 0x200b},    {"lrm", 0x200b},    {"rlm", 0x200b},    {"ndash", 0x2013},
        {"mdash", 0x2014},  {"lsquo", 0x2018},  {"rsquo", 0x2019},  {"sbquo", 0x201a},
        {"ldquo", 0x201c},  {"rdquo", 0x201d},  {"bdquo", 0x201e},  {"dagger", 0x2020},
        {"Dagger", 0x2021}, {"bull", 0x2022},   {"hellip", 0x2026}, {"permil", 0x2030},
        {"prime", 0x2032},  {"lsaquo", 0x2039}, {"rsaquo", 0x203a}, {"euro", 0x20ac},
        {"trade", 0x2122},  {"larr", 0x2190},   {"uarr", 0x2191},   {"rarr", 0x2192},
        {"darr", 0x2193},   {"minus", 0x2212},  {"infin", 0x221e},  {"check", 0x2713}};
    // The order is the value: an entry's index is added to 0xa0, so "copy" at index 9 is 0xa9.
    // Leaving out or moving a name would shift those behind it.
    constexpr std::string_view latin[] = {
        "nbsp",   "iexcl",  "cent",   "pound",  "curren", "yen",    "brvbar", "sect",   "uml",
        "copy",   "ordf",   "laquo",  "not",    "shy",    "reg",    "macr",   "deg",    "plusmn",
        "sup2",   "sup3",   "acute",  "micro",  "para",   "middot", "cedil",  "sup1",   "ordm",
        "raquo",  "frac14", "frac12", "frac34", "iquest", "Agrave", "Aacute", "Acirc",  "Atilde",
        "Auml",   "Aring",  "AElig",  "Ccedil", "Egrave", "Eacute", "Ecirc",  "Euml",   "Igrave",
        "Iacute", "Icirc",  "Iuml",   "ETH",    "Ntilde", "Ograve", "Oacute", "Ocirc",  "Otilde",
        "Ouml",   "times",  "Oslash", "Ugrave", "Uacute", "Ucirc",  "Uuml",   "Yacute", "THORN",
        "szlig",  "agrave", "aacute", "acirc",  "atilde", "auml",   "aring",  "aelig",  "ccedil",
        "egrave", "eacute", "ecirc",  "euml",   "igrave", "iacute", "icirc",  "iuml",   "eth",
        "ntilde", "ograve", "oacute", "ocirc",  "otilde", "ouml",   "divide", "oslash", "ugrave",
        "uacute", "ucirc",  "uuml",   "yacute", "thorn",  "yuml"};
    for (uint32_t i = 0; i < std::size(latin); ++i) map->emplace(latin[i], 0xa0 + i);
    return map;
  }();
  return *all;
}

/// What windows-1252 has at 0x80 to 0x9f: pages name these by their bytes.
constexpr uint16_t windows[] = {0x20ac, 0x81,   0x201a, 0x192,  0x201e, 0x2026, 0x2020, 0x2021,
                                0x2c6,  0x2030, 0x160,  0x2039, 0x152,  0x8d,   0x17d,  0x8f,
                                0x90,   0x2018, 0x2019, 0x201c, 0x201d, 0x2022, 0x2013, 0x2014,
                                0x2dc,  0x2122, 0x161,  0x203a, 0x153,  0x9d,   0x17e,  0x178};

/// Where its ">" is. Only a value has quotes around it; a stray one must not hide the text behind.
size_t end_of_start_tag(std::string_view page, size_t at) {
  // The last character that was no space tells whether a quote follows "=" and so opens a value. A
  // ">" inside such a value does not end the tag. Without an end the result is the size of the
  // page.
  char quote = '\0', before = '\0';
  for (; at < page.size() && (quote || page[at] != '>'); ++at) {
    const char c = page[at];
    if (quote ? c == quote : before == '=' && (c == '"' || c == '\'')) quote = quote ? '\0' : c;
    if (!is_space(c)) before = c;
  }
  return at;
}

// Takes what stands between the angle brackets. Spaces and slashes separate attributes, except
// inside a value.
Token read_start_tag(std::string_view inside) {
  Token token{Token::Kind::Start, {}};
  token.self_closing = inside.ends_with('/');
  size_t at = 0;
  while (at < inside.size() && !is_space(inside[at]) && inside[at] != '/') ++at;
  token.name = foundation::lower_case(inside.substr(0, at));
  while (at < inside.size()) {
    if (is_space(inside[at]) || inside[at] == '/') {
      ++at;
      continue;
    }
    const size_t start = at;
    while (at < inside.size() && !is_space(inside[at]) && inside[at] != '=' && inside[at] != '/')
      ++at;
    Attribute attribute{foundation::lower_case(inside.substr(start, at - start)), {}};
    // Looks past spaces for "=" without moving on, since in "checked name=x" the next word is an
    // attribute of its own. One without "=" is kept with an empty value.
    size_t next = at;
    while (next < inside.size() && is_space(inside[next])) ++next;
    if (next < inside.size() && inside[next] == '=') {
      at = next + 1;
      while (at < inside.size() && is_space(inside[at])) ++at;
      std::string_view value;
      if (at < inside.size() && (inside[at] == '"' || inside[at] == '\'')) {
        // A quote that is never closed takes the rest of the tag. The position may then lie one
        // behind the end, which the loops allow for.
        const size_t end = std::min(inside.find(inside[at], at + 1), inside.size());
        value = inside.substr(at + 1, end - at - 1);
        at = end + 1;
      } else {
        const size_t begin = at;
        while (at < inside.size() && !is_space(inside[at])) ++at;
        value = inside.substr(begin, at - begin);
      }
      attribute.value = decode_entities(value, Place::Attribute);
    } else if (at == start) {
      ++at;
      continue;
    }
    token.attributes.push_back(std::move(attribute));
  }
  return token;
}

}  // namespace

// Gives the first of several attributes with the same name. Missing and empty look alike here;
// has() tells them apart. The view is valid as long as the token.
std::string_view Token::attribute(std::string_view wanted) const {
  auto found = std::ranges::find(attributes, wanted, &Attribute::name);
  return found == attributes.end() ? std::string_view() : found->value;
}
bool Token::has(std::string_view wanted) const {
  return std::ranges::find(attributes, wanted, &Attribute::name) != attributes.end();
}

// Goes through the text once, so what was decoded is not decoded again: "&amp;lt;" becomes "&lt;"
// and stays that.
std::string decode_entities(std::string_view text, Place place) {
  std::string result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size();) {
    if (text[i] != '&') {
      result += text[i++];
      continue;
    }
    size_t end = i + 1;
    while (end < text.size() && (is_letter(text[end]) || is_digit(text[end]) || text[end] == '#'))
      ++end;
    const std::string_view name = text.substr(i + 1, end - i - 1);
    const bool is_closed = end < text.size() && text[end] == ';';
    std::optional<uint32_t> character;
    if (name.starts_with('#')) {
      const bool hex = name.size() > 1 && (name[1] == 'x' || name[1] == 'X');
      const std::string_view digits = name.substr(hex ? 2 : 1);
      uint32_t value = 0;
      auto [stop, error] =
          std::from_chars(digits.data(), digits.data() + digits.size(), value, hex ? 16 : 10);
      // The digits must be a number to the last one and fit into 32 bits, or the text stays as
      // written. From 0x80 to 0x9f the table decides: "&#146;" is 0x92, entry 18, the quote
      // 0x2019.
      if (error == std::errc() && stop == digits.data() + digits.size() && !digits.empty())
        character = value >= 0x80 && value < 0xa0 ? windows[value - 0x80] : value;
    } else if (auto found = names().find(name); found != names().end()) {
      // In an address, "&copy=2" is no sign.
      const bool is_address =
          place == Place::Attribute && !is_closed && end < text.size() && text[end] == '=';
      if (!is_address) character = found->second;
    }
    if (!character) {
      // Only the "&" is copied; the characters behind it are looked at again as plain text.
      result += text[i++];
      continue;
    }
    // Zero would put a null character into the text, so the replacement character stands for it.
    add_character(result, *character == 0 ? 0xfffd : *character);
    i = end + is_closed;
  }
  return result;
}

void each_token(std::string_view page, const std::function<bool(const Token&)>& use) {
  constexpr std::string_view raw[] = {"xmp",    "svg",      "math",     "style",   "title",
                                      "script", "textarea", "noscript", "template"};
  // Names are compared in this copy, but its offsets are used for the page itself, so both must
  // have the same length.
  const std::string small = foundation::lower_case(page);
  size_t at = 0, pending = 0;
  // Hands over the text collected so far. Empty text makes no call and counts as a yes, so that
  // the scan goes on.
  auto flush = [&](size_t end) {
    return end == pending ||
           use({Token::Kind::Text, decode_entities(page.substr(pending, end - pending))});
  };
  while (at < page.size()) {
    at = page.find('<', at);
    if (at == page.npos) break;
    const char next = at + 1 < page.size() ? page[at + 1] : '\0';
    // In "a < b" the sign is text. As pending stays where it was, the sign goes out with the words
    // around it.
    if (!is_letter(next) && next != '/' && next != '!' && next != '?') {
      ++at;
      continue;
    }
    if (!flush(at)) return;
    if (page.substr(at).starts_with("<!--")) {
      const size_t end = page.find("-->", at + 2);  // "<!-->" is a whole one
      at = pending = end == page.npos ? page.size() : end + 3;
      continue;
    }
    if (next == '!' || next == '?') {
      // Without ">" find gives npos, and the smaller of the two plus one is the size of the page.
      // The page cannot be empty here, as a "<" was found.
      at = pending = std::min(page.find('>', at), page.size() - 1) + 1;
      continue;
    }
    if (next == '/') {
      size_t end = at + 2;
      while (end < page.size() && (is_letter(page[end]) || is_digit(page[end]))) ++end;
      Token token{Token::Kind::End, small.substr(at + 2, end - at - 2)};
      at = pending = std::min(page.find('>', end), page.size() - 1) + 1;
      // An end tag whose name is empty is dropped together with all up to its ">".
      if (!token.name.empty() && !use(token)) return;
      continue;
    }
    const size_t end = end_of_start_tag(page, at + 1);
    const Token token = read_start_tag(page.substr(at + 1, end - at - 1));
    at = pending = std::min(end + 1, page.size());
    // What these elements contain is not read as tags, as a script may well hold a "<". A
    // self-closing one has no content to pass over.
    const bool is_raw = !token.self_closing && std::ranges::find(raw, token.name) != std::end(raw);
    if (!is_raw) {
      if (!use(token)) return;
      continue;
    }
    // Without an end tag the element takes the rest of the page. Of title and textarea the content
    // is passed on as a single text between start and end; the others vanish with their tags.
    const size_t close = std::min(small.find("</" + token.name, at), page.size());
    if ((token.name == "title" || token.name == "textarea") &&
        !(use(token) && use({Token::Kind::Text, decode_entities(page.substr(at, close - at))}) &&
          use({Token::Kind::End, token.name})))
      return;
    at = pending =
        close == page.size() ? close : std::min(page.find('>', close), page.size() - 1) + 1;
  }
  flush(page.size());
}

}  // namespace pdf_editor::convert::html
