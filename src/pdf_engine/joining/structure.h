#pragma once

#include <map>
#include <string>
#include <vector>

#include "pdf_engine/joining/importer.h"

namespace pdf_editor::joining {

/// What screen readers go by: headings, tables, descriptions of pictures. The new document has the
/// parts of its files' structures that stand on its pages.
class JoinedStructure {
 public:
  explicit JoinedStructure(Sink& sink) : sink_(sink) {}

  /// To be called before the file's pages are written: what is on them keeps a key, by which it is
  /// found in the structure.
  void prepare(Importer& importer);
  /// To be called when everything on the pages is written.
  void add(Importer& importer);
  /// The text of the catalog's entries.
  std::string catalog_entries();

 private:
  Holder root() const { return {root_}; }

  Sink& sink_;
  uint32_t root_ = 0;
  bool all_marked_ = true;  ///< every file says that whatever is not decoration is in its structure
  int64_t next_key_ = 0;
  std::vector<std::string> elements_;      ///< at the top, in order
  std::map<int64_t, std::string> owners_;  ///< of what has a key
  std::map<std::string, std::string> ids_;
  std::map<std::string, std::string> roles_, classes_;  ///< as written
  std::vector<std::string> namespaces_;
};

}  // namespace pdf_editor::joining
