#pragma once

#include <optional>

#include "pdf_engine/translation/language.h"
#include "ui/sheet.h"
#include "ui_base/input/state.h"

namespace pdf_editor::translate {

using translation::Language;

/// From which language into which, and which pages.
class TranslateSheet : public ui::Sheet {
 public:
  explicit TranslateSheet(uint32_t page_count);

  /// What the document seems to be written in; may come late.
  void set_detected(std::optional<Language> language);

  Language from() const { return chosen_.value_or(detected_.value_or(Language::English)); }
  Language into() const { return into_; }
  /// The models that this takes, in the order of use.
  std::vector<std::string> models() const;
  /// Their places in the document; none when the typed range makes no sense.
  std::optional<std::vector<uint32_t>> pages() const;

  SharedString title() const override;
  SharedString detail() const override;
  SharedString button() const override;
  bool is_complete() const override;
  SharedString progress_text(float done) const override;
  bool stays_when_stopped() const override { return true; }
  framework::Element render(framework::Window& window) override;

 private:
  framework::Element field(SharedString label, framework::Element control) const;
  framework::Element languages();
  framework::Element page_choice();
  framework::Element note() const;
  bool is_available() const;

  const uint32_t page_count_;
  std::optional<Language> detected_, chosen_;
  bool is_detecting_ = true;
  Language into_;
  bool is_range_ = false;
  framework::Entity<ui_base::input::InputBaseState> range_;
};

}  // namespace pdf_editor::translate
