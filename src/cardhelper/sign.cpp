#include "cardhelper/sign.h"

#include <fmt/format.h>

#include "cardhelper/module.h"
#include "foundation/hash.h"

namespace cardhelper {

namespace {

struct Place {
  CK_SLOT_ID slot;
  std::string key_identifier;
};

Result<Place, Failure> find_certificate(const Module& module, const Sign& request) {
  const auto slots = module.slots_with_token();
  if (!slots) return Err(describe(slots.error()));
  for (const CK_SLOT_ID slot : *slots) {
    const auto token = module.read_token(slot);
    if (!token) continue;
    const bool has_serial = !request.serial.empty() || !token->info.serial.empty();
    if (has_serial ? request.serial != token->info.serial : request.label != token->info.label)
      continue;
    for (size_t i = 0; i < token->info.certificates.size(); ++i) {
      const std::string& der = token->info.certificates[i].der;
      if (foundation::to_hex(foundation::sha256(der)) == request.fingerprint)
        return Place{slot, token->key_identifiers[i]};
    }
  }
  return Err(Failure{FailureCode::Gone, "no token holds this certificate"});
}

class Signing {
 public:
  Signing(const Module& module, const Session& session, const Secret& pin, bool has_pin)
      : module_(module),
        session_(session.handle()),
        objects_(session),
        pin_(pin),
        has_pin_(has_pin) {
    module_->C_Logout(session_);
  }
  ~Signing() { module_->C_Logout(session_); }

  CK_RV log_in(CK_USER_TYPE user) const {
    static char empty;
    char* bytes = pin_.empty() ? &empty : const_cast<char*>(pin_.view().data());
    return module_->C_Login(session_, user,
                            has_pin_ ? reinterpret_cast<CK_UTF8CHAR*>(bytes) : nullptr,
                            pin_.view().size());
  }

  Result<std::string, CallError> sign(CK_OBJECT_HANDLE key, const Sign& request) const {
    CK_MECHANISM mechanism{request.mechanism == Mechanism::Rsa ? CKM_RSA_PKCS : CKM_ECDSA, nullptr,
                           0};
    if (const CK_RV value = module_->C_SignInit(session_, &mechanism, key); value != CKR_OK)
      return Err(CallError{"SignInit", value});
    // Some keys want the PIN for each signature; it would be lost with another C_SignInit.
    const auto each_time = objects_.attribute(key, CKA_ALWAYS_AUTHENTICATE);
    if (each_time && each_time->starts_with(static_cast<char>(CK_TRUE)))
      if (const CK_RV value = log_in(CKU_CONTEXT_SPECIFIC); value != CKR_OK)
        return Err(CallError{"Login", value});

    auto* data = reinterpret_cast<CK_BYTE*>(const_cast<char*>(request.data.data()));
    CK_ULONG size = 0;
    if (const CK_RV value = module_->C_Sign(session_, data, request.data.size(), nullptr, &size);
        value != CKR_OK)
      return Err(CallError{"Sign", value});
    std::string signature(size, '\0');
    if (const CK_RV value = module_->C_Sign(session_, data, request.data.size(),
                                            reinterpret_cast<CK_BYTE*>(signature.data()), &size);
        value != CKR_OK)
      return Err(CallError{"Sign", value});
    signature.resize(size);
    return signature;
  }

 private:
  const Module& module_;
  CK_SESSION_HANDLE session_;
  const Session& objects_;
  const Secret& pin_;
  bool has_pin_;
};

}  // namespace

Result<Tokens, Failure> list_tokens(const std::string& path) {
  const Module module = TRY(Module::load(path));
  const auto slots = module.slots_with_token();
  if (!slots) return Err(describe(slots.error()));
  Tokens tokens;
  for (const CK_SLOT_ID slot : *slots)
    if (auto token = module.read_token(slot)) tokens.push_back(std::move(token->info));
  return tokens;
}

Result<Signature, Failure> sign(const Sign& request, const Secret& pin) {
  const Module module = TRY(Module::load(request.module));
  const Place place = TRY(find_certificate(module, request));
  const auto session = Session::open(module, place.slot);
  if (!session) return Err(describe(session.error()));
  const auto failure = [&](const CallError& error) {
    return Err(describe(error, module.has_one_try_left(place.slot)));
  };

  const Signing signing(module, *session, pin, request.pin);
  if (const CK_RV value = signing.log_in(CKU_USER); value != CKR_OK)
    return failure({"Login", value});

  CK_OBJECT_CLASS kind = CKO_PRIVATE_KEY;
  std::vector<CK_ATTRIBUTE> pattern = {{CKA_CLASS, &kind, sizeof kind}};
  std::string identifier = place.key_identifier;
  if (!identifier.empty()) pattern.push_back({CKA_ID, identifier.data(), identifier.size()});
  const auto keys = session->find(pattern);
  if (!keys) return failure(keys.error());
  if (keys->size() != 1)
    return Err(Failure{FailureCode::Gone, fmt::format("{} matching private keys", keys->size())});
  auto signature = signing.sign(keys->front(), request);
  if (!signature) return failure(signature.error());
  return Signature{std::move(*signature)};
}

}  // namespace cardhelper
