/*
 * Feeds handwritten DER and stored key files to the certificate code and compares the results with
 * fixed values. Small inputs are spelled in hex and turned into raw strings, while larger
 * structures are put together with the der builders. The later tests go from a raw private key to
 * a signature, and from a password-protected file to a key with its chain. Failures are told apart
 * by the kind of the SignError.
 */
#include <gtest/gtest.h>
#include <openssl/evp.h>

#include "certstore/certificate_file.h"
#include "certstore/repeatable_ecdsa.h"
#include "foundation/hash.h"
#include "support/test_files.h"

namespace certstore {
namespace {

using namespace std::string_literals;
using Kind = SignError::Kind;

// Takes two hex digits at a time, so "0500" gives the bytes 05 and 00. The zero byte survives
// because std::string carries its length. An odd last digit is dropped, and std::stoi throws if a
// pair does not begin with a hex digit.
std::string bytes(std::string_view hex) {
  std::string result;
  for (size_t i = 0; i + 1 < hex.size(); i += 2)
    result += static_cast<char>(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
  return result;
}

TEST(Der, TakesOnlyWholeElements) {
  // Lengths may be longer than they need be.
  for (auto good : {"", "0500", "308103020100", "308400000003020100"})
    EXPECT_TRUE(der::split_elements(bytes(good))) << good;
  // In turn: a tag without a length, a length left open, a length of five bytes, a tag number that
  // goes on in further bytes, and twice a whole element followed by a cut one. A good start does
  // not excuse a bad rest.
  for (auto bad : {"30",
                   "3080020100"
                   "0000",
                   "30850000000003020100", "1F0100", "0201000201", "02010002"})
    EXPECT_FALSE(der::split_elements(bytes(bad))) << bad;
}

TEST(Der, MakesLengthsDefinite) {
  // A string in two pieces, inside two containers without lengths.
  const std::string endless = bytes(
      "3080"
      "A080"
      "2480"
      "04024142"
      "040143"
      "0000"
      "0000"
      "0000");
  // The pieces 4142 and 43 join into 0403414243, which is five bytes and gives A005. That makes
  // seven bytes and gives 3007. What follows the outer end mark is dropped.
  EXPECT_EQ(der::to_der(endless + "padding"), bytes("3007A0050403414243"));
  // The rest stays as it was, odd lengths included.
  EXPECT_EQ(der::to_der(bytes("3080"
                              "308103020100"
                              "0000")),
            bytes("3006308103020100"));
  // The container is open and the input ends before its 0000, so there is no result.
  EXPECT_FALSE(
      der::to_der(bytes("3080"
                        "020100")));
}

TEST(Names, AreReadInEveryEncoding) {
  const auto name = [](std::string_view value) {
    return der::element(
        der::Sequence,
        der::element(der::Set,
                     der::element(der::Sequence, {der::oid(der::Oid("2.5.4.3")), value})));
  };
  EXPECT_EQ(display_text(name(bytes("14024BE9"))), "CN=Ké");
  // Two bytes make a character here, and the odd third byte is left out.
  EXPECT_EQ(display_text(name(bytes("1E03004100"))), "CN=A");
  EXPECT_EQ(display_text(name(bytes("1C0C000000410000D80000000042"))), "CN=AB");
  EXPECT_EQ(display_text(name(bytes("0C01FF"))), "CN=\uFFFD");
  // Tag 12 is a numeric string, a type whose text is not read but shown as a question mark.
  EXPECT_EQ(display_text(name(bytes("120131"))), "CN=?");
}

TEST(FileSigner, MakesTheSignaturesOfRfc6979) {
  // The key and the message "sample" of its appendices A.2.5 and A.2.6.
  const struct {
    // Only selects the hash: 32 goes with SHA-256, and 48 with SHA-384.
    int size;
    const char *curve, *key, *r;
  } cases[] = {
      {32, "2A8648CE3D030107", "C9AFA9D845BA75166B5C215767B1D6934E50C3DB36E89B127B8A622B120F6721",
       "EFD48B2AACB6A8FD1140DD9CD45E81D69D2C877B56AAF991C34D0EA84EAF3716"},
      {48, "2B81040022",
       "6B9D3DAD2E1B8C1C05B19875B6659F4DE23C3B667BF297BA9AA47740787137D896D5724E4C70A825F872C9EA60D"
       "2"
       "EDF5",
       "94EDBB92A5ECB8AAD4736E56C691916B3F88140666CE9FA73D64C4EA95AD133C81A648152E44ACF96E36DD1E80F"
       "ABE46"},
  };
  for (const auto& c : cases) {
    // A PKCS #8 key: version 0, the algorithm with its curve, then the EC key itself inside an
    // octet string. The zero needs the s suffix, since a plain literal would end at its first byte
    // and give an empty integer.
    const std::string info = der::element(
        der::Sequence,
        {der::der_integer("\0"s),
         der::element(der::Sequence, {der::oid(der::Oid("1.2.840.10045.2.1")),
                                      der::element(der::ObjectIdentifier, bytes(c.curve))}),
         der::element(
             der::OctetString,
             der::element(der::Sequence, {der::der_integer("\1"),
                                          der::element(der::OctetString, bytes(c.key))}))});
    auto start = reinterpret_cast<const uint8_t*>(info.data());
    // OpenSSL moves the pointer it is given past what it read, hence the separate variable. The
    // caller owns the key and frees it below, before an assertion can leave the test.
    EVP_PKEY* key = d2i_AutoPrivateKey(nullptr, &start, static_cast<long>(info.size()));
    ASSERT_TRUE(key);
    const auto hash = c.size == 32 ? DigestAlgorithm::Sha256 : DigestAlgorithm::Sha384;
    const auto signature = sign_repeatably(key, digest_parts(hash, {"sample"}));
    EVP_PKEY_free(key);
    ASSERT_TRUE(signature);
    // An ECDSA signature is a sequence of two integers, r and s. Only r is compared, and it
    // depends on the nonce, so a random nonce would show. Both expected values begin with a high
    // bit, for which DER puts a zero byte in front.
    const auto numbers = der::split_elements(der::first_element(*signature)->content);
    EXPECT_EQ(der::strip_leading_zeros(numbers->front().content), bytes(c.r));
  }
}

TEST(CertificateFile, OpensWithItsPassword) {
  const struct {
    const char* file;
    KeyKind kind;
    size_t chain;
  } cases[] = {{"rsa.p12", KeyKind::Rsa, 2},
               {"old-encryption.p12", KeyKind::Rsa, 2},
               {"p256.p12", KeyKind::P256, 2},
               {"p384.p12", KeyKind::P384, 2},
               {"false-issuer.p12", KeyKind::P256, 3}};
  for (const auto& c : cases) {
    const auto key = open_certificate_file(test_file("keys") / c.file, Secret("secret"));
    ASSERT_TRUE(key) << c.file;
    EXPECT_EQ(key->kind(), c.kind);
    EXPECT_EQ(key->chain.size(), c.chain) << c.file;
  }
  const auto key = open_certificate_file(test_file("keys/rsa.p12"), Secret("secret"));
  EXPECT_EQ(key->summary.subject, "CN=Ana Nowák, O=Example");
  EXPECT_FALSE(key->summary.is_ca);

  // Asks for the error without looking for a key first, so it suits only files that must fail to
  // open.
  const auto error = [](const char* file, const char* password) {
    return open_certificate_file(test_file(file), Secret(password)).error().kind;
  };
  EXPECT_EQ(error("keys/rsa.p12", "Secret"), Kind::WrongPassword);
  EXPECT_EQ(error("keys/rsa.p12", ""), Kind::WrongPassword);
  // The password is right here, so it is the kind of key that is refused.
  EXPECT_EQ(error("keys/p521.p12", "secret"), Kind::UnsupportedKey);
  EXPECT_EQ(error("one-page.pdf", ""), Kind::NotCertificateFile);
  // A file that does not exist gives the same kind as one with other contents.
  EXPECT_EQ(error("no-such-file", ""), Kind::NotCertificateFile);
}

}  // namespace
}  // namespace certstore
