#include "shell/identity.h"

#include <fmt/format.h>

#include <atomic>

#include "foundation/fatal.h"

namespace shell {
namespace {
std::atomic<const AppIdentity*> installed;
}

void set_app(const AppIdentity& identity) {
  const AppIdentity* none = nullptr;
  installed.compare_exchange_strong(none, &identity);
}

const AppIdentity& app() {
  const AppIdentity* identity = installed;
  expect(identity, "shell::set_app runs before anything asks for the app");
  return *identity;
}

ServerIdentity server_identity() {
  const AppIdentity& it = app();
  return {fmt::format("{}-{}", it.maker, it.short_name), std::string(it.display_name),
          std::string(it.app_id), std::string(it.version)};
}

}  // namespace shell
