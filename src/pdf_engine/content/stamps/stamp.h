#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <variant>

#include "pdf_engine/content/marks/mark.h"

// Watermarks, headers and footers: texts that become a part of the pages' content. The program
// finds them again, takes them out, and keeps their page numbers right.

namespace pdf_editor::content::stamps {

struct Watermark {
  std::string text;
  float opacity = 0.2f;
  float scale = 1;  ///< how much of the page's length the text spans
  bool diagonal = true;
  marks::Colour colour = {};
};

/// The texts may hold "{n}" for the page's number, "{N}" for the last one, "{d}" and "{f}".
struct HeaderFooter {
  std::string header_left = {}, header_center = {}, header_right = {};
  std::string footer_left = {}, footer_center = {}, footer_right = {};
  std::string date = {};       ///< for "{d}"
  std::string file_name = {};  ///< for "{f}"
  float size = 9;
  uint32_t first_number = 1;
  bool skip_first = false;  ///< nothing on the document's first page
  bool operator==(const HeaderFooter&) const = default;
};
/// From the left of the header to the right of the footer.
template <class Settings>
auto texts_of(Settings& settings) {
  return std::array{&settings.header_left, &settings.header_center, &settings.header_right,
                    &settings.footer_left, &settings.footer_center, &settings.footer_right};
}

using StampSettings = std::variant<Watermark, HeaderFooter>;

}  // namespace pdf_editor::content::stamps
