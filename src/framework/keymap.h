#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/result.h"
#include "foundation/shared_string.h"
#include "framework/action.h"

namespace framework {

struct Modifiers {
  bool control = false, alt = false, shift = false, platform = false, function = false;
  /// The key of shortcuts: control here.
  bool secondary() const { return control; }
  bool any() const { return control || alt || shift || platform || function; }
  bool operator==(const Modifiers&) const = default;
};

/// "ctrl-shift-s", "ctrl--", "f10", "escape". "secondary" stands for control.
struct KeyStroke {
  Modifiers modifiers;
  SharedString key;    ///< the key without modifiers, lower case: "a", "enter", "pageup"
  SharedString typed;  ///< what it would type, if anything

  static Result<KeyStroke, std::string> parse(std::string_view text);
  std::string text() const;     ///< as `parse` reads it
  std::string display() const;  ///< as people read it: "Ctrl+Shift+S"
  bool matches(const KeyStroke& pressed) const;
  bool operator==(const KeyStroke& other) const {
    return modifiers == other.modifiers && key == other.key;
  }
};

/// What an element says of itself to the key map: "Input mode=editor" is also an "Input".
struct KeyContext {
  std::vector<SharedString> names;
  std::vector<std::pair<SharedString, SharedString>> attributes;

  KeyContext() = default;
  KeyContext(std::string_view text);
  template <size_t N>
  KeyContext(const char (&text)[N]) : KeyContext(std::string_view(text, N - 1)) {}
  void add(SharedString name);
  void set(SharedString attribute, SharedString value);
  bool has(std::string_view name) const;
  bool empty() const { return names.empty() && attributes.empty(); }
  bool operator==(const KeyContext&) const = default;
};

/// "Select && !Input", "Editor || Input", "mode == editor", with parentheses. A name must be that
/// of the context in question; "!Input" says that the focus is in no input from there inwards.
class ContextPredicate {
 public:
  static Result<ContextPredicate, std::string> parse(std::string_view text);
  /// The depth (1 = outermost) of the innermost context that the predicate is true of, looked at
  /// from the outermost to the innermost of `path`; none if it holds nowhere.
  std::optional<size_t> depth(const std::vector<KeyContext>& path) const;
  bool operator==(const ContextPredicate&) const;

  struct Node;

 private:
  std::shared_ptr<const Node> root_;
};

struct KeyBinding {
  std::vector<KeyStroke> strokes;  ///< one, or a sequence
  AnyAction action;
  std::optional<ContextPredicate> context;  ///< none: everywhere

  /// A text that cannot be read stops the program: bindings are written by us.
  KeyBinding(std::string_view strokes, AnyAction action, std::string_view context = {});
};

/// All bindings. Later ones win over earlier ones, inner contexts over outer ones, and bindings
/// without a context come last.
class Keymap {
 public:
  void add(std::vector<KeyBinding> bindings);
  const std::vector<KeyBinding>& bindings() const { return bindings_; }
  uint64_t version() const { return version_; }

  struct Match {
    std::vector<const KeyBinding*> bindings;  ///< in order of precedence
    std::vector<size_t> depths;               ///< beside them; 0 without a context
    bool pending = false;                     ///< more strokes could complete a sequence
  };
  Match match(const std::vector<KeyStroke>& typed, const std::vector<KeyContext>& path) const;

  /// The binding to show beside an action: the one added last that would reach it from `path`.
  const KeyBinding* binding_for(const AnyAction& action, const std::vector<KeyContext>& path) const;
  /// A later binding of the same keys, in the same context or in all, undoes the one at `index`.
  bool is_hidden(size_t index) const;

 private:
  std::vector<KeyBinding> bindings_;
  uint64_t version_ = 0;
};

}  // namespace framework

using framework::KeyBinding;
using framework::KeyStroke;
