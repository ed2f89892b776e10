#pragma once

#include <optional>
#include <unordered_set>

#include "framework/input.h"
#include "pdf_engine/engine/requests.h"

namespace pdf_editor::organizer {

/// Which pages of a grid are chosen. Pages are named by their ids; those that are gone count for
/// nothing.
class PageSelection {
 public:
  explicit PageSelection(engine::PageTable pages) : pages_(std::move(pages)) {}

  /// Follows the document. New pages, such as inserted ones, are what is chosen then; when all that
  /// was chosen is gone, the next page is.
  void set_pages(engine::PageTable pages);

  bool contains(uint64_t page) const { return chosen_.contains(page); }
  size_t count() const { return chosen_.size(); }
  bool has_all() const { return count() == pages_->size(); }
  engine::PageIds in_order() const;
  /// Where keys go on from.
  std::optional<size_t> cursor() const { return position_of(cursor_); }
  /// Whether the chosen pages leave something before, or behind, them.
  bool can_move_earlier() const;
  bool can_move_later() const;

  void choose_all();
  void choose_only(uint64_t page);
  void toggle(uint64_t page);
  /// Everything between the page that was chosen first and this one.
  void extend_to(uint64_t page);
  /// By keys. A step beyond either end stops there.
  void move_cursor(int64_t step, bool extend);

  /// A press chooses; a click without keys on one of several chosen pages leaves that one, because
  /// the press may have begun a drag of them all.
  void press(uint64_t page, const framework::Modifiers& modifiers);
  void click(uint64_t page, const framework::Modifiers& modifiers);

 private:
  std::optional<size_t> position_of(std::optional<uint64_t> page) const;

  engine::PageTable pages_;
  std::unordered_set<uint64_t> chosen_;
  std::optional<uint64_t> anchor_, cursor_;
};

}  // namespace pdf_editor::organizer
