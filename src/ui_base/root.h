#pragma once

#include <functional>
#include <vector>

#include "framework/global.h"
#include "framework/window.h"

namespace ui_base::root {

/// A view that every window of the kit gets beside its content.
class WindowPlugin : public framework::View {
 public:
  /// Before each frame: text style of the whole window, and the like.
  virtual void prepare(framework::Window&) {}
  /// Puts the window's whole content, overlays included, into a frame.
  virtual framework::Element frame(framework::Element content, framework::Window&) {
    return content;
  }
};

/// What new windows get. Plugins are known by the type of their view.
class PluginRegistry {
 public:
  using Factory = std::function<framework::Entity<WindowPlugin>(framework::Window&)>;
  struct Entry {
    framework::TypeId type;
    Factory make;
  };

  /// Replaces the factory of the same view type, or adds one.
  template <class V>
  static void add(Factory make) {
    framework::update_global<PluginRegistry>(
        [&](PluginRegistry& registry) { registry.add(framework::type_id<V>(), std::move(make)); });
  }
  const std::vector<Entry>& entries() const { return entries_; }

 private:
  void add(framework::TypeId type, Factory make);
  std::vector<Entry> entries_;
};

/// The outermost view of a window: its content with the plugins' views above it. Each press of Tab
/// moves the focus once, however long it is held.
class Root : public framework::View {
 public:
  Root(framework::Entity<framework::View> content, framework::Window& window);
  framework::Element render(framework::Window& window) override;

  const framework::Entity<framework::View>& content() const { return content_; }
  template <class V>
  framework::Entity<V> plugin() const {
    for (const auto& plugin : plugins_)
      if (auto found = plugin.template as<V>()) return found;
    return {};
  }

 private:
  void hear_key(const framework::KeyDownEvent& event, framework::Window& window);

  framework::Entity<framework::View> content_;
  std::vector<framework::Entity<WindowPlugin>> plugins_;
  bool has_moved_focus_ = false;  ///< with the key that is held
};

}  // namespace ui_base::root
