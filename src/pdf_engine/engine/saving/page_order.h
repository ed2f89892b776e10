#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "foundation/result.h"
#include "pdf_engine/engine/error.h"
#include "pdf_engine/pdf/source_bytes.h"

namespace pdf_editor::save {

/// 0, 1, 2 ... for every page of a document with `pages` pages.
bool is_file_order(const std::vector<uint32_t>& order, uint32_t pages);

/// The pages of a new file, each of which may come once.
struct PageOrder {
  std::vector<uint32_t> pages;  ///< by their places in the old one
  /// Copies that take the place of their originals, which are not among the pages.
  std::map<uint32_t, uint32_t> stand_ins = {};
  /// For each page the one whose label it gets, see write_page_labels.
  std::vector<std::optional<uint32_t>> labelled_as = {};
};

/// The file with exactly these of its pages, in this order, written behind it. Pages keep their
/// objects, so that bookmarks, links and fields still find them. Nothing refers to the other pages
/// any more. (PDFium's own way of moving pages loses what they inherit from the page tree.)
Result<pdf::SourceBytes, engine::EngineError> apply_page_order(
    const pdf::SourceBytes& file, const std::optional<std::string>& password,
    const PageOrder& order);

}  // namespace pdf_editor::save
