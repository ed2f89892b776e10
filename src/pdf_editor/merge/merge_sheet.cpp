/*
 * Keeps the ordered list of files to merge and shows it as a sheet whose rows can be moved,
 * dragged, removed and unlocked. Each file is examined in the background, and receive finds its
 * row again by id, since rows may move or go in the meantime. What add, move and remove change is
 * drawn anew after their notify. A drag works through state that the handlers set and render
 * reads: the row under the pointer, the visible part of the list and the pixels to scroll. Render
 * clears the place and the scrolling once no drag is under way.
 */
#include "pdf_editor/merge/merge_sheet.h"

#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "pdf_editor/document/distinct_names.h"
#include "ui/field.h"
#include "ui/fit_label.h"
#include "ui/icon_button.h"
#include "ui/palette.h"
#include "ui/secret_input.h"
#include "ui_component/button.h"
#include "ui_component/input/input.h"
#include "ui_component/theme/theme.h"

namespace pdf_editor::merge {

using namespace framework;
using engine::OpenError;
using ui_base::input::InputBaseState;
using ui_base::input::InputEvent;

namespace {

// Carries the id and not the place, so it still names the same file if the list changes during the
// drag. Its own type keeps it apart from files dragged in from outside.
struct DraggedFile {
  uint64_t id = 0;
};

class DraggedFileView : public View {
 public:
  explicit DraggedFileView(SharedString name) : name_(std::move(name)) {}
  Element render(Window&) override {
    const auto& theme = ui_component::theme::Theme::global();
    return framework::row()
        .padding(10, 14)
        .gap(10)
        .radius(8)
        .background(theme.colors.popover_background)
        .text_color(theme.colors.foreground)
        .shadow(theme.card_shadow())
        .font_weight(500)
        .child(svg("icons/file-text.svg").size(16))
        .child(name_);
  }

 private:
  SharedString name_;
};

SharedString problem_text(OpenError problem) {
  // There is no default, so a compiler can warn when a new kind of error has no text. The empty
  // text below is only for values outside the enumeration.
  switch (problem) {
    case OpenError::PasswordProtected:
      return tr("merge.protected");
    case OpenError::WrongPassword:
      return tr("merge.wrong_password");
    case OpenError::OwnerPassword:
      return tr("merge.restricted");
    case OpenError::Unreadable:
      return tr("merge.unreadable");
    case OpenError::Gone:
      return tr("batch.gone");
    case OpenError::NotPdfOrPicture:
      return tr("merge.other_kind");
    case OpenError::Damaged:
      return tr("merge.damaged");
    case OpenError::PictureTooLarge:
      return tr("merge.picture_too_large");
    case OpenError::TooLargeToConvert:
      return tr("merge.document_too_large");
    case OpenError::HiddenLayersWouldShow:
      return tr("merge.hidden_layers");
  }
  return {};
}

}  // namespace

// --- The list ------------------------------------------------------------------------------------

std::vector<joining::FileToJoin> MergeSheet::files() const {
  // The order of the rows is the order of the pages in the merged document. Passwords that were
  // accepted go along.
  std::vector<joining::FileToJoin> files;
  for (const Item& item : items_) files.push_back(item.file);
  return files;
}

// The pointer holds only until the list changes. After a co_await it has to be looked up again.
MergeSheet::Item* MergeSheet::find(uint64_t id) {
  const auto found = std::ranges::find(items_, id, &Item::id);
  return found == items_.end() ? nullptr : &*found;
}

void MergeSheet::add(std::vector<Path> files) {
  files_over_ = false;
  for (Path& path : files) {
    // Ids count up and are not given out again, so a late result cannot reach another file. The
    // same path added twice makes two rows.
    items_.push_back({.id = next_id_++, .file = {std::move(path)}});
    look_at(items_.back(), "");
  }
  // After the loop, because naming looks at all files together.
  name_items();
  notify();
}

// Makes all names anew from the whole list, as adding or removing one file can change how another
// has to be told apart.
void MergeSheet::name_items() {
  std::vector<SharedString> names;
  std::vector<Path> folders;
  for (const Item& item : items_) {
    names.emplace_back(item.file.path.filename().string());
    folders.push_back(item.file.path.parent_path());
  }
  names = document::names_with_folders(std::move(names), folders);
  for (size_t i = 0; i < items_.size(); ++i) items_[i].name = names[i];
}

void MergeSheet::move(uint64_t id, int places) {
  const Item* item = find(id);
  if (!item) return;
  const auto from = static_cast<int>(item - items_.data());
  // A step past either end stops there. After the removal the list is one shorter, so the last
  // place is still a valid one to insert at. In A B C D, moving A by 2 leaves B C D and inserts at
  // 2, which gives B C A D.
  const int to = std::clamp(from + places, 0, static_cast<int>(items_.size()) - 1);
  Item moved = std::move(items_[static_cast<size_t>(from)]);
  items_.erase(items_.begin() + from);
  items_.insert(items_.begin() + to, std::move(moved));
  // Makes the row scroll into view when it is next drawn.
  moved_ = id;
  notify();
}

// The file takes the place its target has now, so it lands behind a target further down and before
// one further up. In A B C D, A dropped on C gives B C A D, and D dropped on B gives A D B C.
void MergeSheet::move_to(uint64_t id, uint64_t place_of) {
  const Item *moved = find(id), *target = find(place_of);
  if (moved && target) move(id, static_cast<int>(target - moved));
}

void MergeSheet::remove(uint64_t id) {
  std::erase_if(items_, [&](const Item& item) { return item.id == id; });
  // The names of the others may become simpler once this one is gone.
  name_items();
  notify();
}

// Scrolls while the pointer is within 40 of the upper or lower edge of the visible list, or beyond
// it, and faster the further out it is. With the top at 100 and the pointer at 110, above is 30
// and the speed -7.5; from the edge outwards it stays at -10. In a view so low that both bands
// meet, the upper one wins.
void MergeSheet::drag_over(Point pointer) {
  constexpr float band = 40;
  const float above = view_.top() + band - pointer.y, below = pointer.y - view_.bottom() + band;
  if (above <= 0 && below <= 0) return auto_scroll_.stop();
  const float speed = above > 0 ? -std::min(above, band) / 4 : std::min(below, band) / 4;
  auto_scroll_.run(speed, weak(this), [](MergeSheet& it, float pixels) {
    // Only noted here; the next render takes the value and does the scrolling.
    it.scrolls_by_ = pixels;
    it.notify();
    return true;
  });
}

// --- Looking at files ----------------------------------------------------------------------------

void MergeSheet::look_at(Item& item, std::string password) {
  // A separate copy with the new password. The row keeps its former file until the answer is
  // known.
  joining::FileToJoin file{item.file.path, std::move(password)};
  item.look = spawn(receive(item.id, std::move(file)));
}

Task<void> MergeSheet::receive(uint64_t id, joining::FileToJoin file) {
  auto facts = co_await app().background([file] { return joining::examine_file(file); });
  // Looked up only now: the row may have been removed while the file was examined, and the list
  // may have moved its items in memory.
  Item* item = find(id);
  if (!item) co_return;
  const auto problem = facts ? std::nullopt : std::optional(facts.error().open_error);
  item->is_unsaved = tool::has_unsaved_changes(documents_, item->file.path);
  // OwnerPassword means two things. Without a password, or after one that only opens the file, the
  // owner's password has yet to be asked for. If the row was already asking for it and something
  // was typed, the attempt has failed.
  const bool is_refused =
      problem == OpenError::OwnerPassword && item->needs_owner() && !file.password.empty();
  item->wrong_password = problem == OpenError::WrongPassword || is_refused;
  if (item->wrong_password) {
    // The text stays selected, so that typing replaces it. File and problem remain as they were,
    // and the row goes on asking.
    item->password.update([](InputBaseState& it) { it.select_all(); });
  } else {
    const bool was_locked = item->is_locked();
    // Takes over the password as well, so that files() hands it to the merge.
    item->file = std::move(file);
    item->problem = problem;
    if (facts) item->facts = *facts;
    // Only a row that has just been unlocked passes the focus on; a file that was never locked
    // must not move it.
    if (was_locked && !item->is_locked()) go_on_from(*item);
  }
  // The input is made once and kept over further attempts. The subscription holds the id, as the
  // item itself may move in memory.
  if (item->is_locked() && !item->password) {
    item->password = ui::secret_input();
    subscribe<InputEvent>(item->password, [this, id](const InputEvent& event) {
      if (event.kind == InputEvent::Kind::Enter) unlock(id);
    });
    // Once it is shown, and not while another one is being typed.
    window().update([&](Window& it) {
      it.on_next_frame([self = weak(this), field = item->password](Window& shown) {
        const auto sheet = self.upgrade();
        if (sheet && !sheet->is_typing_password(shown))
          field.update([&](InputBaseState& password) { password.focus(shown); });
      });
    });
  }
  notify();
}

/// To the next file that waits for its password.
void MergeSheet::go_on_from(const Item& unlocked) {
  const auto waits = [](const Item& item) { return item.is_locked() && item.password; };
  // Searches from the unlocked row down and then from the top to it. With four files and the third
  // unlocked, the order is third, fourth, first, second. The unlocked one is no longer locked and
  // so is passed over.
  const auto from = items_.begin() + (&unlocked - items_.data());
  auto next = std::find_if(from, items_.end(), waits);
  if (next == items_.end()) next = std::find_if(items_.begin(), from, waits);
  if (next == items_.end()) return;
  window().update([&](Window& it) {
    // If the user has gone elsewhere in the meantime, the focus stays there.
    if (unlocked.password->focus_handle().is_focused(it))
      next->password.update([&](InputBaseState& password) { password.focus(it); });
  });
}

bool MergeSheet::is_typing_password(const Window& window) const {
  return std::ranges::any_of(items_, [&](const Item& item) {
    return item.is_locked() && item.password && item.password->focus_handle().is_focused(window);
  });
}

void MergeSheet::unlock(uint64_t id) {
  Item* item = find(id);
  // Enter may arrive when the row is gone or already unlocked, and then nothing is examined.
  if (item && item->is_locked()) look_at(*item, item->password->value());
}

Task<void> MergeSheet::choose_files(WindowHandle window) {
  Task<std::optional<std::vector<Path>>> answer;
  window.update([&](Window& it) {
    // The question is asked inside the update but awaited after it, so the window is not held
    // while the user chooses. It starts in the folder of the last file in the list, or in the one
    // the sheet was opened with.
    answer = it.prompt_for_paths(
        {.title = tr("merge.add").str(),
         .several = true,
         .folder = items_.empty() ? folder_ : items_.back().file.path.parent_path()});
  });
  // Without an answer the list stays as it is.
  if (auto files = co_await std::move(answer)) add(std::move(*files));
}

// --- What it shows -------------------------------------------------------------------------------

SharedString MergeSheet::title() const {
  return tr("merge.title");
}
SharedString MergeSheet::detail() const {
  return tr("merge.order");
}
SharedString MergeSheet::button() const {
  return tr("merge.run");
}

// A file still being examined has no facts yet and holds the merge back, just as a locked or
// broken one does.
bool MergeSheet::is_complete() const {
  return !items_.empty() &&
         std::ranges::all_of(items_, [](const Item& item) { return item.facts.has_value(); });
}

SharedString MergeSheet::status() const {
  if (items_.empty()) return tr("merge.none");
  // Locked files come first, because a password can still help there; the other problems can only
  // be solved by removing the file.
  if (std::ranges::any_of(items_, &Item::is_locked)) return tr("merge.unlock_marked");
  if (std::ranges::any_of(items_, [](const Item& item) { return item.problem.has_value(); }))
    return tr("merge.remove_marked");
  size_t pages = 0;
  // Files still being examined count as files but with no pages, so the sum grows as results come
  // in. A file of 12 pages and an unexamined one make 12 pages and two files.
  for (const Item& item : items_) pages += item.facts ? item.facts->pages : 0;
  return SharedString(tr_count("pages.count", pages).str() + ", " +
                      tr_count("files.count", items_.size()).str());
}

Element MergeSheet::beside_buttons(Window&) {
  return framework::row()
      .gap(16)
      .child(ui_component::button::Button{
          .id = "merge-add",
          .label = tr("merge.add"),
          .icon = "icons/plus.svg",
          .on_click = listener([this](const ClickEvent&, Window& window) {
            spawn(choose_files(WindowHandle(window.id()))).detach();
          })})
      .child(div()
                 .id("merge-status")
                 .flex()
                 .min_width(0)
                 .text(12, 16)
                 .text_color(ui::palette().text_muted)
                 .child(status()));
}

Element MergeSheet::render(Window& window) {
  // A drag can end where no handler of this sheet hears of it, so its traces are cleared whenever
  // the sheet is drawn without one.
  if (!window.has_drag()) {
    drop_place_.reset();
    files_over_ = false;
    auto_scroll_.stop();
    scrolls_by_ = 0;
  }
  const auto& colors = ui::palette();
  auto files = column()
                   .id("merge-list")
                   .gap(8)
                   .on_drag_move<DraggedFiles>(listener([this] {
                     // Draws anew only on the first move, not on each one that follows.
                     if (!std::exchange(files_over_, true)) notify();
                   }))
                   .on_drop<DraggedFiles>(
                       listener([this](const DraggedFiles& dropped) { add(dropped.paths); }))
                   .on_drop<DraggedFile>(listener([this](const DraggedFile& dragged) {
                     // For a drop inside the sheet but on no row, such as in the room below the
                     // last: it goes to the row that is marked.
                     if (drop_place_) move_to(dragged.id, items_[*drop_place_].id);
                   }));
  // The handlers above are already set, so files can be dropped on the empty sheet, too.
  if (items_.empty()) return files.child(empty_list());
  auto list =
      column()
          .radius(8)
          .border(1)
          .border_color(files_over_ ? colors.primary_text : colors.line)
          .role(Role::List)
          .label(tr("merge.title"))
          .on_drag_move<DraggedFile>(listener(
              [this](const DraggedFile&, const MoveEvent& event) { drag_over(event.position); }));
  // Taking the value out leaves 0 behind, so one step scrolls once, however often the sheet is
  // drawn afterwards.
  list.on_layout(
      [self = weak(this), by = std::exchange(scrolls_by_, 0.f)](const Bounds& bounds, Window& at) {
        // The part of the list that is not cut off, which drag_over measures the pointer against.
        const Bounds view = at.content_mask().intersect(bounds);
        self.update([&](MergeSheet& it) { it.view_ = view; });
        if (by == 0) return;
        // Scrolls by asking for a spot one pixel high just outside the view. With the bottom at
        // 500 and by at 5, it reaches from 504 to 505, so 5 pixels must come in. With the top at
        // 100 and by at -5, it starts at 95.
        const float y = by > 0 ? view.bottom() + by - 1 : view.top() + by;
        at.reveal({{bounds.left(), y}, {1, 1}});
      });
  for (size_t i = 0; i < items_.size(); ++i) list.child(row(items_[i], i, window));
  add_losses(files);  // above the list: what stands below a long one is out of sight
  files.child(list);
  return files.child(div().text(12, 16).text_color(colors.text_muted).child(tr("merge.hint")));
}

// These only warn. Neither a signature nor unsaved changes keep the sheet from being complete.
void MergeSheet::add_losses(framework::Container& to) const {
  if (std::ranges::any_of(items_, [](const Item& it) { return it.facts && it.facts->is_signed; }))
    to.child(ui::WarningLine{tr("compress.signed")});
  if (std::ranges::any_of(items_, &Item::is_unsaved))
    to.child(ui::WarningLine{tr("files.as_last_saved")});
}

Element MergeSheet::empty_list() const {
  const auto& colors = ui::palette();
  return column()
      .height(168)
      .center()
      .gap(12)
      .radius(8)
      .border(1)
      .border_dashed()
      .border_color(files_over_ ? colors.primary_text : colors.field_line)
      .text_color(colors.text_muted)
      .child(svg("icons/combine.svg").size(24))
      .child(div().padding_x(32).text_align(TextAlign::Center).child(tr("merge.hint")));
}

Element MergeSheet::detail_line(const Item& item) const {
  // The order matters: a problem goes before everything else, and without facts there is nothing
  // to count.
  if (item.problem) return ui::ErrorLine{problem_text(*item.problem)};
  auto line = div().text(12, 16).text_color(ui::palette().text_muted);
  if (!item.facts) return line.child(tr("merge.checking"));
  // For a damaged file of which 8 pages were found and 2 lost, n is 8 and total is 10.
  if (item.facts->lost_pages > 0)
    return ui::WarningLine{
        tr("repair.some",
           {{"n", item.facts->pages}, {"total", item.facts->pages + item.facts->lost_pages}})};
  std::string text =
      item.facts->is_picture()
          ? tr("merge.picture", {{"width", item.facts->width}, {"height", item.facts->height}})
                .str()
          : tr_count("pages.count", item.facts->pages).str();
  // Files with a problem have returned above, so a password kept here is one that was enough.
  if (!item.file.password.empty()) text += ", " + tr("merge.unlocked").str();
  return line.child(text);
}

Element MergeSheet::password_lines(const Item& item) {
  // Holds the id and not the item, since the click comes after this drawing and the list may have
  // changed by then.
  auto unlock_item = [this, id = item.id] { unlock(id); };
  auto lines =
      column()
          .gap(8)
          .padding_top(6)
          .padding_bottom(10)
          // Above the input: what stands below it may be out of sight.
          .child(item.wrong_password
                     ? Element(ui::ErrorLine{tr("merge.try_again")})
                     : div()
                           .text(12, 16)
                           .text_color(ui::palette().text_muted)
                           .child(tr(item.needs_owner() ? "merge.enter_owner_password"_text
                                                        : "merge.enter_password"_text,
                                     {{"name", item.name}})))
          .child(framework::row()
                     .gap(8)
                     .child(div().flex().min_width(0).child(
                         ui_component::input::Input{.state = item.password,
                                                    .placeholder = tr("merge.password_hint"),
                                                    .size = ui_component::input::Size::Small,
                                                    .mask_toggle = true,
                                                    .purpose = InputPurpose::Password}))
                     .child(ui_component::button::Button{.id = {"merge-unlock", item.id},
                                                         .label = tr("password.unlock_button"),
                                                         .size = ui_component::button::Size::Small,
                                                         .on_click = listener(unlock_item)}));
  return lines;
}

// The ids of the elements follow the place, while the actions hold the id of the file. The focus
// handles of the arrows belong to the item, so the focus goes along with a file that is moved by
// keyboard.
Element MergeSheet::row(const Item& item, size_t place, Window& window) {
  const auto& colors = ui::palette();
  const uint64_t id = item.id;
  const auto button = [&](ElementId name, SharedString icon, SharedString tip, bool disabled,
                          FocusHandle focus, auto press) {
    return ui::widgets::IconButton{.id = std::move(name),
                                   .icon = icon,
                                   .tip = ui::Tip{std::move(tip)},
                                   .disabled = disabled,
                                   .width = 24,
                                   .height = 24,
                                   .focus = std::move(focus),
                                   // After the first click another file may stand here.
                                   .on_click = listener([press](const ClickEvent& click, Window&) {
                                     // Only the first click of a quick series acts; the second of
                                     // a double click would already meet the next file.
                                     if (click.click_count == 1) press();
                                   })};
  };
  SharedString icon = "icons/file-text.svg";
  if (item.facts && item.facts->is_picture()) icon = "icons/image.svg";
  auto text = column().flex().min_width(0).padding_y(8);
  text.child(ui::fit::FitLabel{.id = "name", .text = item.name, .style = style().font_weight(500)})
      .child(detail_line(item));
  auto buttons =
      framework::row()
          .no_shrink()
          .padding_top(13)
          .child(button({"merge-up", place}, "icons/chevron-up.svg", tr("merge.move_up"),
                        place == 0, item.up, [this, id] { move(id, -1); }))
          .child(button({"merge-down", place}, "icons/chevron-down.svg", tr("merge.move_down"),
                        place + 1 == items_.size(), item.down, [this, id] { move(id, 1); }))
          .child(button({"merge-remove", place}, "icons/close.svg", tr("merge.remove"), false, {},
                        [this, id] { remove(id); }));
  auto line =
      framework::row()
          .align_items(Align::Start)
          .gap(10)
          .child(svg(icon).size(16).no_shrink().margin_top(17).text_color(colors.text_secondary))
          .child(text)
          .child(buttons);
  auto item_row =
      column()
          .id({"merge-item", place})
          .relative()
          .padding_x(12)
          .role(Role::ListItem)
          .label(item.name)
          .position_in_set(static_cast<uint32_t>(place + 1), static_cast<uint32_t>(items_.size()))
          .child(line);
  if (place > 0) item_row.border_top(1).border_color(colors.line);
  if (moved_ == id) {
    // Once is enough: otherwise each later drawing would pull the list back to this row.
    moved_.reset();
    item_row.on_layout([](const Bounds& bounds, Window& at) { at.reveal(bounds); });
  }
  if (item.is_locked() && item.password)
    item_row.child(div().padding_left(26).child(password_lines(item)));

  item_row.drag(DraggedFile{id}, [name = item.name] { return make_entity<DraggedFileView>(name); })
      .dragged(style().opacity(0.35f))
      .on_drag_move<DraggedFile>(
          listener([this, place](const DraggedFile&, const MoveEvent& event, const Bounds& bounds) {
            // The room below the last one belongs to it.
            Bounds taken = bounds;
            // Only the area for hovering grows, by 24, and not the row itself.
            if (place + 1 == items_.size()) taken.size.height += 24;
            // Acts only on a change, and a row clears no mark but its own. When the pointer goes
            // from row 1 to row 2, row 1 clears its mark and row 2 sets one. If row 2 is asked
            // first, row 1 finds the mark no longer its own and leaves it.
            if (const bool is_over = taken.contains(event.position);
                is_over != (drop_place_ == place)) {
              drop_place_ = is_over ? std::optional(place) : std::nullopt;
              notify();
            }
          }))
      .on_drop<DraggedFile>(
          listener([this, id](const DraggedFile& dragged) { move_to(dragged.id, id); }));

  // The line shows where the row will land.
  const DragPayload* drag = window.drag();
  // The type is checked before the cast below, which would throw for files dragged in from
  // outside.
  if (drop_place_ != place || !drag || drag->type != type_id<DraggedFile>()) return item_row;
  const Item* dragged = find(std::any_cast<DraggedFile>(drag->value).id);
  // A row dragged over itself would not move, so it gets no line.
  if (!dragged || dragged->id == id) return item_row;
  auto mark = div().absolute().left(0).right(0).height(3).background(colors.primary_text);
  // Must agree with move_to. The first row dragged to the third lands behind it, so the line is at
  // the bottom; the fourth dragged to the second lands before it, so the line is at the top.
  const bool comes_from_above = static_cast<size_t>(dragged - items_.data()) < place;
  return item_row.child(comes_from_above ? mark.bottom(-2) : mark.top(-2));
}

}  // namespace pdf_editor::merge
