#include "framework/app.h"

#include <algorithm>

#include "framework/application/app_impl.h"
#include "framework/window/window_impl.h"

namespace framework {
namespace {

AppImpl* instance = nullptr;

}  // namespace

App& app() {
  expect(instance != nullptr, "there is no application");
  expect(detail::Store::get().is_ui_thread(), "the application may be used on the UI thread only");
  return *instance;
}

bool has_app() {
  return instance != nullptr;
}

Window* detail::find_window(uint64_t id) {
  return instance ? instance->find_window(id) : nullptr;
}

AppImpl::AppImpl(std::unique_ptr<Platform> platform,
                 std::function<std::unique_ptr<TextSystem>()> make_text_system,
                 std::unique_ptr<Renderer> renderer)
    : platform_(std::move(platform)),
      make_text_system_(std::move(make_text_system)),
      renderer_(std::move(renderer)),
      ui_executor_(std::make_shared<detail::UiExecutor>(platform_->executor())),
      executor_(ui_executor_) {
  expect(!instance, "there is an application already");
  instance = this;
  auto& store = detail::Store::get();
  store.adopt_thread();
  store.set_listener(this);
  store.set_executor(executor_);
  platform_->on_settings_changed([this] { appearance_changed(); });
}

AppImpl::~AppImpl() {
  quitting_ = true;
  {
    // Tasks go first: none of them meets an application that is half gone.
    detail::UpdateScope scope;
    executor_->cancel_all_tasks();
    for (auto& window : windows_) window->retire();
  }
  windows_.clear();
  {
    detail::UpdateScope scope;
    globals_.clear();
  }
  lanes.stop(patience_);
  ui_executor_->close();
  detail::Store::get().set_listener(nullptr);
  detail::Store::get().set_executor(nullptr);
  instance = nullptr;
}

void AppImpl::run(std::function<void()> launch) {
  platform_->run([launch = std::move(launch)] {
    detail::UpdateScope scope;
    launch();
  });
}

// --- Quitting ------------------------------------------------------------------------------------

void AppImpl::quit() {
  if (std::exchange(quitting_, true)) return;
  defer([this] {
    quit_hooks_->call(nullptr, nullptr);
    platform_->stop();
  });
}

Subscription AppImpl::on_quit(std::function<void()> hook) {
  return detail::Watchers::add(quit_hooks_, nullptr, [hook = std::move(hook)](auto) { hook(); });
}

// --- Effects -------------------------------------------------------------------------------------

void AppImpl::defer(std::function<void()> f) {
  detail::Store::get().queue(std::move(f));
}

void AppImpl::refresh_windows() {
  defer([this] {
    for (auto& window : windows_) window->refresh();
  });
}

void AppImpl::notified(detail::EntityCell& cell) {
  for (auto& window : windows_)
    if (window->shows(cell)) window->refresh();
}

void AppImpl::settled() {
  if (keymap_.version() != keymap_version_) {
    keymap_version_ = keymap_.version();
    for (auto& window : windows_) window->refresh();
  }
  for (auto& window : windows_) window->schedule_frame();
}

void AppImpl::notify_global(TypeId type) {
  defer([this, type] { global_watchers_->call(type, nullptr); });
}

Subscription AppImpl::observe_global(TypeId type, std::function<void()> f) {
  return detail::Watchers::add(global_watchers_, type, [f = std::move(f)](auto) { f(); });
}

// --- Windows -------------------------------------------------------------------------------------

WindowHandle AppImpl::open_window(WindowOptions options,
                                  std::function<Entity<View>(Window&)> build) {
  if (quitting_) return {};
  detail::UpdateScope scope;
  uint64_t id = ++last_window_;
  auto window = WindowImpl::open(*this, id, std::move(options));
  if (!window) return {};
  windows_.push_back(std::move(window));
  windows_.back()->build(build);
  return WindowHandle(id);
}

WindowImpl* AppImpl::find_window(uint64_t id) const {
  auto found = std::ranges::find(windows_, id, [](auto& window) { return window->id(); });
  return found == windows_.end() || (*found)->is_removed() ? nullptr : found->get();
}

void AppImpl::close_window(WindowImpl& window) {
  auto found = std::ranges::find(windows_, &window, [](auto& it) { return it.get(); });
  if (found == windows_.end()) return;
  // The platform may be calling this very window: it goes at the next turn.
  std::shared_ptr<WindowImpl> gone = std::move(*found);
  windows_.erase(found);
  if (active_window_ == gone->id()) active_window_ = 0;
  gone->retire();
  executor_->post([gone = std::move(gone)]() mutable { gone = nullptr; });
  window_closed_->call(nullptr, nullptr);
}

std::vector<WindowHandle> AppImpl::windows() const {
  std::vector<WindowHandle> handles;
  for (auto& window : windows_)
    if (!window->is_removed()) handles.emplace_back(window->id());
  return handles;
}

WindowHandle AppImpl::active_window() const {
  return WindowHandle(active_window_);
}

Subscription AppImpl::on_window_closed(std::function<void()> f) {
  return detail::Watchers::add(window_closed_, nullptr, [f = std::move(f)](auto) { f(); });
}

// --- Actions and keys ----------------------------------------------------------------------------

Subscription AppImpl::on_action(TypeId type, std::function<void(const AnyAction&)> f) {
  return detail::Watchers::add(action_handlers_, type, [f = std::move(f)](const void* action) {
    f(*static_cast<const AnyAction*>(action));
  });
}

void AppImpl::dispatch(const AnyAction& action) {
  if (auto* window = find_window(active_window_)) return window->dispatch(action);
  defer([this, action] { run_action_handlers(action); });
}

bool AppImpl::run_action_handlers(const AnyAction& action) {
  propagates_ = false;
  return action_handlers_->call_until(action.type(), &action, [&] { return !take_propagates(); });
}

bool AppImpl::has_action_handler(TypeId type) const {
  return action_handlers_->has(type);
}

Subscription AppImpl::on_key_stroke(std::function<void(const KeyStroke&, Window&)> f) {
  return detail::Watchers::add(key_watchers_, nullptr, [f = std::move(f)](const void* event) {
    auto& [stroke, window] = *static_cast<const std::pair<const KeyStroke&, Window&>*>(event);
    f(stroke, window);
  });
}

void AppImpl::tell_key_stroke(const KeyStroke& stroke, Window& window) {
  std::pair<const KeyStroke&, Window&> event(stroke, window);
  key_watchers_->call(nullptr, &event);
}

// --- The desktop ---------------------------------------------------------------------------------

Appearance AppImpl::appearance() const {
  return appearance_.value_or(platform_->appearance());
}

void AppImpl::set_appearance(std::optional<Appearance> appearance) {
  if (appearance_ == appearance) return;
  appearance_ = appearance;
  defer([this] { appearance_changed(); });
}

bool AppImpl::reduced_motion() const {
  return reduced_motion_.value_or(platform_->reduced_motion());
}

void AppImpl::set_reduced_motion(std::optional<bool> reduced) {
  reduced_motion_ = reduced;
  refresh_windows();
}

void AppImpl::appearance_changed() {
  detail::UpdateScope scope;
  for (auto& window : windows_) window->appearance_changed();
}

}  // namespace framework
