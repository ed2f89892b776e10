#pragma once

#include <memory>

#include "pdf_engine/content/marks/annotation.h"
#include "pdf_engine/engine/engine.h"
#include "pdf_engine/walk/matrix.h"

namespace pdf_editor::content::marks {

/// A mark apart from its document: it can be put into any other one, whoever made it.
struct CopiedMark {
  MarkKind kind = MarkKind::Other;
  Rect box;  ///< on the page that it was copied from

  /// An object that the mark needs. They refer to each other by their places in `objects`.
  struct Part {
    pdf::ObjectText text;  ///< of a stream: its dictionary's entries
    std::optional<pdf::SourceBytes> data;
  };
  std::vector<Part> objects;
  pdf::ObjectText entries;  ///< of the annotation, without those that name places
  std::vector<std::pair<std::string, Stroke>> places;
  std::vector<Stroke> strokes;  ///< of a drawing

  // On a page that is turned another way, the look turns back: the mark is upright there, too.
  int turns = 0;                    ///< of the page that it was copied from
  std::optional<size_t> look = {};  ///< among the objects; its /Matrix stands here
  Matrix look_matrix = {};
  std::vector<double> insets = {};  ///< /RD: left, bottom, right, top
};
using CopiedMarkPtr = std::shared_ptr<const CopiedMark>;

engine::Ticket<CopiedMarkPtr> copy_mark(const engine::Engine& engine, engine::DocumentId document,
                                        MarkId mark);

/// Adds the annotation with its top left corner at a place of the page. `more`: further entries.
pdf::Reference write_copy(const CopiedMark& mark, Point at, const ShownPage& page,
                          const pdf::ObjectText& more, pdf::update::IncrementalUpdate& update);

}  // namespace pdf_editor::content::marks
