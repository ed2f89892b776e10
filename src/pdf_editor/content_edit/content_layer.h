#pragma once

#include "pdf_editor/content_edit/edit_tool.h"
#include "pdf_engine/text_edit/page_objects.h"

namespace pdf_editor::content_edit {

/// What the menu of a page offers for the texts and pictures on it.
class ContentLayer : public viewer::PageLayer {
 public:
  explicit ContentLayer(framework::Entity<viewer::PdfViewer> viewer) : viewer_(std::move(viewer)) {}

  framework::Element over_page(const viewer::PagePlace& place, framework::Window& window) override;
  viewer::MenuSubject fill_menu(const viewer::PagePoint& at, ui_component::menu::PopupMenu& menu,
                                framework::Window& window) override;

  /// What the tool is started for, once.
  std::optional<EditTool::Wish> take_wish() { return std::exchange(wish_, std::nullopt); }

 private:
  std::optional<engine::PageKey> key(size_t page) const;
  Task<void> find_objects(engine::PageKey page);
  Task<void> remove(engine::PageKey page, framework::Point at);

  framework::Entity<viewer::PdfViewer> viewer_;
  std::unordered_map<engine::PageKey, text_edit::PageObjects> objects_;
  std::unordered_map<engine::PageKey, Task<void>> finding_;
  std::optional<EditTool::Wish> wish_;
};

}  // namespace pdf_editor::content_edit
