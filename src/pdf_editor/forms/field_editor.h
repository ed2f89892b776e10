#pragma once

#include <optional>
#include <string>
#include <vector>

#include "framework/window.h"
#include "pdf_editor/form_history/form_history.h"
#include "pdf_engine/acroform/letter_size.h"
#include "pdf_engine/engine/form_index.h"
#include "pdf_engine/forms/fill.h"
#include "ui_base/input/state.h"

namespace pdf_editor::forms {

/// A field whose text is being typed, on the page and in the field's own look. It emits EditorDone
/// when the user is through with it.
class FieldEditor : public framework::View {
 public:
  explicit FieldEditor(engine::FormField field);

  const engine::FormField& field() const { return field_; }
  std::string text() const;
  void focus(framework::Window& window);
  bool is_focused(const framework::Window& window) const { return input_->is_focused(window); }
  /// In place of the old text, or behind it where that may be long.
  void type(std::string_view text);

  /// Wider than its field and less high: the field's text is turned.
  bool is_upright() const { return is_upright_; }

  bool can_redo() const { return input_->can_redo(); }
  void redo();

  /// Something that the document does not have yet.
  bool is_changed() const;
  /// The page has room for the whole text.
  bool shows_all() const;
  /// The new value; nothing if it is the old one. Keeps it for later forms too, if `remembers`.
  std::optional<FieldValue> take_value(bool remembers) const;
  /// The document has this text now, while the user types on.
  void set_kept(std::string text);

  /// How large the page is shown: asked in every frame.
  void set_zoom(float zoom);
  framework::Element render(framework::Window& window) override;
  /// Gives the field that it lies in Cut, Copy and Paste for right clicks. As that was there
  /// before, a double click goes on to choose a word.
  framework::Container with_menu(framework::Container field) const;
  /// What was typed, without the editor: until the page itself shows it.
  framework::Element still_text() const;

 private:
  struct Measures {
    float size, line, above, beside;
  };
  Measures measures() const;
  void fit_letters();
  std::string letters() const;  ///< that are seen
  pdf::acroform::TextRoom room() const;
  /// How many boxes the letters stand in; 0: none.
  uint32_t cells() const;
  ui_base::input::TextRows::Breaker spread_over_cells() const;
  void add_cell_lines(framework::Container& to) const;
  framework::Container paper() const;
  void refresh_suggestions();
  void move_highlight(int by);
  void choose(size_t suggestion);
  void forget(size_t suggestion);
  void press_key(const framework::KeyDownEvent& event, framework::Window& window);
  void escape();
  framework::Element suggestion_list();
  framework::Element suggestion_row(size_t index);

  bool is_upright_;
  engine::FormField field_;
  std::string opening_text_, kept_text_;  ///< at first, and as the document has it
  framework::Entity<ui_base::input::InputBaseState> input_;
  std::optional<history::FieldKey> key_;
  std::vector<std::string> suggestions_;
  std::optional<size_t> highlighted_;
  float letter_size_ = 0;  ///< in points
  float zoom_ = 1;
};

struct EditorDone {
  enum class Why : uint8_t { Entered, GivenUp, LostFocus, Next, Previous } why;
};

}  // namespace pdf_editor::forms
