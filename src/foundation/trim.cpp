#include "foundation/trim.h"

#include <algorithm>

namespace foundation {
namespace {

/// Unicode's white space: the first are single bytes, the others begin with one of 0x80 or more.
constexpr std::string_view blanks[] = {
    " ",      "\t",     "\n",     "\r",     "\f",     "\v",     "\u0085", "\u00a0", "\u1680",
    "\u2000", "\u2001", "\u2002", "\u2003", "\u2004", "\u2005", "\u2006", "\u2007", "\u2008",
    "\u2009", "\u200a", "\u2028", "\u2029", "\u202f", "\u205f", "\u3000"};

}  // namespace

std::string_view trimmed(std::string_view utf8) {
  auto starts = [&](std::string_view blank) { return utf8.starts_with(blank); };
  auto ends = [&](std::string_view blank) { return utf8.ends_with(blank); };
  for (auto* blank = std::ranges::find_if(blanks, starts); blank != std::end(blanks);
       blank = std::ranges::find_if(blanks, starts))
    utf8.remove_prefix(blank->size());
  for (auto* blank = std::ranges::find_if(blanks, ends); blank != std::end(blanks);
       blank = std::ranges::find_if(blanks, ends))
    utf8.remove_suffix(blank->size());
  return utf8;
}

}  // namespace foundation
