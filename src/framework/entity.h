#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "foundation/fatal.h"
#include "foundation/task.h"

// Entities: the values that make up the program's state.
//
//   class Counter : public Model {
//    public:
//     void add(int n) { count_ += n; notify(); }
//     int count() const { return count_; }
//    private:
//     int count_ = 0;
//   };
//
//   Entity<Counter> counter = make_entity<Counter>();
//   counter.update([](Counter& it) { it.add(2); });
//   int now = counter->count();
//
// They live on the UI thread and are changed only inside `update`, which leases the entity: until
// it returns, reading or updating the same entity through a handle stops the program. Inside its
// own methods an entity uses `this`. Handles may be dropped on any thread.

namespace framework {

class Window;
class WindowHandle;

struct EntityId {
  uint32_t slot = 0;
  uint32_t version = 0;
  uint64_t as_u64() const { return uint64_t{version} << 32 | slot; }
  auto operator<=>(const EntityId&) const = default;
};

/// Identity of a type, with its name for messages.
struct TypeInfo {
  std::string_view name;
};
using TypeId = const TypeInfo*;

namespace detail {
template <class T>
constexpr std::string_view type_name() {
  std::string_view name = __PRETTY_FUNCTION__;
  name.remove_prefix(name.find("T = ") + 4);
  return name.substr(0, name.rfind(']'));
}
template <class T>
inline constexpr TypeInfo type_info{type_name<T>()};
}  // namespace detail

template <class T>
TypeId type_id() {
  return &detail::type_info<std::remove_cvref_t<T>>;
}

class Model;

namespace detail {

class Watchers;

/// One entity's place in the store. It outlives the value for as long as handles know it.
struct EntityCell : std::enable_shared_from_this<EntityCell> {
  EntityId id;
  TypeId type = nullptr;
  std::atomic<uint32_t> strong = 0;
  void* value = nullptr;   ///< none while reserved and after release
  Model* model = nullptr;  ///< the same value, if its type is a Model
  void (*destroy)(void*) = nullptr;
  bool leased = false;
  uint64_t window = 0;  ///< the window that last rendered it, or in which it was made
  std::shared_ptr<foundation::Executor> executor;  ///< for its own tasks; made on first use
  std::shared_ptr<Watchers> watchers;
  bool notify_queued = false;
  uint64_t read_in_frame = 0;
  uint64_t notified_in_frame = 0;
  uint32_t notifying_renders = 0;  ///< renders in a row that notified it
};
using CellPtr = std::shared_ptr<EntityCell>;

CellPtr reserve_cell(TypeId type);
void fill_cell(const CellPtr& cell, void* value, Model* model, void (*destroy)(void*));
/// The next Model that is constructed is the one of `cell`.
void begin_construction(const CellPtr& cell);
void retain(EntityCell& cell);
void release(EntityCell& cell);
bool try_retain(EntityCell& cell);
/// Fatal unless the value can be read now; remembers what the current frame reads.
void* read_cell(EntityCell& cell);

/// An update of the application: when the outermost one ends, its effects run.
class UpdateScope {
 public:
  UpdateScope();
  ~UpdateScope();
  UpdateScope(const UpdateScope&) = delete;
};

/// An update of one entity. Fatal if it is being updated already.
class Lease {
 public:
  explicit Lease(CellPtr cell);
  ~Lease();
  Lease(const Lease&) = delete;
  void* value() const { return cell_->value; }

 private:
  UpdateScope scope_;
  CellPtr cell_;
  bool held_ = false;
};

/// Calls `f` with as many of `args` as it takes, from the first on.
template <class F, class... Args>
decltype(auto) call_with(F& f, Args&&... args) {
  if constexpr (std::is_invocable_v<F&, Args...>) {
    return f(std::forward<Args>(args)...);
  } else {
    static_assert(sizeof...(Args) > 0, "the function takes none of the offered arguments");
    return [&]<size_t... I>(std::index_sequence<I...>, auto&& all) -> decltype(auto) {
      return call_with(f, std::get<I>(std::forward<decltype(all)>(all))...);
    }(std::make_index_sequence<sizeof...(Args) - 1>(), std::forward_as_tuple(
                                                           std::forward<Args>(args)...));
  }
}

Window* find_window(uint64_t id);
void notify_cell(EntityCell& cell);
void emit_from(EntityCell& cell, TypeId type, std::shared_ptr<const void> event);

}  // namespace detail

template <class T>
class WeakEntity;

/// A counted handle. The entity lives as long as one is left.
template <class T>
class Entity {
 public:
  using Value = T;

  Entity() = default;
  Entity(const Entity& other) : cell_(other.cell_) {
    if (cell_) detail::retain(*cell_);
  }
  Entity(Entity&& other) noexcept : cell_(std::exchange(other.cell_, nullptr)) {}
  Entity& operator=(Entity other) noexcept {
    std::swap(cell_, other.cell_);
    return *this;
  }
  /// A handle to a derived type serves as one to its base.
  template <class D>
    requires(std::is_base_of_v<T, D> && !std::is_same_v<T, D>)
  Entity(Entity<D> other) : cell_(std::exchange(other.cell_, nullptr)) {}
  ~Entity() {
    if (cell_) detail::release(*cell_);
  }

  EntityId id() const { return cell_->id; }
  explicit operator bool() const { return cell_ != nullptr; }
  bool operator==(const Entity& other) const { return cell_ == other.cell_; }
  WeakEntity<T> weak() const;

  /// For reading only; the pointer is good for this expression.
  const T* operator->() const { return get(detail::read_cell(*cell_)); }
  const T& read() const { return *get(detail::read_cell(*cell_)); }

  /// Runs `f(T&)` now and returns its result.
  template <class F>
  decltype(auto) update(F&& f) const {
    detail::Lease lease(cell_);
    return f(*get(lease.value()));
  }

  /// Tells observers, and redraws the windows that show this entity.
  void notify() const { detail::notify_cell(*cell_); }
  template <class E>
  void emit(E event) const {
    detail::emit_from(*cell_, type_id<E>(), std::make_shared<const E>(std::move(event)));
  }

  TypeId type() const { return cell_->type; }
  template <class D>
  bool is() const {
    return cell_->type == type_id<D>();
  }
  /// A handle to the concrete type, or an empty one.
  template <class D>
  Entity<D> as() const {
    if (!cell_ || !is<D>()) return {};
    detail::retain(*cell_);
    return Entity<D>(cell_);
  }

  /// Takes over one count of `cell`.
  explicit Entity(detail::CellPtr cell) : cell_(std::move(cell)) {}
  const detail::CellPtr& cell() const { return cell_; }

 private:
  template <class>
  friend class Entity;
  T* get(void* value) const {
    if constexpr (std::is_base_of_v<Model, T>)
      return static_cast<T*>(cell_->model);
    else
      return static_cast<T*>(value);
  }
  detail::CellPtr cell_;
};

template <class T>
class WeakEntity {
 public:
  WeakEntity() = default;
  explicit WeakEntity(detail::CellPtr cell) : cell_(std::move(cell)) {}

  /// Empty once the entity is released.
  Entity<T> upgrade() const {
    return cell_ && detail::try_retain(*cell_) ? Entity<T>(cell_) : Entity<T>();
  }
  explicit operator bool() const { return cell_ && cell_->strong > 0; }
  EntityId id() const { return cell_ ? cell_->id : EntityId{}; }
  bool operator==(const WeakEntity& other) const { return cell_ == other.cell_; }

  /// Runs `f(T&)` if the entity still lives. Returns whether it did, or the result as optional.
  template <class F>
  auto update(F&& f) const {
    using R = std::invoke_result_t<F, T&>;
    Entity<T> entity = upgrade();
    if constexpr (std::is_void_v<R>) {
      if (!entity) return false;
      entity.update(f);
      return true;
    } else {
      return entity ? std::optional<R>(entity.update(f)) : std::nullopt;
    }
  }

 private:
  detail::CellPtr cell_;
};

template <class T>
WeakEntity<T> Entity<T>::weak() const {
  return WeakEntity<T>(cell_);
}

/// Ends an observer or subscription when it is dropped, also inside its own callback.
class [[nodiscard]] Subscription {
 public:
  Subscription() = default;
  explicit Subscription(std::function<void()> end) : end_(std::move(end)) {}
  Subscription(Subscription&& other) noexcept : end_(std::exchange(other.end_, nullptr)) {}
  Subscription& operator=(Subscription&& other) noexcept {
    Subscription old(std::move(*this));
    end_ = std::exchange(other.end_, nullptr);
    return *this;
  }
  ~Subscription() {
    if (auto end = std::exchange(end_, nullptr)) end();
  }
  /// Keeps it for as long as what it watches lives.
  void detach() && { end_ = nullptr; }

 private:
  std::function<void()> end_;
};

// A subscription that is made during an update becomes active when that update ends.
// Callbacks take as many arguments as they want of those named here.

/// `f()` after each notify of `entity`.
Subscription observe_cell(const detail::CellPtr& cell, std::function<void()> f);
Subscription subscribe_cell(const detail::CellPtr& cell, TypeId event,
                            std::function<void(const void*)> f);

template <class T, class F>
Subscription observe(const Entity<T>& entity, F f) {
  return observe_cell(entity.cell(), std::move(f));
}
/// `f(const Event&)` for each Event that `entity` emits.
template <class Event, class T, class F>
Subscription subscribe(const Entity<T>& entity, F f) {
  return subscribe_cell(entity.cell(), type_id<Event>(),
                        [f = std::move(f)](const void* event) mutable {
                          detail::call_with(f, *static_cast<const Event*>(event));
                        });
}

/// Any entity may emit it: "close me".
struct DismissEvent {};

/// The base of entities that speak for themselves: they notify, emit, listen and run tasks.
class Model {
 public:
  Model();
  virtual ~Model();
  Model(const Model&) = delete;
  Model& operator=(const Model&) = delete;

  EntityId entity_id() const { return cell_->id; }

 protected:
  /// `weak(this)`, `handle(this)`. In a constructor only `weak` may be used.
  template <class T>
  WeakEntity<T> weak(const T*) const {
    return WeakEntity<T>(cell_);
  }
  template <class T>
  Entity<T> handle(const T* self) const {
    return weak(self).upgrade();
  }

  void notify() { detail::notify_cell(*cell_); }
  template <class E>
  void emit(E event) {
    detail::emit_from(*cell_, type_id<E>(), std::make_shared<const E>(std::move(event)));
  }

  /// Wraps `f` so that it runs as an update of this entity, and does nothing once it is released:
  ///   button("Add").on_click(listener([this] { add(1); }))
  template <class F>
  auto listener(F f) const {
    return [cell = std::weak_ptr(cell_), f = std::move(f)](auto&&... args) mutable {
      auto alive = cell.lock();
      if (!alive || !alive->value || alive->strong == 0) return;
      detail::Lease lease(std::move(alive));
      detail::call_with(f, std::forward<decltype(args)>(args)...);
    };
  }

  /// Runs a coroutine in which `this` may be used: each of its steps is an update of this entity,
  /// and it ends with the entity, detached or not. Work that must outlive it goes to
  /// `app().spawn`.
  template <class T>
  Task<T> spawn(Task<T> task) {
    return foundation::spawn(executor(), std::move(task));
  }

  // The same watching as the free functions, with listeners of this entity, kept with it.
  template <class T, class F>
  void observe(const Entity<T>& entity, F f) {
    keep(framework::observe(entity, listener(std::move(f))));
  }
  template <class Event, class T, class F>
  void subscribe(const Entity<T>& entity, F f) {
    keep(framework::subscribe<Event>(entity, listener(std::move(f))));
  }
  void keep(Subscription subscription) { subscriptions_.push_back(std::move(subscription)); }

  /// The window that last rendered this entity, or in which it was made.
  WindowHandle window() const;

 private:
  std::shared_ptr<foundation::Executor> executor();

  detail::CellPtr cell_;
  std::vector<Subscription> subscriptions_;
};

/// An entity whose handles exist before its value: `auto later = reserve_entity<T>();`
template <class T>
class Reserved {
 public:
  explicit Reserved(detail::CellPtr cell) : entity_(std::move(cell)) {}
  const Entity<T>& entity() const { return entity_; }

  template <class... Args>
  Entity<T> fill(Args&&... args) && {
    detail::UpdateScope scope;
    const auto& cell = entity_.cell();
    auto destroy = [](void* value) { delete static_cast<T*>(value); };
    if constexpr (std::is_base_of_v<Model, T>) {
      detail::begin_construction(cell);
      T* value = new T(std::forward<Args>(args)...);
      detail::fill_cell(cell, value, value, destroy);
    } else {
      detail::fill_cell(cell, new T{std::forward<Args>(args)...}, nullptr, destroy);
    }
    return std::move(entity_);
  }

 private:
  Entity<T> entity_;
};

template <class T>
Reserved<T> reserve_entity() {
  return Reserved<T>(detail::reserve_cell(type_id<T>()));
}

template <class T, class... Args>
Entity<T> make_entity(Args&&... args) {
  return reserve_entity<T>().fill(std::forward<Args>(args)...);
}

}  // namespace framework

template <>
struct std::hash<framework::EntityId> {
  size_t operator()(framework::EntityId id) const { return std::hash<uint64_t>()(id.as_u64()); }
};
