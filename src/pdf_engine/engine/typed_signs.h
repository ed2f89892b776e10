#pragma once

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

}  // namespace pdf_editor::engine
