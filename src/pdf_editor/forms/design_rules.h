#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>

#include "foundation/text_tables.h"
#include "foundation/texts.h"
#include "framework/geometry.h"
#include "pdf_engine/forms/design.h"

// What follows from the user's strokes and words while a form is designed. Places are points of the
// page.

namespace pdf_editor::forms::design {

/// What a press on the page does.
enum class Pen : uint8_t { Select, TextField, TextBox, CheckBox, OptionButton, DropDownList, Link };

enum class Corner : uint8_t { TopLeft, TopRight, BottomLeft, BottomRight };

/// The box with one corner moved; never smaller than 8 by 8.
engine::Rect resized(engine::Rect box, Corner corner, framework::Point by);

/// The place of a new field. A click, and a stroke too short to be meant, gives it a usual size.
/// Nothing for a link without an area.
std::optional<engine::Rect> drawn_box(Pen pen, framework::Point from, framework::Point to);

using Names = std::unordered_set<std::string>;
/// The first of "Field 1", "Field 2" and so on that no field has.
std::string new_name(foundation::TextKey pattern, const Names& taken);
/// "Amount 2" after "Amount".
std::string name_of_copy(std::string_view name, const Names& taken);
/// Below the field if there is room, else a little beside it.
engine::Rect box_of_copy(const engine::Rect& box, framework::Size page);

/// A page number or an address, as people type them; or what is wrong.
Result<LinkTarget, foundation::TextKey> read_target(std::string_view text,
                                                    const engine::PageTable& pages);
std::string target_text(const LinkTarget& target, const engine::PageTable& pages);

}  // namespace pdf_editor::forms::design
