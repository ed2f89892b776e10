#include "pdf_editor/export/export_sheet.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "pdf_engine/content/page_ranges.h"
#include "pdf_engine/engine/picture_size.h"
#include "ui/choice_rows.h"
#include "ui/field.h"
#include "ui/palette.h"
#include "ui/segmented.h"
#include "ui_component/input/input.h"

namespace pdf_editor::exporting {

using namespace framework;
using exports::Format;
using ui_base::input::InputBaseState;
using ui_base::input::InputEvent;

namespace {

constexpr std::array<uint32_t, 4> resolutions{72, 150, 300, 600};
constexpr float label_width = 96;  // "Egyéb szöveg"

}  // namespace

ExportSheet::ExportSheet(engine::PageTable pages, uint32_t current_page, bool is_protected,
                         Format format)
    : pages_(std::move(pages)),
      current_page_(current_page),
      is_protected_(is_protected),
      format_(format),
      range_(make_entity<InputBaseState>()) {
  subscribe<InputEvent>(range_, [this](const InputEvent& it) {
    if (it.kind == InputEvent::Kind::Change) notify();
  });
}

uint32_t ExportSheet::dpi() const {
  return resolutions[resolution_];
}

std::optional<std::vector<uint32_t>> ExportSheet::chosen_pages() const {
  const auto count = static_cast<uint32_t>(pages_->size());
  if (scope_ == Scope::Range) return content::parse_page_ranges(range_->value(), count);
  if (scope_ == Scope::Current) return std::vector{std::min(current_page_, count - 1)};
  return content::every_page(count);
}

SharedString ExportSheet::title() const {
  return tr("tool.export");
}
SharedString ExportSheet::detail() const {
  return tr("export.about");
}
SharedString ExportSheet::button() const {
  return tr("export.run");
}

Element ExportSheet::render(Window&) {
  auto fields = column().gap(12);
  fields.child(ui::widgets::ChoiceRows{
      .id = "export-format",
      .options = {{tr("export.png"), tr("export.png_about"), "icons/images.svg"},
                  {tr("export.jpeg"), tr("export.jpeg_about"), "icons/file-image.svg"},
                  {tr("export.text"), tr("export.text_about"), "icons/file-text.svg"},
                  {tr("export.word"), tr("export.word_about"), "icons/file-type.svg"},
                  {tr("export.csv"), tr("export.csv_about"), "icons/sheet.svg"},
                  {tr("export.excel"), tr("export.excel_about"), "icons/file-spreadsheet.svg"},
                  {tr("export.powerpoint"), tr("export.powerpoint_about"),
                   "icons/presentation.svg"}},
      .selected = static_cast<size_t>(format_),
      .name = title(),
      .on_choose = listener([this](size_t chosen) {
        format_ = static_cast<Format>(chosen);
        notify();
      })});
  add_options(fields);
  auto below = div().padding_left(label_width).child(summary());
  // In a low window the fields scroll, and only the input would come into view.
  if (std::exchange(reveals_summary_, false))
    below.on_layout([](const Bounds& bounds, Window& at) { at.reveal(bounds); });
  fields.child(column().gap(8).child(page_choice()).child(below));
  if (is_protected_) fields.child(ui::WarningLine{tr("export.unprotected")});
  return fields;
}

Element ExportSheet::choice(ElementId id, SharedString label, std::vector<SharedString> options,
                            size_t selected, Choose choose) {
  std::vector<ui::components::segmented::SegmentOption> segments;
  for (SharedString& option : options) segments.push_back({std::move(option)});
  return row()
      .child(div().width(label_width).no_shrink().text_color(ui::palette().text_muted).child(label))
      .child(ui::components::segmented::SegmentedControl{
          .id = std::move(id),
          .options = std::move(segments),
          .selected = selected,
          .name = label,
          .on_change = listener([this, choose = std::move(choose)](size_t chosen, Window& window) {
            choose(chosen, window);
            notify();
          })});
}

void ExportSheet::add_options(Container& to) {
  if (is_picture(format_)) {
    std::vector<SharedString> options;
    for (const uint32_t dpi : resolutions) options.push_back(tr("export.dpi", {{"n", dpi}}));
    to.child(choice("export-dpi", tr("export.resolution"), std::move(options), resolution_,
                    [this](size_t chosen, Window&) { resolution_ = chosen; }));
  } else if (format_ == Format::Excel) {
    to.child(choice("export-sheets", tr("export.sheets"),
                    {tr("export.per_page"), tr("export.per_table")}, sheet_per_table_,
                    [this](size_t chosen, Window&) { sheet_per_table_ = chosen == 1; }));
    to.child(choice("export-other", tr("export.other_text"),
                    {tr("export.own_sheet"), tr("export.leave_out")}, !text_sheet_,
                    [this](size_t chosen, Window&) { text_sheet_ = chosen == 0; }));
  } else if (format_ == Format::PowerPoint) {
    to.child(choice("export-slides", tr("export.text"),
                    {tr("export.editable"), tr("export.picture_only")}, !editable_slides_,
                    [this](size_t chosen, Window&) { editable_slides_ = chosen == 0; }));
  }
}

Element ExportSheet::page_choice() {
  auto line =
      row().gap(8).child(choice("export-pages", tr("export.pages"),
                                {tr("export.all"), tr("export.current"), tr("export.range")},
                                static_cast<size_t>(scope_), [this](size_t chosen, Window& window) {
                                  scope_ = static_cast<Scope>(chosen);
                                  reveals_summary_ = scope_ == Scope::Range;
                                  if (reveals_summary_) window.focus(range_->focus_handle());
                                }));
  if (scope_ == Scope::Range)
    line.child(div().flex().min_width(0).child(
        ui_component::input::Input{.state = range_,
                                   .placeholder = tr("export.range_hint"),
                                   .name = tr("export.pages"),
                                   .size = ui_component::input::Size::Small}));
  return line;
}

Element ExportSheet::summary() const {
  const auto chosen = chosen_pages();
  if (!chosen)
    return ui::ErrorLine{pages_->size() == 1
                             ? tr("split.one_page")
                             : tr("export.range_wrong", {{"count", pages_->size()}})};
  SharedString text = tr_count("pages.count", chosen->size());
  if (is_picture(format_)) {
    const auto size_of = [&](size_t page) { return engine::picture_size((*pages_)[page], dpi()); };
    const auto size = size_of(chosen->front());
    text = tr_count("export.pictures", chosen->size());
    if (std::ranges::all_of(*chosen, [&](size_t page) { return size_of(page) == size; }))
      text = tr("export.picture_size", {{"pictures", text}, {"w", size.width}, {"h", size.height}});
    // No picture can be as large as a plan is at 600 dpi.
    auto reached = static_cast<float>(dpi());
    for (const size_t page : *chosen) {
      const auto [width, height] = size_of(page);
      const engine::PageEntry& entry = (*pages_)[page];
      // The longer side tells more exactly.
      reached = std::min(reached, std::round(static_cast<float>(std::max(width, height)) * 72 /
                                             std::max({entry.width, entry.height, 1.f})));
    }
    if (reached < 0.98f * static_cast<float>(dpi()))
      text = SharedString(
          text.str() + ". " +
          tr("export.coarser", {{"dpi", dpi()}, {"n", static_cast<int>(reached)}}).str());
  }
  return div().text(12, 16).text_color(ui::palette().text_muted).child(text);
}

}  // namespace pdf_editor::exporting
