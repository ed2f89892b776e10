#pragma once

#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

#include "framework/app.h"
#include "framework/application/executors.h"
#include "framework/application/store.h"
#include "framework/renderer.h"
#include "framework/text_system.h"

namespace framework {

class WindowImpl;

/// The application over any platform: the desktop, or the one in memory of tests.
class AppImpl final : public App, private detail::StoreListener {
 public:
  /// The text system is made when somebody needs it.
  AppImpl(std::unique_ptr<Platform> platform,
          std::function<std::unique_ptr<TextSystem>()> make_text_system,
          std::unique_ptr<Renderer> renderer);
  /// Ends what still lives: windows, tasks, globals, entities; in this order.
  ~AppImpl() override;

  /// Runs `launch` as one update, then everything else until `quit`.
  void run(std::function<void()> launch);

  void quit() override;
  Subscription on_quit(std::function<void()> hook) override;

  void defer(std::function<void()> f) override;
  void refresh_windows() override;

  WindowHandle open_window(WindowOptions options,
                           std::function<Entity<View>(Window&)> build) override;
  std::vector<WindowHandle> windows() const override;
  WindowHandle active_window() const override;
  Subscription on_window_closed(std::function<void()> f) override;
  WindowImpl* find_window(uint64_t id) const;
  /// Takes the window out of the list; it is destroyed at the next turn.
  void close_window(WindowImpl& window);

  Keymap& keymap() override { return keymap_; }
  using App::on_action;
  Subscription on_action(TypeId type, std::function<void(const AnyAction&)> f) override;
  void dispatch(const AnyAction& action) override;
  void propagate() override { propagates_ = true; }
  Subscription on_key_stroke(std::function<void(const KeyStroke&, Window&)> f) override;

  /// The handlers behind all elements; true if one consumed the action.
  bool run_action_handlers(const AnyAction& action);
  bool has_action_handler(TypeId type) const;
  /// Whether the handler that has just run let the action go on.
  bool take_propagates() { return std::exchange(propagates_, false); }
  void tell_key_stroke(const KeyStroke& stroke, Window& window);

  const std::shared_ptr<foundation::Executor>& executor() const override { return executor_; }
  Instant now() const override { return executor_->now(); }
  /// How long the end waits for jobs on other threads that were stopped.
  void set_patience(Duration patience) { patience_ = patience; }

  Platform& platform() override { return *platform_; }
  TextSystem& text_system() override {
    if (!text_system_) text_system_ = make_text_system_();
    return *text_system_;
  }
  Renderer& renderer() { return *renderer_; }
  Appearance appearance() const override;
  void set_appearance(std::optional<Appearance> appearance) override;
  bool reduced_motion() const override;
  void set_reduced_motion(std::optional<bool> reduced) override;

  std::shared_ptr<void>& global_slot(TypeId type) override { return globals_[type]; }
  void notify_global(TypeId type) override;
  Subscription observe_global(TypeId type, std::function<void()> f) override;

 private:
  void notified(detail::EntityCell& cell) override;
  void settled() override;
  void appearance_changed();

  std::unique_ptr<Platform> platform_;
  std::function<std::unique_ptr<TextSystem>()> make_text_system_;
  std::unique_ptr<TextSystem> text_system_;
  std::unique_ptr<Renderer> renderer_;
  std::shared_ptr<detail::UiExecutor> ui_executor_;
  std::shared_ptr<foundation::Executor> executor_;

  std::vector<std::unique_ptr<WindowImpl>> windows_;
  uint64_t last_window_ = 0;
  uint64_t active_window_ = 0;

  Keymap keymap_;
  uint64_t keymap_version_ = 0;
  std::unordered_map<TypeId, std::shared_ptr<void>> globals_;
  std::optional<Appearance> appearance_;
  std::optional<bool> reduced_motion_;

  using WatchersPtr = std::shared_ptr<detail::Watchers>;
  WatchersPtr quit_hooks_ = std::make_shared<detail::Watchers>();
  WatchersPtr window_closed_ = std::make_shared<detail::Watchers>();
  WatchersPtr global_watchers_ = std::make_shared<detail::Watchers>();
  WatchersPtr action_handlers_ = std::make_shared<detail::Watchers>();
  WatchersPtr key_watchers_ = std::make_shared<detail::Watchers>();
  bool propagates_ = false;
  bool quitting_ = false;
  Duration patience_ = 20s;

  friend class WindowImpl;
};

}  // namespace framework
