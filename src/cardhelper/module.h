#pragma once

#include <p11-kit/pkcs11.h>

#include <string>
#include <vector>

#include "cardhelper/protocol.h"

namespace cardhelper {

/// A function of the module that failed.
struct CallError {
  const char* function;  ///< "Login"
  CK_RV value;
};
/// `last_try` counts only for a wrong PIN.
Failure describe(const CallError& error, bool last_try = false);

/// The PKCS#11 library of a kind of card: other people's code, which is why this is a program of
/// its own. It stays loaded until the program ends.
class Module {
 public:
  static Result<Module, Failure> load(const std::string& path);

  Result<std::vector<CK_SLOT_ID>, CallError> slots_with_token() const;

  /// `certificates` of the token, each with the identifier that its key has, too.
  struct Token {
    TokenInfo info;
    std::vector<std::string> key_identifiers;
  };
  Result<Token, CallError> read_token(CK_SLOT_ID slot) const;
  /// One more wrong PIN locks it.
  bool has_one_try_left(CK_SLOT_ID slot) const;

  CK_FUNCTION_LIST* operator->() const { return functions_; }

 private:
  explicit Module(CK_FUNCTION_LIST* functions) : functions_(functions) {}
  CK_FUNCTION_LIST* functions_;
};

/// Reading needs no login. It ends with the object.
class Session {
 public:
  static Result<Session, CallError> open(const Module& module, CK_SLOT_ID slot);
  Session(Session&& other) noexcept
      : module_(other.module_), handle_(std::exchange(other.handle_, 0)) {}
  Session& operator=(Session&&) = delete;
  ~Session();

  CK_SESSION_HANDLE handle() const { return handle_; }

  Result<std::vector<CK_OBJECT_HANDLE>, CallError> find(std::vector<CK_ATTRIBUTE> pattern) const;
  /// Empty for an attribute that the object does not have, or does not show.
  Result<std::string, CallError> attribute(CK_OBJECT_HANDLE object, CK_ATTRIBUTE_TYPE type) const;

 private:
  Session(const Module& module, CK_SESSION_HANDLE handle) : module_(module), handle_(handle) {}
  Module module_;
  CK_SESSION_HANDLE handle_;
};

}  // namespace cardhelper
