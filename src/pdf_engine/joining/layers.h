#pragma once

#include <string>
#include <vector>

#include "pdf_engine/joining/importer.h"

namespace pdf_editor::joining {

/// The layers of the new document, which grow file by file: those of each file stand below its
/// name.
class JoinedLayers {
 public:
  /// `holder` will have the texts.
  explicit JoinedLayers(Holder holder) : holder_(holder) {}

  /// False when the layers could not be shown as the file shows them.
  [[nodiscard]] bool add(Importer& importer, std::string_view file_name);
  /// The text of /OCProperties; empty when no file has layers.
  std::string text() const;

 private:
  Holder holder_;
  std::vector<std::string> groups_, off_, locked_, radio_, usage_, order_, intents_;
};

}  // namespace pdf_editor::joining
