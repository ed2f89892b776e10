#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/json_fwd.h"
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
//     static Result<GoToPage, std::string> from_json(const Json& data);
//   };
//   }
//
//   row().on_action<pdf::Save>(listener([this] { save(); }))
//   window.dispatch(pdf::Save{});

namespace framework {

/// Any action, immutable and cheap to copy.
class AnyAction {
 public:
  AnyAction() = default;
  template <class A>
    requires requires { A::action_name; }
  AnyAction(A action)
      : value_(std::make_shared<const A>(std::move(action))),
        type_(type_id<A>()),
        name_(A::action_name),
        equal_([](const void* a, const void* b) {
          return *static_cast<const A*>(a) == *static_cast<const A*>(b);
        }) {}

  TypeId type() const { return type_; }
  std::string_view name() const { return name_; }
  explicit operator bool() const { return value_ != nullptr; }
  template <class A>
  bool is() const {
    return type_ == type_id<A>();
  }
  template <class A>
  const A& as() const {
    expect(is<A>(), "an action was read as another type");
    return *static_cast<const A*>(value_.get());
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

/// How an action is made from its name, in key files and tests.
struct ActionType {
  std::string_view name;
  TypeId type;
  /// Refuses data that does not fit.
  std::function<Result<AnyAction, std::string>(const Json& data)> build;
};

void register_action(ActionType type);
const ActionType* find_action(std::string_view name);
const std::vector<ActionType>& registered_actions();  ///< in order of registration
Result<AnyAction, std::string> build_action(std::string_view name);
Result<AnyAction, std::string> build_action(std::string_view name, const Json& data);

template <class A>
void register_action() {
  register_action({A::action_name, type_id<A>(),
                   []([[maybe_unused]] const Json& data) -> Result<AnyAction, std::string> {
                     if constexpr (requires { A::from_json(data); })
                       return AnyAction(TRY(A::from_json(data)));
                     else
                       return AnyAction(A{});
                   }});
}

/// An action without data, registered at start-up; data in a key file counts for nothing. Use it
/// inside `namespace space`.
#define KELVO_ACTION(space, Name)                                      \
  struct Name {                                                        \
    static constexpr std::string_view action_name = #space "::" #Name; \
    bool operator==(const Name&) const = default;                      \
  };                                                                   \
  inline const bool Name##_registered = (::framework::register_action<Name>(), true)

/// A binding to it hides outer bindings of the same keys, which then go on as text.
KELVO_ACTION(framework, NoAction);

}  // namespace framework

using framework::AnyAction;
