#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace shell {

/// A link of a document that leads to a page or starts a mail. Documents come from anybody, so it
/// is shown as what it is before it opens.
struct WebAddress {
  std::string address;  ///< to open
  /// To show: the host in letters that can't be taken for others, nothing invisible, not too long.
  std::string shown;

  /// None for all but http, https and mailto, and for what hides where it leads.
  static std::optional<WebAddress> read(std::string_view link);
};

}  // namespace shell
