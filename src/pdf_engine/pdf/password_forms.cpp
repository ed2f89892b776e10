#include "pdf_engine/pdf/password_forms.h"

#include "foundation/utf8.h"

namespace pdf_editor::security {

namespace {
constexpr size_t longest = 127;
}

std::string_view cut_password(std::string_view password) {
  return password.substr(0, foundation::character_start(password, longest));
}

std::vector<std::string> password_forms(std::string_view password) {
  if (password.size() <= longest) return {std::string(password)};
  return {std::string(cut_password(password)), std::string(password.substr(0, longest)),
          std::string(password)};
}

}  // namespace pdf_editor::security
