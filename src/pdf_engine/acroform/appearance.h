#pragma once

#include <span>
#include <string>
#include <vector>

#include "pdf_engine/acroform/widget_look.h"
#include "pdf_engine/fonts/appearance_font.h"
#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::pdf::acroform {

/// Draws widgets: what every program shows for a field without understanding it. Widgets of one
/// update share their fonts, which are written when all have been drawn.
class WidgetAppearances {
 public:
  explicit WidgetAppearances(const FormTree& tree, update::IncrementalUpdate& update)
      : reader_(tree.reader()), update_(update) {}

  /// The new /AP of a text field, a list, or a push button, which shows its caption.
  std::string text(const FieldRecord& record, const WidgetLook& look,
                   std::span<const std::string> values);
  /// False when no font has all the characters.
  bool can_show(const FieldRecord& record, const WidgetLook& look,
                std::span<const std::string> values) const;
  /// The new /AP of a check box or radio button: both states.
  std::string button(const FieldRecord& record, const WidgetLook& look);

  /// For forms that leave it to every program to draw their fields: the /AP that shows what such a
  /// program would; none when the widget's own one does, or no font has the characters.
  std::optional<std::string> undrawn(const FormTree& tree, const FieldRecord& record);

  /// To be called once, last. False when a font could not be written.
  [[nodiscard]] bool finish();

 private:
  struct Drawing {
    Reference id;
    std::string entries, content;
    size_t font;
  };
  fonts::AppearanceFont choose_font(const WidgetLook& look, std::string_view text) const;
  size_t font_for(const WidgetLook& look, std::string_view text);
  Reference add_state(const WidgetLook& look, const FieldRecord& record, bool is_on);

  const Reader& reader_;
  update::IncrementalUpdate& update_;
  std::vector<fonts::AppearanceFont> fonts_;
  std::vector<Drawing> drawings_;
};

}  // namespace pdf_editor::pdf::acroform
