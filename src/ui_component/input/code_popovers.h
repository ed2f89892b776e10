#pragma once

#include <memory>
#include <optional>

#include "framework/window.h"
#include "ui_base/global_state.h"
#include "ui_base/input/code_editor.h"

namespace ui_component::input {

/// What floats beside the text of a code editor: completions, actions, and what tools say about the
/// word under the pointer.
class CodePopovers final : public framework::Model {
 public:
  explicit CodePopovers(framework::Entity<ui_base::input::CodeEditor> editor);
  /// `frame` is the editor's: it gets the keys and what floats. In every frame.
  void attach(framework::Container frame, bool stretches, framework::Window& window);

 private:
  size_t count() const;
  bool move(int by);
  bool choose(size_t index, framework::Window& window);
  bool close();
  framework::Element menu(framework::Window& window);
  framework::Element label_of(size_t index) const;
  framework::Element entry(size_t index);
  size_t longest_entry() const;
  framework::Container documentation(SharedString text, float width, float height) const;
  /// What tools say about a word; it goes when the pointer leaves both.
  framework::Element hover_text(SharedString text, const framework::Bounds& word,
                                framework::Window& window);

  framework::Entity<ui_base::input::CodeEditor> editor_;
  size_t selected_ = 0;
  bool stretches_ = false;
  uint64_t shown_ = 0;  ///< the number of the list
  ui_base::global_state::OverlayToken layer_;
  std::shared_ptr<framework::Bounds> caret_ = std::make_shared<framework::Bounds>();
  std::shared_ptr<framework::Bounds> word_ = std::make_shared<framework::Bounds>();
  framework::ScrollHandle scroll_, text_scroll_;
};

}  // namespace ui_component::input
