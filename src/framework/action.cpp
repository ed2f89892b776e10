#include "framework/action.h"

#include <algorithm>

namespace framework {
namespace {

std::vector<const ActionType*>& types() {
  // Actions register themselves while the program's static variables are made.
  static auto* types = new std::vector<const ActionType*>;
  return *types;
}

}  // namespace

ActionType::ActionType(std::string_view name, TypeId type, bool has_data)
    : name(name), type(type), has_data(has_data) {
  if (auto* known = find_action(name)) fatal("two actions are called \"{}\"", known->name);
  types().push_back(this);
}

const ActionType* find_action(std::string_view name) {
  auto found = std::ranges::find(types(), name, &ActionType::name);
  return found == types().end() ? nullptr : *found;
}

Result<AnyAction, std::string> build_action(std::string_view name) {
  auto* type = find_action(name);
  if (!type) return Err(fmt::format("there is no action \"{}\"", name));
  if (type->has_data) return Err(fmt::format("{} needs data that only code can give", name));
  return AnyAction(type->name, type->type);
}

}  // namespace framework
