#pragma once

#include "pdf_engine/content/marks/copy.h"
#include "pdf_engine/engine/document_edit.h"

// Edits of marks. All of them change the file's own annotations, whoever made these. What a mark's
// capabilities exclude is `NotApplicable`.

namespace pdf_editor::content {

using marks::MarkId;

/// Of every edit of marks.
constexpr engine::EditTraits mark_edit(engine::EditKind kind) {
  return {kind, engine::Right::Comment, engine::SaveLevel::Marks};
}

/// On any pages, each above the marks that are there.
struct AddMarks {
  std::vector<marks::NewMark> marks;

  engine::EditTraits traits() const;
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

/// Its top left corner comes to `at`.
struct PasteMark {
  uint64_t page_id;
  marks::CopiedMarkPtr mark;
  marks::Point at;

  engine::EditTraits traits() const { return mark_edit(static_cast<engine::EditKind>(mark->kind)); }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

/// With the answers to them.
struct DeleteMarks {
  std::vector<MarkId> marks;

  engine::EditTraits traits() const { return mark_edit(engine::EditKind::DeleteMark); }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

struct MoveMark {
  MarkId mark;
  float dx = 0, dy = 0;

  engine::EditTraits traits() const { return mark_edit(engine::EditKind::MoveMark); }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

struct EditMark {
  MarkId mark;
  std::string text;

  engine::EditTraits traits() const { return mark_edit(engine::EditKind::EditMark); }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

struct RestyleMark {
  MarkId mark;
  marks::TextStyle style;

  engine::EditTraits traits() const { return mark_edit(engine::EditKind::RestyleMark); }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

struct RecolorMark {
  MarkId mark;
  marks::Colour colour;

  engine::EditTraits traits() const { return mark_edit(engine::EditKind::RecolorMark); }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

/// Takes what is in one box to the other. Lines keep their width and texts their size.
struct ResizeMark {
  MarkId mark;
  engine::Rect from, to;

  engine::EditTraits traits() const { return mark_edit(engine::EditKind::ResizeMark); }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

struct ArrangeMark {
  enum class Order : uint8_t { ToFront, ToBack };
  MarkId mark;
  Order order = Order::ToFront;

  engine::EditTraits traits() const { return mark_edit(engine::EditKind::ArrangeMark); }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

}  // namespace pdf_editor::content
