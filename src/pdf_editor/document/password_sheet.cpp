#include "pdf_editor/document/password_sheet.h"

#include "foundation/texts.h"
#include "ui/secret_input.h"
#include "ui_component/input/input.h"

namespace pdf_editor::document {

using namespace framework;
using ui_base::input::InputBaseState;

PasswordSheet::PasswordSheet(Question question)
    : question_(std::move(question)), field_(ui::secret_input()) {}

void PasswordSheet::refused() {
  field_.update([](InputBaseState& it) { it.select_all(); });
}

SharedString with_asker(const SharedString& asked_by, const SharedString& detail) {
  return asked_by.empty() ? detail : SharedString(asked_by.str() + "\n" + detail.str());
}

Element PasswordSheet::render(Window&) {
  return ui_component::input::Input{.state = field_,
                                    .placeholder = tr("password.label"),
                                    .mask_toggle = true,
                                    .is_loading = is_working(),
                                    .purpose = InputPurpose::Password};
}

}  // namespace pdf_editor::document
