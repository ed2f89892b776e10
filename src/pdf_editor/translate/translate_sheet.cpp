#include "pdf_editor/translate/translate_sheet.h"

#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "pdf_engine/content/page_ranges.h"
#include "shell/ml/downloads.h"
#include "shell/ml/model_texts.h"
#include "ui/choice_list.h"
#include "ui/field.h"
#include "ui/palette.h"
#include "ui/segmented.h"
#include "ui_component/input/input.h"

namespace pdf_editor::translate {

using namespace framework;
using ui::widgets::ChoiceList;
using ui_base::input::InputBaseState;
using ui_base::input::InputEvent;

namespace {

constexpr float kControls = 232;

/// What the user reads; those that can't be translated into read English more than others.
Language language_of_program() {
  for (size_t i = 0; i < translation::language_count; ++i)
    if (const auto it = static_cast<Language>(i);
        code_of(it) == foundation::language_code(foundation::language()))
      return it;
  return Language::English;
}

std::vector<SharedString> language_names() {
  std::vector<SharedString> names;
  for (size_t i = 0; i < translation::language_count; ++i)
    names.push_back(shell::ml::language_title(code_of(static_cast<Language>(i))));
  return names;
}

}  // namespace

TranslateSheet::TranslateSheet(uint32_t page_count)
    : page_count_(page_count), into_(language_of_program()), range_(make_entity<InputBaseState>()) {
  subscribe<InputEvent>(range_, [this](const InputEvent& it) {
    if (it.kind == InputEvent::Kind::Change) notify();
  });
}

void TranslateSheet::set_detected(std::optional<Language> language) {
  detected_ = language;
  is_detecting_ = false;
  if (from() == into_) into_ = into_ == Language::English ? Language::Hungarian : Language::English;
  notify();
}

std::vector<std::string> TranslateSheet::models() const {
  return shell::ml::translation_models(code_of(from()), code_of(into_));
}

std::optional<std::vector<uint32_t>> TranslateSheet::pages() const {
  if (is_range_) return content::parse_page_ranges(range_->value(), page_count_);
  return content::every_page(page_count_);
}

bool TranslateSheet::is_available() const {
  const auto& list = shell::ml::manifest();
  return std::ranges::all_of(models(), [&](const std::string& id) {
    const auto* model = list.find(id);
    return model && list.is_for_this_computer(*model);
  });
}

SharedString TranslateSheet::title() const {
  return tr("tool.translate");
}
SharedString TranslateSheet::detail() const {
  return tr("translate.about");
}
SharedString TranslateSheet::button() const {
  return tr("translate.start");
}
bool TranslateSheet::is_complete() const {
  return from() != into_ && is_available() && pages();
}
SharedString TranslateSheet::progress_text(float done) const {
  for (const std::string& id : models())
    if (const auto progress = shell::ml::downloads()->progress(id))
      return tr("translate.downloading", {{"percent", static_cast<int>(*progress * 100)}});
  if (done <= 0) return tr("translate.loading");
  return tr("translate.translating", {{"percent", static_cast<int>(done * 100)}});
}

Element TranslateSheet::field(SharedString label, Element control) const {
  return row()
      .gap(16)
      .child(div().flex().min_width(0).child(label))
      .child(row().width(kControls).no_shrink().child(control));
}

Element TranslateSheet::languages() {
  std::vector<SharedString> names = language_names(), sources = names;
  if (detected_ && !chosen_) {
    SharedString& name = sources[static_cast<size_t>(*detected_)];
    name = tr("translate.detected", {{"language", name}});
  }
  return column()
      .gap(10)
      .child(field(tr("translate.from"), ChoiceList{.id = "translate-from",
                                                    .options = std::move(sources),
                                                    .selected = static_cast<size_t>(from()),
                                                    .width = kControls,
                                                    .name = tr("translate.from"),
                                                    .on_choose = listener([this](size_t chosen) {
                                                      chosen_ = static_cast<Language>(chosen);
                                                      notify();
                                                    })}))
      .child(field(tr("translate.into"), ChoiceList{.id = "translate-into",
                                                    .options = std::move(names),
                                                    .selected = static_cast<size_t>(into_),
                                                    .width = kControls,
                                                    .name = tr("translate.into"),
                                                    .on_choose = listener([this](size_t chosen) {
                                                      into_ = static_cast<Language>(chosen);
                                                      notify();
                                                    })}));
}

Element TranslateSheet::page_choice() {
  auto line = row().wrap().gap(8).flex().child(ui::components::segmented::SegmentedControl{
      .id = "translate-pages",
      .options = {{tr("export.all")}, {tr("export.range")}},
      .selected = is_range_,
      .name = tr("export.pages"),
      .on_change = listener([this](size_t chosen, Window& window) {
        is_range_ = chosen == 1;
        if (is_range_) window.focus(range_->focus_handle());
        notify();
      })});
  if (is_range_)
    line.child(div().flex().min_width(96).child(
        ui_component::input::Input{.state = range_,
                                   .placeholder = tr("export.range_hint"),
                                   .name = tr("export.pages"),
                                   .size = ui_component::input::Size::Small}));
  return field(tr("export.pages"), line);
}

/// What stands in the way, or what is going to happen.
Element TranslateSheet::note() const {
  if (from() == into_ && !is_detecting_) return ui::ErrorLine{tr("translate.same_language")};
  if (!is_available()) return ui::ErrorLine{tr("translate.unavailable")};
  if (!pages())
    return ui::ErrorLine{page_count_ == 1 ? tr("split.one_page")
                                          : tr("export.range_wrong", {{"count", page_count_}})};
  uint64_t size = 0;
  for (const std::string& id : models())
    if (!shell::ml::is_downloaded(id))
      size += shell::ml::manifest().download_size(*shell::ml::manifest().find(id));
  return div()
      .id("translate-note")
      .text_color(ui::palette().text_muted)
      .child(size == 0 ? tr("translate.offline")
                       : tr("translate.first_time", {{"size", foundation::size_text(size)}}));
}

Element TranslateSheet::render(Window&) {
  auto fields = column().gap(10).child(languages()).child(page_choice());
  auto notes = column().gap(6).margin_top(4);
  if (from() != into_ && models().size() == 2)
    notes.child(div().text_color(ui::palette().text_muted).child(tr("translate.through_english")));
  return fields.child(notes.child(note()));
}

}  // namespace pdf_editor::translate
