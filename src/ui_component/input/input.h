#pragma once

#include <optional>

#include "framework/elements.h"
#include "ui_base/input/state.h"
#include "ui_component/input/list_popup.h"
#include "ui_component/menu/popup_menu.h"

namespace ui_component::input {

using ui_base::input::InputBaseState;
using ui_base::input::InputEvent;
using ui_base::input::InputMode;
using ui_base::input::TextareaMode;

enum class Size : uint8_t { XSmall, Small, Medium, Large };

/// A text field, or a text area if the state is one:
///   Input{.state = name_, .placeholder = tr("settings.name")}
///   Input{.state = query_, .placeholder = tr("find.hint"), .prefix = make_icon(IconName::Search),
///         .cleanable = true}
/// Its text, events and rules are those of the state.
struct Input {
  framework::Entity<InputBaseState> state;
  SharedString placeholder = {};
  SharedString name = {};  ///< for screen readers; else the placeholder
  SharedString description = {};
  Size size = Size::Medium;
  framework::Element prefix = {}, suffix = {};
  bool cleanable = false;    ///< by a button, and by Escape
  bool mask_toggle = false;  ///< a button that shows a password and hides it again
  bool is_loading = false;
  bool disabled = false;
  bool read_only = false;
  bool searchable = false;  ///< with a panel that finds and replaces
  bool is_bare = false;     ///< no fill, no line: it stands in a frame of the owner's
  framework::InputPurpose purpose = framework::InputPurpose::Text;
  framework::TextAlign align = framework::TextAlign::Start;
  /// Gets what is pasted first; true if it took it: pictures, files.
  std::function<bool(const framework::ClipboardItem&, framework::Window&)> paste_handler = {};
  menu::FillMenu context_menu = {};  ///< in place of Cut, Copy and Paste
  Suggestions suggestions = {};      ///< below a single line
  bool lists_stretch = false;        ///< what is offered beside the text gives way at its ends
  framework::Style style = {};       ///< of the frame: its width, the height of a text area

  framework::Element render(framework::Window& window) const;
};

/// Better spellings, Cut, Copy, Paste, Select All, for what is selected now.
void fill_edit_menu(const framework::Entity<InputBaseState>& state, menu::PopupMenu& menu);
menu::FillMenu edit_menu(const framework::Entity<InputBaseState>& state);
/// The same for right clicks on `area`, when a state is shown without an Input around it.
framework::Container with_edit_menu(framework::Container area,
                                    const framework::Entity<InputBaseState>& state);

}  // namespace ui_component::input
