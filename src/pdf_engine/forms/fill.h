#pragma once

#include <string>
#include <variant>
#include <vector>

#include "pdf_engine/engine/document_edit.h"

namespace pdf_editor::forms {

/// What a field gets, named by any of its widgets.
struct FieldValue {
  pdf::Reference widget;
  /// Of a text field its text, of a list what the chosen option exports, or several of these; of a
  /// check box or radio button whether this widget is on.
  std::variant<std::string, bool, std::vector<std::string>> value;
};

/// Fields whose value would not change, or may not, are left out; when that leaves none, the edit
/// is `NotApplicable`.
struct FillFields {
  std::vector<FieldValue> values;

  engine::EditTraits traits() const {
    return {engine::EditKind::FillField, engine::Right::Fill, engine::SaveLevel::Field};
  }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

}  // namespace pdf_editor::forms
