#include "pdf_engine/pdf/security.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "pdf_engine/small_pdf.h"
#include "support/test_files.h"

namespace pdf_editor::security {
namespace {

std::string from_hex(std::string_view digits) {
  std::string bytes;
  for (size_t i = 0; i < digits.size(); i += 2)
    bytes += static_cast<char>(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
  return bytes;
}

// A password for which the hash takes one round more when rounds are counted from 0.
TEST(Passwords, AreHashedInTheRightNumberOfRounds) {
  const std::string user = from_hex(
      "9ACFF6F7D2CD15FEA45C5E6B11CE0037B77476D4E783524B474653218D4862CF"
      "AD69CB9269EDD24B2EE3AE793D2EF33E");
  const Key256 hash = password_hash(6, "pw0", user.substr(32, 8), "");
  EXPECT_EQ(std::string(hash.begin(), hash.end()), user.substr(0, 32));
}

TEST(Passwords, OfOldFilesMayBeWrittenInOneByteACharacter) {
  std::string pattern = std::filesystem::temp_directory_path() / "kelvo-security-XXXXXX";
  const std::filesystem::path folder = mkdtemp(pattern.data());
  for (const std::string_view mode : {"unicode", "bytes"}) {
    const std::string command = fmt::format(
        "qpdf --allow-weak-crypto --password-mode={} --encrypt jelszó owner 128 --use-aes=y -- "
        "{} {}/out.pdf",
        mode, test_file("one-page.pdf").string(), folder.string());
    ASSERT_EQ(std::system(command.c_str()), 0);
    const auto bytes = pdf::SourceBytes::read_file(folder / "out.pdf");
    EXPECT_TRUE(pdf::Reader::open(*bytes, {.password = "jelszó"})) << mode;
    EXPECT_EQ(pdf::Reader::open(*bytes, {.password = "jelszo"}).error().kind,
              pdf::ReadError::Kind::Password);
  }
  std::filesystem::remove_all(folder);
}

TEST(Encryption, IsUndone) {
  const Reference id{70000, 3};
  for (const CryptMethod method :
       {CryptMethod::Identity, CryptMethod::Rc4, CryptMethod::AesV2, CryptMethod::AesV3}) {
    const SecurityHandler handler{.key = std::string(method == CryptMethod::AesV3 ? 32 : 16, 'k')};
    for (const size_t length : {0, 15, 16, 100}) {
      const std::string plain(length, 'x');
      const std::string encrypted = encrypt_bytes(handler, method, id, plain);
      EXPECT_EQ(decrypt_bytes(handler, method, id, encrypted), plain);
      if (method >= CryptMethod::AesV2) {
        EXPECT_EQ(encrypted.size(), 16 + 16 * (length / 16 + 1));
        EXPECT_NE(encrypted, encrypt_bytes(handler, method, id, plain));
      }
    }
  }
}

}  // namespace
}  // namespace pdf_editor::security
