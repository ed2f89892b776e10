#pragma once

#include "ui/sheet.h"
#include "ui_base/input/state.h"

namespace pdf_editor::document {

/// Asks for a password, again after each wrong one.
class PasswordSheet : public ui::Sheet {
 public:
  struct Question {
    SharedString title, detail, button;
  };
  explicit PasswordSheet(Question question);

  const std::string& password() const { return field_->value(); }

  SharedString title() const override { return question_.title; }
  SharedString detail() const override { return question_.detail; }
  SharedString button() const override { return question_.button; }
  framework::FocusHandle first_focus() const override { return field_->focus_handle(); }
  void refused() override;
  framework::Element render(framework::Window& window) override;

 private:
  Question question_;
  framework::Entity<ui_base::input::InputBaseState> field_;
};

/// Who wants it stands before what it is about.
SharedString with_asker(const SharedString& asked_by, const SharedString& detail);

}  // namespace pdf_editor::document
