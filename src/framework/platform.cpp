#include "framework/platform.h"

namespace framework {

std::string ClipboardItem::as_text() const {
  if (!text.empty()) return text;
  std::string paths;
  for (const auto& file : files) {
    if (!paths.empty()) paths += '\n';
    paths += file.string();
  }
  return paths;
}

}  // namespace framework
