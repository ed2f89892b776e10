#pragma once

#include "foundation/texts.h"
#include "framework/text_system.h"
#include "pdf_engine/engine/boxes.h"
#include "pdf_engine/text_edit/edits.h"
#include "ui_base/input/text_rows.h"

namespace pdf_editor::content_edit {

using text_edit::EditablePage;
using text_edit::TextWish;

/// The font of the window that looks like a built-in one of the engine.
framework::Font built_in_font(const text_edit::FontLook& look);

/// A text or a picture of a page.
struct PageItem {
  enum class Kind : uint8_t { Text, LockedText, Picture } kind;
  size_t index;
  bool operator==(const PageItem&) const = default;
};
std::optional<PageItem> item_at(const EditablePage& page, framework::Point at);

/// A text of a page while somebody changes it, old or new, and where each letter of it stands. The
/// input that shows it asks this for its rows: what is seen is what the file will say.
class TextOnPage {
 public:
  /// One that is there.
  TextOnPage(engine::PageKey page, std::shared_ptr<EditablePage> content, size_t text);
  /// A new one that begins at this place.
  TextOnPage(engine::PageKey page, std::shared_ptr<EditablePage> content, framework::Point start);

  engine::PageKey page() const { return page_; }
  /// Something else on the page was changed. If it was this text, its own change is refused later.
  void follow(engine::PageKey page) { page_ = page; }
  bool is_new() const { return is_new_; }
  bool has_lines() const { return is_new() ? wish_.width.has_value() : old().lines > 1; }
  const EditablePage::Text& old() const {
    return is_new() ? new_text_ : content_->texts()[wish_.text];
  }
  const EditablePage* content() const { return content_.get(); }
  const EditablePage::Underlining& old_underlining() const { return underlining_; }

  /// What is wished so far; call `changed` after changing it.
  TextWish& wish() { return wish_; }
  const TextWish& wish() const { return wish_; }
  void changed() { text_.reset(); }
  /// Counts how often the rows became others.
  uint64_t revision() const { return revision_; }

  float size() const { return wish_.size > 0 ? wish_.size : old().size; }
  text_edit::FontLook look() const;
  text_edit::Colour colour() const { return wish_.colour.value_or(old().colour); }
  text_edit::Alignment alignment() const { return wish_.alignment.value_or(old().alignment); }
  bool is_underlined() const { return wish_.underline.value_or(underlining_.most); }
  std::string family() const;
  /// Whether its letters would look the same with another wish: few scripts have slanted ones.
  bool keeps_letters(const TextWish& wish) const;
  /// What the window has that comes nearest.
  framework::Font font() const;
  float leading() const { return old().leading * size() / old().size; }

  /// For the present text, in points of the page.
  using Rows = std::vector<EditablePage::Row>;
  const Rows& rows(std::string_view text);
  /// Lines under the rows and through them.
  const std::vector<EditablePage::Rule>& rules() const { return rules_; }
  /// The text, wherever it stands now; at least a line high.
  engine::Rect box();
  /// What the user should know before it is written like this. It runs into others, or has letters
  /// of another look, and there is no other way.
  struct Warnings {
    bool overlaps = false, is_unlike = false;
    bool any() const { return overlaps || is_unlike; }
  };
  Warnings warnings() const { return {overlaps_, !unlike_.empty()}; }
  SharedString warning() const;
  /// Only the page could tell that the text, as it is now, runs into something.
  void found_no_room() { overlaps_ = true, covers_text_below_ = false; }
  /// Letters of Hebrew or Arabic, which cannot be written yet.
  bool brings_leftwards(std::string_view text) const;
  float first_baseline();
  /// Where a press puts the caret.
  size_t near(framework::Point on_page);
  /// Behind a letter of a row, in front of the blank that may follow.
  size_t end_of(const EditablePage::Row& row, size_t letter) const;
  /// The other way round: where a caret there stands, in the middle of its row.
  framework::Point place_of(size_t byte) const;

  /// Nothing when all is as it was.
  std::optional<engine::DocumentEdit> edit(std::string text) const;

 private:
  TextWish news() const;
  text_edit::AddText added(std::string text) const;
  std::vector<EditablePage::Drawn> drawn() const;
  bool set_rows(std::string_view text);
  bool set_new_text(std::string_view text);

  engine::PageKey page_;
  std::shared_ptr<EditablePage> content_;
  bool is_new_ = false;
  EditablePage::Text new_text_;
  float room_ = 0;  ///< of a new text that would run off the page: as far as that goes
  EditablePage::Underlining underlining_;
  TextWish wish_;

  std::optional<std::string> text_;  // that `rows_` belong to
  Rows rows_;
  std::vector<EditablePage::Rule> rules_;
  uint64_t revision_ = 0;
  bool overlaps_ = false, covers_text_below_ = false;
  std::string unlike_;  ///< letters that its font lacks, and no other comes near
};

}  // namespace pdf_editor::content_edit
