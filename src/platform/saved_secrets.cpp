#include "platform/saved_secrets.h"

#include <libsecret/secret.h>

#include "platform/late_library.h"

namespace platform {

namespace {

const LateLibrary& library() {
  static const LateLibrary secret("libsecret-1.so.0", "libsecret-1-0");
  return secret;
}
#define SECRET_CALL(name) library().function<decltype(name)>(#name)

constexpr const char* missing = "the password store's library is missing";

const SecretSchema& schema() {
  static const SecretSchema schema = {
      "app.kelvo.pdf",
      SECRET_SCHEMA_NONE,
      {{"purpose", SECRET_SCHEMA_ATTRIBUTE_STRING}, {"account", SECRET_SCHEMA_ATTRIBUTE_STRING}},
      0,
      nullptr,
      nullptr,
      nullptr,
      nullptr,
      nullptr,
      nullptr,
      nullptr};
  return schema;
}

std::string take_message(GError* error) {
  std::string message = error->message;
  g_error_free(error);
  return message;
}

}  // namespace

Result<std::optional<Secret>, std::string> read_secret(const SecretPlace& place) {
  if (!library().is_there()) return Err(missing);
  GError* error = nullptr;
  const auto look_up = SECRET_CALL(secret_password_lookup_sync);
  char* found = look_up(&schema(), nullptr, &error, "purpose", place.purpose.c_str(), "account",
                        place.account.c_str(), nullptr);
  if (error) return Err(take_message(error));
  if (!found) return std::nullopt;
  Secret secret{std::string_view(found)};
  SECRET_CALL(secret_password_free)(found);
  return secret;
}

Result<void, std::string> save_secret(const SecretPlace& place, const std::string& label,
                                      const Secret& secret) {
  if (!library().is_there()) return Err(missing);
  GError* error = nullptr;
  std::string text(secret.view());
  const auto store = SECRET_CALL(secret_password_store_sync);
  const bool is_stored =
      store(&schema(), SECRET_COLLECTION_DEFAULT, label.c_str(), text.c_str(), nullptr, &error,
            "purpose", place.purpose.c_str(), "account", place.account.c_str(), nullptr);
  wipe(text);
  if (error) return Err(take_message(error));
  if (!is_stored) return Err(std::string("the password store stayed closed"));
  return {};
}

Result<void, std::string> forget_secret(const SecretPlace& place) {
  if (!library().is_there()) return Err(missing);
  GError* error = nullptr;
  const auto clear = SECRET_CALL(secret_password_clear_sync);
  clear(&schema(), nullptr, &error, "purpose", place.purpose.c_str(), "account",
        place.account.c_str(), nullptr);
  if (error) return Err(take_message(error));
  return {};
}

}  // namespace platform
