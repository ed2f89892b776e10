#include "pdf_engine/content/page_font.h"

namespace pdf_editor::pdf::fonts {

using engine::pdfium;

FontLook generic_family(engine::FPDF_FONT font) {
  auto text = [&](auto read) {
    std::string name(read(font, nullptr, 0), '\0');
    read(font, name.data(), name.size());
    return name.substr(0, name.find('\0'));
  };
  FontFacts facts{.base_name = text(pdfium.FPDFFont_GetBaseFontName),
                  .family_name = text(pdfium.FPDFFont_GetFamilyName),
                  .flags = pdfium.FPDFFont_GetFlags(font),
                  .weight = pdfium.FPDFFont_GetWeight(font)};
  if (int angle = 0; pdfium.FPDFFont_GetItalicAngle(font, &angle)) facts.italic_angle = angle;
  return generic_look(facts);
}

}  // namespace pdf_editor::pdf::fonts
