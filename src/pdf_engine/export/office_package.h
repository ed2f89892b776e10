#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/result.h"

namespace pdf_editor::exports {

/// The files of an office document, which is a ZIP archive.
class OfficePackage {
 public:
  /// Text: what stands behind the XML declaration.
  void add_xml(std::string name, std::string_view xml);
  /// Something that is packed already.
  void add_picture(std::string name, std::string bytes);

  /// The archive, or the library's message.
  Result<std::string, std::string> pack() const;

 private:
  struct Part {
    std::string name, bytes;
    bool is_packed;
  };
  std::vector<Part> parts_;
};

/// Office programs refuse a file with other characters.
bool fits_xml(char32_t code);
/// Text for XML, without the characters that it cannot hold.
std::string escaped(std::string_view text);
/// The part that names the document.
std::string core_properties(std::string_view title);

}  // namespace pdf_editor::exports
