#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/acroform/form_tree.h"
#include "pdf_engine/pdf/page_tree.h"

namespace pdf_editor::pdf::acroform {

enum class FieldKind : uint8_t { Text, CheckBox, RadioButton, Choice, PushButton, Signature };

/// The bits of /Ff.
enum FieldFlag : uint32_t {
  ReadOnly = 1,
  Required = 2,
  Multiline = 4096,
  Password = 8192,
  NoToggleToOff = 16384,
  Radio = 32768,
  Pushbutton = 65536,
  Combo = 131072,
  Edit = 262144,
  MultiSelect = 2097152,
  Comb = 16777216,
};

struct FieldOption {
  std::string exported;  ///< what the field's value is when it is chosen
  std::string shown;
  bool operator==(const FieldOption&) const = default;
};

/// One widget with everything that it has from its field, the fields above and the form.
struct FieldRecord {
  FieldKind kind{};
  std::string name;                 ///< full: "person.address"
  std::vector<std::string> values;  ///< several for a list with several choices
  std::string default_value, tooltip;
  std::string default_appearance = "/Helv 0 Tf 0 g";
  std::vector<FieldOption> options;
  std::optional<uint32_t> max_length;
  int64_t alignment = 0;  ///< 0 left, 1 centre, 2 right
  uint32_t flags = 0;
  Rect box;
  Reference widget, field;  ///< the same for a widget that is its field
  bool hidden = false;
  bool has_look = false;       ///< an appearance of its own
  bool is_signed = false;      ///< a signature field that holds a signature
  bool is_calculated = false;  ///< a script gives it its value

  /// The field whose widget this is, when the widget does not name it as its /Parent.
  std::optional<Reference> untold_parent;

  // For check boxes and radio buttons.
  std::string on_state;              ///< the name of the appearance when it is on
  bool has_on_look = false;          ///< there is such an appearance
  bool has_off_look = false;         ///< and one for when it is off
  std::optional<std::string> state;  ///< the appearance that shows now

  bool has(FieldFlag flag) const { return flags & flag; }
  bool is_button() const { return kind == FieldKind::CheckBox || kind == FieldKind::RadioButton; }
  bool is_list_box() const { return kind == FieldKind::Choice && !has(Combo); }
  bool is_checked() const;

  /// Nothing when the annotation is not a readable field widget.
  static std::optional<FieldRecord> read(const FormTree& tree, Reference widget);
};

/// The widgets on a page, in the order of its annotations.
std::vector<Reference> widgets_on(const Reader& reader, Reference page);

}  // namespace pdf_editor::pdf::acroform
