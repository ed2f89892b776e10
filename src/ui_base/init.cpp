#include "ui_base/init.h"

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "framework/global.h"
#include "platform/locale.h"
#include "ui_base/global_state.h"
#include "ui_base/key_bindings.h"
#include "ui_base/theme.h"

namespace ui_base {

namespace {

struct Direction {
  bool is_right_to_left = false;
};

/// `language` as the system names it: "ar_EG.UTF-8".
bool is_written_right_to_left(std::string language) {
  constexpr std::string_view from_right[] = {"ar", "ckb", "dv", "fa", "he", "iw",
                                             "ks", "ps",  "sd", "ug", "ur", "yi"};
  language = language.substr(0, language.find_first_of("-_."));
  for (char& c : language) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
  return std::ranges::find(from_right, language) != std::end(from_right);
}

}  // namespace

void init() {
  framework::global_or_make<theme::Theme>();
  framework::global_or_make<global_state::GlobalState>();
  if (!framework::has_global<Direction>()) {
    auto languages = platform::preferred_languages();
    framework::set_global(
        Direction{!languages.empty() && is_written_right_to_left(languages.front())});
  }
  bind_default_keys();
}

bool is_right_to_left() {
  return framework::global_or_make<Direction>().is_right_to_left;
}

}  // namespace ui_base
