/*
 * Signs with keys that live outside a certificate file: on a software card, on a fake card that
 * misbehaves on demand, and in an NSS database under the home folder. Each test gets a fresh home,
 * fills it by running the usual command line tools on the fixture keys, then lists what is there
 * and signs with it. Signatures are verified against the certificate that came with the key. The
 * tools must be installed, and settings reach the modules through environment variables of the
 * whole process.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <thread>

#include "certstore/certificate_file.h"
#include "certstore/computer_keys.h"
#include "certstore/token.h"
#include "platform/child_process.h"
#include "support/test_files.h"

namespace certstore {
namespace {

namespace fs = std::filesystem;
using Kind = SignError::Kind;

constexpr const char* soft_card = "/usr/lib/softhsm/libsofthsm2.so";

// Runs a tool to its end and expects exit code 0. The input is closed so that a tool that reads it
// sees its end, and the output is read before waiting, since a child with a full pipe would not
// finish. A failed assertion leaves only this function, not the test that called it.
void run(std::vector<std::string> command) {
  // Copied first, because the command is moved away in the next step.
  const std::string name = command[0];
  auto child = platform::ChildProcess::start(std::move(command));
  ASSERT_TRUE(child) << name;
  child->close_input();
  const std::string output = child->read_to_end().value();
  EXPECT_EQ(child->wait().value(), 0) << name << output;
}

/// A home folder of its own.
struct KeysElsewhere : testing::Test {
  KeysElsewhere() {
    std::string name = testing::TempDir() + "kelvo-XXXXXX";
    // The call overwrites the six X in place, so it needs a string it may change.
    home = mkdtemp(name.data());
    ::setenv("HOME", home.c_str(), 1);
  }
  ~KeysElsewhere() override { fs::remove_all(home); }

  static std::string fixture(const char* name) { return test_file("keys") / name; }

  /// The certificate and the key of a .p12 file, as files in `home`.
  void unpack(const std::string& key) const {
    const std::string file = fixture((key + ".p12").c_str());
    // After the script, sh takes the next arguments as $0 and $1, so the paths are not parsed as
    // shell text. The files have fixed names, so each call replaces the key and certificate of the
    // one before.
    run({"sh", "-c",
         "cd \"$0\" && openssl pkcs12 -in \"$1\" -passin pass:secret -nodes -out all.pem && "
         "openssl x509 -in all.pem -outform DER -out cert.der && "
         "openssl pkey -in all.pem -outform DER -out key.der",
         home, file});
  }

  fs::path home;
};

// Takes the whole result, so a key that did not open is reported here with its error text. The
// signer gets only the digest, while the check starts again from the message and the public key of
// the first certificate in the chain.
void expect_to_sign(const Result<SigningKey, SignError>& key) {
  ASSERT_TRUE(key) << error_text(key.error()).view();
  const std::string message = "to be signed";
  const auto signature = key->signer->sign(digest_parts(key->digest(), {message}));
  ASSERT_TRUE(signature) << error_text(signature.error()).view();
  const der::AlgorithmId algorithm{key->kind() == KeyKind::Rsa ? der::Oid("1.2.840.113549.1.1.1")
                                                               : der::Oid("1.2.840.10045.2.1"),
                                   {}};
  EXPECT_EQ(
      verify_signature(key->chain.front().key(), algorithm, key->digest(), {message}, *signature),
      SignatureCheck::Valid);
}

TEST_F(KeysElsewhere, SignOnACard) {
  // The stream is a temporary that closes at the end of the statement, so the settings are on disk
  // before the tool reads them.
  std::ofstream(home / "softhsm.conf") << "directories.tokendir = " << home.native() << "\n";
  ::setenv("SOFTHSM2_CONF", (home / "softhsm.conf").c_str(), 1);
  run({"softhsm2-util", "--init-token", "--free", "--label", "Card", "--pin", "1234", "--so-pin",
       "5678"});
  // Raised before use, so the keys get 11, 12 and 13, and 13 is p384. A key and its certificate
  // share an id, which is how they are matched on a card.
  int id = 10;
  for (const char* key : {"rsa", "p256", "p384"}) {
    unpack(key);
    ++id;
    const auto write = [&](const char* type, const char* file, const char* more) {
      run({"pkcs11-tool", "--module", soft_card, "--login", "--pin", "1234", "--write-object",
           home / file, "--type", type, "--id", std::to_string(id), more});
    };
    // The last one wants the PIN for each signature.
    write("privkey", "key.der", id == 13 ? "--always-auth" : "--sensitive");
    // The last argument has to be some option, and this one changes nothing in what is stored.
    write("cert", "cert.der", "--verbose");
  }
  const auto tokens = token::list_tokens(soft_card);
  ASSERT_TRUE(tokens) << error_text(tokens.error()).view();
  ASSERT_EQ(tokens->size(), 1u);
  const token::TokenKeys& card = tokens->front();
  EXPECT_EQ(card.label, "Card");
  ASSERT_EQ(card.keys.size(), 3u);
  for (const Certificate& certificate : card.keys)
    expect_to_sign(token::card_key(soft_card, card, certificate, Secret("1234")));

  // A wrong PIN does not show when the key is made, only when it signs. The 32 letters take the
  // place of a SHA-256 digest.
  const auto wrong = token::card_key(soft_card, card, card.keys[0], Secret("4321"));
  EXPECT_EQ(wrong->signer->sign(std::string(32, 'x')).error().kind, Kind::WrongPin);
}

TEST_F(KeysElsewhere, CardsThatMisbehaveAreExplained) {
  unpack("p256");
  ::setenv("FAKE_CARD_CERTIFICATE", (home / "cert.der").c_str(), 1);
  // The fake module lies beside the test program, and its full path is needed, as the last check
  // of this test shows.
  const std::string module = fs::read_symlink("/proc/self/exe").parent_path() / "libfake-card.so";
  ::setenv("FAKE_CARD", "noise", 1);  // into the middle of the reply
  const auto tokens = token::list_tokens(module);
  ASSERT_TRUE(tokens) << error_text(tokens.error()).view();
  const token::TokenKeys card = tokens->at(0);
  ASSERT_EQ(card.keys.size(), 1u);

  // Sets the misbehaviour first, then makes a new key and returns the error of its signature. It
  // may be used only where signing must fail.
  const auto try_to_sign = [&](const char* how, const JobControl& job = {}) {
    ::setenv("FAKE_CARD", how, 1);
    const auto key = token::card_key(module, card, card.keys[0], Secret("1234"), job);
    return key->signer->sign(std::string(32, 'x')).error();
  };
  EXPECT_EQ(try_to_sign("wrong"), SignError(Kind::WrongPin));
  // The whole error is compared here: the last argument is true in this case and left out for a
  // plain wrong PIN.
  EXPECT_EQ(try_to_sign("last"), SignError(Kind::WrongPin, "", true));
  EXPECT_EQ(try_to_sign("locked").kind, Kind::PinLocked);
  EXPECT_EQ(try_to_sign("removed").kind, Kind::KeyGone);
  // Two matching keys count as none, rather than one of them being picked.
  EXPECT_EQ(try_to_sign("two-keys").kind, Kind::KeyGone);
  EXPECT_EQ(try_to_sign("crash").kind, Kind::SigningFailed);

  const JobControl job = JobControl::watched();
  // The signature blocks this thread, so another one has to cancel it. The pause gives the signing
  // time to begin.
  std::thread user([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    job.cancel();
  });
  EXPECT_EQ(try_to_sign("hang", job).kind, Kind::Cancelled);
  // A thread must be joined before it is destroyed, and it uses job by reference. The check before
  // it is an EXPECT, so a failure still gets here.
  user.join();

  // The same library under its bare name is refused.
  EXPECT_EQ(token::list_tokens("libfake-card.so").error().kind, Kind::ModuleUnusable);
}

TEST_F(KeysElsewhere, SignOnTheComputer) {
  // A home without a database is an empty list, not an error.
  EXPECT_TRUE(computer::list_keys().value().empty());
  fs::create_directories(home / ".pki/nssdb");
  const std::string database = "sql:" + (home / ".pki/nssdb").native();
  // The tools read the password from this file, and the line break is not part of it.
  std::ofstream(home / "password") << "open me\n";
  run({"certutil", "-N", "-d", database, "-f", home / "password"});
  for (const char* key : {"rsa.p12", "p256.p12", "p384.p12"})
    run({"pk12util", "-i", fixture(key), "-W", "secret", "-k", home / "password", "-d", database});

  const auto keys = computer::list_keys();
  ASSERT_TRUE(keys) << keys.error();
  ASSERT_EQ(keys->size(), 3u);
  for (const Certificate& certificate : *keys) {
    const std::string name = certificate.fingerprint();
    // Listing needed no password, but using a key does. A missing password and a wrong one give
    // the same kind.
    EXPECT_EQ(computer::key_of(name).error().kind, Kind::KeychainLocked);
    EXPECT_EQ(computer::key_of(name, Secret("wrong")).error().kind, Kind::KeychainLocked);
    const auto key = computer::key_of(name, Secret("open me"));
    expect_to_sign(key);
    EXPECT_EQ(key->chain.size(), 2u);
  }
  // An unknown fingerprint is reported as a missing key even though no password was given.
  EXPECT_EQ(computer::key_of("0123").error().kind, Kind::KeyGone);
}

}  // namespace
}  // namespace certstore
