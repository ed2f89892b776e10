#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "foundation/result.h"
#include "framework/entity.h"

// Actions: the named commands that keys, menus and code send.
//
//   namespace pdf { KELVO_ACTION(pdf, Save); }                  // without data
//   namespace pdf {
//   struct GoToPage {                                           // with data
//     static constexpr std::string_view action_name = "pdf::GoToPage";
//     int page = 0;
//     bool operator==(const GoToPage&) const = default;
//   };
//   KELVO_REGISTER(GoToPage);
//   }
//
//   row().on_action<pdf::Save>(listener([this] { save(); }))
//   window.dispatch(pdf::Save{});

namespace framework {

/// Any action, immutable and cheap to copy. One without data is its type and nothing else.
class AnyAction {
 public:
  AnyAction() = default;
  AnyAction(std::string_view name, TypeId type) : type_(type), name_(name) {}
  template <class A>
    requires requires { A::action_name; }
  AnyAction([[maybe_unused]] A action) : type_(type_id<A>()), name_(A::action_name) {
    if constexpr (!std::is_empty_v<A>) {
      value_ = std::make_shared<const A>(std::move(action));
      equal_ = [](const void* a, const void* b) {
        return *static_cast<const A*>(a) == *static_cast<const A*>(b);
      };
    }
  }

  TypeId type() const { return type_; }
  std::string_view name() const { return name_; }
  explicit operator bool() const { return type_ != nullptr; }
  template <class A>
  bool is() const {
    return type_ == type_id<A>();
  }
  template <class A>
  const A& as() const {
    expect(is<A>(), "an action was read as another type");
    if constexpr (std::is_empty_v<A>) {
      static constexpr A action{};
      return action;
    } else {
      return *static_cast<const A*>(value_.get());
    }
  }
  bool operator==(const AnyAction& other) const {
    return type_ == other.type_ && (!value_ || equal_(value_.get(), other.value_.get()));
  }

 private:
  std::shared_ptr<const void> value_;
  TypeId type_ = nullptr;
  std::string_view name_;
  bool (*equal_)(const void*, const void*) = nullptr;
};

/// Makes a type of action known by its name, to menus, key files and tests. Headers hold one for
/// each type, in every file that includes them: it must stay as cheap to compile as it is.
struct ActionType {
  std::string_view name;
  TypeId type;
  bool has_data;  ///< then only code can make one

  ActionType(std::string_view name, TypeId type, bool has_data = false);
};

const ActionType* find_action(std::string_view name);
Result<AnyAction, std::string> build_action(std::string_view name);

/// An action with data. Use it behind the structure, in the same namespace.
#define KELVO_REGISTER(Name)                                          \
  inline const ::framework::ActionType Name##_type(Name::action_name, \
                                                   ::framework::type_id<Name>(), true)

/// An action without data. Use it inside `namespace space`.
#define KELVO_ACTION(space, Name)                                      \
  struct Name {                                                        \
    static constexpr std::string_view action_name = #space "::" #Name; \
    bool operator==(const Name&) const = default;                      \
  };                                                                   \
  inline const ::framework::ActionType Name##_type(Name::action_name, ::framework::type_id<Name>())

/// A binding to it hides outer bindings of the same keys, which then go on as text.
KELVO_ACTION(framework, NoAction);

}  // namespace framework

using framework::AnyAction;
