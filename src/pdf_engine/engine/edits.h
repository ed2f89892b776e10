#pragma once

#include <cstdint>
#include <filesystem>
#include <variant>
#include <vector>

#include "pdf_engine/content/marks/mark.h"
#include "pdf_engine/content/stamps/stamp.h"
#include "pdf_engine/engine/requests.h"
#include "pdf_engine/engine/snapshot.h"
#include "pdf_engine/protection.h"

// Changes of a document. Pages are named by their ids; an id listed twice counts once.

namespace pdf_editor::engine {

/// Where pages go.
struct InsertPosition {
  enum class Place : uint8_t { Start, End, Before, After };
  Place place = Place::End;
  uint64_t page_id = 0;  ///< for Before and After
};

using PageIds = std::vector<uint64_t>;

struct ProtectionChange {
  std::optional<security::ProtectionRequest> protection;  ///< none: takes it away
  std::optional<std::filesystem::path> target = {};       ///< none: the document's own file
  /// Needed when the document was opened with restricted rights.
  std::optional<std::string> current_password = {};
};

/// A new file for some pages of a document, in this order.
struct PagesFile {
  PageIds pages;
  std::filesystem::path target;
};

struct RotatePages {
  PageIds pages;
  bool clockwise = true;  ///< a quarter turn
};
struct DeletePages {
  PageIds pages;
};
struct MovePages {
  InsertPosition to;
  PageIds pages;
};
/// Each copy follows its original.
struct DuplicatePages {
  PageIds pages;
};
struct InsertBlankPage {
  InsertPosition to;
  float width = 595.28f, height = 841.89f;  ///< points
};
/// Pages on which less than 20 by 20 points would be left stay as they are.
struct CropPages {
  PageIds pages;
  Rect area;
};
struct RemoveCrop {
  PageIds pages;
};
/// Replaces the whole outline.
struct EditOutline {
  std::vector<OutlineItem> items;
};

// Marks, see content/marks/mark.h. What a mark's capabilities exclude is `NotApplicable`.
using content::marks::MarkId;

/// On any pages, each above the marks that are there.
struct AddMarks {
  std::vector<content::marks::NewMark> marks;
};
/// With the answers to them.
struct DeleteMarks {
  std::vector<MarkId> marks;
};
struct MoveMark {
  MarkId mark;
  float dx = 0, dy = 0;
};
struct EditMark {
  MarkId mark;
  std::string text;
};
struct RestyleMark {
  MarkId mark;
  content::marks::TextStyle style;
};
struct RecolorMark {
  MarkId mark;
  content::marks::Colour colour;
};
/// Takes what is in one box to the other. Lines keep their width and texts their size.
struct ResizeMark {
  MarkId mark;
  Rect from, to;
};
struct ArrangeMark {
  enum class Order : uint8_t { ToFront, ToBack };
  MarkId mark;
  Order order = Order::ToFront;
};

/// Draws texts into the pages themselves, see content/stamps/stamp.h.
struct AddStamps {
  PageIds pages;
  content::stamps::StampSettings settings;
};
/// Takes all of them out again.
struct RemoveStamps {
  PageIds pages;
};

using DocumentEdit =
    std::variant<RotatePages, DeletePages, MovePages, DuplicatePages, InsertBlankPage, CropPages,
                 RemoveCrop, EditOutline, AddMarks, DeleteMarks, MoveMark, EditMark, RestyleMark,
                 RecolorMark, ResizeMark, ArrangeMark, AddStamps, RemoveStamps>;

EditKind kind_of(const DocumentEdit& edit);

}  // namespace pdf_editor::engine
