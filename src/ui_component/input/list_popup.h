#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "framework/window.h"
#include "ui_base/global_state.h"
#include "ui_base/input/state.h"

namespace ui_component::input {

/// What an input offers below itself. The arrow keys go through it, Enter takes what they chose.
struct Suggestions {
  /// For what stands in the field; the best comes first.
  std::function<std::vector<SharedString>(std::string_view typed)> find;
  /// In place of putting it into the field.
  std::function<void(const SharedString& text, framework::Window&)> choose = {};
  bool open_with_focus = false;  ///< else when something is typed, and with the Down key
};

namespace list_popup {

/// An entry of a list that belongs to an input. `shown` may stand in place of the plain text.
framework::Container suggestion_row(size_t index, size_t count, const SharedString& text,
                                    bool is_selected, framework::Element shown = {});

/// The entries, of which only those in view are made.
struct Entries {
  size_t count = 0;
  std::function<framework::Element(size_t index)> make;
  framework::ScrollHandle scroll;
  bool stretches = false;  ///< at its ends, see `ScrollBounce`
  float highest = 240;
  static constexpr float kPadding = 4;

  framework::Element render(framework::Window& window) const;
};

/// The suggestions of one field, kept by its id.
class Menu : public framework::Model {
 public:
  explicit Menu(const framework::Entity<ui_base::input::InputBaseState>& field);

  /// `frame` is the field's: it gets the keys and the list. In every frame.
  void attach(framework::Container frame, const Suggestions& suggestions, bool stretches,
              framework::Window& window);

 private:
  bool is_shown() const { return is_open_ && !found_.empty(); }
  void follow(const ui_base::input::InputEvent& event);
  void open();
  void close();
  void move(int by);
  void choose(size_t index, framework::Window& window);
  framework::Container list(float width);

  framework::Entity<ui_base::input::InputBaseState> field_;
  Suggestions suggestions_;
  bool stretches_ = false;
  bool is_open_ = false;
  std::optional<std::string> taken_;  ///< of the list: it searches for nothing new
  std::vector<SharedString> found_;
  std::optional<size_t> selected_;
  ui_base::global_state::OverlayToken layer_;
  std::shared_ptr<framework::Bounds> bounds_ = std::make_shared<framework::Bounds>();
  framework::ScrollHandle scroll_;
};

}  // namespace list_popup
}  // namespace ui_component::input
