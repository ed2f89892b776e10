#pragma once

#include "pdf_engine/engine/document_edit.h"
#include "pdf_engine/text_edit/editable_page.h"

namespace pdf_editor::text_edit {

/// Does what is wished for a text of the page.
struct ChangeText {
  engine::PageKey page;
  std::string old_text;  ///< what it says now; else the page is another one
  TextWish wish;

  engine::EditTraits traits() const {
    return {engine::EditKind::EditText, engine::Right::Change, engine::SaveLevel::Pages};
  }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

/// The same for several texts of a page in one step: all of them change, or none.
struct ChangeTexts {
  engine::PageKey page;
  struct Text {
    std::string old_text;  ///< what it says now; else the page is another one
    TextEdit edit;
  };
  std::vector<Text> texts;

  engine::EditTraits traits() const {
    return {engine::EditKind::EditText, engine::Right::Change, engine::SaveLevel::Pages};
  }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

/// Writes a new text on top of a page.
struct AddText {
  engine::PageKey page;
  std::string text;
  engine::Rect box;  ///< its first line begins at the top; a width of 0 wraps nothing
  float size = 12;
  FontLook look = {};
  std::string family = {};  ///< one of the page's own, by its family_key
  Colour colour = {};
  Alignment alignment = Alignment::Left;
  bool underline = false;
  bool any_font = false;  ///< for letters that the family lacks, however they look

  engine::EditTraits traits() const {
    return {engine::EditKind::EditText, engine::Right::Change, engine::SaveLevel::Pages};
  }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

/// The largest place inside of `frame` that keeps a picture's proportions.
engine::Rect fitted(const engine::Rect& frame, const content::marks::Image& image);

/// Moves a picture, removes it, or puts another one in its place: as large as fits there.
struct ChangePicture {
  engine::PageKey page;
  size_t picture = 0;  ///< in EditablePage::pictures
  engine::Rect old_box;
  std::optional<engine::Rect> new_box = {};
  bool remove = false;
  std::shared_ptr<const content::marks::Image> image = {};

  engine::EditTraits traits() const;
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

/// Puts another word, or a few, in the place of those that a page shows.
struct ReplaceWord {
  engine::PageKey page;
  std::string old_text, new_text;
  bool anyway = false;  ///< over other texts, if there is no room, and in whatever font

  engine::EditTraits traits() const {
    return {engine::EditKind::EditText, engine::Right::Change, engine::SaveLevel::Pages};
  }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

}  // namespace pdf_editor::text_edit
