#pragma once

#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/pdf/named_dests.h"
#include "pdf_engine/pdf/page_tree.h"

namespace pdf_editor::joining {

/// Where the names and bookmarks of a file lead to. Each part is read when it is first needed, and
/// kept for all documents that are made of the file: they may be thousands.
class FileTargets {
 public:
  struct Bookmark {
    pdf::Reference id;
    bool leads_outside = false;    ///< to an address, another file
    std::optional<uint32_t> page;  ///< or to this page of the file
    std::vector<Bookmark> children;
  };
  struct Name {
    std::string name;
    pdf::Object target;
    uint32_t page;
  };

  std::optional<pdf::dests::Destination> resolve(const pdf::Reader& reader,
                                                 const pdf::Object& target);
  const std::vector<Bookmark>& bookmarks(const pdf::Reader& reader, const pdf::PageTree& tree);
  /// Those of the catalog's name tree.
  const std::vector<Name>& names(const pdf::Reader& reader, const pdf::PageTree& tree);

 private:
  friend class BookmarkReader;
  std::optional<uint32_t> page_of(const pdf::Reader& reader, const pdf::PageTree& tree,
                                  const pdf::Object& target);

  std::optional<pdf::dests::NamedDests> named_;
  std::optional<std::vector<Bookmark>> bookmarks_;
  std::optional<std::vector<Name>> names_;
};

}  // namespace pdf_editor::joining
