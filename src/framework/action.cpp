#include "framework/action.h"

#include <algorithm>

#include "foundation/json.h"

namespace framework {
namespace {

std::vector<ActionType>& types() {
  // Actions register themselves while the program's static variables are made.
  static auto* types = new std::vector<ActionType>;
  return *types;
}

}  // namespace

void register_action(ActionType type) {
  if (auto* known = find_action(type.name)) {
    if (known->type != type.type) fatal("two actions are called \"{}\"", type.name);
    return;
  }
  types().push_back(std::move(type));
}

const ActionType* find_action(std::string_view name) {
  auto found = std::ranges::find(types(), name, &ActionType::name);
  return found == types().end() ? nullptr : &*found;
}

const std::vector<ActionType>& registered_actions() {
  return types();
}

Result<AnyAction, std::string> build_action(std::string_view name) {
  return build_action(name, nullptr);
}

Result<AnyAction, std::string> build_action(std::string_view name, const Json& data) {
  auto* type = find_action(name);
  if (!type) return Err(fmt::format("there is no action \"{}\"", name));
  return type->build(data);
}

}  // namespace framework
