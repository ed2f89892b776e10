#include "certstore/certificate.h"

#include <fmt/format.h>
#include <openssl/x509v3.h>

#include <algorithm>
#include <ctime>

#include "foundation/hash.h"

namespace certstore {

using der::DerElement;
using der::Oid;

struct Certificate::Data {
  std::string der;
  std::unique_ptr<X509, void (*)(X509*)> x509{nullptr, X509_free};
  std::string_view signed_part, serial, issuer, subject, key_info, signature;
  der::AlgorithmId signature_algorithm;
  PublicKey key;

  /// Notes where the parts lie.
  bool split() {
    const auto whole = der::first_element(der);
    const auto parts = whole ? der::split_elements(whole->content) : std::nullopt;
    if (!parts || parts->size() < 3 || (*parts)[2].content.empty()) return false;
    const auto algorithm = der::read_algorithm((*parts)[1]);
    auto fields = der::split_elements((*parts)[0].content);
    if (!algorithm || !fields) return false;
    if (!fields->empty() && fields->front().tag == der::Context0) fields->erase(fields->begin());
    if (fields->size() < 6) return false;
    signed_part = (*parts)[0].whole;
    signature_algorithm = *algorithm;
    signature = (*parts)[2].content.substr(1);  // behind the number of unused bits
    serial = (*fields)[0].content;
    issuer = (*fields)[2].whole;
    subject = (*fields)[4].whole;
    key_info = (*fields)[5].whole;
    return true;
  }
};

std::optional<Certificate> Certificate::read(std::string_view der) {
  const auto whole = der::first_element(der);
  if (!whole) return std::nullopt;
  auto data = std::make_shared<Data>();
  data->der = whole->whole;
  auto bytes = reinterpret_cast<const uint8_t*>(data->der.data());
  data->x509.reset(d2i_X509(nullptr, &bytes, static_cast<long>(data->der.size())));
  if (!data->x509 || !data->split()) return std::nullopt;
  data->key = PublicKey::read(data->key_info);
  Certificate certificate;
  certificate.data_ = std::move(data);
  return certificate;
}

std::string_view Certificate::der() const {
  return data_->der;
}
std::string_view Certificate::subject() const {
  return data_->subject;
}
std::string_view Certificate::issuer() const {
  return data_->issuer;
}
std::string_view Certificate::serial() const {
  return data_->serial;
}
const PublicKey& Certificate::key() const {
  return data_->key;
}
std::string Certificate::fingerprint() const {
  return foundation::to_hex(foundation::sha256(data_->der));
}

namespace {

/// An extension that the certificate has once, and in the form that is expected.
template <class T, void (*release)(T*)>
std::unique_ptr<T, void (*)(T*)> extension(const X509* x509, int kind) {
  return {static_cast<T*>(X509_get_ext_d2i(x509, kind, nullptr, nullptr)), release};
}

}  // namespace

std::optional<std::string> Certificate::key_identifier() const {
  const auto identifier = extension<ASN1_OCTET_STRING, ASN1_OCTET_STRING_free>(
      data_->x509.get(), NID_subject_key_identifier);
  if (!identifier) return std::nullopt;
  return std::string(reinterpret_cast<const char*>(ASN1_STRING_get0_data(identifier.get())),
                     static_cast<size_t>(ASN1_STRING_length(identifier.get())));
}

SignatureCheck check_issuer(const Certificate& certificate, const Certificate& issuer) {
  if (certificate.issuer() != issuer.subject()) return SignatureCheck::Invalid;
  const Certificate::Data& data = *certificate.data_;
  return verify_signature(issuer.key(), data.signature_algorithm, DigestAlgorithm::Sha256,
                          {data.signed_part}, data.signature);
}

// ---- Summary

namespace {

std::string short_name(std::string_view name) {
  if (auto text = attribute_text(name, Oid("2.5.4.3"))) return *text;
  if (auto text = attribute_text(name, Oid("2.5.4.10"))) return *text;
  return display_text(name);
}

int64_t seconds(const ASN1_TIME* time) {
  std::tm parts{};
  return ASN1_TIME_to_tm(time, &parts) ? ::timegm(&parts) : 0;
}

bool may_sign(const X509* x509) {
  const auto usage = extension<ASN1_BIT_STRING, ASN1_BIT_STRING_free>(x509, NID_key_usage);
  constexpr int digital_signature = 0, non_repudiation = 1;
  return !usage || ASN1_BIT_STRING_get_bit(usage.get(), digital_signature) ||
         ASN1_BIT_STRING_get_bit(usage.get(), non_repudiation);
}

bool issues_others(const X509* x509) {
  const auto constraints =
      extension<BASIC_CONSTRAINTS, BASIC_CONSTRAINTS_free>(x509, NID_basic_constraints);
  return constraints && constraints->ca;
}

constexpr Oid document_purposes[] = {
    Oid("2.5.29.37.0"),             // any
    Oid("1.3.6.1.5.5.7.3.4"),       // e-mail
    Oid("1.3.6.1.5.5.7.3.36"),      // documents, RFC 9336
    Oid("1.2.840.113583.1.1.5"),    // documents, before there was a standard
    Oid("1.3.6.1.4.1.311.10.3.12")  // the same
};

bool may_sign_documents(const X509* x509) {
  const auto purposes =
      extension<EXTENDED_KEY_USAGE, EXTENDED_KEY_USAGE_free>(x509, NID_ext_key_usage);
  if (!purposes) return true;
  for (int i = 0; i < sk_ASN1_OBJECT_num(purposes.get()); ++i) {
    const ASN1_OBJECT* purpose = sk_ASN1_OBJECT_value(purposes.get(), i);
    const std::string_view octets(reinterpret_cast<const char*>(OBJ_get0_data(purpose)),
                                  OBJ_length(purpose));
    if (std::ranges::find(document_purposes, octets, &Oid::content) != std::end(document_purposes))
      return true;
  }
  return false;
}

}  // namespace

CertificateSummary CertificateSummary::of(const Certificate& certificate) {
  const X509* x509 = certificate.data_->x509.get();
  CertificateSummary summary{
      .subject_name = short_name(certificate.subject()),
      .subject = display_text(certificate.subject()),
      .issuer = display_text(certificate.issuer()),
      .issuer_name = short_name(certificate.issuer()),
      .email = attribute_text(certificate.subject(), Oid("1.2.840.113549.1.9.1")),
      .not_before = seconds(X509_get0_notBefore(x509)),
      .not_after = seconds(X509_get0_notAfter(x509)),
      .self_issued = certificate.is_self_issued(),
      .signing_usage = may_sign(x509),
      .is_ca = issues_others(x509),
      .document_usage = may_sign_documents(x509),
  };
  for (char octet : certificate.serial())
    summary.serial +=
        fmt::format("{}{:02X}", summary.serial.empty() ? "" : ":", static_cast<uint8_t>(octet));
  return summary;
}

}  // namespace certstore
