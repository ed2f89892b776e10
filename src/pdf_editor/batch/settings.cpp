#include <utility>

#include "foundation/language_names.h"
#include "foundation/texts.h"
#include "framework/elements.h"
#include "pdf_editor/batch/batch_window.h"
#include "ui/choice_rows.h"
#include "ui/field.h"
#include "ui/palette.h"
#include "ui/panel_texts.h"
#include "ui/segmented.h"
#include "ui_component/control.h"
#include "ui_component/input/input.h"
#include "ui_component/scroll_area.h"
#include "ui_component/theme/theme.h"

// The column beside the files.

namespace pdf_editor::batch {

using namespace framework;
using ui::components::segmented::SegmentedControl;
using ui::components::segmented::SegmentOption;
using ui_component::input::Input;

namespace {

Container section(SharedString title) {
  return column().gap(6).child(ui::panel::title(std::move(title)).padding_x(0).font_weight(600));
}

Element note(SharedString text) {
  return ui::panel::note(std::move(text)).padding_x(0);
}

/// Choices below one another, each in a frame. Arrow keys, Home and End choose too.
struct Chips {
  ElementId id;
  SharedString name;
  struct Option {
    SharedString label;
    const char* icon = "";
  };
  std::vector<Option> options;
  std::optional<size_t> selected;
  ui_component::Handler<size_t, Window&> on_choose;

  Element render(Window& window) const {
    const auto& colors = ui::palette();
    FocusHandle focus = ui_component::focus_of(id, window);
    auto list =
        ui::widgets::choice_column(id, name, focus, selected, options.size(), on_choose).gap(6);
    for (size_t i = 0; i < options.size(); ++i) {
      const bool is_selected = i == selected;
      auto chip =
          row()
              .id({"chip", i})
              .min_height(32)
              .no_shrink()
              .padding_x(10)
              .gap(10)
              .radius(6)
              .border(is_selected ? 1.5f : 1.f)
              .border_color(is_selected ? colors.primary_text : colors.control_line)
              .background(colors.control_raised)
              .role(Role::RadioButton)
              .label(options[i].label)
              .toggled(is_selected ? Toggled::On : Toggled::Off)
              .on_press([focus](const PressEvent&, Window& at) {
                focus.focus(at);
                at.prevent_default();
              })
              .on_click([i, choose = on_choose](const ClickEvent&, Window& at) { choose(i, at); });
      if (!is_selected) chip.hover(style().background(colors.control_hover_background));
      if (*options[i].icon) {
        auto icon = svg(std::string_view(options[i].icon)).size(16).no_shrink();
        chip.child(icon.text_color(is_selected ? colors.primary_text : colors.text_secondary));
      }
      list.child(chip.child(
          div().flex().min_width(0).font_weight(is_selected ? 500 : 400).child(options[i].label)));
    }
    return list;
  }
};

}  // namespace

void BatchWindow::add_options(Container& all) {
  const auto segments = [&](ElementId id, SharedString name, std::vector<SegmentOption> options,
                            size_t selected, auto change) {
    return framework::row().child(
        SegmentedControl{.id = std::move(id),
                         .options = std::move(options),
                         .selected = selected,
                         .wrap = true,
                         .name = std::move(name),
                         .on_change = listener([this, change](size_t chosen) {
                           if (run_) return;
                           change(chosen);
                           notify();
                         })});
  };
  switch (job_.action) {
    case BatchAction::Convert: {
      auto targets = section(tr("batch.convert_to"));
      targets.child(Chips{.id = "batch-target",
                          .name = tr("batch.convert_to"),
                          .options = {{tr("batch.word"), "icons/file-type.svg"},
                                      {tr("batch.excel"), "icons/file-spreadsheet.svg"},
                                      {tr("batch.powerpoint"), "icons/presentation.svg"},
                                      {tr("batch.text"), "icons/file-text.svg"},
                                      {tr("batch.png"), "icons/images.svg"},
                                      {tr("batch.jpeg"), "icons/file-image.svg"},
                                      {tr("batch.to_pdf"), "icons/file-input.svg"}},
                          .selected = static_cast<size_t>(job_.convert_to),
                          .on_choose = listener([this](size_t chosen) {
                            if (run_) return;
                            job_.convert_to = static_cast<ConvertTarget>(chosen);
                            notify();
                          })});
      if (job_.convert_to == ConvertTarget::Xlsx)
        targets
            .child(segments("batch-sheets", tr("export.sheets"),
                            {{tr("export.per_page")}, {tr("export.per_table")}},
                            job_.sheets.sheet_per_table,
                            [this](size_t it) { job_.sheets.sheet_per_table = it == 1; }))
            .child(segments("batch-other", tr("export.other_text"),
                            {{tr("export.own_sheet")}, {tr("export.leave_out")}},
                            !job_.sheets.text_sheet,
                            [this](size_t it) { job_.sheets.text_sheet = it == 0; }));
      if (job_.convert_to == ConvertTarget::Pptx)
        targets.child(segments("batch-slide", tr("batch.powerpoint"),
                               {{tr("export.editable")}, {tr("export.picture_only")}},
                               !job_.editable_slides,
                               [this](size_t it) { job_.editable_slides = it == 0; }));
      all.child(targets);
      break;
    }
    case BatchAction::Compress:
      all.child(section(tr("batch.level"))
                    .child(segments(
                        "batch-level", tr("batch.level"),
                        {{tr("compress.light")}, {tr("compress.medium")}, {tr("compress.strong")}},
                        static_cast<size_t>(job_.compress_level), [this](size_t it) {
                          job_.compress_level = static_cast<compression::Level>(it);
                        })));
      break;
    case BatchAction::RecogniseText: {
      if (languages_.empty()) {
        const auto own = static_cast<size_t>(foundation::language());
        const auto packages = recognise::missing_packages(recognise::Language(own), {});
        if (knows_languages_)
          all.child(note(tr("recognise.missing",
                            {{"language", std::string_view(foundation::language_names[own])},
                             {"package", packages}})));
        break;
      }
      Chips chips{.id = "batch-language", .name = tr("batch.language")};
      for (size_t i = 0; i < languages_.size(); ++i) {
        chips.options.push_back(
            {std::string_view(foundation::language_names[static_cast<size_t>(languages_[i])])});
        if (languages_[i] == job_.ocr_language) chips.selected = i;
      }
      chips.on_choose = listener([this](size_t chosen) {
        if (run_) return;
        job_.ocr_language = languages_[chosen];
        notify();
      });
      all.child(section(tr("batch.language")).child(chips));
      break;
    }
    case BatchAction::PageNumbers:
      break;
    case BatchAction::Watermark:
      all.child(section(tr("batch.watermark_text"))
                    .child(Input{.state = watermark_,
                                 .name = tr("batch.watermark_text"),
                                 .disabled = is_running()}));
      break;
    case BatchAction::Protect: {
      const auto field = [&](const Field& state, SharedString name) {
        return Input{.state = state,
                     .name = std::move(name),
                     .mask_toggle = true,
                     .disabled = is_running(),
                     .purpose = InputPurpose::Password};
      };
      auto password = section(tr("batch.password"));
      password.child(field(password_, tr("batch.password")))
          .child(div().text(12, 16).child(tr("batch.repeat")))
          .child(field(repeat_, tr("batch.repeat")));
      if (const auto why = start_blocker(); why && !why->empty())
        password.child(ui::ErrorLine{*why});
      all.child(password);
      break;
    }
  }
}

Element BatchWindow::settings() {
  const auto& colors = ui::palette();
  auto all = column()
                 .id("batch-settings")
                 .fill()
                 .scroll_y()
                 .track_scroll(settings_scroll_)
                 .padding(14)
                 .gap(16);
  if (is_running()) all.opacity(0.55f);
  all.child(section(tr("batch.action"))
                .child(Chips{.id = "batch-action",
                             .name = tr("batch.action"),
                             .options = {{tr("batch.convert"), "icons/file-output.svg"},
                                         {tr("batch.compress"), "icons/shrink.svg"},
                                         {tr("batch.recognise"), "icons/scan-text.svg"},
                                         {tr("batch.numbers"), "icons/hash.svg"},
                                         {tr("batch.watermark"), "icons/stamp.svg"},
                                         {tr("batch.protect"), "icons/lock-keyhole.svg"}},
                             .selected = static_cast<size_t>(job_.action),
                             .on_choose = listener([this](size_t chosen) {
                               select_action(static_cast<BatchAction>(chosen));
                             })}));
  add_options(all);

  auto folder = section(tr("batch.save_to"));
  folder.child(framework::row().child(
      SegmentedControl{.id = "batch-folder",
                       .options = {{tr("batch.next_to")}, {tr("batch.choose_folder")}},
                       .selected = job_.target_folder.has_value(),
                       .wrap = true,
                       .name = tr("batch.save_to"),
                       .on_change = listener([this](size_t chosen) {
                         if (run_) return;
                         if (chosen == 1) {
                           picking_ = spawn(choose_output_folder());
                         } else {
                           job_.target_folder.reset();
                         }
                         notify();
                       })}));
  if (job_.target_folder) {
    const SharedString path(job_.target_folder->string());
    auto line = framework::row()
                    .id("batch-target-folder")
                    .padding(2, 0)
                    .radius(4)
                    .role(Role::Button)
                    .label(path)
                    .child(note(path));
    if (!run_)
      line.focusable()
          .focused(style().shadow(ui_component::focus_ring()))
          .on_click(listener([this] { picking_ = spawn(choose_output_folder()); }));
    folder.child(line);
  }
  all.child(folder);

  all.child(
      section(tr("batch.file_name"))
          .child(Input{.state = name_, .name = tr("batch.file_name"), .disabled = is_running()})
          .child(note(tr("batch.name_hint", {{"name", "{name}"}}))));

  auto existing = section(tr("batch.if_exists"));
  existing.child(framework::row().child(SegmentedControl{
      .id = "batch-existing",
      .options = {{tr("batch.skip")}, {tr("batch.replace")}, {tr("batch.keep_both")}},
      .selected = static_cast<size_t>(job_.if_exists),
      .full_width = true,
      .wrap = true,
      .name = tr("batch.if_exists"),
      .on_change = listener([this](size_t chosen) {
        if (run_) return;
        job_.if_exists = static_cast<IfExists>(chosen);
        notify();
      })}));
  const bool warned = std::exchange(warns_of_replacing_, replaces_originals());
  if (warns_of_replacing_) {
    auto warning = div().child(ui::ErrorLine{tr("batch.replaces")});
    // It appears at the end, which most windows have no room for.
    if (!warned)
      warning.on_layout([](const Bounds& bounds, Window& at) { at.reveal(bounds.expand(12)); });
    existing.child(warning);
  }
  all.child(existing);
  if (misses_changes()) all.child(ui::WarningLine{tr("files.as_last_saved")});

  return column()
      .width(320)
      .no_shrink()
      .background(ui_component::theme::Theme::global().colors.sidebar_background)
      .border_left(1)
      .border_color(colors.line)
      .child(ui_component::scroll_area("settings", settings_scroll_, all));
}

}  // namespace pdf_editor::batch
