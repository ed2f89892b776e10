#pragma once

#include <optional>

#include "pdf_engine/recognition/recognise.h"
#include "ui/sheet.h"

namespace pdf_editor::recognise {

/// Which language the scanned pages are in. Until `begin` was called it only says that it looks.
class RecogniseSheet : public ui::Sheet {
 public:
  /// `pages`: how many have no text yet; none if that could not be found out.
  void begin(std::optional<size_t> pages, std::vector<Language> available);

  Language language() const { return language_; }

  SharedString title() const override;
  SharedString detail() const override;
  SharedString button() const override;
  bool is_complete() const override;
  bool stays_when_stopped() const override { return true; }
  SharedString progress_text(float done) const override;
  framework::Element render(framework::Window& window) override;

 private:
  bool is_available() const;
  framework::Element missing_language() const;

  bool has_begun_ = false;
  std::optional<size_t> pages_;
  std::vector<Language> available_;
  Language language_ = Language::English;
};

}  // namespace pdf_editor::recognise
