#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "certstore/der.h"
#include "certstore/public_key.h"

namespace certstore {

/// An X.509 certificate. Cheap to copy; equal when every byte is.
class Certificate {
 public:
  /// Nothing when the bytes are no certificate. What follows them is ignored.
  static std::optional<Certificate> read(std::string_view der);

  // Parts of it, exactly as they are written
  std::string_view der() const;
  std::string_view subject() const;  ///< a name: equal names have equal bytes
  std::string_view issuer() const;
  std::string_view serial() const;  ///< its digits alone

  const PublicKey& key() const;
  bool is_self_issued() const { return subject() == issuer(); }
  std::optional<std::string> key_identifier() const;

  /// 64 lower-case hexadecimal digits, by which the program knows a certificate.
  std::string fingerprint() const;

  friend bool operator==(const Certificate& a, const Certificate& b) { return a.der() == b.der(); }

 private:
  friend struct CertificateSummary;
  friend SignatureCheck check_issuer(const Certificate& certificate, const Certificate& issuer);
  struct Data;
  std::shared_ptr<const Data> data_;
};

/// Whether `issuer` signed `certificate`: the names must agree, and the signature must hold.
SignatureCheck check_issuer(const Certificate& certificate, const Certificate& issuer);

/// What is shown of a certificate, and whether it may sign documents.
struct CertificateSummary {
  std::string subject_name;  ///< short: "Ana Nowak"
  std::string subject;       ///< "CN=Ana Nowak, O=Example, C=PL"
  std::string issuer;
  std::string issuer_name;
  std::string serial;  ///< "00:8A:1F"
  std::optional<std::string> email;
  int64_t not_before = 0;  ///< seconds since 1970
  int64_t not_after = 0;
  bool self_issued = false;
  bool signing_usage = true;   ///< the key may sign
  bool is_ca = false;          ///< it issues other certificates
  bool document_usage = true;  ///< documents are among what it may sign

  static CertificateSummary of(const Certificate& certificate);
  bool covers(int64_t time) const { return not_before <= time && time <= not_after; }
};

// Names

/// The text of an attribute's value; nothing when it is no text.
std::optional<std::string> directory_string_text(const der::DerElement& value);
/// The first attribute of this type.
std::optional<std::string> attribute_text(std::string_view name, const der::Oid& type);
/// "CN=Ana Nowak, O=Example, C=PL"
std::string display_text(std::string_view name);

}  // namespace certstore
