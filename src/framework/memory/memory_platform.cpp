/*
 * Runs a desktop without a screen. Jobs wait in a ready queue or, with a due time, in a sorted
 * map; run_ready runs them on the calling thread, and a later job gets its turn only after
 * advance_to has moved the clock that far. Windows enter themselves in the platform's list, draw
 * into their own pixels and pass dialogs on to the platform's queues of answers.
 */
#include "framework/memory/memory_platform.h"

#include <algorithm>
#include <cmath>

namespace framework {

// --- The clock and its jobs ----------------------------------------------------------------------

void MemoryExecutor::post(foundation::Job job) {
  std::lock_guard lock(mutex_);
  ready_.push_back(std::move(job));
  posted_.notify_all();
}

// Jobs due at the same time keep the order in which they were posted. Even one that is already due
// waits for run_ready.
void MemoryExecutor::post_at(Instant due, foundation::Job job) {
  std::lock_guard lock(mutex_);
  later_.emplace(due, std::move(job));
  posted_.notify_all();
}

Instant MemoryExecutor::now() const {
  std::lock_guard lock(mutex_);
  return now_;
}

// Due jobs join the back of the queue before each single job is taken, so a job that keeps posting
// another keeps this from returning.
bool MemoryExecutor::run_ready() {
  for (bool any = false;; any = true) {
    foundation::Job job;
    {
      std::lock_guard lock(mutex_);
      while (!later_.empty() && later_.begin()->first <= now_) {
        ready_.push_back(std::move(later_.begin()->second));
        later_.erase(later_.begin());
      }
      if (ready_.empty()) return any;
      job = std::move(ready_.front());
      ready_.pop_front();
    }
    // Runs without the lock, because the job may post or ask for the time, which takes the same
    // mutex.
    job();
  }
}

// The clock never goes back, and it stops at the next due job: at 10 with a job due at 15, asking
// for 20 gives 15. Call run_ready before moving on, or it stays there.
Instant MemoryExecutor::advance_to(Instant time) {
  std::lock_guard lock(mutex_);
  if (!later_.empty()) time = std::min(time, later_.begin()->first);
  return now_ = std::max(now_, time);
}

void MemoryExecutor::wait_for(Duration time) {
  std::unique_lock lock(mutex_);
  posted_.wait_for(lock, time, [&] { return !ready_.empty(); });
}

// The queues are swapped into locals declared before the lock, so the jobs are destroyed after it
// is released and their destructors may use the executor.
void MemoryExecutor::drop_all() {
  std::deque<foundation::Job> ready;
  std::multimap<Instant, foundation::Job> later;
  std::lock_guard lock(mutex_);
  ready.swap(ready_);
  later.swap(later_);
}

// --- Windows -------------------------------------------------------------------------------------

MemoryWindow::MemoryWindow(MemoryPlatform& platform, const WindowOptions& options,
                           PlatformWindowClient& client)
    : platform_(platform),
      client_(client),
      origin_(options.bounds ? options.bounds->origin : Point()),
      size_(options.bounds ? options.bounds->size : options.size),
      normal_size_(size_) {
  platform_.windows.push_back(this);
}

MemoryWindow::~MemoryWindow() {
  std::erase(platform_.windows, this);
}

void MemoryWindow::show() {
  activate();
}

void MemoryWindow::activate() {
  // The others lose their activity first, so no two clients are told they are active at once on
  // this path.
  for (auto* other : platform_.windows)
    if (other != this) other->set_active(false);
  set_active(true);
}

void MemoryWindow::set_active(bool active) {
  if (std::exchange(active_, active) != active) client_.activated(active);
}

void MemoryWindow::toggle_maximized() {
  maximized_ = !maximized_;
  // Has to be kept before resize overwrites size_; the second toggle brings it back.
  if (maximized_) normal_size_ = size_;
  resize(maximized_ ? platform_.displays()[0].bounds.size : normal_size_);
  client_.state_changed();
}

void MemoryWindow::resize(Size size) {
  size_ = size;
  client_.resized(size_, scale_);
}

void MemoryWindow::set_scale(float scale) {
  scale_ = scale;
  client_.resized(size_, scale_);
}

// The buffer is cleared only when its size in pixels changes; otherwise it still holds the last
// frame. Sizes round up: 101 at scale 1.5 gives 152 pixels. The pointer holds until the next
// change of size.
RenderTarget MemoryWindow::target() {
  int width = static_cast<int>(std::ceil(size_.width * scale_));
  int height = static_cast<int>(std::ceil(size_.height * scale_));
  if (width != width_ || height != height_) {
    width_ = width, height_ = height;
    pixels_.assign(static_cast<size_t>(width) * static_cast<size_t>(height) * 4, 0);
  }
  return {pixels_.data(), width_, height_, width_ * 4, scale_};
}

void MemoryWindow::present(std::span<const Bounds> changed) {
  damage.assign(changed.begin(), changed.end());
}

// --- Dialogs -------------------------------------------------------------------------------------

Task<std::optional<size_t>> MemoryWindow::prompt(PromptOptions options) {
  return platform_.prompts.ask(std::move(options));
}

Task<std::optional<std::vector<std::filesystem::path>>> MemoryWindow::open_dialog(
    OpenDialogOptions options) {
  return platform_.path_dialogs.ask(std::move(options.title));
}

// Save dialogs draw on the same answers as open dialogs, which are lists of paths. No answer and
// an empty list both come out as nullopt.
static Task<std::optional<std::filesystem::path>> first_of(
    Task<std::optional<std::vector<std::filesystem::path>>> answer) {
  auto paths = co_await std::move(answer);
  co_return paths && !paths->empty() ? std::optional(paths->front()) : std::nullopt;
}

Task<std::optional<std::filesystem::path>> MemoryWindow::save_dialog(SaveDialogOptions options) {
  return first_of(platform_.path_dialogs.ask(std::move(options.title)));
}

// --- The desktop ---------------------------------------------------------------------------------

MemoryPlatform::MemoryPlatform()
    : memory_executor_(std::make_shared<MemoryExecutor>()), executor_(memory_executor_) {}

// Others may still share the executor, so the jobs left in it are dropped here instead of living
// on with it.
MemoryPlatform::~MemoryPlatform() {
  memory_executor_->drop_all();
}

// `stopped` is looked at between rounds, so jobs already queued still run after a stop. The clock
// is not moved here.
void MemoryPlatform::run(std::function<void()> launch) {
  launch();
  while (!stopped)
    if (!memory_executor_->run_ready()) memory_executor_->wait_for(10ms);
}

std::unique_ptr<PlatformWindow> MemoryPlatform::open_window(const WindowOptions& options,
                                                            PlatformWindowClient& client) {
  return std::make_unique<MemoryWindow>(*this, options, client);
}

std::vector<DisplayInfo> MemoryPlatform::displays() const {
  Bounds screen{{}, {1920, 1080}};
  return {{.name = "memory", .bounds = screen, .work_area = screen, .primary = true}};
}

void MemoryPlatform::notify(const std::string& tag, const std::string&, const std::string&,
                            std::function<void()> on_press) {
  notifications[tag] = std::move(on_press);
}

void MemoryPlatform::set_appearance(Appearance appearance) {
  appearance_ = appearance;
  if (settings_changed_) settings_changed_();
}

void MemoryPlatform::set_reduced_motion(bool reduced) {
  reduced_motion_ = reduced;
  if (settings_changed_) settings_changed_();
}

}  // namespace framework
