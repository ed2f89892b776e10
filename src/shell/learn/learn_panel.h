#pragma once

#include <optional>
#include <set>

#include "framework/container.h"
#include "shell/learn/guide.h"
#include "ui_component/input/input.h"

namespace shell::learn {

/// The user went to a guide, or back to the list.
struct GuideShown {};

/// The guides as cards, and the one that is being read. What was read is remembered.
class LearnPanel final : public framework::View {
 public:
  /// `guides` is asked in each frame, for the texts of the present language.
  explicit LearnPanel(std::function<std::vector<Guide>()> guides)
      : guides_(std::move(guides)),
        search_(framework::make_entity<ui_component::input::InputBaseState>()) {}

  /// For a field of the owner's, who also says how much room there is.
  const framework::Entity<ui_component::input::InputBaseState>& search() const { return search_; }
  void set_width(float width) { width_ = width; }

  bool shows_guide() const { return opened_.has_value(); }
  void open_guide(SharedString id);
  void show_list();

  framework::Element render(framework::Window& window) override;

 private:
  const std::set<std::string>& learned();

  framework::Element list(const std::vector<Guide>& guides);
  framework::Element card(const Guide& guide, bool is_compact);
  framework::Element large_card(const Guide& guide, float width);
  framework::Container clickable_card(const Guide& guide);
  framework::Container facts(const Guide& guide, bool tells_read);

  framework::Element article(const std::vector<Guide>& guides, size_t index);
  framework::Element neighbour(const Guide* guide, bool is_next);

  std::function<std::vector<Guide>()> guides_;
  framework::Entity<ui_component::input::InputBaseState> search_;
  std::optional<SharedString> opened_;
  std::optional<std::set<std::string>> learned_;  ///< read from the disk when it is first needed
  float width_ = 1000;
};

}  // namespace shell::learn
