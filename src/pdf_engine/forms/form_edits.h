#pragma once

#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "pdf_engine/acroform/appearance.h"
#include "pdf_engine/content/form_dictionary.h"
#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/save/field_locks.h"

namespace pdf_editor::forms {

/// What a list's /Opt says.
pdf::ObjectText option_list(const std::vector<pdf::acroform::FieldOption>& options);

struct PlacedWidget {
  pdf::acroform::FieldRecord record;
  uint32_t engine_page = 0;
  bool is_drawn = false;  ///< by this edit
};

/// What one edit does to the document's form. All widgets are read once, those of pages that are
/// not shown at present too.
class FormEdits {
 public:
  static Result<std::unique_ptr<FormEdits>, engine::EngineError> begin(
      engine::EngineDocument& document);

  engine::ObjectEdits& objects() { return *objects_; }
  const pdf::acroform::FormTree& tree() const { return tree_; }
  content::FormDictionary& form() { return form_; }
  pdf::acroform::WidgetAppearances& appearances() { return appearances_; }
  std::vector<PlacedWidget>& widgets() { return widgets_; }
  /// Null when no page shows it.
  PlacedWidget* find(pdf::Reference widget);
  /// All widgets of the same field, and of other fields with its name: they always show the same.
  std::vector<PlacedWidget*> widgets_like(const pdf::acroform::FieldRecord& record);
  /// Signatures forbid to change it.
  bool is_locked(const std::string& full_name) const { return locks_.cover(full_name); }

  /// Gives a widget the appearance of these values, which its record need not have yet.
  void draw(PlacedWidget& widget, std::span<const std::string> values);
  /// The same for a widget that will look otherwise.
  void draw(PlacedWidget& widget, const pdf::acroform::WidgetLook& look,
            std::span<const std::string> values);
  /// The page looks different afterwards.
  void touch(uint32_t engine_page) { touched_.insert(engine_page); }

  engine::EditResult finish(engine::EngineState& state) &&;

 private:
  FormEdits(engine::EngineDocument& document, std::unique_ptr<engine::ObjectEdits> objects);
  void read_widgets();
  void settle_form();
  void show_values();

  engine::EngineDocument& document_;
  std::unique_ptr<engine::ObjectEdits> objects_;
  pdf::acroform::FormTree tree_;
  content::FormDictionary form_;
  pdf::acroform::WidgetAppearances appearances_;
  save::FieldLocks locks_;
  std::vector<PlacedWidget> widgets_;
  std::unordered_map<pdf::Reference, size_t> by_id_;
  std::unordered_multimap<std::string, size_t> by_name_;
  std::set<uint32_t> touched_;
};

}  // namespace pdf_editor::forms
