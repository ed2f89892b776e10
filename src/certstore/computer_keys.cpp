/*
 * Lists and uses certificates in the NSS database under the home folder, through a libnss3 that is
 * looked up at run time. list_keys and key_of both begin by opening a Database, whose context has
 * to stay open while objects from it are in use. key_of finds a certificate by fingerprint,
 * fetches its private key with the password handed over in a PasswordAnswer, gathers issuers and
 * wraps the key in a StoreSigner, which keeps the database open for later signing.
 */
#include "certstore/computer_keys.h"

#include <cert.h>
#include <cryptohi.h>
#include <keyhi.h>
#include <nss.h>
#include <pk11pub.h>
#include <prerror.h>
#include <secerr.h>

#include <cstring>
#include <filesystem>

#include "certstore/issuers.h"
#include "foundation/log.h"
#include "platform/folders.h"
#include "platform/late_library.h"

namespace certstore::computer {

using enum SignError::Kind;

namespace {

const platform::LateLibrary& library() {
  static const platform::LateLibrary nss("libnss3.so", "libnss3");
  return nss;
}
// decltype takes the signature from the NSS headers, so calls are type-checked although the
// function is found by name at run time.
#define NSS_CALL(name) library().function<decltype(name)>(#name)

std::string last_error() {
  const char* text = NSS_CALL(PR_ErrorToString)(NSS_CALL(PR_GetError)(), PR_LANGUAGE_I_DEFAULT);
  return text && *text ? text : "error " + std::to_string(NSS_CALL(PR_GetError)());
}

/// Asked for by the library in the middle of its work; it asks again when the password was wrong.
struct PasswordAnswer {
  std::optional<Secret> password;
  // Lets key_of tell a database that wanted a password from a key that is not there.
  bool asked = false;

  static char* give(PK11SlotInfo*, PRBool again, void* answer) {
    auto* self = static_cast<PasswordAnswer*>(answer);
    if (!self) return nullptr;
    self->asked = true;
    // `again` is set after a wrong password. Giving the same one once more could repeat without
    // end, so null ends the attempt.
    if (again || !self->password) return nullptr;
    const std::string_view text = self->password->view();
    // NSS frees the answer itself, so the memory has to come from its own allocator. The extra
    // zeroed byte ends the string.
    auto* copy = static_cast<char*>(NSS_CALL(PORT_ZAlloc)(static_cast<unsigned>(text.size() + 1)));
    if (copy) std::memcpy(copy, text.data(), text.size());
    return copy;  // the library overwrites it
  }
};

/// The open database.
class Database {
 public:
  // Has three outcomes: a null pointer when there is no database, an error when the library is
  // missing or refuses, otherwise the open context. Callers test for the error before the null.
  static Result<std::shared_ptr<Database>, std::string> open() {
    const auto folder = platform::home_folder() / ".pki/nssdb";
    if (!std::filesystem::exists(folder / "cert9.db")) return nullptr;
    if (!library().is_there()) return Err("libnss3 is missing");
    // Without NOMODDB it would load the user's card libraries into this program, and ask for the
    // card's PIN only to list certificates.
    constexpr PRUint32 flags =
        NSS_INIT_READONLY | NSS_INIT_NOROOTINIT | NSS_INIT_NOMODDB | NSS_INIT_OPTIMIZESPACE;
    NSSInitContext* context =
        NSS_CALL(NSS_InitContext)(("sql:" + folder.native()).c_str(), "", "", "", nullptr, flags);
    if (!context) return Err(last_error());
    // The callback holds for the whole process, while the password travels as the last argument of
    // each NSS call that may need it. list_keys passes null there, so `give` answers nothing.
    NSS_CALL(PK11_SetPasswordFunc)(PasswordAnswer::give);
    return std::shared_ptr<Database>(new Database(context));
  }
  Database(const Database&) = delete;
  ~Database() { NSS_CALL(NSS_ShutdownContext)(context_); }

 private:
  explicit Database(NSSInitContext* context) : context_(context) {}
  NSSInitContext* context_;
};

struct Free {
  void operator()(CERTCertList* object) const { NSS_CALL(CERT_DestroyCertList)(object); }
  void operator()(SECKEYPrivateKey* object) const { NSS_CALL(SECKEY_DestroyPrivateKey)(object); }
};
using CertificateList = std::unique_ptr<CERTCertList, Free>;
using PrivateKey = std::unique_ptr<SECKEYPrivateKey, Free>;

std::string_view bytes_of(const SECItem& item) {
  return {reinterpret_cast<const char*>(item.data), item.len};
}

// Passes on only entries that Certificate::read accepts. The raw pointer belongs to `list` and
// must not be used after the list is gone.
template <class Visit>
void for_each(const CertificateList& list, const Visit& visit) {
  if (!list) return;
  for (CERTCertListNode* node = CERT_LIST_HEAD(list.get()); !CERT_LIST_END(node, list.get());
       node = CERT_LIST_NEXT(node))
    if (auto certificate = Certificate::read(bytes_of(node->cert->derCert)))
      visit(node->cert, std::move(*certificate));
}

class StoreSigner : public Signer {
 public:
  StoreSigner(std::shared_ptr<Database> database, PrivateKey key, KeyKind kind)
      : database_(std::move(database)), key_(std::move(key)), kind_(kind) {}

  Result<std::string, SignError> sign(std::string_view digest) override {
    SECItem hash{siBuffer, reinterpret_cast<unsigned char*>(const_cast<char*>(digest.data())),
                 static_cast<unsigned>(digest.size())};
    SECItem result{siBuffer, nullptr, 0};
    // `digest` must have been made with the matching algorithm: SHA-384 for P-384 keys, SHA-256
    // for the others.
    const SECOidTag algorithm = kind_ == KeyKind::P384 ? SEC_OID_SHA384 : SEC_OID_SHA256;
    if (NSS_CALL(SGN_Digest)(key_.get(), algorithm, &result, &hash) != SECSuccess) {
      const std::string why = last_error();
      log_warn("certstore::computer", "signing failed: {}", why);
      return Err(SignError(SigningFailed, why));
    }
    std::string signature(bytes_of(result));
    // PR_FALSE frees the bytes that NSS allocated but not `result` itself, which lies on the
    // stack.
    NSS_CALL(SECITEM_FreeItem)(&result, PR_FALSE);
    // An RSA signature is ready as it comes. For ECDSA, NSS gives the two bare numbers side by
    // side, which still have to be encoded.
    if (kind_ == KeyKind::Rsa) return signature;
    auto encoded = ecdsa_signature_der(signature);
    if (!encoded) return Err(SignError(SigningInternal));
    return std::move(*encoded);
  }

 private:
  std::shared_ptr<Database> database_;  // outlives the key
  PrivateKey key_;
  KeyKind kind_;
};

}  // namespace

Result<std::vector<Certificate>, std::string> list_keys() {
  std::vector<Certificate> keys;
  const auto database = TRY(Database::open());
  if (!database) return keys;
  // Declared after `database`, so the list is destroyed before the context closes.
  const CertificateList list(NSS_CALL(PK11_ListCerts)(PK11CertListUser, nullptr));
  for_each(list, [&](CERTCertificate*, Certificate certificate) {
    keys.push_back(std::move(certificate));
  });
  return keys;
}

Result<SigningKey, SignError> key_of(const std::string& fingerprint,
                                     const std::optional<Secret>& password) {
  const auto database = Database::open();
  if (!database) return Err(SignError(SigningFailed, database.error()));
  if (!*database) return Err(SignError(KeyGone));

  const CertificateList list(NSS_CALL(PK11_ListCerts)(PK11CertListUser, nullptr));
  CERTCertificate* found = nullptr;
  std::optional<Certificate> chosen;
  for_each(list, [&](CERTCertificate* entry, Certificate certificate) {
    // The first match wins. `found` borrows from `list`, which therefore has to live until the key
    // is fetched.
    if (found || certificate.fingerprint() != fingerprint) return;
    found = entry;
    chosen = std::move(certificate);
  });
  if (!found) return Err(SignError(KeyGone));

  PasswordAnswer answer{password};
  PrivateKey key(NSS_CALL(PK11_FindKeyByAnyCert)(found, &answer));
  if (!key) return Err(SignError(answer.asked ? KeychainLocked : KeyGone));

  std::vector<Certificate> issuers;
  const CertificateList all(NSS_CALL(PK11_ListCerts)(PK11CertListCA, nullptr));
  for_each(all,
           [&](CERTCertificate*, Certificate issuer) { issuers.push_back(std::move(issuer)); });
  add_known_issuers(*chosen, issuers);
  // Read before the call below, because `*chosen` is moved from there and the order in which
  // arguments are evaluated is not fixed.
  const KeyKind kind = chosen->key().kind;
  return make_signing_key(std::move(*chosen), std::move(issuers),
                          std::make_shared<StoreSigner>(*database, std::move(key), kind));
}

}  // namespace certstore::computer
