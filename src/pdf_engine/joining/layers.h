#pragma once

#include <string>
#include <vector>

#include "pdf_engine/joining/importer.h"
#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::joining {

/// The layers of the new document, which grow file by file: those of each file stand below its
/// name.
class JoinedLayers {
 public:
  JoinedLayers() = default;
  /// For files that are put into this document.
  explicit JoinedLayers(const pdf::Reader& target);

  /// False when the layers could not be shown as the file shows them.
  [[nodiscard]] bool add(Importer& importer, std::string_view file_name);
  /// The text of /OCProperties; empty when no file has layers.
  std::string text() const;
  /// Adds them to those of an existing document.
  void join(pdf::update::IncrementalUpdate& update) const;

 private:
  std::vector<std::string> groups_, on_, off_, locked_, radio_, usage_, order_, intents_;
};

}  // namespace pdf_editor::joining
