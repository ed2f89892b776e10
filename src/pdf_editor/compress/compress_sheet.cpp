#include "pdf_editor/compress/compress_sheet.h"

#include "foundation/texts.h"
#include "framework/elements.h"
#include "ui/choice_rows.h"
#include "ui/field.h"
#include "ui/palette.h"

namespace pdf_editor::compress {

using namespace framework;

SharedString CompressSheet::title() const {
  return tr("tool.compress");
}
SharedString CompressSheet::detail() const {
  return tr("compress.about");
}
SharedString CompressSheet::button() const {
  return tr("compress.save");
}

Element CompressSheet::beside_buttons(Window&) {
  if (!size_) return {};
  return div()
      .min_width(0)
      .text(12, 16)
      .text_color(ui::palette().text_muted)
      .child(tr("compress.size", {{"size", foundation::size_text(*size_)}}));
}

Element CompressSheet::render(Window&) {
  auto fields = column().gap(12);
  if (is_signed_) fields.child(ui::WarningLine{tr("compress.signed")});
  return fields.child(
      ui::widgets::ChoiceRows{.id = "compress-level",
                              .options = {{tr("compress.light"), tr("compress.light_about")},
                                          {tr("compress.medium"), tr("compress.medium_about")},
                                          {tr("compress.strong"), tr("compress.strong_about")}},
                              .selected = static_cast<size_t>(level_),
                              .name = title(),
                              .on_choose = listener([this](size_t chosen) {
                                level_ = static_cast<compression::Level>(chosen);
                                notify();
                              })});
}

}  // namespace pdf_editor::compress
