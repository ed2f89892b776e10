#pragma once

#include <map>
#include <set>
#include <string>

#include "pdf_engine/joining/importer.h"

namespace pdf_editor::joining {

/// What a document keeps by name in its catalog: attached files and scripts, from all files.
class JoinedNames {
 public:
  void add(Importer& importer);
  /// Named places of the chosen pages, for links from outside.
  void add_destinations(Importer& importer);
  /// The text of /Names; empty when there is nothing.
  std::string text(Sink& sink, Holder holder) const;

 private:
  using Tree = std::map<std::string, std::string>;  // value texts by name
  void add(Importer& importer, const pdf::Dictionary& names, const std::string& kind);

  std::map<std::string, Tree> trees_;
  std::set<std::string> scripts_;
};

}  // namespace pdf_editor::joining
