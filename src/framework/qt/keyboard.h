#pragma once

#include <QKeyEvent>

#include "framework/keymap.h"

namespace framework::qt {

Modifiers modifiers_of(Qt::KeyboardModifiers modifiers);

/// True for shift, control and their like, which are reported as ModifiersEvent.
bool is_modifier_key(int key);
/// The modifiers after the event: Qt tells those before it.
Modifiers modifiers_after(const QKeyEvent& event);

/// The key without its modifiers, by the keyboard layout in use: control, shift and the key "=/+"
/// are "ctrl-shift-=" that types "+". Layouts without Latin letters keep the usual shortcuts.
KeyStroke stroke_of(const QKeyEvent& event);

/// What the key types, or nothing for shortcuts and control characters.
std::string text_of(const QKeyEvent& event);

}  // namespace framework::qt
