#pragma once

#include <string_view>

namespace pdf_editor::engine {

/// What people type for the quotation marks and dashes of typesetters: who looks for "d'Arc" means
/// "d’Arc" as well. Everything else as it is.
constexpr char32_t as_typed(char32_t sign) {
  switch (sign) {
    case U'\u2018':
    case U'\u2019':
    case U'\u201a':
    case U'\u201b':
    case U'\u2032':
    case U'\u02bc':
      return U'\'';
    case U'\u201c':
    case U'\u201d':
    case U'\u201e':
    case U'\u201f':
    case U'\u2033':
      return U'"';
    case U'\u2010':
    case U'\u2011':
    case U'\u2012':
    case U'\u2013':
    case U'\u2014':
    case U'\u2015':
    case U'\u2212':
      return U'-';
    default:
      return sign;
  }
}

/// What people type who have no key for "ß" or "œ", in small letters; empty for all others.
constexpr std::u32string_view as_two_letters(char32_t code) {
  switch (code) {
    case U'\u00df':
    case U'\u1e9e':
      return U"ss";
    case U'\u0152':
    case U'\u0153':
      return U"oe";
    case U'\u00c6':
    case U'\u00e6':
      return U"ae";
    default:
      return {};
  }
}

}  // namespace pdf_editor::engine
