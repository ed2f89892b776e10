#pragma once

#include "pdf_editor/tool/open_documents.h"
#include "pdf_engine/joining/merge_files.h"
#include "ui/sheet.h"
#include "ui_base/auto_scroll.h"
#include "ui_base/input/state.h"

namespace pdf_editor::merge {

/// Collects files to be joined, in their order. Each is looked at as soon as it is added; one that
/// cannot be joined says why and holds up the others until it is unlocked or removed.
class MergeSheet : public ui::Sheet {
 public:
  using Path = std::filesystem::path;

  /// `folder`: where the first files are looked for.
  explicit MergeSheet(Path folder = {}, framework::WeakEntity<tool::OpenDocuments> documents = {})
      : folder_(std::move(folder)), documents_(std::move(documents)) {}

  std::vector<joining::FileToJoin> files() const;

  void add(std::vector<Path> files);
  /// By places, and kept inside the list.
  void move(uint64_t id, int places);
  /// Puts an item in the place of another one, which makes room.
  void move_to(uint64_t id, uint64_t place_of);
  void remove(uint64_t id);

  SharedString title() const override;
  SharedString detail() const override;
  SharedString button() const override;
  bool is_complete() const override;
  float width() const override { return 560; }
  framework::Element beside_buttons(framework::Window& window) override;
  framework::Element render(framework::Window& window) override;

 private:
  struct Item {
    uint64_t id = 0;
    joining::FileToJoin file;
    SharedString name;
    std::optional<joining::FileFacts> facts;   ///< once it was looked at, or
    std::optional<engine::OpenError> problem;  ///< why it cannot be joined
    bool wrong_password = false;               ///< the last one that was tried
    framework::Entity<ui_base::input::InputBaseState> password = {};
    Task<void> look = {};

    bool is_unsaved = false;  ///< it is open, and changes to it are not in the file
    /// The buttons that move it take the focus along.
    framework::FocusHandle up = framework::FocusHandle::create();
    framework::FocusHandle down = framework::FocusHandle::create();

    bool needs_owner() const { return problem == engine::OpenError::OwnerPassword; }
    bool is_locked() const {
      return needs_owner() || problem == engine::OpenError::PasswordProtected;
    }
  };
  Item* find(uint64_t id);
  /// Files of the same name are told apart by their folders.
  void name_items();
  void look_at(Item& item, std::string password);
  void go_on_from(const Item& unlocked);
  bool is_typing_password(const framework::Window& window) const;
  Task<void> receive(uint64_t id, joining::FileToJoin file);
  void unlock(uint64_t id);
  Task<void> choose_files(framework::WindowHandle window);

  SharedString status() const;
  framework::Element row(const Item& item, size_t place, framework::Window& window);
  framework::Element detail_line(const Item& item) const;
  framework::Element password_lines(const Item& item);
  framework::Element empty_list() const;
  /// Near the upper and lower edge of the sheet a drag scrolls on.
  void drag_over(framework::Point pointer);
  /// What the new document does not have of its files.
  void add_losses(framework::Container& to) const;

  Path folder_;
  framework::WeakEntity<tool::OpenDocuments> documents_;
  std::vector<Item> items_;
  uint64_t next_id_ = 0;
  std::optional<size_t> drop_place_;  ///< a dragged item would land here
  std::optional<uint64_t> moved_;     ///< comes into view
  framework::Bounds view_;            ///< the part of the list that is seen
  float scrolls_by_ = 0;
  ui_base::auto_scroll::AutoScroll auto_scroll_;
  bool files_over_ = false;
};

}  // namespace pdf_editor::merge
