#pragma once

#include <string_view>

#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/pdf/named_dests.h"
#include "pdf_engine/pdf/outline_items.h"

namespace pdf_editor::engine {

/// Where links and bookmarks lead whose names PDFium does not find: it reads the names as text, and
/// so expects another order than that of their bytes. Empty until somebody asks.
class NamedPlaces {
 public:
  struct Place {
    uint32_t engine_page = 0;
    std::optional<FilePlace> at;
  };
  /// `number`: which link of the page it is.
  std::optional<Place> of_link(const EngineDocument& document, uint32_t engine_page, size_t number,
                               const FS_RECTF& box);
  /// `serial`: its place in the file's outline.
  std::optional<Place> of_bookmark(const EngineDocument& document, uint32_t serial,
                                   std::string_view title);
  /// "NextPage" and the like, for those that lead there and to no certain page; else empty.
  std::string turn_of_link(const EngineDocument& document, uint32_t engine_page, size_t number,
                           const FS_RECTF& box);
  std::string turn_of_bookmark(const EngineDocument& document, uint32_t serial,
                               std::string_view title);

 private:
  /// False when the file cannot be read.
  bool read(const EngineDocument& document);
  bool has_names() const { return !names_.by_name.empty() || !names_.by_string.empty(); }
  const pdf::Dictionary* find_link(uint32_t engine_page, size_t number, const FS_RECTF& box);
  std::optional<pdf::Dictionary> find_bookmark(uint32_t serial, std::string_view title);
  std::string turn_of(const pdf::Dictionary& holder) const;
  void read_links(uint32_t engine_page);
  std::optional<Place> target_of(const pdf::Dictionary& holder) const;

  pdf::SourceBytes read_;  ///< the document as it was then
  std::shared_ptr<const ReadFile> file_;
  const pdf::Reader* reader_ = nullptr;  // of the file
  const pdf::PageTree* tree_ = nullptr;
  pdf::dests::NamedDests names_;
  std::optional<std::vector<pdf::outline::StoredItem>> bookmarks_;
  std::vector<pdf::Dictionary> links_;  ///< of the page that was asked for last
  std::optional<uint32_t> links_of_;
};

}  // namespace pdf_editor::engine
