#include "pdf_engine/pdf/protection.h"

#include <fmt/format.h>

#include "foundation/random.h"
#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/password_forms.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::security {

using foundation::random_bytes;

namespace {

class PasswordProtection : public ObjectEncryptor {
 public:
  explicit PasswordProtection(ProtectionSettings settings) : settings_(std::move(settings)) {}

  std::string encrypt_string(Reference id, std::string_view plain) override {
    return hex_string(encrypt_stream(id, plain));
  }
  std::string encrypt_stream(Reference, std::string_view plain) override {
    return aes_cbc_encrypt(view_of(settings_.key), random_bytes(16), plain);
  }
  std::string encrypt_dictionary() const override { return settings_.dictionary_text; }
  bool needs_extension() const override { return true; }

 private:
  ProtectionSettings settings_;
};

class ExistingProtection : public ObjectEncryptor {
 public:
  ExistingProtection(SecurityHandler handler, std::string dictionary_text,
                     std::optional<std::string> id_text)
      : handler_(std::move(handler)),
        dictionary_text_(std::move(dictionary_text)),
        id_text_(std::move(id_text)) {}

  std::string encrypt_string(Reference id, std::string_view plain) override {
    return security::encrypt_string(handler_, id, plain);
  }
  std::string encrypt_stream(Reference id, std::string_view plain) override {
    return security::encrypt_stream(handler_, id, plain);
  }
  std::string encrypt_dictionary() const override { return dictionary_text_; }
  /// The key of revisions 2 to 4 depends on it.
  std::optional<std::string> file_id() const override { return id_text_.value_or("[<> <>]"); }
  bool encrypts_metadata() const override { return handler_.encrypt_metadata; }

 private:
  SecurityHandler handler_;
  std::string dictionary_text_;
  std::optional<std::string> id_text_;
};

using pdf::edit::ByteEdit;

/// Writes a value with everything that it refers to in place: in the new file nothing else would
/// keep those objects.
class Inliner {
 public:
  explicit Inliner(const pdf::Reader& reader) : reader_(reader) {}

  std::string text(std::string_view source, const pdf::Object& value, pdf::Span span) {
    std::vector<ByteEdit> edits;
    visit(value, span, edits);
    return pdf::edit::apply_edits(std::move(edits), source, span).value();
  }

 private:
  void visit(const pdf::Object& value, pdf::Span span, std::vector<ByteEdit>& edits) {
    if (const Reference* reference = value.reference()) {
      pdf::edit::push_edit(edits, span, text_of(*reference));
    } else if (const auto* elements = value.array()) {
      for (const pdf::Spanned& element : *elements) visit(element.value, element.span, edits);
    } else if (const pdf::Dictionary* dictionary = value.dictionary()) {
      for (const pdf::DictEntry& entry : dictionary->entries)
        visit(entry.value, entry.value_span(), edits);
    }
  }

  std::string text_of(Reference id) {
    if (references_left_ == 0) return "null";
    --references_left_;
    auto object = reader_.get_object(id);
    if (!object) return "null";
    if (object->malformed) object = *pdf::edit::mend(*object);
    return text(object->source, object->value, object->span);
  }

  const pdf::Reader& reader_;
  int references_left_ = 100;  // more than any honest dictionary has; they may go in a circle
};

/// Some files state another length than their key has, another cipher than the one that goes with
/// it, or a revision that does not exist. We read them all the same, others do not.
std::string as_understood(std::string text, const SecurityHandler& handler) {
  pdf::parse::Cursor cursor{text};
  const auto value = pdf::parse::parse_value(cursor);
  const pdf::Dictionary* entries = value ? value->value.dictionary() : nullptr;
  const pdf::Object* version = entries ? entries->get("V") : nullptr;
  const pdf::Object* filters = entries ? entries->get("CF") : nullptr;
  std::vector<ByteEdit> edits;
  constexpr int64_t latest_revision = 6;
  if (version && handler.revision > latest_revision)
    pdf::edit::set_entry(*entries, "R",
                         version->integer() == 5   ? "6"
                         : version->integer() == 4 ? "4"
                                                   : "3",
                         edits);
  if (version && version->integer() == 2)
    pdf::edit::set_entry(*entries, "Length", std::to_string(8 * handler.key.size()), edits);
  if (version && version->integer() == 5 && filters && filters->dictionary())
    for (const pdf::DictEntry& filter : filters->dictionary()->entries)
      if (const pdf::Dictionary* it = filter.value.dictionary();
          it && (it->has_name("CFM", "V2") || it->has_name("CFM", "AESV2")))
        pdf::edit::set_entry(*it, "CFM", "/AESV3", edits);
  if (edits.empty()) return text;
  // Edits of a damaged dictionary may not fit together.
  return pdf::edit::apply_edits(std::move(edits), text, value->span).value_or(text);
}

}  // namespace

int32_t permission_bits(const ProtectionRequest& request) {
  if (!request.owner_password) return -4;
  uint32_t bits = 0xFFFFF2C0;
  if (request.allow_print) bits |= 0x804;
  if (request.allow_change) bits |= 0x408;
  if (request.allow_copy) bits |= 0x10;
  if (request.allow_annotate) bits |= 0x120;
  return static_cast<int32_t>(bits);
}

ProtectionSettings build_password_protection(const ProtectionRequest& request) {
  const std::string_view user = cut_password(request.user_password);
  const std::string_view owner =
      cut_password(request.owner_password ? *request.owner_password : request.user_password);
  ProtectionSettings settings;
  settings.password = owner;
  foundation::fill_random(settings.key);

  // Two salts of eight bytes each: one to check the password, one to unwrap the key.
  const auto make_entries = [&](std::string_view password, std::string_view extra) {
    const std::string salts = random_bytes(16);
    const std::string_view check = std::string_view(salts).substr(0, 8);
    const std::string_view wrap = std::string_view(salts).substr(8);
    return std::pair(std::string(view_of(password_hash(6, password, check, extra))) + salts,
                     wrap_file_key(password_hash(6, password, wrap, extra), settings.key));
  };
  const auto [u, ue] = make_entries(user, "");
  const auto [o, oe] = make_entries(owner, u);

  const int32_t permissions = settings.permissions = permission_bits(request);
  std::string block;
  for (int shift = 0; shift < 32; shift += 8)
    block += static_cast<char>(static_cast<uint32_t>(permissions) >> shift);
  block += "\xFF\xFF\xFF\xFFTadb" + random_bytes(4);

  settings.dictionary_text = fmt::format(
      "<< /Filter /Standard /V 5 /R 6 /Length 256 /CF << /StdCF << /Type /CryptFilter /AuthEvent "
      "/DocOpen /CFM /AESV3 /Length 32 >> >> /StmF /StdCF /StrF /StdCF /O {} /U {} /OE {} /UE {} "
      "/P {} /Perms {} /EncryptMetadata true >>",
      hex_string(o), hex_string(u), hex_string(oe), hex_string(ue), permissions,
      hex_string(encrypt_permissions(settings.key, block)));
  return settings;
}

std::unique_ptr<ObjectEncryptor> new_protection(ProtectionSettings settings) {
  return std::make_unique<PasswordProtection>(std::move(settings));
}

Result<std::unique_ptr<ObjectEncryptor>, pdf::ReadError> existing_protection(
    const pdf::Reader& reader) {
  if (!reader.is_encrypted()) return nullptr;
  if (!reader.security().is_encrypted())
    return Err(pdf::ReadError{.kind = pdf::ReadError::Kind::Password,
                              .problem = "the document is password protected"});
  // A damaged file may have lost it since it was opened. Without it nobody could read the new one.
  if (!reader.resolve(reader.trailer(), "Encrypt").dictionary())
    return Err(pdf::ReadError{.problem = "the protection cannot be read"});
  const auto text_of_entry = [&](std::string_view key) -> std::optional<std::string> {
    const pdf::DictEntry* entry = reader.trailer().find(key);
    if (!entry) return std::nullopt;
    const std::string text =
        Inliner(reader).text(reader.trailer_source(), entry->value, entry->value_span());
    pdf::parse::Cursor cursor{text};
    return pdf::parse::parse_value(cursor) ? text : pdf::write::write_value(entry->value);
  };
  // The key was made with the identifier that the file has, or with none: a new one would lock
  // everybody out.
  const pdf::Object id = reader.resolve(reader.trailer(), "ID");
  const bool has_id = id.array() && !id.array()->empty() && id.array()->front().value.string();
  return std::make_unique<ExistingProtection>(
      reader.security(),
      as_understood(text_of_entry("Encrypt").value_or("<< >>"), reader.security()),
      has_id ? text_of_entry("ID") : std::optional<std::string>("[<> <>]"));
}

Result<std::unique_ptr<ObjectEncryptor>, pdf::ReadError> choose_security(
    const ProtectionChange& change, const pdf::Reader& original) {
  if (const auto* settings = std::get_if<ProtectionSettings>(&change))
    return new_protection(*settings);
  if (std::holds_alternative<RemoveProtection>(change)) return nullptr;
  return existing_protection(original);
}

}  // namespace pdf_editor::security
