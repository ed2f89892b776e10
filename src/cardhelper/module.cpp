/*
 * Loads a card's PKCS#11 library, lists the slots that hold a token, and reads a token's
 * description, certificates and key identifiers. Module::load comes first and yields the function
 * table that the other calls go through; read_token then opens a Session, finds objects by class
 * and fetches their attributes one by one. A failed call travels up as a CallError, which describe
 * turns into a Failure. A Session closes its handle when it is destroyed, so an early return
 * leaves none open.
 */
#include "cardhelper/module.h"

#include <dlfcn.h>
#include <fmt/format.h>
#include <p11-kit/p11-kit.h>

#include <algorithm>
#include <array>
#include <utility>

#include "foundation/trim.h"
#include "foundation/utf8.h"

namespace cardhelper {

namespace {

// Codes that are not listed become Other. Moving a code into or out of the WrongPin group also
// changes when describe can set its last-try flag.
FailureCode code_of(CK_RV value) {
  switch (value) {
    using enum FailureCode;
    case CKR_PIN_INCORRECT:
    case CKR_PIN_INVALID:
    case CKR_PIN_LEN_RANGE:
      return WrongPin;
    case CKR_PIN_LOCKED:
      return PinLocked;
    case CKR_PIN_EXPIRED:
      return PinExpired;
    case CKR_FUNCTION_CANCELED:
      return Cancelled;
    case CKR_SLOT_ID_INVALID:
    case CKR_DEVICE_REMOVED:
    case CKR_KEY_HANDLE_INVALID:
    case CKR_SESSION_CLOSED:
    case CKR_SESSION_HANDLE_INVALID:
    case CKR_TOKEN_NOT_PRESENT:
    case CKR_TOKEN_NOT_RECOGNIZED:
      return Gone;
    case CKR_USER_ALREADY_LOGGED_IN:
    case CKR_USER_NOT_LOGGED_IN:
    case CKR_USER_PIN_NOT_INITIALIZED:
      return NotLoggedIn;
    case CKR_GENERAL_ERROR:
    case CKR_FUNCTION_FAILED:
    case CKR_DEVICE_ERROR:
    case CKR_DEVICE_MEMORY:
      return DeviceError;
    case CKR_DATA_LEN_RANGE:
    case CKR_KEY_SIZE_RANGE:
    case CKR_KEY_TYPE_INCONSISTENT:
    case CKR_KEY_FUNCTION_NOT_PERMITTED:
    case CKR_MECHANISM_INVALID:
    case CKR_MECHANISM_PARAM_INVALID:
      return KeyCannotSign;
    default:
      return Other;
  }
}

/// Texts of a token fill their field up with blanks. Some are not UTF-8: replies could not hold
/// them, and a token without a serial number would never be found again by its label.
template <size_t size>
std::string field_text(const unsigned char (&field)[size]) {
  // Without a NUL, find gives npos and substr keeps the whole field, so the text need not be
  // terminated.
  std::string_view text(reinterpret_cast<const char*>(field), size);
  text = foundation::trimmed(text.substr(0, text.find('\0')));
  return foundation::to_utf8(foundation::to_utf32(text));
}

std::optional<CallError> failed(const char* function, CK_RV value) {
  return value == CKR_OK ? std::nullopt : std::optional(CallError{function, value});
}

}  // namespace

// For "Login" and CKR_PIN_INCORRECT the text begins with "Function::Login" and ends in "(0xa0)".
Failure describe(const CallError& error, bool last_try) {
  const FailureCode code = code_of(error.value);
  return {code,
          fmt::format("Function::{}: PKCS11 error: {} (0x{:x})", error.function,
                      p11_kit_strerror(error.value), error.value),
          last_try && code == FailureCode::WrongPin};
}

// Every failure here has the code Module, whatever PKCS#11 code lay behind it: only the text of
// describe is kept.
Result<Module, Failure> Module::load(const std::string& path) {
  const auto unusable = [](std::string why) {
    return Err(Failure{FailureCode::Module, std::move(why)});
  };
  // A bare name would be looked for in places that others may write to.
  if (!path.starts_with('/')) return unusable("the module path must be absolute");
  // RTLD_NOW makes missing symbols show up here and not in the middle of a later call. RTLD_LOCAL
  // keeps the library's symbols from being used for libraries loaded later.
  void* library = ::dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!library) return unusable(::dlerror());
  const auto get_list =
      reinterpret_cast<CK_C_GetFunctionList>(::dlsym(library, "C_GetFunctionList"));
  if (!get_list) return unusable("Missing PKCS#11 symbol: C_GetFunctionList");
  CK_FUNCTION_LIST* functions = nullptr;
  if (const auto error = failed("GetFunctionList", get_list(&functions)))
    return unusable(describe(*error).text);
  CK_C_INITIALIZE_ARGS arguments{};
  // No mutex functions are supplied, so the library is told to use the system's locks.
  arguments.flags = CKF_OS_LOCKING_OK;
  const CK_RV started = functions->C_Initialize(&arguments);
  // Loading the same library a second time in this process gets the second code, which counts as
  // success.
  if (started != CKR_OK && started != CKR_CRYPTOKI_ALREADY_INITIALIZED)
    return unusable(describe({"Initialize", started}).text);
  return Module(functions);
}

Result<std::vector<CK_SLOT_ID>, CallError> Module::slots_with_token() const {
  std::vector<CK_SLOT_ID> slots;
  // The first call gives the count, the second the slots. Both are repeated when the list has
  // grown in between.
  for (;;) {
    CK_ULONG count = 0;
    if (const auto error =
            failed("GetSlotList", functions_->C_GetSlotList(CK_TRUE, nullptr, &count)))
      return Err(*error);
    slots.resize(count);
    const CK_RV value = functions_->C_GetSlotList(CK_TRUE, slots.data(), &count);
    if (value == CKR_BUFFER_TOO_SMALL) continue;  // another card has come meanwhile
    if (const auto error = failed("GetSlotList", value)) return Err(*error);
    // A card may also have gone meanwhile: with room for 3 and a count of 2, the last entry is cut
    // off.
    slots.resize(count);
    return slots;
  }
}

Result<Module::Token, CallError> Module::read_token(CK_SLOT_ID slot) const {
  CK_TOKEN_INFO info{};
  if (const auto error = failed("GetTokenInfo", functions_->C_GetTokenInfo(slot, &info)))
    return Err(*error);
  Token token{.info = {.label = field_text(info.label),
                       .serial = field_text(info.serialNumber),
                       .manufacturer = field_text(info.manufacturerID),
                       .model = field_text(info.model),
                       .pin_pad = (info.flags & CKF_PROTECTED_AUTHENTICATION_PATH) != 0}};
  const Session session = TRY(Session::open(*this, slot));

  std::vector<std::string> keys;
  // Tokens often hide private keys until login, so a public key with the same identifier counts as
  // well. This must come before the certificates, which are compared with the keys found.
  for (CK_OBJECT_CLASS kind : {CKO_PRIVATE_KEY, CKO_PUBLIC_KEY}) {
    const auto found = session.find({{CKA_CLASS, &kind, sizeof kind}});
    // A failed search for keys is passed over, while one for certificates gives up the token.
    if (!found) continue;
    for (const CK_OBJECT_HANDLE key : *found)
      if (auto identifier = session.attribute(key, CKA_ID); identifier && !identifier->empty())
        keys.push_back(std::move(*identifier));
  }
  // When this is false, has_key is false for all certificates, which then does not prove that the
  // keys are missing.
  token.info.keys_visible = !keys.empty();

  CK_OBJECT_CLASS kind = CKO_CERTIFICATE;
  for (const CK_OBJECT_HANDLE object : TRY(session.find({{CKA_CLASS, &kind, sizeof kind}}))) {
    std::string der = TRY(session.attribute(object, CKA_VALUE));
    std::string identifier = TRY(session.attribute(object, CKA_ID));
    // Skipped before either list grows: certificates and key_identifiers must keep the same length
    // and order.
    if (der.empty()) continue;
    // Empty identifiers were kept out of keys, so a certificate without one matches no key.
    const bool has_key = std::ranges::find(keys, identifier) != keys.end();
    token.info.certificates.push_back({std::move(der), has_key});
    token.key_identifiers.push_back(std::move(identifier));
  }
  return token;
}

// A token that does not answer gives false, just like one with several tries left.
bool Module::has_one_try_left(CK_SLOT_ID slot) const {
  CK_TOKEN_INFO info{};
  return functions_->C_GetTokenInfo(slot, &info) == CKR_OK &&
         (info.flags & CKF_USER_PIN_FINAL_TRY) != 0;
}

Result<Session, CallError> Session::open(const Module& module, CK_SLOT_ID slot) {
  CK_SESSION_HANDLE handle = 0;
  // PKCS#11 demands CKF_SERIAL_SESSION; without CKF_RW_SESSION beside it the session is read-only.
  if (const auto error = failed("OpenSession", module->C_OpenSession(slot, CKF_SERIAL_SESSION,
                                                                     nullptr, nullptr, &handle)))
    return Err(*error);
  return Session(module, handle);
}

Session::~Session() {
  // The move constructor leaves 0 behind, so a handle is closed once, by its last holder.
  if (handle_) module_->C_CloseSession(handle_);
}

Result<std::vector<CK_OBJECT_HANDLE>, CallError> Session::find(
    std::vector<CK_ATTRIBUTE> pattern) const {
  if (const auto error = failed(
          "FindObjectsInit", module_->C_FindObjectsInit(handle_, pattern.data(), pattern.size())))
    return Err(*error);
  std::vector<CK_OBJECT_HANDLE> objects;
  std::array<CK_OBJECT_HANDLE, 32> some{};
  CK_ULONG count = 0;
  CK_RV value = CKR_OK;
  // Handles come in batches of up to 32 until one is empty: 40 objects take rounds of 32, 8 and 0.
  do {
    value = module_->C_FindObjects(handle_, some.data(), some.size(), &count);
    if (value == CKR_OK) objects.insert(objects.end(), some.begin(), some.begin() + count);
  } while (value == CKR_OK && count > 0);
  // A session holds one search at a time. This one is ended even after an error, or the next
  // C_FindObjectsInit would be refused.
  module_->C_FindObjectsFinal(handle_);
  if (const auto error = failed("FindObjects", value)) return Err(*error);
  return objects;
}

Result<std::string, CallError> Session::attribute(CK_OBJECT_HANDLE object,
                                                  CK_ATTRIBUTE_TYPE type) const {
  CK_ATTRIBUTE attribute{type, nullptr, 0};
  // Called twice: with a null pValue it only asks for the length, then it fetches the bytes.
  const auto get = [&] { return module_->C_GetAttributeValue(handle_, object, &attribute, 1); };
  const CK_RV asked = get();
  if (asked == CKR_ATTRIBUTE_TYPE_INVALID || asked == CKR_ATTRIBUTE_SENSITIVE) return std::string();
  if (const auto error = failed("GetAttributeValue", asked)) return Err(*error);
  // This length has all its bits set; taken as a size, it would make the string throw.
  if (attribute.ulValueLen == CK_UNAVAILABLE_INFORMATION) return std::string();
  std::string value(attribute.ulValueLen, '\0');
  // ulValueLen still holds the first answer and now tells the library how much room there is.
  attribute.pValue = value.data();
  if (const auto error = failed("GetAttributeValue", get())) return Err(*error);
  // The second answer may be shorter than the first.
  value.resize(attribute.ulValueLen);
  return value;
}

}  // namespace cardhelper
