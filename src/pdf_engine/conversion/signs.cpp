/*
 * Gives plain characters for two things in Word files: codes in symbol fonts, and formulas. A code
 * is looked up in the table for its font and becomes a bullet when that yields no usable
 * character. A formula is walked recursively, each kind of element adding its operators and
 * brackets around the text of its parts. Elements are matched without their namespace prefix, and
 * a missing part simply contributes empty text.
 */
#include "pdf_engine/conversion/signs.h"

#include <algorithm>
#include <utility>

#include "foundation/lower_case.h"
#include "foundation/utf8.h"
#include "pdf_engine/conversion/word_styles.h"
#include "pdf_engine/fonts/encodings.h"

namespace pdf_editor::convert {

using namespace word;
using pugi::xml_node;

namespace {

// Bounds the recursion of formula_text(); what is nested deeper is left out of the result.
constexpr int deepest = 32;

char32_t wingding(uint32_t code) {
  constexpr std::pair<uint8_t, char32_t> signs[] = {
      {0x20, U' '}, {0x4a, U'☺'}, {0x4c, U'☹'}, {0x6c, U'●'}, {0x6e, U'■'},
      {0x6f, U'☐'}, {0x76, U'❖'}, {0x78, U'☒'}, {0xa7, U'▪'}, {0xa8, U'☐'},
      {0xab, U'★'}, {0xd8, U'➢'}, {0xdf, U'←'}, {0xe0, U'→'}, {0xe1, U'↑'},
      {0xe2, U'↓'}, {0xfb, U'✗'}, {0xfc, U'✓'}, {0xfd, U'☒'}, {0xfe, U'☑'}};
  // Codes that are not listed, including those above 0xff, give 0, which sign_of() turns into a
  // bullet.
  const auto found = std::ranges::find(signs, code, &std::pair<uint8_t, char32_t>::first);
  return found == std::end(signs) ? 0 : found->second;
}

/// "12" and "x" stand by themselves, "(a+b)" and "(xy)" do not.
std::string operand(std::string text) {
  // Empty text also counts as single, so a missing part gets no empty brackets.
  const bool is_single =
      foundation::count_characters(text) <= 1 || std::ranges::all_of(text, [](char c) {
        return (c >= '0' && c <= '9') || c == '.' || c == ',';
      });
  return is_single ? text : "(" + std::move(text) + ")";
}

std::string shifted(const std::string& text, Height height) {
  if (text.empty()) return "";
  const std::string small = at_height(text, height);
  // Letters have no such form that fonts know.
  if (std::ranges::none_of(small, [](char c) { return (c & 0x80) == 0; })) return small;
  // Reached when an ASCII byte is left, which means some character was not converted. The original
  // text is then used whole: a raised "a+b" becomes "^(a+b)".
  return (height == Height::Raised ? "^" : "_") + operand(text);
}

std::string formula_text(xml_node node, int depth) {
  std::string text;
  if (depth > deepest) return text;
  const auto part = [&](xml_node it, std::string_view name) {
    return formula_text(child(it, name), depth + 1);
  };
  for (xml_node it : node.children()) {
    const std::string_view name = local_name(it.name());
    if (name == "t") {
      text += it.text().get();
    } else if (name == "f") {
      text += operand(part(it, "num")) + "/" + operand(part(it, "den"));
    } else if (name == "sSup" || name == "sSub" || name == "sSubSup") {
      // One branch serves the three kinds: the part that an element lacks comes back empty and
      // adds no sign.
      text += part(it, "e") + shifted(part(it, "sub"), Height::Lowered) +
              shifted(part(it, "sup"), Height::Raised);
    } else if (name == "rad") {
      text += shifted(part(it, "deg"), Height::Raised) + "√" + operand(part(it, "e"));
    } else if (name == "nary") {
      const char* sign = child_value(child(it, "naryPr"), "chr");
      // An absent sign means the integral, while one present but empty adds no sign.
      text += (sign ? sign : "∫") + shifted(part(it, "sub"), Height::Lowered) +
              shifted(part(it, "sup"), Height::Raised) + " " + part(it, "e");
    } else if (name == "d") {
      const char* begin = child_value(child(it, "dPr"), "begChr");
      const char* end = child_value(child(it, "dPr"), "endChr");
      std::string inside;
      // Several operands share one pair of brackets, as in "(a|b)". Brackets given as empty text
      // are left out; absent ones become round.
      for (xml_node e : it.children())
        if (local_name(e.name()) == "e")
          inside += (inside.empty() ? "" : "|") + formula_text(e, depth + 1);
      text += (begin ? begin : "(") + inside + (end ? end : ")");
    } else if (name == "func") {
      text += part(it, "fName") + " " + part(it, "e");
    } else if (name == "mr" || (name == "e" && local_name(node.name()) == "eqArr")) {
      // Rows are joined here and cells in the next branch, so a matrix of two by two reads "a b; c
      // d". `text` belongs to this call, which keeps the two separators apart.
      text += (text.empty() ? "" : "; ") + formula_text(it, depth + 1);
    } else if (name == "e" && local_name(node.name()) == "mr") {
      text += (text.empty() ? "" : " ") + formula_text(it, depth + 1);
    } else {
      text += formula_text(it, depth + 1);
    }
  }
  return text;
}

}  // namespace

std::string sign_of(std::string_view font, uint32_t code) {
  // Word may store such codes in the private use area: 0xf0fc becomes 0xfc, "✓" in Wingdings.
  if (code >= 0xf000 && code < 0xf100) code -= 0xf000;
  const std::string name = foundation::lower_case(font);
  // Stays 0 for any other font, which ends in the bullet below.
  char32_t sign = 0;
  if (code < 0x100 && name == "symbol") sign = pdf::fonts::symbol_encoding()[code];
  if (name == "wingdings") sign = wingding(code);
  // Parts of large brackets have codes that only this font knows.
  if (sign == 0 || (sign >= 0xe000 && sign < 0xf900)) return "•";
  std::string text;
  foundation::add_character(text, sign);
  return text;
}

std::string formula_text(xml_node formula) {
  return formula_text(formula, 0);
}

}  // namespace pdf_editor::convert
