#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/acroform/field_record.h"
#include "pdf_engine/engine/requests.h"
#include "pdf_engine/fonts/font_names.h"

// The form of a document, page by page, with everything that is needed to draw and to fill it.

namespace pdf_editor::engine {

using pdf::acroform::FieldKind;
using pdf::acroform::FieldOption;

enum class FieldAlignment : uint8_t { Left, Centre, Right };

/// One visible widget.
struct FormField {
  pdf::Reference widget, field;
  FieldKind kind{};
  std::string name;  ///< full: "person.address"
  std::string value;
  std::string typed_value;          ///< as people type it, see `value_to_type`
  std::vector<std::string> values;  ///< all of them, for lists with several choices
  std::string default_value, tooltip;
  std::vector<FieldOption> options;
  std::optional<std::string> on_state;  ///< of check boxes and radio buttons
  bool checked = false;
  std::optional<uint32_t> max_length;
  Rect box;
  float margin = 0;  ///< that its border takes on each side

  std::string font;  ///< the name among the form's fonts
  pdf::fonts::FontLook font_look;
  float font_size = 0;                 ///< 0: as large as fits
  std::array<float, 3> text_colour{};  ///< red, green, blue, from 0 to 1
  FieldAlignment alignment{};

  bool read_only = false, required = false, multiline = false, password = false;
  bool combo = false, edit = false, multi_select = false, comb = false, no_toggle_to_off = false;
  bool locked = false;      ///< a signature forbids changing it
  bool calculated = false;  ///< by a script, which this program does not run
  bool is_signed = false;   ///< holds a digital signature
};

struct PageForms {
  PageKey page;
  std::vector<FormField> fields;  ///< in reading order
};

/// Whether the form is one that only few programs understand.
enum class XfaPresence : uint8_t { None, WithFields, Only };

struct FormIndex {
  std::vector<PageForms> pages;  ///< as in the page table
  XfaPresence xfa{};
};
/// Stays the same object as long as the document does not change.
using SharedForm = std::shared_ptr<const FormIndex>;

}  // namespace pdf_editor::engine
