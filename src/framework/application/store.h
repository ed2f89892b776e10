#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "foundation/function_ref.h"
#include "framework/entity.h"

// The inside of entities and effects: one store and one queue for the whole application. It works
// before there is an App, so that entities can be tested alone.

namespace framework::detail {

/// One observer or subscription. Its callback may run while it is being dropped.
struct Watcher {
  TypeId event = nullptr;  ///< none: notifies
  std::function<void(const void*)> run;
  bool active = false;
  bool dropped = false;
};

/// Those who watch one thing, in order of registration.
class Watchers {
 public:
  /// Active at once outside updates, else when its turn in the queue comes.
  static Subscription add(const std::shared_ptr<Watchers>& list, TypeId event,
                          std::function<void(const void*)> run);
  void call(TypeId event, const void* value);
  /// The last one first, until `done()` after a call says so. False if nobody was done.
  bool call_until(TypeId event, const void* value, FunctionRef<bool()> done);
  bool has(TypeId event) const;

 private:
  std::vector<std::shared_ptr<Watcher>> watchers_;
};

/// What happens when entities change, and to whom it matters.
class StoreListener {
 public:
  virtual ~StoreListener() = default;
  virtual void notified(EntityCell& cell) = 0;
  /// All effects have run; nothing is being updated.
  virtual void settled() = 0;
};

class Store {
 public:
  static Store& get();

  void begin_update();
  void end_update();
  bool is_updating() const { return depth_ > 0; }
  /// Adds to the one queue; runs it if nothing is being updated.
  void queue(std::function<void()> effect);

  void set_listener(StoreListener* listener) { listener_ = listener; }
  StoreListener* listener() const { return listener_; }
  /// Where entities are released whose last handle was dropped outside of updates.
  void set_executor(std::shared_ptr<foundation::Executor> executor);
  /// From now on this thread is the UI thread.
  void adopt_thread() { thread_ = std::this_thread::get_id(); }
  bool is_ui_thread() const { return thread_ == std::this_thread::get_id(); }

  EntityId take_slot();
  void add_released(CellPtr cell);

  // The frame that is being made: entities that it reads are remembered in `reads`.
  uint64_t frame = 0;  ///< 0 outside frames
  std::vector<EntityCell*>* reads = nullptr;
  uint64_t current_window = 0;  ///< in which entities are being made

 private:
  void run_effects();
  bool destroy_released();

  std::thread::id thread_ = std::this_thread::get_id();
  int depth_ = 0;
  std::deque<std::function<void()>> effects_;
  StoreListener* listener_ = nullptr;

  std::vector<uint32_t> versions_;
  std::vector<uint32_t> free_slots_;

  std::mutex released_mutex_;  // handles are dropped on any thread
  std::vector<CellPtr> released_;
  std::shared_ptr<foundation::Executor> executor_;
};

}  // namespace framework::detail
