#pragma once

#include <functional>
#include <optional>

#include "framework/window.h"
#include "ui_component/root.h"

namespace ui_component::dialog {

/// A dialog as it looks in one frame:
///   open_dialog([view = weak(this)](Dialog& it, Window& window) {
///     it.title = tr("crop.title");
///     it.content = crop_fields(view);
///     it.footer = button_row({cancel_button(), crop_button()});
///   }, window);
struct Dialog {
  SharedString title;
  framework::Element header = {};   ///< between title and content; stays while that scrolls
  framework::Element content = {};  ///< scrolls when the window is too low for it
  framework::Element footer = {};
  float width = 448;  ///< narrower in a narrow window
  float padding = 16;
  std::optional<float> top = {};  ///< from the window's top; else a tenth of its height
  bool centered = false;
  bool has_close_button = true;
  bool closes_on_outside_press = true;
  bool closes_by_keys = true;
  bool dims_window = true;
  root::LayerMotion motion = root::LayerMotion::Drop;
  SharedString description = {};  ///< for screen readers; they say the title themselves
  framework::Role role = framework::Role::Dialog;

  /// False keeps it open. Enter confirms, unless something inside takes the key.
  std::function<bool(framework::Window&)> allow_confirm = {}, allow_cancel = {};
};
/// Runs in every frame, so a dialog follows language, theme and what it shows.
using BuildDialog = std::function<void(Dialog& dialog, framework::Window& window)>;

/// Opens a dialog above all others. `root::close_top_dialog` closes the topmost one, and
/// `WindowState::close_layer` the one with this id. `held` is let go when it closes, whoever closes
/// it, also with the window. For an answer use `ask`, or a `ui::Sheet`.
uint64_t open_dialog(BuildDialog build, framework::Window& window,
                     std::shared_ptr<const void> held = {});

/// Buttons at the end of the last line of a dialog.
framework::Element button_row(std::vector<framework::Element> buttons);

/// A question in a dialog of the window, in place of `Window::prompt`: the index of the button, or
/// the Cancel button's when it was dismissed, in whatever way; none if it has no such button. Enter
/// presses the default button.
Task<std::optional<size_t>> ask(framework::PromptOptions question, framework::Window& window);
/// None as well when the window is gone.
Task<std::optional<size_t>> ask(framework::PromptOptions question, framework::WindowHandle window);

}  // namespace ui_component::dialog
