#pragma once

#include "pdf_engine/joining/importer.h"
#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::joining {

struct Bookmark {
  uint32_t number = 0;
  std::string entries;  ///< of its dictionary, without those that tie it to the others
  bool is_open = false;
  std::vector<Bookmark> children;
};

/// The bookmarks of one file that still lead somewhere, or have others below them that do. Of a
/// whole file, all of them.
std::vector<Bookmark> import_bookmarks(Importer& importer);

/// Writes the bookmarks and answers the number of the outline.
uint32_t write_bookmarks(const std::vector<Bookmark>& bookmarks, Sink& sink);

/// Puts them behind the bookmarks of an existing file.
void append_bookmarks(const std::vector<Bookmark>& bookmarks,
                      pdf::update::IncrementalUpdate& update, Sink& sink);

}  // namespace pdf_editor::joining
