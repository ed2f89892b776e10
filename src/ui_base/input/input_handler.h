/*
 * Declares the object through which the framework reads and edits a text input, with ranges in
 * UTF-16 units. It is built with the field's bounds at painting and keeps them, so it has to be
 * made anew when the field moves.
 */
#pragma once

#include "framework/text_input.h"
#include "ui_base/input/state.h"

namespace ui_base::input {

/// Connects an input with the keyboard and with input methods, for one frame.
class InputHandler : public framework::TextInputHandler {
 public:
  InputHandler(const framework::Entity<InputBaseState>& state, framework::Bounds bounds)
      : state_(state.weak()), bounds_(bounds) {}

  Selection selected_range() override;
  std::optional<framework::Utf16Range> marked_range() override;
  std::pair<std::string, framework::Utf16Range> text_for(framework::Utf16Range range) override;
  void replace(std::optional<framework::Utf16Range> range, std::string_view text) override;
  void replace_and_mark(std::optional<framework::Utf16Range> range, std::string_view text,
                        std::optional<framework::Utf16Range> selection_in_text) override;
  void unmark() override;
  std::optional<framework::Bounds> bounds_for(framework::Utf16Range range) override;
  std::optional<size_t> index_for(framework::Point position) override;
  void select(framework::Utf16Range range) override;
  size_t text_length() override;
  framework::Bounds element_bounds() override { return bounds_; }
  framework::InputPurpose purpose() override;
  void insert_files(const std::vector<std::filesystem::path>& files) override;

 private:
  // Weak, so a handler that the window still holds does not keep the input alive; each call has to
  // cope with a state that is gone.
  framework::WeakEntity<InputBaseState> state_;
  // In window coordinates, without the gutter.
  framework::Bounds bounds_;
};

}  // namespace ui_base::input
