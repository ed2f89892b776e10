#pragma once

#include <optional>
#include <utility>

#include "pdf_engine/engine/snapshot.h"
#include "pdf_engine/pdf/protection.h"
#include "ui/sheet.h"
#include "ui_base/input/state.h"

namespace pdf_editor::protect {

/// A password for a document, and what others may do with it.
class ProtectSheet : public ui::Sheet {
 public:
  struct Document {
    bool is_protected = false;
    bool is_restricted = false;  ///< only its permissions password lets anybody change that
    bool is_signed = false;
    engine::Access access_of_others = {};
  };
  explicit ProtectSheet(Document document);

  /// Looks at what was typed. What is wrong then stands at its field.
  bool check();
  /// The permissions password that was given is not the document's.
  void refuse_current_password();

  /// None: the user wants no password any more.
  std::optional<security::ProtectionRequest> protection() const;
  std::optional<std::string> current_password() const;

  SharedString title() const override;
  SharedString detail() const override;
  SharedString button() const override;
  framework::FocusHandle first_focus() const override;
  void refused() override { removes_ = false; }
  framework::Element render(framework::Window& window) override;

 private:
  using Text = framework::Entity<ui_base::input::InputBaseState>;
  struct Problem {
    Text field;
    SharedString text;
  };

  std::optional<Problem> find_problem() const;
  framework::Element field(const Text& state, SharedString label, SharedString hint = {}) const;
  framework::Element present_password();
  framework::Element restrictions();
  void set_restricted(bool restricted, framework::Window& window);

  Document document_;
  Text current_, open_, repeated_, permissions_;
  std::optional<Problem> problem_;
  bool removes_ = false;
  bool restricts_ = false;
  security::ProtectionRequest allowed_;  ///< only its four rights count
};

}  // namespace pdf_editor::protect
