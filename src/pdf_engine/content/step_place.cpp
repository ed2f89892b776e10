/*
 * Finds the place where a page looks different after a step of Undo or Redo. page_before_step has
 * to be asked first, while the step is still on its stack, and keeps the file, the page and its
 * marks as they are then. redrawn_place is for afterwards: it builds one Drawings of the kept page
 * and one of the present page and compares them. Each drawing is a key made of its rounded box and
 * its look, so comparing two pages means searching for keys that one map has and the other lacks.
 * Both jobs run in the engine, on its state.
 */
#include "pdf_engine/content/step_place.h"

#include <fmt/format.h>

#include <map>

#include "pdf_engine/content/marks/shown_page.h"
#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/walk/walk.h"

namespace pdf_editor::content {

namespace {

/// All that a page draws, each by what it is and where.
class Drawings : public walk::Visitor {
 public:
  // Annotations are not part of a page's content stream, so form fields need a pass of their own
  // after the walk. Annotations of other subtypes are passed over here and do not count as a
  // difference.
  Drawings(const engine::ReadFile& file, uint32_t page) {
    const pdf::PageEntry& entry = file.pages.pages[page];
    walk::Walk(file.reader).page(entry.page, *this);
    for (const marks::Listed& it : marks::page_annotations(file.reader, entry.page))
      if (it.annotation && file.reader.resolve(*it.annotation, "Subtype").is_name("Widget"))
        add_field(file.reader, *it.annotation);
  }

  /// Around those that `others` lacks.
  std::optional<pdf::Rect> missing_in(const Drawings& others) const {
    // Starts as none, not as an empty box, which would stretch the union to the origin. None at
    // the end means that `others` has everything.
    std::optional<pdf::Rect> area;
    for (const auto& [look, box] : boxes_)
      if (!others.boxes_.contains(look)) area = area ? united(*area, box) : box;
    return area;
  }

  void text(const walk::ShownText& text) override {
    if (text.glyphs.empty()) return;
    // The first glyph's box starts the union, which is why a text without glyphs has to leave
    // before this.
    pdf::Rect box = text.box(text.glyphs.front());
    for (const walk::Glyph& it : text.glyphs) box = united(box, text.box(it));
    const walk::TextState& state = text.operation.state.text;
    add(text.operation, bounds(text.matrix, box),
        fmt::format("{} {}", state.font_name, state.mode));
  }
  void path(const walk::Path& path) override {
    // A path that is neither filled nor stroked, such as one used just for clipping, leaves
    // nothing to see.
    if (path.is_filled() || path.is_stroked()) add(path.operation, path.box());
  }
  void picture(const walk::Picture& picture) override {
    // A picture fills the unit square under the current matrix. Its object's reference joins the
    // look because the same operation can draw another object under an unchanged resource name.
    add(picture.operation, bounds(picture.operation.state.matrix, {0, 0, 1, 1}),
        picture.object ? pdf::write::write_reference(*picture.object) : "");
  }

 private:
  void add(const walk::Operation& operation, const pdf::Rect& box, const std::string& what = {}) {
    const pdf::Rect seen = common_part(box, operation.state.clip);
    // A negative extent means that the clip hides all of it. Zero has to pass, since the box of a
    // level line can have no height.
    if (seen.width() < 0 || seen.height() < 0) return;
    add(fmt::format("{} {} {}", operation.text(), operation.state.fill, what), seen);
  }
  void add(const std::string& what, const pdf::Rect& box) {
    // Whole units in the key hide tiny shifts: left edges at 10.2 and 10.4 both give "10". The
    // stored box stays exact. Equal drawings at one place share a key, and the first box is kept.
    boxes_.emplace(fmt::format("{:.0f} {:.0f} {:.0f} {:.0f} {}", box.left, box.bottom, box.right,
                               box.top, what),
                   box);
  }
  void add_field(const pdf::Reader& reader, const pdf::Dictionary& field) {
    const auto box = pdf::read_box(reader, reader.resolve(field, "Rect"));
    if (!box) return;
    const auto [left, bottom, right, top] = *box;
    // The written dictionary is the look, so a changed entry, such as the field's value, gives
    // another key. A PDF rectangle may name any two opposite corners, hence the sorting.
    add(pdf::write::write_value(pdf::Object(field)),
        {std::min(left, right), std::min(bottom, top), std::max(left, right),
         std::max(bottom, top)});
  }

  std::map<std::string, pdf::Rect> boxes_;
};

}  // namespace

engine::Ticket<PageBeforeStep> page_before_step(const engine::Engine& engine, engine::DocumentId id,
                                                bool undo) {
  using Reply = Result<PageBeforeStep, engine::EngineError>;
  return engine.submit<PageBeforeStep>(
      engine::Priority::Now,
      [=](engine::EngineState& state, const engine::EngineRequest&) -> Reply {
        engine::EngineDocument* document = TRY(state.document(id));
        const auto& steps = undo ? document->undo : document->redo;
        // Each empty reply here has no file, which redrawn_place takes as nothing to compare.
        if (steps.empty()) return {};
        const auto& before = *steps.back().before.pages;
        const auto& after = *steps.back().after.pages;
        if (before.size() != after.size()) return {};
        std::optional<uint32_t> changed;
        // Pages are compared place by place, so lists of different lengths have to leave before
        // this. Two swapped pages differ at two places and count as several changes.
        for (uint32_t place = 0; place < before.size(); ++place) {
          if (before[place].key == after[place].key) continue;
          if (changed) return {};
          changed = place;
        }
        if (!changed) return {};
        const auto objects = TRY(document->objects());
        return PageBeforeStep{
            objects, (*document->pages)[*changed].engine_page,
            marks::list_marks(objects->reader, objects->pages.pages, *document->pages, changed)};
      });
}

engine::Ticket<std::optional<engine::Rect>> redrawn_place(const engine::Engine& engine,
                                                          engine::DocumentId id,
                                                          engine::PageSelector page,
                                                          PageBeforeStep before) {
  using Reply = Result<std::optional<engine::Rect>, engine::EngineError>;
  return engine.submit<std::optional<engine::Rect>>(
      engine::Priority::Soon,
      [=](engine::EngineState& state, const engine::EngineRequest&) -> Reply {
        engine::EngineDocument* document = TRY(state.document(id));
        const uint32_t now = TRY(engine::resolve_page(document->pages, page)).entry.engine_page;
        const auto file = TRY(document->objects());
        // `before` was captured by value, so its file lives until this job has run, whatever
        // happened to the document meanwhile.
        if (!before.file || before.page >= before.file->pages.pages.size() ||
            now >= file->pages.pages.size())
          return std::nullopt;
        const Drawings old_ones(*before.file, before.page), new_ones(*file, now);
        // What is new wins over what has gone. A text turned from black to red gives the box of
        // the red one; a deleted picture, with nothing new on the page, gives the place where it
        // was.
        auto area = new_ones.missing_in(old_ones);
        if (!area) area = old_ones.missing_in(new_ones);
        if (!area) return std::nullopt;
        return marks::ShownPage(file->pages.pages[now])
            .to_shown(pdf::Box{area->left, area->bottom, area->right, area->top});
      });
}

}  // namespace pdf_editor::content
