#include "framework/user_attention.h"

#include <algorithm>

#include "framework/window/window_impl.h"
#include "framework/window/window_scope.h"
#include "framework/window_order.h"

// The window as the desktop sees it.

namespace framework {

// --- Prompts -------------------------------------------------------------------------------------

/// Lets one prompt after another through; those that are open when the window closes answer none.
struct WindowImpl::PromptGate {
  PlatformWindow* window = nullptr;
  bool busy = false;
  std::vector<foundation::Waker> waiting;
  Task<void> running;

  void pass_on() {
    busy = false;
    running = {};
    for (auto& waker : std::exchange(waiting, {})) waker.wake();
  }

  template <class T>
  static Task<void> forward(Task<std::optional<T>> dialog, OneshotSender<std::optional<T>> reply) {
    std::move(reply).send(co_await std::move(dialog));
  }

  template <class T, class Options>
  static Task<std::optional<T>> ask(std::shared_ptr<PromptGate> gate, Options options,
                                    Task<std::optional<T>> (PlatformWindow::*open)(Options)) {
    while (gate->window && gate->busy)
      co_await foundation::suspend(
          [&gate](foundation::Waker waker) { gate->waiting.push_back(std::move(waker)); });
    if (!gate->window) co_return std::nullopt;

    struct Turn {
      std::shared_ptr<PromptGate> gate;
      ~Turn() { gate->pass_on(); }
    } turn{gate};
    gate->busy = true;
    auto [reply, answer] = oneshot<std::optional<T>>();
    gate->running =
        app().spawn(forward<T>((gate->window->*open)(std::move(options)), std::move(reply)));
    auto result = co_await answer.receive();
    co_return result ? std::move(*result) : std::nullopt;
  }
};

Task<std::optional<size_t>> WindowImpl::prompt(PromptOptions options) {
  return app_.spawn(
      PromptGate::ask<size_t>(prompt_gate_, std::move(options), &PlatformWindow::prompt));
}

Task<std::optional<std::vector<std::filesystem::path>>> WindowImpl::prompt_for_paths(
    OpenDialogOptions options) {
  return app_.spawn(PromptGate::ask<std::vector<std::filesystem::path>>(
      prompt_gate_, std::move(options), &PlatformWindow::open_dialog));
}

Task<std::optional<std::filesystem::path>> WindowImpl::prompt_for_new_path(
    SaveDialogOptions options) {
  return app_.spawn(PromptGate::ask<std::filesystem::path>(prompt_gate_, std::move(options),
                                                           &PlatformWindow::save_dialog));
}

bool WindowImpl::has_prompt() const {
  return prompt_gate_->busy;
}

bool has_prompt(const Window& window) {
  return static_cast<const WindowImpl&>(window).has_prompt();
}
std::optional<Bounds> writing_place(Window& window) {
  TextInputHandler* input = static_cast<WindowImpl&>(window).text_input();
  return input ? std::optional(input->element_bounds()) : std::nullopt;
}

// --- Opening and closing -------------------------------------------------------------------------

WindowImpl::WindowImpl(AppImpl& app, uint64_t id, WindowOptions options)
    : app_(app),
      id_(id),
      options_(std::move(options)),
      prompt_gate_(std::make_shared<PromptGate>()),
      text_styles_(1) {}

WindowImpl::~WindowImpl() {
  // While it goes, the platform's window may still tell us things.
  removed_ = true;
  platform_window_.reset();
}

static Bounds centred(Size size, const std::vector<DisplayInfo>& displays) {
  auto display = std::ranges::find(displays, true, &DisplayInfo::primary);
  if (display == displays.end()) display = displays.begin();
  if (display == displays.end()) return {{}, size};
  const Bounds& room = display->work_area.is_empty() ? display->bounds : display->work_area;
  size = {std::min(size.width, room.size.width), std::min(size.height, room.size.height)};
  return {{room.left() + std::floor((room.size.width - size.width) / 2),
           room.top() + std::floor((room.size.height - size.height) / 2)},
          size};
}

std::unique_ptr<WindowImpl> WindowImpl::open(AppImpl& app, uint64_t id, WindowOptions options) {
  if (!options.bounds) options.bounds = centred(options.size, app.platform().displays());
  std::unique_ptr<WindowImpl> window(new WindowImpl(app, id, std::move(options)));
  window->title_ = window->options_.title;
  window->platform_window_ = app.platform().open_window(window->options_, *window);
  if (!window->platform_window_) return nullptr;
  window->prompt_gate_->window = window->platform_window_.get();
  return window;
}

void WindowImpl::build(const std::function<Entity<View>(Window&)>& build) {
  detail::WindowScope scope(id_);
  root_ = build(*this);
  expect(static_cast<bool>(root_), "a window needs a view");
  if (options_.shown) platform_window_->show();
  refresh();
}

void WindowImpl::retire() {
  detail::UpdateScope scope;
  removed_ = true;
  prompt_gate_->window = nullptr;
  prompt_gate_->pass_on();
  root_ = {};
  drag_.reset();
  focused_ = {};
  told_focus_.clear();
  guard_ = nullptr;
  after_frame_.clear();
  shown_.clear();
  next_.clear();
  hits_.clear();
  std::exchange(states_, {}).clear();
  std::exchange(values_, {}).clear();
}

void WindowImpl::remove() {
  if (std::exchange(removed_, true)) return;
  app_.defer([this] { app_.close_window(*this); });
}

bool WindowImpl::should_close() {
  if (waits(CloseRequest{})) return false;
  detail::WindowScope scope(id_);
  // A copy: the guard may replace itself.
  auto guard = guard_;
  return !guard || guard(*this);
}

// --- What the desktop tells ----------------------------------------------------------------------

static Subscription watch(const std::shared_ptr<detail::Watchers>& watchers,
                          std::function<void(Window&)> f) {
  return detail::Watchers::add(watchers, nullptr, [f = std::move(f)](const void* window) {
    f(*static_cast<Window*>(const_cast<void*>(window)));
  });
}

Subscription WindowImpl::observe_activation(std::function<void(Window&)> f) {
  return watch(activation_watchers_, std::move(f));
}

Subscription WindowImpl::observe_bounds(std::function<void(Window&)> f) {
  return watch(bounds_watchers_, std::move(f));
}

Subscription WindowImpl::observe_appearance(std::function<void(Window&)> f) {
  return watch(appearance_watchers_, std::move(f));
}

void WindowImpl::tell(const std::shared_ptr<detail::Watchers>& watchers) {
  detail::WindowScope scope(id_);
  watchers->call(nullptr, static_cast<Window*>(this));
}

void WindowImpl::resized(Size, float) {
  refresh();
  tell(bounds_watchers_);
}

void WindowImpl::moved() {
  tell(bounds_watchers_);
}

void WindowImpl::activated(bool active) {
  if (active)
    app_.active_window_ = id_;
  else if (app_.active_window_ == id_)
    app_.active_window_ = 0;
  refresh();
  tell(activation_watchers_);
}

void WindowImpl::state_changed() {
  refresh();
  tell(bounds_watchers_);
}

void WindowImpl::appearance_changed() {
  refresh();
  tell(appearance_watchers_);
}

// --- What the desktop is told --------------------------------------------------------------------

void WindowImpl::set_title(const SharedString& title) {
  if (title == title_) return;
  title_ = title;
  platform_window_->set_title(title.str());
}

void WindowImpl::set_edited(bool edited) {
  if (std::exchange(edited_, edited) != edited) platform_window_->set_edited(edited);
}

void keep_above(Window& window, WindowHandle other) {
  auto* above = dynamic_cast<OrderedWindow*>(&static_cast<WindowImpl&>(window).platform_window());
  if (!above) return;
  other.update(
      [&](Window& it) { above->stay_above(static_cast<WindowImpl&>(it).platform_window()); });
}

void WindowImpl::defer(std::function<void(Window&)> f) {
  app_.defer([&app = app_, id = id_, f = std::move(f)] {
    if (auto* window = app.find_window(id)) f(*window);
  });
}

void WindowImpl::release_images(std::span<const ImagePtr> images) {
  std::vector<uint64_t> ids;
  for (auto& image : images)
    if (image) ids.push_back(image->id());
  app_.renderer().release(ids);
}

}  // namespace framework
