#pragma once

#include <optional>

#include "pdf_engine/engine/snapshot.h"
#include "pdf_engine/export/format.h"
#include "ui/sheet.h"
#include "ui_base/input/state.h"

namespace pdf_editor::exporting {

/// What pages are turned into, which ones, and the options of the chosen format.
class ExportSheet : public ui::Sheet {
 public:
  ExportSheet(engine::PageTable pages, uint32_t current_page, bool is_protected,
              exports::Format format);

  exports::Format format() const { return format_; }
  /// Their places in the document, ascending; none when the typed range makes no sense.
  std::optional<std::vector<uint32_t>> chosen_pages() const;
  uint32_t dpi() const;
  bool has_sheet_per_table() const { return sheet_per_table_; }
  bool has_text_sheet() const { return text_sheet_; }
  bool has_editable_slides() const { return editable_slides_; }

  SharedString title() const override;
  SharedString detail() const override;
  SharedString button() const override;
  bool is_complete() const override { return chosen_pages().has_value(); }
  float width() const override { return 460; }
  framework::Element render(framework::Window& window) override;

 private:
  enum class Scope : uint8_t { All, Current, Range };
  using Choose = std::function<void(size_t, framework::Window&)>;

  void add_options(framework::Container& to);
  framework::Element choice(framework::ElementId id, SharedString label,
                            std::vector<SharedString> options, size_t selected, Choose choose);
  framework::Element page_choice();
  framework::Element summary() const;

  const engine::PageTable pages_;
  const uint32_t current_page_;
  const bool is_protected_;
  exports::Format format_;
  Scope scope_ = Scope::All;
  bool reveals_summary_ = false;
  size_t resolution_ = 1;
  bool sheet_per_table_ = false, text_sheet_ = true, editable_slides_ = true;
  framework::Entity<ui_base::input::InputBaseState> range_;
};

}  // namespace pdf_editor::exporting
