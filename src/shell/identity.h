#pragma once

#include <string>
#include <string_view>

namespace shell {

/// What the program is. One record for the whole process.
struct AppIdentity {
  std::string_view short_name = "pdf";
  std::string_view display_name = "Kelvo PDF";
  std::string_view app_id = "app.kelvo.pdf";  ///< names the data folder and the desktop file
  std::string_view web_page = "https://kelvo.app/pdf";
  std::string_view support_address = "support@kelvo.app";
  std::string_view slug = "kelvo-pdf";
  std::string_view maker = "kelvo";
  std::string_view version = "0.0.0";
};

/// First thing in `main`; a later call changes nothing.
void set_app(const AppIdentity& identity);
/// Fatal before `set_app`.
const AppIdentity& app();

/// How the program introduces itself to AI programs.
struct ServerIdentity {
  std::string name;        ///< "kelvo-pdf"
  std::string title;       ///< "Kelvo PDF"
  std::string identifier;  ///< "app.kelvo.pdf"
  std::string version;
};
ServerIdentity server_identity();

}  // namespace shell
