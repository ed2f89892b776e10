#pragma once

#include <set>

#include "pdf_editor/tool/tool_type.h"
#include "pdf_engine/redaction/personal_data.h"
#include "pdf_engine/redaction/places_left.h"

namespace pdf_editor::redact {

extern const tool::ToolType redact;

/// Tells the user where redacted words may go on to stand; empty when that is nowhere.
std::string describe(const std::set<PlaceLeft>& places);

/// Marks what is to leave the document for good: frames that are dragged over the pages, and
/// personal data that a search finds.
class RedactTool : public tool::Tool {
 public:
  explicit RedactTool(const tool::ToolContext& context);

  // The panel
  framework::Element render(framework::Window& window) override;
  bool is_working() const override { return is_working_; }
  tool::Question before_closing() const override;
  SharedString not_done_yet() const override;
  bool has_step(Step step) const override;
  void take_step(Step step) override;
  bool can_apply() const override { return !is_working_ && marked_count() > 0; }
  void apply(framework::Window& window) override;

  // The marks on the pages
  framework::Element over_page(const viewer::PagePlace& place, framework::Window& window) override;
  bool press(const viewer::PagePress& press, framework::Window& window) override;
  void drag(viewer::PagePoint to, framework::Window& window) override;
  void release(framework::Window& window) override;
  std::optional<framework::Cursor> hover(std::optional<viewer::PagePoint> point,
                                         framework::Window& window) override;

 private:
  using DocumentPtr = tool::DocumentPtr;
  /// A frame that the user drew. It stays when its page is deleted: Undo brings that back.
  struct Mark {
    engine::PageEntry page;  ///< as it was shown when `area` was right
    engine::Rect area;
  };
  struct Found {
    engine::PageEntry page;
    RedactHit hit;
    uint64_t number;
  };
  /// What Undo brings back.
  struct Marked {
    std::vector<Mark> drawn;
    std::set<uint64_t> unticked;  ///< their numbers
    uint64_t found_count;         ///< what is found later stays as it is
  };
  struct Drag {
    engine::PageKey page;
    framework::Point from, to;
    engine::Rect area() const;
  };
  struct Search {
    enum class State : uint8_t { Idle, Searching, Done } state = State::Idle;
    size_t page = 0, total = 0;
    // Pages that were not searched
    std::vector<engine::PageKey> without_text = {};
    size_t failed = 0;
  };

  const DocumentPtr& document() const { return viewer_->document(); }
  size_t marked_count() const;
  std::optional<size_t> mark_at(engine::PageKey page, framework::Point at) const;
  void remove_mark(size_t mark);
  std::vector<RedactionMark> areas() const;
  void clear_marks();
  Marked marked() const;
  /// Comes before each change of the marks by the user.
  void remember();
  const engine::PageEntry* page_now(uint64_t page_id) const;  ///< null while it is deleted
  void follow_pages();
  Task<void> ask_and_redact();

  void start_search();
  /// Pages that were changed since, or came in. Among them are those whose text was recognised.
  void search_new_pages();
  Task<void> search(std::vector<uint64_t> page_ids);
  void add(Found found);
  void replace_found(const engine::PageEntry& page, std::vector<RedactHit> hits);
  void tick(size_t first, size_t end, bool on);
  void show(size_t found);

  // How it looks (redact_panel.cpp)
  framework::Element finder();
  void add_progress(framework::Container& to) const;
  void add_found(framework::Container& to);
  framework::Element found_row(size_t index);

  framework::Entity<viewer::PdfViewer> viewer_;
  std::vector<Mark> marks_;
  std::vector<Marked> before_, undone_;
  std::vector<Found> found_;  ///< by kind, then in the order of the pages
  std::vector<Found> away_;   ///< on deleted pages, which Undo brings back
  uint64_t found_count_ = 0;
  std::optional<Drag> drag_;
  Search search_;
  Task<void> searching_;
  using PageState = std::pair<uint64_t, uint64_t>;  ///< its id and its revision
  std::set<PageState> searched_;
  framework::FocusHandle find_focus_ = framework::FocusHandle::create().tab_stop(true);
  bool is_asking_ = false;  ///< until the answer is carried out; the marks stay as they are
  bool is_working_ = false;
};

}  // namespace pdf_editor::redact
