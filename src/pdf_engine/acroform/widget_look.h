#pragma once

#include <optional>
#include <string>

#include "pdf_engine/acroform/default_appearance.h"
#include "pdf_engine/acroform/field_record.h"
#include "pdf_engine/fonts/font_names.h"

namespace pdf_editor::pdf::acroform {

/// What a widget is drawn with, besides its value.
struct WidgetLook {
  float width = 1, height = 1;  ///< as its text runs: a turned widget is lying on its side
  int rotation = 0;             ///< 0, 90, 180 or 270 degrees, against the clock
  std::optional<Colour> background, border;
  float border_width = 0;
  char border_style = 'S';  ///< solid; D dashed, U a line below, B raised, I sunken

  DefaultAppearance text;
  fonts::FontLook font;
  Object form_font;           ///< the form's own font of that name; may be null
  int64_t alignment = 0;      ///< 0 left, 1 centre, 2 right
  std::string caption;        ///< the sign of a check box, the text of a push button
  std::string format_script;  ///< how the value is shown, see display_text
  uint32_t top_index = 0;     ///< of a list box: the first option that shows

  static WidgetLook read(const FormTree& tree, const FieldRecord& record);
  bool has_border() const { return border && border_width > 0; }
  bool has_relief() const { return has_border() && (border_style == 'B' || border_style == 'I'); }
  /// Something shows where nothing is filled in.
  bool has_frame() const { return background || has_border(); }
  /// The space that a border takes on each side.
  float margin() const { return border ? border_width : 0; }
  /// The same with the relief inside it, which nothing may cover.
  float frame_width() const { return has_relief() ? 2 * margin() : margin(); }
};

/// `WidgetLook::format_script` alone.
std::string format_script(const FormTree& tree, Reference widget);

/// `WidgetLook::margin` alone.
float border_margin(const Reader& reader, Reference widget);

/// The look of one of the form's fonts, by the name that default appearances call it.
fonts::FontLook font_look(const FormTree& tree, std::string_view name);

}  // namespace pdf_editor::pdf::acroform
