#include "foundation/texts.h"
#include "framework/app.h"
#include "framework/elements.h"
#include "framework/list.h"
#include "pdf_editor/batch/batch_window.h"
#include "shell/actions.h"
#include "ui/choice_keys.h"
#include "ui/palette.h"
#include "ui/tip.h"
#include "ui/title_bar.h"
#include "ui_component/button.h"
#include "ui_component/progress.h"
#include "ui_component/scroll_area.h"
#include "ui_component/theme/theme.h"

namespace pdf_editor::batch {

using namespace framework;
using ui_component::button::Button;
using ui_component::button::Variant;
using Kind = FileStatus::Kind;

namespace {

constexpr float row_height = 48;

struct StatusLook {
  const char* icon;
  Hsla color;
};
StatusLook look_of(const FileStatus& status) {
  const auto& colors = ui::palette();
  switch (status.kind) {
    case Kind::Waiting:
      return {"icons/clock.svg", colors.text_muted};
    case Kind::Working:
      return {"icons/loader-circle.svg", colors.info};
    case Kind::Done:
      return {"icons/circle-check.svg", colors.success};
    case Kind::Skipped:
      return {"icons/skip-forward.svg", colors.text_muted};
    case Kind::Failed:
      return {"icons/circle-x.svg", colors.danger};
    case Kind::Stopped:
      break;
  }
  return {"icons/circle-x.svg", colors.text_muted};
}

SharedString repaired_text(const BatchResult::Repair& repair) {
  const SharedString text =
      repair.pages == repair.total
          ? tr("batch.repaired")
          : tr("batch.repaired_some", {{"n", repair.pages}, {"total", repair.total}});
  if (repair.incomplete == 0) return text;
  return SharedString(text.str() + ". " + tr_count("repair.incomplete", repair.incomplete).str());
}

}  // namespace

SharedString status_text(const FileStatus& status) {
  constexpr foundation::TextKey failures[] = {
      "batch.protected"_text,
      "batch.damaged"_text,
      "batch.gone"_text,
      "batch.name_taken"_text,
      "batch.cannot_shrink"_text,
      "batch.no_text"_text,
      "batch.no_tables"_text,
      "batch.searchable"_text,
      "batch.nothing_found"_text,
      "batch.other_kind"_text,
      "batch.not_written"_text,
      "batch.is_pdf"_text,
      "batch.recognition_failed"_text,
      "batch.failed"_text,
      "batch.not_redacted"_text,
      "batch.open_in_tab"_text,
      "batch.signed"_text,
      "batch.incomplete"_text,
      "batch.stopped"_text,
  };
  switch (status.kind) {
    case Kind::Waiting:
      return tr("batch.waiting");
    case Kind::Working:
      return tr("batch.working");
    case Kind::Done:
      return status.result.repair ? repaired_text(*status.result.repair) : tr("batch.done");
    case Kind::Stopped:
      return tr("batch.stopped");
    case Kind::Skipped:
    case Kind::Failed:
      break;
  }
  return tr(failures[static_cast<size_t>(status.failure)]);
}

BatchWindow::Counts BatchWindow::count() const {
  Counts counts;
  for (const File& file : files_) {
    counts.done += file.status.kind == Kind::Done;
    counts.failed += file.status.kind == Kind::Failed;
    counts.skipped += file.status.kind == Kind::Skipped;
    if (!counts.first_result && !file.status.result.files.empty())
      counts.first_result = &file.status.result.files.front();
  }
  return counts;
}

// --- The list ------------------------------------------------------------------------------------

void BatchWindow::select(size_t row) {
  selected_.reset();
  if (files_.empty()) return;
  selected_ = std::min(row, files_.size() - 1);
  scroll_.show_child(*selected_);
  notify();
}

void BatchWindow::press_key(const KeyDownEvent& event, Window& window) {
  if (event.stroke.key == "delete" && selected_ && !run_) {
    remove_file(*selected_);
  } else if (const auto next =
                 ui::choice_by_key(event.stroke, selected_.value_or(0), files_.size())) {
    select(selected_ ? *next : 0);
  } else {
    return;
  }
  window.stop_propagation();
}

Element BatchWindow::row(size_t row) {
  if (row >= files_.size()) return div();
  const auto& colors = ui::palette();
  const File& file = files_[row];
  const StatusLook look = look_of(file.status);
  const SharedString name(file.path.filename().string()), status = status_text(file.status);
  const bool breaks_signatures = file.status.result.breaks_signatures;
  // Why a file was not done is long; beside the name it would leave that no room.
  const bool failed = file.status.kind == Kind::Failed;
  const bool tells_why = failed || file.status.kind == Kind::Skipped;
  const SharedString detail = tells_why           ? status
                              : breaks_signatures ? tr("signatures.broken")
                                                  : SharedString(file.path.parent_path().string());
  auto line = framework::row()
                  .id({"batch-row", row})
                  .height(row_height)
                  .padding_left(14)
                  .padding_right(10)
                  .gap(12)
                  .border_bottom(1)
                  .border_color(colors.line)
                  .role(Role::ListItem)
                  .label(name)
                  .description(status)
                  .tooltip(ui::Tip{.title = name,
                                   .detail = breaks_signatures ? tr("compress.signed") : status})
                  .on_click(listener([this, row] { select(row); }));
  if (selected_ == row)
    line.background(colors.selected_row);
  else
    line.hover(style().background(colors.text.with_alpha(0.04f)));
  line.child(svg(std::string_view(look.icon)).size(16).no_shrink().text_color(look.color))
      .child(column()
                 .flex()
                 .min_width(0)
                 .child(div().truncate().child(name))
                 .child(div()
                            .text(12, 16)
                            .text_color(failed || breaks_signatures ? colors.danger
                                                                    : colors.text_muted)
                            .truncate()
                            .child(detail)));
  if (!tells_why)
    line.child(div().no_shrink().text(12, 16).text_color(colors.text_muted).child(status));
  // Its place stays free during a run, so that nothing moves.
  auto remove = column().size(28, 28).no_shrink().center().radius(6);
  if (!run_)
    remove.id({"batch-remove", row})
        .role(Role::Button)
        .label(tr("batch.remove", {{"name", name}}))
        .hover(style().background(ui_component::theme::Theme::global().hover()))
        .on_click(listener([this, row](const ClickEvent& click, Window& window) {
          if (click.click_count == 1) remove_file(row);  // the next one was not meant
          window.stop_propagation();
        }))
        .child(svg("icons/x.svg").size(14));
  return line.child(remove);
}

Element BatchWindow::file_area() {
  const auto& colors = ui::palette();
  auto area = column().flex().min_width(0).background(drag_over_ ? colors.primary_tint
                                                                 : colors.field_background);
  if (files_.empty())
    return area.center()
        .gap(12)
        .text_color(colors.text_muted)
        .child(svg("icons/files.svg").size(30))
        .child(div()
                   .max_width(360)
                   .padding_x(16)
                   .text_align(TextAlign::Center)
                   .child(tr("batch.hint")));
  auto list = uniform_list("batch-files", files_.size(),
                           [self = weak(this)](size_t start, size_t end, Window&) {
                             std::vector<Element> rows;
                             self.update([&](BatchWindow& it) {
                               for (size_t i = start; i < end; ++i) rows.push_back(it.row(i));
                             });
                             return rows;
                           })
                  .track_scroll(scroll_)
                  .fill()
                  .track_focus(list_focus_)
                  .focusable()
                  .focused(style().shadow(ui_component::focus_ring()))
                  .role(Role::List)
                  .label(tr("batch.title"))
                  .on_key_down(listener([this](const KeyDownEvent& event, Window& window) {
                    press_key(event, window);
                  }));
  return area.child(ui_component::scroll_area("files", scroll_, list));
}

// --- Above and below it --------------------------------------------------------------------------

Element BatchWindow::toolbar() {
  const auto button = [&](ElementId id, SharedString label, const char* icon, bool disabled,
                          auto press) {
    return Button{.id = std::move(id),
                  .label = std::move(label),
                  .icon = std::string_view(icon),
                  .disabled = disabled,
                  .on_click = listener(press)};
  };
  return framework::row()
      .no_shrink()
      .padding(8, 12)
      .gap(6)
      .border_bottom(1)
      .border_color(ui::palette().line)
      .child(button("batch-add-files", tr("batch.add_files"), "icons/file-plus.svg", is_running(),
                    [this] { picking_ = spawn(pick_files(Pick::Files)); }))
      .child(button("batch-add-folder", tr("batch.add_folder"), "icons/folder-plus.svg",
                    is_running(), [this] { picking_ = spawn(pick_files(Pick::Folders)); }))
      .child(button("batch-clear", tr("batch.clear"), "", is_running() || files_.empty(),
                    [this] { clear(); }));
}

Element BatchWindow::footer() {
  const auto& colors = ui::palette();
  const Counts counts = count();
  const auto note = [&](ElementId id, SharedString text) {
    return div().id(std::move(id)).text(12, 16).truncate().tabular_figures().child(text);
  };
  auto line =
      framework::row().no_shrink().padding(10, 14).gap(12).border_top(1).border_color(colors.line);
  if (is_running()) {
    const SharedString progress =
        tr("batch.progress", {{"done", counts.finished()}, {"total", files_.size()}});
    const float part = static_cast<float>(counts.finished()) /
                       static_cast<float>(std::max<size_t>(files_.size(), 1));
    line.child(div().width(160).no_shrink().child(
                   ui_component::progress::Progress{.id = "batch-progress",
                                                    .value = 100 * std::max(part, 0.02f),
                                                    .name = progress,
                                                    .color = colors.info}))
        .child(note("batch-count", progress).no_shrink().text_color(colors.text_muted));
  } else if (!holds_results_) {
    line.child(
        note("batch-count", tr_count("files.count", files_.size())).text_color(colors.text_muted));
  } else {
    line.child(note("batch-summary", tr("batch.summary", {{"ok", counts.done},
                                                          {"failed", counts.failed},
                                                          {"skipped", counts.skipped}})));
  }
  line.child(div().flex());
  if (!is_running() && counts.first_result)
    line.child(
        Button{.id = "batch-reveal",
               .label = tr("start.show_in_folder"),
               .on_click = [file = *counts.first_result] { app().platform().reveal_file(file); }});
  if (is_running())
    return line.child(Button{
        .id = "batch-stop", .label = tr("common.stop"), .on_click = listener([this] { stop(); })});
  return line.child(Button{.id = "batch-start",
                           .label = tr("batch.start"),
                           .variant = Variant::Primary,
                           .disabled = files_.empty() || start_blocker().has_value(),
                           .on_click = listener([this] { start(); })});
}

Element BatchWindow::render(Window& window) {
  const auto& colors = ui_component::theme::Theme::global().colors;
  window.set_title(tr("batch.title"));
  if (!window.has_drag()) drag_over_ = false;
  return column()
      .id("batch")
      .key_context("Batch")
      .track_focus(focus_)
      .fill()
      .background(colors.background)
      .text_color(colors.foreground)
      .on_action<shell::CloseDocument>(listener([this](const shell::CloseDocument&, Window& it) {
        if (may_close()) it.remove();
      }))
      .on_drag_move<DraggedFiles>(listener([this] {
        if (!std::exchange(drag_over_, true)) notify();
      }))
      .on_drop<DraggedFiles>(listener([this](const DraggedFiles& dropped) {
        drag_over_ = false;
        add_paths(dropped.paths);
        notify();
      }))
      .child(ui::chrome::TitleBar{.center = div().font_weight(600).child(tr("batch.title"))})
      .child(toolbar())
      .child(framework::row()
                 .flex()
                 .min_height(0)
                 .align_items(Align::Stretch)
                 .child(file_area())
                 .child(settings()))
      .child(footer());
}

}  // namespace pdf_editor::batch
