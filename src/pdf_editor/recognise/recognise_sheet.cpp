#include "pdf_editor/recognise/recognise_sheet.h"

#include <algorithm>

#include "foundation/language_names.h"
#include "framework/app.h"
#include "framework/elements.h"
#include "ui/choice_list.h"
#include "ui/field.h"
#include "ui/palette.h"
#include "ui_component/button.h"
#include "ui_component/progress.h"

namespace pdf_editor::recognise {

using namespace framework;

static_assert(languages == foundation::language_count);

void RecogniseSheet::begin(std::optional<size_t> pages, std::vector<Language> available) {
  has_begun_ = true;
  pages_ = pages;
  available_ = std::move(available);
  language_ = static_cast<Language>(foundation::language());
  if (!is_available() && !available_.empty()) language_ = available_.front();
  notify();
}

SharedString RecogniseSheet::title() const {
  return tr("recognise.title");
}
SharedString RecogniseSheet::detail() const {
  return tr("recognise.about");
}
SharedString RecogniseSheet::button() const {
  return tr("recognise.start");
}
bool RecogniseSheet::is_complete() const {
  return has_begun_ && pages_.value_or(0) > 0 && is_available();
}
bool RecogniseSheet::is_available() const {
  return std::ranges::find(available_, language_) != available_.end();
}

SharedString RecogniseSheet::progress_text(float done) const {
  const size_t total = pages_.value_or(0);
  const auto read = static_cast<size_t>(done * static_cast<float>(total) + 0.5f);
  return tr("recognise.progress", {{"n", std::min(read + 1, total)}, {"total", total}});
}

Element RecogniseSheet::missing_language() const {
  const auto language =
      std::string_view(foundation::language_names[static_cast<size_t>(language_)]);
  const SharedString packages = missing_packages(language_, available_);
  return column()
      .gap(8)
      .padding(10)
      .radius(6)
      .background(ui::palette().warning_tint)
      .child(
          ui::WarningLine{tr("recognise.missing", {{"language", language}, {"package", packages}})})
      .child(row().padding_x(20).child(
          ui_component::button::Button{.id = "copy-package",
                                       .label = tr("recognise.copy_package"),
                                       .on_click = [text = packages](const ClickEvent&, Window&) {
                                         app().platform().write_clipboard({.text = text.str()});
                                       }}));
}

Element RecogniseSheet::render(Window&) {
  if (!has_begun_)
    return ui_component::progress::Progress{.id = "looking", .name = tr("recognise.title")};
  std::vector<SharedString> names;
  for (const char* name : foundation::language_names) names.emplace_back(std::string_view(name));
  auto fields = column().gap(12).child(
      row()
          .gap(16)
          .child(div().flex().min_width(0).child(tr("recognise.language")))
          .child(ui::widgets::ChoiceList{.id = "language",
                                         .options = std::move(names),
                                         .selected = static_cast<size_t>(language_),
                                         .width = 180,
                                         .name = tr("recognise.language"),
                                         .on_choose = listener([this](size_t chosen) {
                                           language_ = static_cast<Language>(chosen);
                                           notify();
                                         })}));
  if (!is_available()) fields.child(missing_language());
  if (!pages_) return fields.child(ui::ErrorLine{tr("recognise.failed")});
  return fields.child(
      div()
          .id("pages")
          .text_color(ui::palette().text_muted)
          .child(*pages_ > 0 ? tr_count("recognise.pages", *pages_) : tr("recognise.nothing")));
}

}  // namespace pdf_editor::recognise
