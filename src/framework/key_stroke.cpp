/*
 * Turns the written form of a key stroke into a `KeyStroke` and back, gives it a form for people,
 * and decides whether a pressed stroke answers to a bound one. Two tables carry the work: one ties
 * each modifier's spelling to its flag, the other lists the named keys with what is shown for
 * them. `parse` strips modifiers from the front and checks the remaining key against the tables,
 * while `text` and `display` read the same tables the other way.
 */
#include <algorithm>
#include <array>
#include <cctype>
#include <span>
#include <variant>

#include "foundation/lower_case.h"
#include "foundation/texts.h"
#include "foundation/utf8.h"
#include "framework/keymap.h"

namespace framework {
namespace {

// The pointer to member lets one table serve both ways: `parse` sets the flag through it and
// `text` reads it.
struct ModifierName {
  std::string_view name;
  bool Modifiers::*field;
};
// The first name of each is the one that is written.
constexpr ModifierName kModifiers[] = {
    {"ctrl", &Modifiers::control},    {"alt", &Modifiers::alt},
    {"shift", &Modifiers::shift},     {"super", &Modifiers::platform},
    {"fn", &Modifiers::function},     {"secondary", &Modifiers::control},
    {"control", &Modifiers::control}, {"win", &Modifiers::platform},
    {"cmd", &Modifiers::platform},
};

// `parse` looks keys up after lowering them, so `key` must be in lower case here.
struct KeyName {
  std::string_view key;
  // Either fixed text or a key that is translated each time the name is shown.
  std::variant<std::string_view, foundation::TextKey> shown;
};
const KeyName kKeys[] = {
    {"up", "↑"},
    {"down", "↓"},
    {"left", "←"},
    {"right", "→"},
    {"tab", "Tab"},
    {"home", "key.home"_text},
    {"end", "key.end"_text},
    {"pageup", "key.page_up"_text},
    {"pagedown", "key.page_down"_text},
    {"enter", "key.enter"_text},
    {"space", "key.space"_text},
    {"escape", "key.escape"_text},
    {"delete", "key.delete"_text},
    {"backspace", "key.backspace"_text},
    {"insert", "key.insert"_text},
    {"menu", "key.menu"_text},
    {"back", "key.back"_text},
    {"forward", "key.forward"_text},
};

/// As it stands on the user's keyboard.
std::string shown_name(const KeyName& key) {
  const auto* text = std::get_if<foundation::TextKey>(&key.shown);
  return text ? foundation::tr(*text).str() : std::string(std::get<std::string_view>(key.shown));
}

// Counts characters, not bytes, so a letter of several UTF-8 bytes passes. Text that starts in the
// middle of a character does not.
bool is_one_character(std::string_view text) {
  return !text.empty() && !foundation::continues_character(text[0]) &&
         foundation::count_characters(text) == 1;
}

// An "f" with one or two digits: "f5" and "f10" pass, "f100" is too long, and "f" alone is left to
// be a letter.
bool is_function_key(std::string_view key) {
  return key.size() > 1 && key.size() < 4 && key[0] == 'f' &&
         std::all_of(key.begin() + 1, key.end(), [](char c) { return c >= '0' && c <= '9'; });
}

}  // namespace

Result<KeyStroke, std::string> KeyStroke::parse(std::string_view text) {
  KeyStroke stroke;
  std::string_view rest = text;
  // Each pass takes one modifier off the front, so they may come in any order. "ctrl--" has six
  // bytes, just enough for "ctrl-" and a key, and leaves "-".
  for (bool found = true; found;) {
    found = false;
    for (auto& [name, field] : kModifiers) {
      // What follows may itself be the minus key: "ctrl--".
      if (!rest.starts_with(name) || rest.size() < name.size() + 2 || rest[name.size()] != '-')
        continue;
      stroke.modifiers.*field = true;
      rest.remove_prefix(name.size() + 1);
      found = true;
      break;
    }
  }
  std::string key(rest);
  key = foundation::lower_case(key);
  // A capital letter implies shift: "ctrl-A" reads as "ctrl-shift-a". Longer names such as "Enter"
  // are lowered without it.
  if (is_one_character(key) && key != rest) stroke.modifiers.shift = true;
  if (key == " ") key = "space";
  if (!is_one_character(key) && !is_function_key(key) &&
      std::ranges::find(kKeys, key, &KeyName::key) == std::end(kKeys))
    return Err(fmt::format("\"{}\" is no key stroke", text));
  stroke.key = std::move(key);
  return stroke;
}

// The first five entries hold one spelling for each flag, so "secondary-s" is written back as
// "ctrl-s".
std::string KeyStroke::text() const {
  std::string text;
  for (auto& [name, field] : std::span(kModifiers).first(5))
    if (modifiers.*field) text += std::string(name) + "-";
  return text + key.str();
}

std::string KeyStroke::display() const {
  std::string text;
  auto add = [&](bool is_held, std::string_view name) {
    if (is_held) text += std::string(name) + "+";
  };
  add(modifiers.control, foundation::tr("key.control").view());
  add(modifiers.alt, "Alt");
  add(modifiers.shift, foundation::tr("key.shift").view());
  add(modifiers.platform, "Super");
  auto named = std::ranges::find(kKeys, key.view(), &KeyName::key);
  if (named != std::end(kKeys)) return text + shown_name(*named);
  std::string shown = key.str();
  // `toupper` is undefined for negative values, hence the cast to unsigned.
  for (char& c : shown) c = static_cast<char>(std::toupper(static_cast<unsigned char>(c)));
  return text + shown;
}

bool KeyStroke::matches(const KeyStroke& pressed) const {
  if (*this == pressed) return true;
  // "ctrl-+" and "?" are typed with shift, or at other places, on many keyboards.
  if (pressed.typed.empty() || pressed.typed == pressed.key || pressed.typed != key) return false;
  // Only shift is forgiven. With "ctrl-+" bound, ctrl and shift on a key "=" that types "+" match;
  // with alt held as well they do not.
  Modifiers without_shift = pressed.modifiers;
  without_shift.shift = modifiers.shift;
  return without_shift == modifiers;
}

}  // namespace framework
