/*
 * Turns Qt key events into key strokes, modifier sets and typed text. A stroke gets its key name
 * first, then the text it types; a shortcut, which types nothing, gets the sign that Qt reports or
 * a digit from the shifted level instead. Names come from a fixed table, from Qt's key code or
 * from the X server's keyboard mapping, with a US layout as the fallback where that mapping cannot
 * be had. No state is kept between events.
 */
#include "framework/qt/keyboard.h"

#include <xcb/xcb.h>

#include <QGuiApplication>
#include <array>
#include <cstdlib>
#include <memory>
#include <string_view>
#include <unordered_map>

namespace framework::qt {
namespace {

// Looked up before a key is treated as a character, or space would be named by a blank. Backtab is
// "tab" too, so the two differ by the shift modifier alone.
const std::unordered_map<int, const char*> named_keys = {
    {Qt::Key_Up, "up"},           {Qt::Key_Down, "down"},
    {Qt::Key_Left, "left"},       {Qt::Key_Right, "right"},
    {Qt::Key_Home, "home"},       {Qt::Key_End, "end"},
    {Qt::Key_PageUp, "pageup"},   {Qt::Key_PageDown, "pagedown"},
    {Qt::Key_Return, "enter"},    {Qt::Key_Enter, "enter"},
    {Qt::Key_Tab, "tab"},         {Qt::Key_Backtab, "tab"},
    {Qt::Key_Space, "space"},     {Qt::Key_Escape, "escape"},
    {Qt::Key_Delete, "delete"},   {Qt::Key_Backspace, "backspace"},
    {Qt::Key_Insert, "insert"},   {Qt::Key_Menu, "menu"},
    {Qt::Key_Pause, "pause"},     {Qt::Key_Print, "print"},
    {Qt::Key_Help, "help"},       {Qt::Key_Back, "back"},
    {Qt::Key_Forward, "forward"}, {Qt::Key_Cut, "cut"},
    {Qt::Key_Copy, "copy"},       {Qt::Key_Paste, "paste"},
    {Qt::Key_Undo, "undo"},       {Qt::Key_Redo, "redo"},
};

bool is_printable_ascii(uint32_t c) {
  return c > 0x20 && c < 0x7f;
}

/// What a key types without any modifier, or with shift, on each layout that the X server has
/// loaded, the one in use first; keysyms.
std::vector<uint32_t> keysyms_of(const QKeyEvent& event, bool with_shift) {
  auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
  // X keycodes run from 8 to 255, so the cast below cuts nothing off. An empty list, as on
  // Wayland, sends callers to their fallbacks.
  if (!x11 || event.nativeScanCode() < 8 || event.nativeScanCode() > 255) return {};
  auto code = static_cast<xcb_keycode_t>(event.nativeScanCode());
  auto* connection = x11->connection();
  // Waits for the server's answer. The keysyms point into this reply, so they are copied out
  // before it is freed.
  std::unique_ptr<xcb_get_keyboard_mapping_reply_t, decltype(&std::free)> reply(
      xcb_get_keyboard_mapping_reply(connection, xcb_get_keyboard_mapping(connection, code, 1),
                                     nullptr),
      &std::free);
  if (!reply) return {};
  const xcb_keysym_t* keysyms = xcb_get_keyboard_mapping_keysyms(reply.get());
  // Each layout has a pair, without and with shift. The state names the layout in use.
  size_t count = reply->keysyms_per_keycode, in_use = event.nativeModifiers() >> 13 & 3;
  std::vector<uint32_t> found;
  // Layout 1 with shift is slot 1 * 2 + 1 = 3. Slots beyond the count or holding 0 are skipped. A
  // layout may be read twice, which does no harm, as callers take the first match.
  for (size_t layout : {in_use, size_t{0}, size_t{1}})
    if (size_t at = layout * 2 + with_shift; at < count && keysyms[at])
      found.push_back(keysyms[at]);
  return found;
}

/// Where the layout cannot be asked, shifted signs are taken to stand as on a US keyboard.
char unshifted(char c) {
  // Paired by position, so both strings must stay equally long: "+" and "=" both stand at 12.
  static constexpr std::string_view shifted = "~!@#$%^&*()_+{}|:\"<>?",
                                    plain = "`1234567890-=[]\\;',./";
  size_t at = shifted.find(c);
  return at == std::string_view::npos ? c : plain[at];
}

std::string lower_character(int key) {
  char32_t code = static_cast<char32_t>(key);
  return QString::fromUcs4(&code, 1).toLower().toStdString();
}

std::string key_name(const QKeyEvent& event) {
  int key = event.key();
  if (auto named = named_keys.find(key); named != named_keys.end()) return named->second;
  if (key >= Qt::Key_F1 && key <= Qt::Key_F35) return "f" + std::to_string(key - Qt::Key_F1 + 1);
  // Qt's codes from Key_Escape up are not characters; those not named above give an empty name.
  if (key <= 0 || key >= Qt::Key_Escape) return {};

  bool is_shortcut = event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
  constexpr quint32 third_level = 0x80;  // the state that AltGr sets on X11
  // With AltGr the sign itself is the name, not the one that the key types alone.
  bool types_by_altgr = !is_shortcut && event.nativeModifiers() & third_level;
  if (types_by_altgr || event.modifiers() & Qt::KeypadModifier) return lower_character(key);

  bool is_ascii_letter = key >= Qt::Key_A && key <= Qt::Key_Z;
  if (is_ascii_letter || (!is_shortcut && !(event.modifiers() & Qt::ShiftModifier)))
    return lower_character(key);

  auto keysyms = keysyms_of(event, false);
  // On a Cyrillic layout with a Latin one loaded beside it, control and the C key pass over the
  // Cyrillic keysym and yield "c".
  for (uint32_t keysym : keysyms) {
    if (is_printable_ascii(keysym)) return lower_character(static_cast<int>(keysym));
    if (!is_shortcut) break;  // only shortcuts look at the other layouts
  }
  // Keysyms below 0x100 equal their Latin-1 codes: shift and the French key "é/2" give "é", though
  // Qt reports 2.
  if (!keysyms.empty() && keysyms[0] < 0x100) return lower_character(static_cast<int>(keysyms[0]));
  if (key < 0x80 && event.modifiers() & Qt::ShiftModifier)
    return std::string(1, unshifted(static_cast<char>(key)));
  return lower_character(key);
}

/// French, Czech and Slovak keyboards type digits with shift. People press "ctrl-8" without it, so
/// such a key counts as its digit, except where its sign zooms.
std::string digit_with_shift(const QKeyEvent& event, std::string_view key) {
  bool is_zoom = key == "+" || key == "-" || key == "=";
  if (event.modifiers() != Qt::ControlModifier || event.key() >= Qt::Key_Escape || is_zoom ||
      (event.key() >= Qt::Key_A && event.key() <= Qt::Key_Z))
    return {};
  auto keysyms = keysyms_of(event, true);
  // On a French keyboard, control and the key "_/8" give "8" here.
  if (keysyms.empty() || keysyms[0] < '0' || keysyms[0] > '9') return {};
  return std::string(1, static_cast<char>(keysyms[0]));
}

}  // namespace

Modifiers modifiers_of(Qt::KeyboardModifiers modifiers) {
  return {.control = modifiers.testFlag(Qt::ControlModifier),
          .alt = modifiers.testFlag(Qt::AltModifier),
          .shift = modifiers.testFlag(Qt::ShiftModifier),
          .platform = modifiers.testFlag(Qt::MetaModifier)};
}

static Qt::KeyboardModifier modifier_of_key(int key) {
  switch (key) {
    case Qt::Key_Shift:
      return Qt::ShiftModifier;
    case Qt::Key_Control:
      return Qt::ControlModifier;
    case Qt::Key_Alt:
      return Qt::AltModifier;
    case Qt::Key_Meta:
    case Qt::Key_Super_L:
    case Qt::Key_Super_R:
      return Qt::MetaModifier;
    default:
      return Qt::NoModifier;
  }
}

bool is_modifier_key(int key) {
  switch (key) {
    case Qt::Key_AltGr:
    case Qt::Key_CapsLock:
    case Qt::Key_NumLock:
    case Qt::Key_ScrollLock:
    case Qt::Key_Hyper_L:
    case Qt::Key_Hyper_R:
    case Qt::Key_Mode_switch:
    case Qt::Key_unknown:
      return true;
    default:
      return modifier_of_key(key) != Qt::NoModifier;
  }
}

Modifiers modifiers_after(const QKeyEvent& event) {
  auto modifiers = event.modifiers();
  // For keys without a flag of their own, such as caps lock, this sets or clears NoModifier, which
  // changes nothing.
  modifiers.setFlag(modifier_of_key(event.key()), event.type() == QEvent::KeyPress);
  return modifiers_of(modifiers);
}

std::string text_of(const QKeyEvent& event) {
  if (event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier)) return {};
  QString text = event.text();
  // Return brings a carriage return as its text, which is dropped here.
  if (text.isEmpty() || !text[0].isPrint()) return {};
  return text.toStdString();
}

KeyStroke stroke_of(const QKeyEvent& event) {
  KeyStroke stroke{modifiers_of(event.modifiers()), SharedString(key_name(event)),
                   SharedString(text_of(event))};
  // A shortcut types nothing, but "ctrl-+" shall be found on the key that is "=" without shift.
  if (stroke.typed.empty() && event.key() > 0x20 && event.key() < 0x7f) {
    std::string sign = lower_character(event.key());
    // Control, shift and "=/+" have the key "=" and now type "+". Where sign and key are equal,
    // typed stays empty and the digit below gets its turn.
    if (stroke.key.view() != sign) stroke.typed = SharedString(std::move(sign));
  }
  if (stroke.typed.empty()) stroke.typed = SharedString(digit_with_shift(event, stroke.key.view()));
  return stroke;
}

}  // namespace framework::qt
