#include "platform/system_text.h"

#include <cerrno>
#include <system_error>

#include "foundation/texts.h"

namespace platform {

using foundation::tr;

std::string system_text(int code) {
  switch (code) {
    case ENOSPC:
      return tr("system.no_space").str();
    case EDQUOT:
      return tr("system.quota").str();
    case ENOENT:
      return tr("system.missing").str();
    case EROFS:
      return tr("system.read_only").str();
    case EACCES:
    case EPERM:
      return tr("system.no_access").str();
    case EIO:
      return tr("system.io").str();
    case EFBIG:
      return tr("system.too_large").str();
    case ENAMETOOLONG:
      return tr("system.name_too_long").str();
    default:
      return std::generic_category().message(code) + ".";
  }
}

}  // namespace platform
