#pragma once

#include "framework/action.h"
#include "framework/container.h"
#include "framework/element.h"
#include "framework/window.h"

namespace ui {

/// A small rounded chip with the keys of a command: "Ctrl+Shift+S".
struct Kbd {
  SharedString keys;
  std::optional<framework::Hsla> color = {};  ///< a tint of its own
  framework::Element render(framework::Window& window) const;
};

/// The card that explains an element while the pointer rests on it:
///   row().tooltip(Tip{.title = tr("tool.find"), .detail = ..., .action = pdf::Find{}})
struct Tip {
  SharedString title;
  SharedString detail = {};
  SharedString shortcut = {};        ///< as people read it; taken from `action` if empty
  SharedString also_called = {};     ///< another word that people use for it
  framework::AnyAction action = {};  ///< shows the keys that are bound to it

  framework::Element render(framework::Window& window) const;
  /// So that a Tip can stand where a tooltip's builder is wanted. It grows or shrinks from the size
  /// of the one that was shown just before.
  framework::Element operator()(framework::Window& window) const;

 private:
  framework::Container card(framework::Window& window) const;
};

/// The keys of an action, as people read them; empty if it has none.
SharedString keys_of(const framework::AnyAction& action, const framework::Window& window);
/// Those that work while something else has the focus.
SharedString keys_of(const framework::AnyAction& action, const framework::Window& window,
                     const framework::FocusHandle& from);

}  // namespace ui
