/*
 * Implements the platform's interfaces in memory, so that code outside can play the user and the
 * desktop. MemoryPlatform holds the executor, the clipboard, the notifications and the answers of
 * dialogs; its windows register with it and leave when destroyed, so it must outlive them. What
 * the program does is noted in public fields rather than shown. Nothing runs until somebody drives
 * the executor, through run or by calling run_ready and advance_to.
 */
#pragma once

#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

#include "foundation/channel.h"
#include "framework/platform.h"
#include "framework/text_input.h"
#include "framework/window.h"

// A desktop in memory: windows are arrays of pixels, the clock stands still until somebody moves
// it, and dialogs wait for prepared answers. Behind testing.h.

namespace framework {

// One mutex guards both queues and the clock, so other threads may post. is_current_thread
// compares with the thread that made the executor, so run_ready belongs on that one.
class MemoryExecutor final : public foundation::Executor {
 public:
  void post(foundation::Job job) override;
  void post_at(Instant due, foundation::Job job) override;
  bool is_current_thread() const override { return std::this_thread::get_id() == thread_; }
  Instant now() const override;

  /// Runs what is ready, and what that posts; false if there was nothing.
  bool run_ready();
  /// Moves the clock, at most to the next job that is due later. Returns the new time.
  Instant advance_to(Instant time);
  /// Until something is posted, in real time.
  void wait_for(Duration time);
  // Destroys all waiting jobs without running them; the clock stays where it is.
  void drop_all();

 private:
  const std::thread::id thread_ = std::this_thread::get_id();
  mutable std::mutex mutex_;
  std::condition_variable posted_;
  std::deque<foundation::Job> ready_;
  // Sorted by due time, so the first entry is the next one due.
  std::multimap<Instant, foundation::Job> later_;
  // A fixed start instead of the real time, so every run sees the same times.
  Instant now_ = Instant(std::chrono::hours(1));
};

/// Answers of dialogs, prepared before one asks or given while it is open.
template <class T, class Options>
class DialogAnswers {
 public:
  // Goes to the dialog that has waited longest, or is kept for the next one to ask. An answer of
  // nullopt is passed on like any other. Prepared answers and waiting dialogs never exist at the
  // same time.
  void give(std::optional<T> answer) {
    // Without this the answer could go to a dialog nobody waits for and be lost.
    drop_closed();
    if (waiting_.empty()) return prepared_.push_back(std::move(answer));
    auto dialog = std::move(waiting_.front());
    // Taken out of the queue before the reply is sent, so whatever the reply sets off finds the
    // queue in order.
    waiting_.pop_front();
    std::move(dialog.reply).send(std::move(answer));
  }
  /// The first one gets the next answer.
  std::vector<Options> open() {
    drop_closed();
    std::vector<Options> all;
    for (auto& dialog : waiting_) all.push_back(dialog.options);
    return all;
  }
  // Not a coroutine itself: the question is queued, or its answer used up, during the call, so
  // open() lists a waiting dialog before anybody awaits the task.
  Task<std::optional<T>> ask(Options options) {
    auto [reply, answer] = oneshot<std::optional<T>>();
    if (prepared_.empty()) {
      waiting_.push_back({std::move(options), std::move(reply)});
    } else {
      std::move(reply).send(std::move(prepared_.front()));
      prepared_.pop_front();
    }
    return wait(std::move(answer));
  }

 private:
  struct Dialog {
    Options options;
    OneshotSender<std::optional<T>> reply;
  };
  // Static, with the receiver as its own parameter, so the task does not depend on this object. If
  // no answer was received, the result is nullopt, the same as a given nullopt.
  static Task<std::optional<T>> wait(Receiver<std::optional<T>> answer) {
    auto result = co_await answer.receive();
    co_return result ? std::move(*result) : std::nullopt;
  }
  /// Those whose window has closed, or that nobody waits for any more.
  void drop_closed() {
    std::erase_if(waiting_, [](auto& dialog) { return dialog.reply.is_closed(); });
  }
  std::deque<std::optional<T>> prepared_;
  std::deque<Dialog> waiting_;
};

class MemoryPlatform;

// Keeps references to the platform and the client, and the platform keeps its address, so both
// must outlive it.
class MemoryWindow final : public PlatformWindow {
 public:
  MemoryWindow(MemoryPlatform& platform, const WindowOptions& options,
               PlatformWindowClient& client);
  ~MemoryWindow() override;

  Size size() const override { return size_; }
  // While maximized this gives the size to return to, unlike size(): a window of 800 by 600 that
  // fills 1920 by 1080 still reports 800 by 600 here.
  Bounds bounds() const override { return {origin_, maximized_ ? normal_size_ : size_}; }
  float scale() const override { return scale_; }
  bool is_active() const override { return active_; }
  bool is_maximized() const override { return maximized_; }
  void show() override;
  void set_title(const std::string&) override {}
  void set_edited(bool value) override { edited = value; }
  void activate() override;
  void minimize() override { minimized = true; }
  void toggle_maximized() override;
  void start_move() override { ++moves; }
  void start_resize(ResizeEdge edge) override { resized_edge = edge; }
  void set_cursor(Cursor value) override { cursor = value; }
  // Only raises a flag; no frame is drawn in answer.
  void request_frame() override { wants_frame = true; }
  RenderTarget target() override;
  void present(std::span<const Bounds> damage) override;
  /// Asks back, as input methods do.
  void text_input_changed() override {
    if (auto* input = client_.text_input()) input->selected_range();
  }
  void access_tree_changed() override {}
  bool is_accessibility_active() const override { return true; }

  Task<std::optional<size_t>> prompt(PromptOptions options) override;
  Task<std::optional<std::vector<std::filesystem::path>>> open_dialog(
      OpenDialogOptions options) override;
  Task<std::optional<std::filesystem::path>> save_dialog(SaveDialogOptions options) override;

  // What a user or the desktop does
  PlatformWindowClient& client() { return client_; }
  void resize(Size size);
  void set_scale(float scale);
  void set_active(bool active);

  // What the program did
  bool wants_frame = false;
  bool minimized = false;
  bool edited = false;
  int moves = 0;
  std::optional<ResizeEdge> resized_edge;
  Cursor cursor = Cursor::Arrow;
  std::vector<Bounds> damage;  ///< of the last frame that changed something, in device pixels

 private:
  MemoryPlatform& platform_;
  PlatformWindowClient& client_;
  Point origin_;
  // normal_size_ is brought up to date on maximizing, so it can be stale while the window is not
  // maximized.
  Size size_, normal_size_;
  float scale_ = 1;
  bool active_ = false;
  bool maximized_ = false;
  // Size of pixels_ in device pixels, kept apart from size_ so that target() notices when a new
  // buffer is needed.
  int width_ = 0, height_ = 0;
  std::vector<uint8_t> pixels_;
};

class MemoryPlatform final : public Platform {
 public:
  MemoryPlatform();
  ~MemoryPlatform() override;

  void run(std::function<void()> launch) override;
  void stop() override { stopped = true; }
  const std::shared_ptr<foundation::Executor>& executor() const override { return executor_; }
  std::unique_ptr<PlatformWindow> open_window(const WindowOptions& options,
                                              PlatformWindowClient& client) override;
  std::vector<DisplayInfo> displays() const override;
  Appearance appearance() const override { return appearance_; }
  bool reduced_motion() const override { return reduced_motion_; }
  bool hides_scrollbars() const override { return false; }
  // Holds one callback; a later one replaces it.
  void on_settings_changed(std::function<void()> f) override { settings_changed_ = std::move(f); }
  std::optional<ClipboardItem> read_clipboard() override { return clipboard; }
  void write_clipboard(ClipboardItem item) override { clipboard = std::move(item); }
  // With a delay, the answer is copied when the call is made, so what is written to the clipboard
  // meanwhile does not change it.
  Task<std::optional<ClipboardItem>> fetch_clipboard() override {
    return clipboard_delay == 0ns ? Platform::fetch_clipboard() : after(clipboard_delay, clipboard);
  }
  Task<std::string> fetch_selection() override {
    return clipboard_delay == 0ns ? Task<std::string>::ready(selection)
                                  : after(clipboard_delay, selection);
  }
  void write_selection(std::string text) override { selection = std::move(text); }
  void open_address(const std::string&) override {}
  void reveal_file(const std::filesystem::path&) override {}
  void add_recent_document(const std::filesystem::path&) override {}
  void notify(const std::string& tag, const std::string& title, const std::string& body,
              std::function<void()> on_press) override;
  // An unknown tag is ignored.
  void dismiss_notification(const std::string& tag) override { notifications.erase(tag); }

  void set_appearance(Appearance appearance);
  void set_reduced_motion(bool reduced);

  template <class T>
  static Task<T> after(Duration time, T answer) {
    co_await sleep_for(time);
    co_return answer;
  }
  MemoryExecutor& clock() { return *memory_executor_; }

  DialogAnswers<size_t, PromptOptions> prompts;
  // Open and save dialogs share this queue, so answers must be given in the order in which the
  // dialogs ask, whatever their kind.
  DialogAnswers<std::vector<std::filesystem::path>, std::string> path_dialogs;  ///< by title

  std::optional<ClipboardItem> clipboard;
  Duration clipboard_delay = 0ns;
  std::string selection;
  // What to call when one is pressed, by tag; a new one with the same tag replaces the old.
  std::map<std::string, std::function<void()>> notifications;
  // Not owned, in the order of opening.
  std::vector<MemoryWindow*> windows;
  bool stopped = false;

 private:
  // Must stay before executor_, which is initialized from it. Both point to the same object; the
  // second exists because executor() returns a reference to a pointer of the base type.
  std::shared_ptr<MemoryExecutor> memory_executor_;
  std::shared_ptr<foundation::Executor> executor_;
  Appearance appearance_ = Appearance::Light;
  bool reduced_motion_ = false;
  std::function<void()> settings_changed_;
};

}  // namespace framework
