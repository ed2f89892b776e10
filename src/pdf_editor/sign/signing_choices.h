#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

namespace pdf_editor::sign {

enum class KeySource : uint8_t { Computer, Card, File };

/// What the user chose last, for the next signature. It lies in "signing.json"; no PIN and no
/// password is ever among it.
struct SigningChoices {
  KeySource source = KeySource::Computer;
  std::filesystem::path certificate;  ///< a .p12 or .pfx file
  std::string cert_id;                ///< the chosen certificate's fingerprint
  std::filesystem::path module;       ///< of the card's software
  std::string token_serial, token_label;
  std::string reason, location;
  bool visible = true;
  bool hand = false;
  bool timestamp = false;
  std::string tsa_url, tsa_user;
  std::vector<std::string> tsa_saved;  ///< "user@server": their passwords are in the keyring

  /// Each value that cannot be read takes its default.
  static SigningChoices load();
  void save() const;
};

}  // namespace pdf_editor::sign
