/*
 * Draws a document's pages as a scrolling grid of cells and turns presses, clicks, keys and drags
 * on them into a selection, page moves and file insertions. render() settles the column count
 * first, since the list, rows() and the key steps depend on it. Drags leave their target in
 * drop_place_, which drop_line() draws and take_drop_place() uses up. Edits go to the document as
 * spawned changes, and the selection catches up in follow_document(). show_cursor() brings the
 * cursor's row into sight and takes the viewer to the same page.
 */
#include "pdf_editor/organizer/page_grid.h"

#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/list.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/document/change.h"
#include "pdf_editor/organizer/insert_files.h"
#include "pdf_editor/viewer/page_menu.h"
#include "pdf_engine/content/pages.h"
#include "ui/palette.h"
#include "ui_component/button.h"
#include "ui_component/scroll_area.h"

namespace pdf_editor::organizer {

using namespace framework;
using engine::InsertPosition;
using viewer::images::Requester;

namespace {

// Fixed for all pages, so that a page's row is its index divided by the columns and the list can
// work with rows of one height.
constexpr Size cell_size = {172, 226};
constexpr Size largest_page = {132, 172};
constexpr float frame = 6;  ///< around a page: a line, and room inside it
constexpr float margin = 48;

// The smaller of the two ratios keeps the whole page inside largest_page without distorting it:
// 600 x 800 is scaled by 0.215 to 129 x 172, 800 x 600 by 0.165 to 132 x 99. Small pages are
// enlarged the same way.
Size shown_size(const engine::PageEntry& page) {
  return Size{page.width, page.height} *
         std::min(largest_page.width / page.width, largest_page.height / page.height);
}

// A width of 1000 leaves 952 after the margin, which is 5.5 cells and so 5 columns. At least 1
// comes back even for a width of 0, because callers divide by the result.
size_t columns_in(float width) {
  return static_cast<size_t>(std::max(1.f, std::floor((width - margin) / cell_size.width)));
}

// Without an image the sheet stays blank white at its final size, so nothing shifts when the
// picture arrives.
Container paper(Size size, const ImagePtr& image) {
  const auto& colors = ui::palette();
  auto page = div()
                  .size(size.width, size.height)
                  .no_shrink()
                  .background(white())
                  .shadow({{.spread = 1, .color = colors.is_dark ? white(0.14f) : black(0.12f)},
                           {.offset = {0, 1}, .blur = 3, .color = black(0.1f)}});
  if (image) page.child(picture(image).fit(Fit::Stretch).fill());
  return page;
}

struct DraggedPages {
  uint64_t page = 0;  ///< where the drag began
};

/// What the pointer carries: the first page, with the others behind it.
class DragPreview : public View {
 public:
  // The count must be at least 1: render() subtracts 1 from it, and an unsigned 0 would wrap.
  DragPreview(Size size, ImagePtr image, size_t count)
      : size_(size * 0.62f), image_(std::move(image)), count_(count) {}

  Element render(Window&) override {
    const auto& colors = ui::palette();
    // The extra 8 make room for two sheets behind, set off by 4 and 8.
    auto stack = div().relative().size(size_.width + 8, size_.height + 8);
    // At most two sheets stand for the rest: a count of 2 draws one, 3 or more draw two. The
    // farthest comes first so that nearer ones cover it.
    for (size_t behind = std::min<size_t>(count_ - 1, 2); behind > 0; --behind) {
      const auto by = static_cast<float>(4 * behind);
      stack.child(div().absolute().top(by).left(by).child(paper(size_, {})));
    }
    stack.child(paper(size_, image_));
    if (count_ > 1)
      stack.child(row()
                      .absolute()
                      .top(-11)
                      .left(size_.width - 11)
                      .min_width(22)
                      .height(22)
                      .padding_x(6)
                      .center()
                      .pill()
                      .background(colors.primary)
                      .border(2)
                      .border_color(white())
                      .text(11, 14)
                      .font_weight(600)
                      .text_color(colors.on_primary)
                      .child(std::to_string(count_)));
    return stack;
  }

 private:
  Size size_;
  ImagePtr image_;
  size_t count_;
};

}  // namespace

// The initializers of images_ and selection_ read viewer_, so viewer_ has to stay declared before
// them.
PageGrid::PageGrid(Entity<viewer::PdfViewer> viewer)
    : viewer_(std::move(viewer)), images_(viewer_->images()), selection_(document()->pages()) {
  const auto& pages = *document()->pages();
  // The grid starts on the page the viewer shows. Nothing is scrolled yet, as the width is
  // unknown; the first set_width() does that.
  if (const size_t current = viewer_->current_page(); current < pages.size())
    selection_.choose_only(pages[current].key.id);
  observe(images_, [this] { notify(); });
  observe(document(), [this] { follow_document(); });
}

PageGrid::~PageGrid() {
  // rows() asks for previews under this same requester; the empty list withdraws those wishes when
  // the grid goes.
  images_.update([](auto& it) { it.retain_wanted(Requester::Organizer, {}); });
}

void PageGrid::follow_document() {
  // Both are taken before set_pages() swaps the table, since they are worked out from the
  // selection's own pages. Comparing them afterwards tells a change that touched the chosen pages
  // from one that did not, which must not scroll the grid.
  const auto chosen = selection_.in_order();
  const auto place = selection_.cursor();
  selection_.set_pages(document()->pages());
  // Pages that are moved stay in sight.
  if (selection_.in_order() != chosen || selection_.cursor() != place) return show_cursor();
  notify();
}

void PageGrid::choose_all() {
  selection_.choose_all();
  notify();
}

void PageGrid::choose(size_t page) {
  const auto& pages = *document()->pages();
  // The index comes from outside the grid, so one beyond the last page is ignored.
  if (page >= pages.size()) return;
  selection_.choose_only(pages[page].key.id);
  show_cursor();
}

void PageGrid::move_cursor(int64_t step, bool extend) {
  selection_.move_cursor(step, extend);
  show_cursor();
}

void PageGrid::show_cursor() {
  if (const auto page = selection_.cursor()) {
    // The list scrolls by rows: with 5 columns, page index 12 is in row 2.
    scroll_.show_child(*page / columns_);
    viewer_.update([&](viewer::PdfViewer& it) { it.scroll_to_page(*page); });
  }
  notify();
}

void PageGrid::set_width(float width) {
  const float before = std::exchange(width_, width);
  // Layout reports the width again and again; without this return each report would ask for
  // another frame, which would lay out and report once more.
  if (before == width) return;
  // It opens where the user reads: what he does next is done with that page.
  if (const auto page = selection_.cursor(); before == 0 && page)
    scroll_.show_child(*page / columns_in(width));
  notify();
}

// Called from render(), so the steps bound here fit the columns and the viewport of that frame.
void PageGrid::with_keys(Container& grid) {
  const auto across = static_cast<int64_t>(columns_);
  // Home and End step by the whole page count and rely on the selection to stop at either end:
  // from index 29 of 30, -30 is cut to 0.
  const auto all = static_cast<int64_t>(document()->page_count());
  const float rows = std::floor(scroll_.viewport().size.height / cell_size.height);
  // Whole rows only: a viewport 700 high holds 3 rows of 226, so with 5 columns the step is 15
  // pages. One row is the least, or the keys would do nothing in a low window.
  const auto in_sight = across * static_cast<int64_t>(std::max(1.f, rows));
  const auto by = [this](int64_t step, bool extend = false) {
    return listener([this, step, extend] { move_cursor(step, extend); });
  };
  grid.key_context("PageGrid")
      .on_action<::pdf::SelectAllPages>(listener([this] { choose_all(); }))
      .on_action<::pdf::SelectAll>(listener([this] { choose_all(); }))
      .on_action<::pdf::SelectPreviousPage>(by(-1))
      .on_action<::pdf::SelectNextPage>(by(1))
      .on_action<::pdf::ExtendSelectionPrevious>(by(-1, true))
      .on_action<::pdf::ExtendSelectionNext>(by(1, true))
      .on_action<::pdf::SelectPageAbove>(by(-across))
      .on_action<::pdf::SelectPageBelow>(by(across))
      .on_action<::pdf::ScrollPageUp>(by(-in_sight))
      .on_action<::pdf::ScrollPageDown>(by(in_sight))
      .on_action<::pdf::ScrollHome>(by(-all))
      .on_action<::pdf::ScrollEnd>(by(all))
      .on_action<::pdf::OpenSelectedPage>(listener([this] {
        if (const auto page = selection_.cursor()) emit(PageOpened{*page});
      }));
}

Element PageGrid::render(Window& window) {
  // A drag can end without a drop on this grid, and then no handler here runs. Clearing its traces
  // before the cells are built keeps a stale line from being drawn and stops the scrolling.
  if (!window.has_drag()) {
    drop_place_.reset();
    auto_scroll_.stop();
  }
  // Before the first frame the window's width is a good guess.
  columns_ = columns_in(width_ > 0 ? width_ : window.viewport_size().width);

  const size_t count = document()->page_count();
  // The division rounds up so that a partly filled last row counts: 12 pages in 5 columns make 3
  // rows.
  auto list =
      uniform_list("page-grid", (count + columns_ - 1) / columns_,
                   [this](size_t first, size_t end, Window& it) { return rows(first, end, it); })
          .fill()
          .track_scroll(scroll_);
  auto grid =
      column()
          .id("page-organizer")
          .fill()
          .background(ui::palette().surface_deep)
          .track_focus(focus())
          .role(Role::List)
          .label(tr("organizer.title"))
          .on_layout([self = weak(this)](const Bounds& bounds, Window& it) {
            // set_width() asks for a new frame, so it is put off until layout is done. The weak
            // handle covers a grid that is gone by then.
            it.defer([self, width = bounds.size.width](Window&) {
              self.update([&](PageGrid& grid) { grid.set_width(width); });
            });
          })
          .on_drag_move<DraggedPages>(listener([this](const DraggedPages&, const MoveEvent& event) {
            drag_over_grid(event.position);
          }))
          .on_drag_move<DraggedFiles>(listener([this](const DraggedFiles&, const MoveEvent& event) {
            drag_over_grid(event.position);
          }))
          .on_drop<DraggedPages>(
              listener([this](const DraggedPages& dragged) { move_here(dragged.page); }))
          .on_drop<DraggedFiles>(
              listener([this](const DraggedFiles& files) { insert_here(files.paths); }));
  with_keys(grid);
  menus_.list(grid, viewer::fill_page_menu);
  return grid.child(ui_component::scroll_area("page-grid-area", scroll_, list));
}

std::vector<Element> PageGrid::rows(size_t first, size_t end, Window& window) {
  const auto& pages = *document()->pages();
  // Rows 2 to 4 (end excluded) of 5 columns over 18 pages give the pages 10 to 17: the end is cut
  // to the page count. The pictures start at `start`, so page 12 has picture 2.
  const size_t start = first * columns_, stop = std::min(end * columns_, pages.size());
  const auto pictures = images_.update([&](auto& it) {
    return it.previews(pages, start, stop, engine::Priority::Soon, Requester::Organizer);
  });

  std::vector<Element> rows;
  for (size_t line = first; line < end; ++line) {
    // The full width of all columns is kept even for a short last row; otherwise centering would
    // move its cells out of line with the rows above.
    auto cells = row()
                     .width(static_cast<float>(columns_) * cell_size.width)
                     .height(cell_size.height)
                     .no_shrink();
    // The last cell of a row is told so, because it may have to draw the drop line on its far side
    // too.
    const size_t last = std::min((line + 1) * columns_, stop);
    for (size_t i = line * columns_; i < last; ++i)
      cells.child(cell(i, pictures[i - start], i + 1 == last, window));
    rows.push_back(
        row().width(full()).height(cell_size.height).justify(Justify::Center).child(cells));
  }
  return rows;
}

Element PageGrid::cell(size_t page, const ImagePtr& image, bool ends_row, Window& window) {
  const auto& colors = ui::palette();
  const engine::PageEntry& entry = (*document()->pages())[page];
  const uint64_t id = entry.key.id;
  const bool is_chosen = selection_.contains(id);
  const DragPayload* drag = window.drag();
  const bool is_dragged = [&] {
    // The type is checked first, since dragged files come through the same payload and the cast
    // would throw on them.
    if (!drag || drag->type != type_id<DraggedPages>()) return false;
    const uint64_t first = std::any_cast<DraggedPages>(drag->value).page;
    // The same rule as in move_here(): a drag that began on a chosen page takes all chosen ones,
    // another takes its own page alone. The faded cells are thus the ones that will move.
    return first == id || (is_chosen && selection_.contains(first));
  }();

  auto picture = paper(shown_size(entry), image);
  if (is_dragged) picture.opacity(0.35f);
  // Padding of 4 and a border of 2 add up to `frame`. The border is there, though transparent, on
  // pages that are not chosen, so choosing one does not shift it.
  auto around = row().padding(frame - 2).border(2).radius(6).child(picture);
  around.border_color(is_chosen ? colors.primary_text : transparent());
  if (is_chosen && !is_dragged) around.background(colors.primary_tint);
  // The focus ring appears only after keyboard input and while the grid has the focus; with the
  // mouse the tint is enough.
  const bool has_cursor = selection_.cursor() == page && window.last_input_was_keyboard() &&
                          window.contains_focus(focus());
  if (has_cursor) around.shadow(ui_component::button::focus_ring());
  if (!is_chosen) around.group_hover("page", style().background(colors.control_hover_background));

  auto number = row()
                    .height(18)
                    .padding_x(7)
                    .pill()
                    .text(11, 14)
                    .font_weight(600)
                    .tabular_figures()
                    .background(is_chosen ? colors.primary : colors.control_active_background)
                    .text_color(is_chosen ? colors.on_primary : colors.text_secondary)
                    .child(std::to_string(page + 1));

  // Heights add up to 222 of the cell's 226: 13 above, 184 for the framed page, a gap of 7 and 18
  // for the number. Taller parts would need a taller cell_size.
  auto cell =
      column()
          .id({"page-cell", page})
          .group("page")
          .relative()
          .size(cell_size.width, cell_size.height)
          .no_shrink()
          .padding_top(13)
          .gap(7)
          .align_items(Align::Center)
          .role(Role::ListItem)
          .label(tr("sidebar.page", {{"n", page + 1}}))
          .selected(is_chosen)
          .describe([&](AccessNode& node) { node.focused = has_cursor; })
          .position_in_set(static_cast<uint32_t>(page + 1),
                           static_cast<uint32_t>(document()->page_count()))
          .child(row().height(largest_page.height + 2 * frame).no_shrink().center().child(around))
          .child(number)
          .on_press(listener([this, id](const PressEvent& event, Window& it) {
            it.focus(focus());
            // The choice is made on the press, so that a drag growing out of it finds its page
            // chosen. Only a repaint follows; scrolling waits for the click, or the page could
            // slip away under the pointer.
            selection_.press(id, event.modifiers);
            notify();
          }))
          .on_click(listener([this, id, page](const ClickEvent& event) {
            // The first click has already chosen the page, so a double click only opens it.
            if (event.click_count > 1) return emit(PageOpened{page});
            selection_.click(id, event.modifiers);
            show_cursor();
          }))
          .drag(DraggedPages{id},
                [self = weak(this), size = shown_size(entry), image, id]() -> Entity<View> {
                  const auto grid = self.upgrade();
                  // After a control press that took the page out of the choice, the drag carries
                  // that one page, and the badge must not count the others.
                  const bool takes_all = grid && grid->selection_.contains(id);
                  return make_entity<DragPreview>(size, image,
                                                  takes_all ? grid->selection_.count() : 1);
                })
          .on_drag_move<DraggedPages>(listener(
              [this, page](const DraggedPages&, const MoveEvent& event, const Bounds& bounds) {
                drag_over_cell(page, event.position, bounds);
              }))
          .on_drag_move<DraggedFiles>(listener(
              [this, page](const DraggedFiles&, const MoveEvent& event, const Bounds& bounds) {
                drag_over_cell(page, event.position, bounds);
              }));
  cell.on_press(PointerButton::Right, listener([this, id](const PressEvent&, Window& it) {
                  it.focus(focus());
                  // Pressed without modifiers whatever keys are held: a chosen page keeps the
                  // whole choice for the menu, another becomes the only one.
                  selection_.press(id, {});
                  notify();
                }));
  return menus_.row(cell.child(drop_line(page, ends_row)), selection_.cursor() == page,
                    viewer::fill_page_menu);
}

Element PageGrid::drop_line(size_t page, bool ends_row) const {
  if (!drop_place_) return {};
  // A place between two rows is marked on both sides: with 5 columns, place 5 is drawn right of
  // cell 4 and left of cell 5. Behind the last page there is no next cell, so only the right side
  // can show it.
  const bool is_before = *drop_place_ == page, is_behind = ends_row && *drop_place_ == page + 1;
  if (!is_before && !is_behind) return {};
  auto line = div().absolute().width(3).top(14).bottom(30).radius(1.5f);
  is_before ? line.left(-2) : line.right(-2);
  return line.background(ui::palette().primary_text);
}

void PageGrid::drag_over_cell(size_t page, Point pointer, const Bounds& cell) {
  // A row that is scrolled out in part lies under the toolbar as well.
  if (!scroll_.viewport().contains(pointer)) return;
  // The room behind the last page belongs to it.
  const bool is_behind =
      page + 1 == document()->page_count() &&
      (pointer.y >= cell.bottom() || (pointer.y >= cell.top() && pointer.x >= cell.right()));
  if (!is_behind && !cell.contains(pointer)) return;
  // The right half of a cell means the place behind it, so the right half of cell 4 and the left
  // half of cell 5 both give 5. Crossing that border changes nothing and asks for no repaint.
  const size_t place = is_behind || pointer.x > cell.center().x ? page + 1 : page;
  if (std::exchange(drop_place_, place) != place) notify();
}

/// Near the upper and lower edge the grid goes on scrolling.
void PageGrid::drag_over_grid(Point pointer) {
  constexpr float band = 56;
  const Bounds view = scroll_.viewport();
  if (!view.contains(pointer)) {
    // Outside the viewport nothing is marked as a target. Inside it, a pointer that hits no cell,
    // as in the side margins, leaves the last place standing.
    if (std::exchange(drop_place_, std::nullopt)) notify();
    return auto_scroll_.stop();
  }
  // Each is positive only within its band and grows towards the edge: 26 below the top, `above` is
  // 30 and the speed -10. If a low viewport makes the bands overlap, the upper one wins.
  const float above = view.top() + band - pointer.y, below = pointer.y - view.bottom() + band;
  const float speed = above > 0 ? -std::min(above, band) / 3 : std::min(below, band) / 3;
  if (above <= 0 && below <= 0) return auto_scroll_.stop();
  auto_scroll_.run(speed, weak(this), [](PageGrid& it, float pixels) {
    Point offset = it.scroll_.offset();
    // Offsets run from 0 at the top down to minus the maximum, so positive pixels are subtracted
    // to scroll down, and the clamp stops at both ends.
    offset.y = std::clamp(offset.y - pixels, -it.scroll_.max_offset().y, 0.f);
    it.scroll_.set_offset(offset);
    it.notify();
    return true;
  });
}

InsertPosition PageGrid::take_drop_place() {
  auto_scroll_.stop();
  notify();
  const auto& pages = *document()->pages();
  // Taking the place also clears it, so the line vanishes with the repaint. A drop without a place
  // goes to the end, as does one behind the last page, where no page is left to name.
  const size_t place = std::exchange(drop_place_, std::nullopt).value_or(pages.size());
  if (place >= pages.size()) return {InsertPosition::Place::End};
  return {InsertPosition::Place::Before, pages[place].key.id};
}

void PageGrid::move_here(uint64_t dragged) {
  // The dragged page alone is the default; if it is chosen, all chosen pages go along, in document
  // order rather than in the order they were clicked.
  content::MovePages edit{.to = take_drop_place(), .pages = {dragged}};
  if (selection_.contains(dragged)) edit.pages = selection_.in_order();
  spawn(document::change(document(), std::move(edit), window())).detach();
}

void PageGrid::insert_here(std::vector<std::filesystem::path> files) {
  // The place is taken at the moment of the drop, before the files are worked on. Pages that get
  // added become the new choice through set_pages().
  spawn(insert_files(document(), take_drop_place(), std::move(files), window())).detach();
}

}  // namespace pdf_editor::organizer
