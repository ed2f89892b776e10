#pragma once

#include <array>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "pdf_engine/acroform/field_record.h"
#include "pdf_engine/engine/document_edit.h"
#include "pdf_engine/engine/form_index.h"

// Making and changing the fields and links of a document. Places are points from the page's top
// left corner as it is shown.

namespace pdf_editor::forms {

using engine::FieldAlignment;

/// A page by its id, or a web or mail address; none for a link that does something else.
using LinkTarget = std::variant<std::monostate, uint64_t, std::string>;

struct NewText {
  bool multiline = false;
};
struct NewCheckBox {};
struct NewRadioButton {
  std::optional<pdf::Reference> group = {};  ///< any widget of the group that it joins
};
struct NewChoice {
  std::vector<pdf::acroform::FieldOption> options = {};
  bool is_list_box = false;  ///< otherwise it drops down
  bool takes_text = false;   ///< one that drops down, besides its options
  bool takes_several = false;
};
struct NewLink {
  LinkTarget target;
};

struct AddField {
  uint64_t page_id = 0;
  engine::Rect box;  ///< at least 6 by 6
  std::variant<NewText, NewCheckBox, NewRadioButton, NewChoice, NewLink> kind;

  std::string name = {}, tooltip = {}, default_value = {};
  std::string font = {};  ///< one of the form's fonts by its name there; empty: Helvetica
  float font_size = 0;    ///< 0: as large as fits
  std::array<float, 3> text_colour = {};
  FieldAlignment alignment{};
  std::optional<uint32_t> max_length = {};
  bool read_only = false, required = false, password = false;
  bool comb = false;  ///< spread over `max_length` cells

  engine::EditTraits traits() const {
    const bool is_link = std::holds_alternative<NewLink>(kind);
    return {is_link ? engine::EditKind::AddLink : engine::EditKind::AddField, engine::Right::Change,
            engine::SaveLevel::Marks};
  }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

/// A widget or a link. A field goes with its last widget.
struct RemoveField {
  pdf::Reference widget;
  bool is_link = false;  ///< for the name of the step

  engine::EditTraits traits() const {
    return {is_link ? engine::EditKind::RemoveLink : engine::EditKind::RemoveField,
            engine::Right::Change, engine::SaveLevel::Marks};
  }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

/// A widget or a link, on its page.
struct MoveField {
  pdf::Reference widget;
  engine::Rect box;
  bool is_link = false;  ///< for the name of the step

  engine::EditTraits traits() const {
    return {is_link ? engine::EditKind::MoveLink : engine::EditKind::MoveField,
            engine::Right::Change, engine::SaveLevel::Marks};
  }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

struct Rename {
  std::string name;  ///< only the part after the last point counts
};
struct SetTooltip {
  std::string text;
};
struct SetDefaultValue {
  std::string text;
};
struct SetOptions {
  std::vector<std::string> options;
};
struct SetFlag {
  pdf::acroform::FieldFlag flag;  ///< ReadOnly, Required, Multiline or Comb
  bool on = true;
};
struct SetMaxLength {
  std::optional<uint32_t> length;
};
struct SetFontSize {
  uint32_t size = 0;
};
struct SetAlignment {
  FieldAlignment alignment;
};
struct SetTextColour {
  std::array<float, 3> colour;
};
struct SetTarget {
  LinkTarget target;  ///< of a link
};
using FieldChange = std::variant<Rename, SetTooltip, SetDefaultValue, SetOptions, SetFlag,
                                 SetMaxLength, SetFontSize, SetAlignment, SetTextColour, SetTarget>;

/// Changes the field of a widget, or a link. `NotApplicable` when nothing would change.
struct ChangeField {
  pdf::Reference widget;
  FieldChange change;

  engine::EditTraits traits() const {
    const bool is_link = std::holds_alternative<SetTarget>(change);
    return {is_link ? engine::EditKind::ChangeLink : engine::EditKind::ChangeField,
            engine::Right::Change, engine::SaveLevel::Marks};
  }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

}  // namespace pdf_editor::forms
