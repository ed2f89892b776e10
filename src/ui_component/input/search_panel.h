#pragma once

#include "framework/window.h"
#include "ui_base/input/state.h"
#include "ui_component/icon.h"

namespace ui_component::input {

/// Finds and replaces in the text of one input; see `Input::searchable`.
class SearchPanel final : public framework::View {
 public:
  explicit SearchPanel(framework::Entity<ui_base::input::InputBaseState> target);
  framework::Element render(framework::Window& window) override;
  /// Beside a single line there is no room for it.
  void float_below(framework::Container frame);
  /// Replaces by command, too: while the panel offers it.
  void bind(framework::Container frame);

 private:
  using Change = void (ui_base::input::InputBaseState::*)(std::string_view with);
  void replace(Change change);
  void follow_requests(framework::Window& window);
  void switch_field(framework::Window& window);
  void toggle_replace(framework::Window& window);
  framework::Container toggle(framework::ElementId id, IconName icon, SharedString name,
                              bool is_on);
  framework::Element query_field();
  framework::Container search_controls();
  framework::Container replace_buttons();

  framework::Entity<ui_base::input::InputBaseState> target_, query_, replacement_;
  uint64_t seen_requests_ = 0;
  std::shared_ptr<framework::Bounds> field_ = std::make_shared<framework::Bounds>();
};

}  // namespace ui_component::input
