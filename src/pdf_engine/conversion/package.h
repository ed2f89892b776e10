#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/result.h"
#include "pdf_engine/conversion/document.h"

struct zip;

namespace pdf_editor::convert {

/// The files that an office document consists of.
class Package {
 public:
  /// Of an archive whose bytes stay where they are.
  static Result<Package, Failure> open(std::string_view bytes);
  /// Nothing when there is no such file.
  Result<std::optional<std::string>, Failure> read(const std::string& name, size_t limit) const;

 private:
  struct Close {
    void operator()(zip* archive) const;
  };
  explicit Package(zip* archive) : archive_(archive) {}
  std::unique_ptr<zip, Close> archive_;
};

/// "word/../media/a.png" is "media/a.png".
std::string resolved(const std::string& folder, std::string_view target);

}  // namespace pdf_editor::convert
