/*
 * Finds the signatures of a document and judges each into a report. A quick search of the raw
 * bytes comes first; then the certificates kept in the document are collected once, and a `Check`
 * for each field reads the texts, the byte range, the container, the signer and any time stamp.
 * The steps build on each other through `report_`, `gap_` and `signed_parts_`: the signed bytes
 * must be known before the container is judged, and the time stamp before the certificate's
 * validity. An early end keeps what was noted so far.
 */
#include "pdf_engine/signatures/read_signatures.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "foundation/hex_digit.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/signatures/cms.h"
#include "pdf_engine/signatures/signature_fields.h"
#include "pdf_engine/signatures/timestamp_token.h"

namespace pdf_editor::sign {

using namespace pdf;
using certstore::CertificateSummary;
using certstore::DigestAlgorithm;

namespace {

// The unsigned attribute in which a signature carries a time stamp over its own value.
constexpr der::Oid timestamp_attribute("1.2.840.113549.1.9.16.2.14");

/// Signatures for the long term keep certificates in the document, beside the signatures.
std::vector<Certificate> document_certificates(const Reader& reader) {
  std::vector<Certificate> certificates;
  const auto catalog = reader.catalog();
  if (!catalog || !catalog->dictionary()) return certificates;
  const auto store = reader.resolve_dictionary(reader.resolve(*catalog->dictionary(), "DSS"));
  const auto streams =
      store ? references_of(reader, reader.resolve(*store, "Certs")) : std::nullopt;
  if (!streams) return certificates;
  // A stream that cannot be read, or is no certificate, is skipped and the others still count.
  for (const Reference id : *streams) {
    const auto object = reader.get_object(id);
    const auto data = object ? reader.stream_data(*object) : Err(object.error());
    if (auto certificate = data ? Certificate::read(data->view()) : std::nullopt)
      certificates.push_back(std::move(*certificate));
  }
  return certificates;
}

std::optional<std::string> text(const Reader& reader, const Dictionary& dictionary,
                                std::string_view key) {
  const Object value = reader.resolve(dictionary, key);
  return value.string() ? std::optional(decode_text_string(*value.string())) : std::nullopt;
}

/// White space may follow the end of a file.
bool has_content_after(std::string_view file, uint64_t end) {
  // `end` must not lie beyond the file, or substr throws; `find_signed_bytes` sees to that. The
  // length 6 is given because the literal starts with a zero byte and would otherwise count as
  // empty.
  return file.substr(end).find_first_not_of(std::string_view("\0\t\n\f\r ", 6)) !=
         std::string_view::npos;
}

class Check {
 public:
  // Both arguments are kept as references and have to outlive the object.
  Check(const Reader& reader, const std::vector<Certificate>& more_certificates)
      : reader_(reader), file_(reader.data()), more_certificates_(more_certificates) {}

  SignatureReport report(const SignatureField& field) {
    report_ = {.field_name = field.name, .page = field.page};
    report_.status = judge(field.value);
    return std::move(report_);
  }

 private:
  SignatureStatus judge(const Object& value) {
    using enum SignatureStatus;
    // Only a value that refers to an object goes on, because the tests below ask where that object
    // lies in the file.
    if (value.dictionary()) return Unsupported;
    const auto object =
        value.reference() ? reader_.get_object(*value.reference()) : Err(ReadError{});
    if (!object || !object->dictionary()) return Broken;
    const Dictionary& signature = *object->dictionary();
    // Read before anything is checked, so that a Broken report can still show the name and the
    // reason.
    read_texts(signature);

    const DictEntry* contents = signature.find("Contents");
    // Has to come first: it sets `gap_` and `signed_end`, which the next tests compare with.
    if (!find_signed_bytes(signature)) return Broken;
    // /Contents must stand directly in the dictionary, as its place in the file has to be the gap.
    // An object inside an object stream has no such place of its own. The dictionary must also end
    // within the signed bytes.
    if (object->in_object_stream || !contents || !contents->value.string() ||
        !fills_gap(contents->value_span()) || signature.end > report_.signed_end)
      return Broken;
    const std::string& container = *contents->value.string();
    if (report_.subfilter == "adbe.x509.rsa_sha1") return judge_bare(signature, container);

    auto data = SignedData::read(container);
    if (!data || data->signers.empty()) return Broken;
    // Added behind the container's own certificates, so `certificate_of` finds those first when
    // both have a match.
    std::ranges::copy(more_certificates_, std::back_inserter(data->certificates));
    return judge_container(*data);
  }

  void read_texts(const Dictionary& signature) {
    report_.name = text(reader_, signature, "Name");
    report_.reason = text(reader_, signature, "Reason");
    report_.location = text(reader_, signature, "Location");
    report_.contact_info = text(reader_, signature, "ContactInfo");
    if (const auto date = text(reader_, signature, "M"))
      report_.signing_time = date::parse_pdf_date(*date, &report_.signing_time_offset);
    if (const Object filter = reader_.resolve(signature, "SubFilter"); filter.name())
      report_.subfilter = decode_name(*filter.name());
    report_.document_timestamp = reader_.resolve(signature, "Type").is_name("DocTimeStamp");
  }

  /// The whole file but one gap.
  bool find_signed_bytes(const Dictionary& signature) {
    // In a file of 1000 bytes, [0 400 600 400] leaves the gap from 400 up to 600 and gives a
    // `signed_end` of 1000. On failure nothing is stored and `signed_end` stays 0.
    const Object range = reader_.resolve(signature, "ByteRange");
    if (!range.array() || range.array()->size() != 4) return false;
    std::array<uint64_t, 4> numbers{};
    for (size_t i = 0; i < 4; ++i) {
      const auto number = (*range.array())[i].value.integer();
      if (!number || *number < 0) return false;
      numbers[i] = static_cast<uint64_t>(*number);
    }
    const auto [start, first_length, second, second_length] = numbers;
    // The last test subtracts instead of adding, so that huge numbers cannot overflow. It relies
    // on the test before it, which makes sure that `second` is not beyond the file.
    if (start != 0 || first_length == 0 || second <= first_length || second > file_.size() ||
        second_length > file_.size() - second)
      return false;
    gap_ = {first_length, second};
    report_.signed_end = second + second_length;
    signed_parts_ = {file_.substr(0, first_length), file_.substr(second, second_length)};
    return true;
  }

  /// Otherwise the gap could hide something else: readers overlook other signs between the digits,
  /// and a table of objects that was made for it may lead there.
  bool fills_gap(Span contents) const {
    // A gap of one byte cannot be both '<' and '>', so the length computed next does not fall
    // below zero.
    if (contents != gap_ || file_[gap_.start] != '<' || file_[gap_.end - 1] != '>') return false;
    const auto digits = file_.substr(gap_.start + 1, gap_.end - gap_.start - 2);
    return std::ranges::all_of(
        digits, [](char c) { return foundation::hex_digit(c) >= 0 || parse::is_space(c); });
  }

  // With `signed_end` at 1000, a file of 1000 bytes, or one with only a line break behind them, is
  // Valid; one with another update behind them is ValidChangedAfter.
  SignatureStatus valid() const {
    return has_content_after(file_, report_.signed_end) ? SignatureStatus::ValidChangedAfter
                                                        : SignatureStatus::Valid;
  }

  SignatureStatus judge_container(const SignedData& data) {
    using enum SignatureStatus;
    // The first signer is the one that is judged; `judge` has already refused a container without
    // any.
    const SignerInfo& signer = data.signers.front();
    const auto certificate = data.certificate_of(signer);
    // Noted ahead of every verdict, so that a signature that fails still tells whose certificate
    // it names.
    if (certificate) note_signer(*certificate, data.certificates);

    // Here the container is itself the time stamp, and its message is the file's signed bytes.
    // This path leaves `valid_at_signing_time` empty.
    if (report_.document_timestamp) {
      const auto token = read_timestamp_token(data, signed_parts_);
      if (!token) return Broken;
      report_.timestamp = {token->authority, token->time, token->verified()};
      if (!token->matches) return Altered;
      return token->signature_holds ? valid() : Broken;
    }

    const auto tokens = attribute_values(signer.unsigned_attributes, timestamp_attribute);
    // Must come before `note_validity`, which prefers the time of a verified stamp to the signer's
    // own.
    if (!tokens.empty()) note_timestamp(tokens.front().whole, signer);

    Parts message = signed_parts_;
    const bool has_content = data.content && !data.content->empty();
    // In this format the container holds the SHA-1 digest of the signed bytes, and the signer
    // signs that digest. So the digest is compared with the file first, and then becomes the
    // message.
    if (report_.subfilter == "adbe.pkcs7.sha1") {
      if (!has_content) return Broken;
      if (certstore::digest_parts(DigestAlgorithm::Sha1, signed_parts_) != *data.content)
        return Altered;
      message = {*data.content};
    } else if (has_content) {
      return Broken;
    }
    if (!certificate) return Broken;
    const SignerVerdict verdict = check_signer(data, signer, *certificate, message);
    // Noted whatever the verdict is, since the dates of the certificate do not decide the status.
    note_validity();
    return status_of(verdict);
  }

  /// A bare RSA signature, with the certificate in the signature dictionary.
  SignatureStatus judge_bare(const Dictionary& signature, std::string_view contents) {
    // /Contents is an octet string around the RSA value here. The certificate comes from /Cert,
    // which is one string or an array whose first entry is the signer's.
    const auto value = der::first_element(contents);
    Object certificates = reader_.resolve(signature, "Cert");
    if (certificates.array() && !certificates.array()->empty())
      certificates = reader_.resolve(certificates.array()->front().value);
    const auto certificate =
        certificates.string() ? Certificate::read(*certificates.string()) : std::nullopt;
    if (!certificate || !value || value->tag != der::OctetString) return SignatureStatus::Broken;
    note_signer(*certificate, more_certificates_);
    note_validity();
    // The algorithm is fixed to RSA with SHA-1, since there is no container that could name one.
    const auto check =
        certstore::verify_signature(certificate->key(), {der::Oid("1.2.840.113549.1.1.5"), {}},
                                    DigestAlgorithm::Sha1, signed_parts_, value->content);
    return check == certstore::SignatureCheck::Valid         ? valid()
           : check == certstore::SignatureCheck::Unsupported ? SignatureStatus::Unsupported
                                                             : SignatureStatus::Broken;
  }

  SignatureStatus status_of(SignerVerdict verdict) const {
    switch (verdict) {
      case SignerVerdict::Valid:
        return valid();
      case SignerVerdict::Altered:
        return SignatureStatus::Altered;
      case SignerVerdict::Broken:
        return SignatureStatus::Broken;
      case SignerVerdict::Unsupported:
        return SignatureStatus::Unsupported;
    }
    return SignatureStatus::Broken;
  }

  void note_signer(const Certificate& certificate, const std::vector<Certificate>& others) {
    report_.certificate = CertificateSummary::of(certificate);
    report_.chain = walk_chain(others, certificate);
  }

  // The stamp covers the signature value and not the file. A token that cannot be read leaves
  // `timestamp` empty and does not touch the status.
  void note_timestamp(std::string_view token, const SignerInfo& signer) {
    auto data = SignedData::read(token);
    if (!data) return;
    // The certificate of the stamp's authority may be kept in the document instead of the token.
    std::ranges::copy(more_certificates_, std::back_inserter(data->certificates));
    if (const auto read = read_timestamp_token(*data, {signer.signature}))
      report_.timestamp = {read->authority, read->time, read->verified()};
  }

  // `report_.certificate` must be set, so both callers come here only after `note_signer`. An
  // unverified stamp is passed over in favour of the time in /M; with neither, the answer stays
  // empty.
  void note_validity() {
    const bool stamped = report_.timestamp && report_.timestamp->verified;
    const auto time = stamped ? std::optional(report_.timestamp->time) : report_.signing_time;
    if (time) report_.valid_at_signing_time = report_.certificate->covers(*time);
  }

  const Reader& reader_;
  std::string_view file_;
  const std::vector<Certificate>& more_certificates_;
  // What /ByteRange leaves out: from the '<' of /Contents to just behind its '>'.
  Span gap_;
  Parts signed_parts_;
  SignatureReport report_;
};

}  // namespace

std::string_view name_of(SignatureStatus status) {
  // Indexed by the value of the status, so the names must keep the order of the enumerators.
  constexpr std::string_view names[] = {"Valid", "ValidChangedAfter", "Altered", "Broken",
                                        "Unsupported"};
  return names[static_cast<size_t>(status)];
}

std::string SignatureReport::signer() const {
  return certificate && !certificate->subject_name.empty() ? certificate->subject_name
                                                           : name.value_or("");
}

std::vector<SignatureReport> read_signatures(const Reader& reader) {
  std::vector<SignatureReport> reports;
  const auto fields = collect_signature_fields(reader);
  if (fields.empty()) return reports;
  // Collected once for all fields, and it has to live as long as the checks that refer to it.
  const auto certificates = document_certificates(reader);
  for (const SignatureField& field : fields)
    reports.push_back(Check(reader, certificates).report(field));
  return reports;
}

/// Most files have none: that is seen much sooner without reading them. Packed objects hide theirs.
static bool may_have_signatures(std::string_view file) {
  constexpr std::string_view sign = "/ByteRange", packed = "/ObjStm";
  constexpr size_t near_end = 1 << 20;  // where the newest lies
  // Where the last part begins: at 2 MiB in a file of 3 MiB, and at 0 in one shorter than 1 MiB,
  // where a plain subtraction would wrap around.
  const size_t end = file.size() - std::min(file.size(), near_end);
  return file.substr(end).find(sign) != std::string_view::npos ||
         ::memmem(file.data(), file.size(), sign.data(), sign.size()) ||
         ::memmem(file.data(), file.size(), packed.data(), packed.size());
}

std::vector<SignatureReport> read_signatures(const SourceBytes& file, const std::string& password) {
  if (!may_have_signatures(file)) return {};
  auto reader = Reader::open(file, {.password = password});
  // Any failure leads to this second try, which gives no password and leaves strings as they lie
  // in the file. PDF exempts the /Contents of a signature from encryption, so it may still be
  // judged, though the texts can be unreadable.
  if (!reader) reader = Reader::open(file, {.strings = reader::Strings::LeaveEncrypted});
  return reader ? read_signatures(*reader) : std::vector<SignatureReport>();
}

}  // namespace pdf_editor::sign
