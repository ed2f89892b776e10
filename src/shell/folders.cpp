#include "shell/folders.h"

#include <string_view>

#include "platform/folders.h"
#include "shell/identity.h"

namespace shell {

std::filesystem::path app_data_dir() {
  return platform::data_folder() / app().app_id;
}

std::filesystem::path logs_dir() {
  return app_data_dir() / "logs";
}

std::filesystem::path models_dir() {
  std::string_view id = app().app_id;
  std::string folder(id.substr(0, id.rfind('.')));
  return platform::data_folder() / (folder + ".models");
}

}  // namespace shell
