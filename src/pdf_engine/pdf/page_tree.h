#pragma once

#include <array>
#include <optional>
#include <unordered_map>
#include <vector>

#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::pdf {

struct Rect {
  double left = 0;
  double bottom = 0;
  double right = 0;
  double top = 0;

  double width() const { return right - left; }
  double height() const { return top - bottom; }
  friend bool operator==(const Rect&, const Rect&) = default;
};

/// Four numbers as written: two opposite corners in any order.
using Box = std::array<double, 4>;

/// A page with what it inherits from the nodes above it.
struct PageEntry {
  Reference page;
  Box media_box = {0, 0, 612, 792};  ///< US Letter when no node has one, as viewers do
  std::optional<Box> crop_box;
  std::optional<int64_t> rotate;  ///< /Rotate as written
};

struct PageTree {
  Reference root;
  std::vector<PageEntry> pages;                   ///< in document order
  std::unordered_map<uint32_t, size_t> index_of;  ///< by the page's object number; its first place
  std::vector<Reference> nodes;                   ///< the nodes that hold pages, the root first
  /// References inside the /Resources of nodes, which pages inherit.
  std::vector<Reference> inherited_resources;
  /// Nodes were lost and their pages found by what they call their /Parent. A file that is written
  /// anew needs a new tree, or nothing leads to those pages.
  bool guessed = false;
  bool damaged = false;  ///< kids were left out: missing, not a dictionary, or met before
  /// How many a damaged tree had by the root's /Count: a lost node takes all of its pages along.
  /// 0 when that says nothing.
  size_t said_pages = 0;
  /// The root says another /Count, which other readers believe: they miss pages, or show blank
  /// ones.
  bool miscounted = false;
  bool has_malformed_pages = false;
};

Result<PageTree, ReadError> read_page_tree(const Reader& reader);

/// The pages alone.
Result<std::vector<PageEntry>, ReadError> page_entries(const Reader& reader);
Result<std::vector<Reference>, ReadError> page_ids(const Reader& reader);

/// The crop box as far as it lies on the media box, or the media box.
Rect visible_box(const PageEntry& page);

/// The numbers of an array, all of them possibly behind references; nothing when it holds others.
std::optional<std::vector<double>> read_numbers(const Reader& reader, const Object& value);
/// The first four of them.
std::optional<Box> read_box(const Reader& reader, const Object& value);

/// The references of an array, itself possibly behind a reference; nothing when it is none.
/// Elements of other kinds are skipped.
std::optional<std::vector<Reference>> references_of(const Reader& reader, const Object& value);

}  // namespace pdf_editor::pdf
