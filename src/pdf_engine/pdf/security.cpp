#include "pdf_engine/pdf/security.h"

#include <algorithm>

#include "foundation/fatal.h"
#include "foundation/random.h"
#include "pdf_engine/pdf/password_forms.h"
#include "pdf_engine/pdf/reader.h"
#include "pdf_engine/pdf/text_string.h"

namespace pdf_editor::security {
namespace {

using pdf::Dictionary;
using pdf::Object;
using pdf::ReadError;
using pdf::reader::Reader;

constexpr std::string_view password_padding(
    "\x28\xBF\x4E\x5E\x4E\x75\x8A\x41\x64\x00\x4E\x56\xFF\xFA\x01\x08"
    "\x2E\x2E\x00\xB6\xD0\x68\x3E\x80\x2F\x0C\xA9\xFE\x64\x53\x69\x7A",
    32);

std::string pad(std::string_view password) {
  std::string padded(password.substr(0, 32));
  return padded + std::string(password_padding.substr(0, 32 - padded.size()));
}

std::string xor_key(std::string key, int round) {
  for (char& byte : key) byte = static_cast<char>(byte ^ round);
  return key;
}

/// The numbers and strings of an /Encrypt dictionary up to revision 4.
struct LegacySettings {
  int64_t revision;
  std::string owner;    // /O
  std::string user;     // /U
  int32_t permissions;  // /P
  std::string file_id;  // the first string of /ID
  bool encrypt_metadata;
};

std::string file_key(const LegacySettings& settings, std::string_view padded, size_t length) {
  std::string input(padded);
  input += settings.owner.substr(0, 32);
  const auto permissions = static_cast<uint32_t>(settings.permissions);
  for (int shift = 0; shift < 32; shift += 8) input += static_cast<char>(permissions >> shift);
  input += settings.file_id;
  if (settings.revision >= 4 && !settings.encrypt_metadata) input += "\xFF\xFF\xFF\xFF";
  std::string key = md5(input);
  for (int i = 0; i < 50 && settings.revision >= 3; ++i) key = md5(key.substr(0, length));
  return key.substr(0, length);
}

bool opens(const LegacySettings& settings, const std::string& key) {
  if (settings.revision == 2) return rc4(key, password_padding) == settings.user.substr(0, 32);
  std::string check = rc4(key, md5(std::string(password_padding) + settings.file_id));
  for (int round = 1; round <= 19; ++round) check = rc4(xor_key(key, round), check);
  return check == settings.user.substr(0, 16);
}

/// The user password that /O hides behind the owner password.
std::string hidden_user_password(const LegacySettings& settings, std::string_view owner_password,
                                 size_t length) {
  std::string hash = md5(pad(owner_password));
  for (int i = 0; i < 50 && settings.revision >= 3; ++i) hash = md5(hash);
  const std::string key = hash.substr(0, length);
  std::string password = settings.owner.substr(0, 32);
  for (int round = settings.revision == 2 ? 0 : 19; round >= 0; --round)
    password = rc4(xor_key(key, round), password);
  return password;
}

struct Opened {
  std::string key;
  bool as_owner;
};

std::optional<Opened> open_legacy(const LegacySettings& settings, std::string_view password,
                                  size_t length) {
  if (std::string key = file_key(settings, pad(password), length); opens(settings, key))
    return Opened{std::move(key), false};
  const std::string user = hidden_user_password(settings, password, length);
  if (std::string key = file_key(settings, pad(user), length); opens(settings, key))
    return Opened{std::move(key), true};
  return std::nullopt;
}

class DictionaryReader {
 public:
  DictionaryReader(const Reader& reader, const Dictionary& entries)
      : reader_(reader), entries_(entries) {}

  Result<SecurityHandler, ReadError> read(std::string_view password) {
    auto opened = open(password);
    // Only the attachments are protected: all else is read and written without the password.
    const bool is_plain = handler_.string_method == CryptMethod::Identity &&
                          handler_.stream_method == CryptMethod::Identity;
    if (opened || opened.error().kind != ReadError::Kind::Password || !is_plain) return opened;
    handler_.key = "unknown";
    return handler_;
  }

 private:
  Result<SecurityHandler, ReadError> open(std::string_view password) {
    if (!value("Filter").is_name("Standard"))
      return fail(ReadError::Kind::Unsupported, "the file is protected in an unknown way");
    const int64_t version = value("V").integer().value_or(0);
    const auto revision = value("R").integer();
    if (!revision) return fail(ReadError::Kind::Damaged, "the protection has no revision");
    handler_.revision = *revision;
    handler_.permissions = static_cast<int32_t>(value("P").integer().value_or(-4));
    handler_.encrypt_metadata = value("EncryptMetadata").boolean().value_or(true);
    switch (version) {
      case 1:
      case 2:
        handler_.string_method = handler_.stream_method = CryptMethod::Rc4;
        break;
      case 4: {
        const auto strings = filter_method("StrF");
        const auto streams = filter_method("StmF");
        if (!strings || !streams)
          return fail(ReadError::Kind::Unsupported, "the file is protected in an unknown way");
        handler_.string_method = *strings;
        handler_.stream_method = *streams;
        break;
      }
      case 5:
        return read_aes256(password);
      default:
        return fail(ReadError::Kind::Unsupported, "the file is protected in an unknown way");
    }
    return read_legacy(version, password);
  }

  static std::unexpected<ReadError> fail(ReadError::Kind kind, std::string_view problem) {
    return Err(ReadError{kind, problem});
  }

  Object value(std::string_view key) const { return reader_.resolve(entries_, key); }

  std::optional<CryptMethod> filter_method(std::string_view key) const {
    const Object name = value(key);
    if (!name.name() || name.is_name("Identity")) return CryptMethod::Identity;
    const Object filters = value("CF");
    if (!filters.dictionary()) return std::nullopt;
    const Object filter = reader_.resolve(*filters.dictionary(), *name.name());
    if (!filter.dictionary()) return std::nullopt;
    const Object method = reader_.resolve(*filter.dictionary(), "CFM");
    if (method.is_name("V2")) return CryptMethod::Rc4;
    if (method.is_name("AESV2")) return CryptMethod::AesV2;
    if (method.is_name("AESV3")) return CryptMethod::AesV3;
    if (method.is_name("None")) return CryptMethod::Identity;
    return std::nullopt;
  }

  Result<SecurityHandler, ReadError> read_legacy(int64_t version, std::string_view password) {
    const Object owner = value("O");
    const Object user = value("U");
    if (!owner.string() || !user.string() || !value("P").integer())
      return fail(ReadError::Kind::Damaged, "the protection lacks /O, /U or /P");
    if (handler_.string_method == CryptMethod::AesV3 ||
        handler_.stream_method == CryptMethod::AesV3)
      return fail(ReadError::Kind::Unsupported, "the file is protected in an unknown way");
    LegacySettings settings{
        handler_.revision,        *owner.string(), *user.string(), handler_.permissions, {},
        handler_.encrypt_metadata};
    const Object id = reader_.resolve(reader_.trailer(), "ID");
    if (id.array() && !id.array()->empty()) {
      const Object first = reader_.resolve(id.array()->front().value);
      if (first.string()) settings.file_id = *first.string();
    }

    // Passwords are bytes here. Old programs wrote them in one byte for each character.
    std::vector<std::string> passwords = {std::string(password)};
    if (auto bytes = pdf::pdf_doc_encoding(password); bytes && *bytes != password)
      passwords.push_back(*bytes);
    // The usual length first; writers disagree on what a missing or odd /Length means.
    const int64_t bits = value("Length").integer().value_or(0);
    const size_t stated = bits >= 40 ? static_cast<size_t>(std::min<int64_t>(bits / 8, 16)) : 0;
    const size_t usual = version == 1 ? 5 : stated != 0 ? stated : version == 4 ? 16 : 5;
    const bool aes = handler_.string_method == CryptMethod::AesV2 ||
                     handler_.stream_method == CryptMethod::AesV2;
    for (const size_t length : {usual, size_t{16}, size_t{5}}) {
      // Shorter keys do not give AES the 16 bytes that it needs.
      if (aes && length < 11) continue;
      for (const std::string& bytes : passwords) {
        auto opened = open_legacy(settings, bytes, length);
        if (!opened) continue;
        handler_.key = std::move(opened->key);
        handler_.opened_as_owner = opened->as_owner;
        return handler_;
      }
    }
    return fail(ReadError::Kind::Password, "the password does not open the file");
  }

  Result<SecurityHandler, ReadError> read_aes256(std::string_view password) {
    const Object owner = value("O");
    const Object user = value("U");
    const Object owner_key = value("OE");
    const Object user_key = value("UE");
    const auto has = [](const Object& object, size_t length) {
      return object.string() && object.string()->size() >= length;
    };
    if (!has(owner, 48) || !has(user, 48) || !has(owner_key, 32) || !has(user_key, 32))
      return fail(ReadError::Kind::Damaged, "the protection lacks /O, /U, /OE or /UE");
    // Only a file that says so leaves strings or streams readable.
    const auto method = [&](std::string_view key) {
      return value(key).is_name("Identity") ? CryptMethod::Identity : CryptMethod::AesV3;
    };
    handler_.string_method = method("StrF");
    handler_.stream_method = method("StmF");

    for (const std::string& form : password_forms(password))
      if (open_aes256(form, *owner.string(), *user.string(), *owner_key.string(),
                      *user_key.string()))
        return handler_;
    return fail(ReadError::Kind::Password, "the password does not open the file");
  }

  bool open_aes256(std::string_view password, std::string_view owner_entry,
                   std::string_view user_entry, std::string_view owner_key,
                   std::string_view user_key) {
    user_entry = user_entry.substr(0, 48);
    const auto hash = [&](std::string_view entry, size_t salt, std::string_view extra) {
      return password_hash(handler_.revision, password, entry.substr(salt, 8), extra);
    };
    const auto matches = [](const Key256& key, std::string_view entry) {
      return std::equal(key.begin(), key.end(), entry.begin(),
                        [](uint8_t a, char b) { return a == static_cast<uint8_t>(b); });
    };
    Key256 key;
    if (matches(hash(owner_entry, 32, user_entry), owner_entry)) {
      key = unwrap_file_key(hash(owner_entry, 40, user_entry), owner_key);
      handler_.opened_as_owner = true;
    } else if (matches(hash(user_entry, 32, {}), user_entry)) {
      key = unwrap_file_key(hash(user_entry, 40, {}), user_key);
    } else {
      return false;
    }
    handler_.key.assign(key.begin(), key.end());
    return true;
  }

  const Reader& reader_;
  const Dictionary& entries_;
  SecurityHandler handler_;
};

std::string random_vector() {
  std::array<uint8_t, 16> bytes;
  foundation::fill_random(bytes);
  return {bytes.begin(), bytes.end()};
}

}  // namespace

Result<SecurityHandler, ReadError> read_encrypt_dictionary(const Reader& reader,
                                                           std::string_view password) {
  const Object* entry = reader.trailer().get("Encrypt");
  if (!entry || entry->is_null()) return SecurityHandler{};
  const Object value = reader.resolve(*entry);
  if (!value.dictionary())
    return Err(ReadError{ReadError::Kind::Damaged, "the protection cannot be read"});
  return DictionaryReader(reader, *value.dictionary()).read(password);
}

std::string encrypt_bytes(const SecurityHandler& handler, CryptMethod method, Reference id,
                          std::string_view plain) {
  switch (method) {
    case CryptMethod::Identity:
      break;
    case CryptMethod::Rc4:
      return rc4(object_key(handler.key, id, false), plain);
    case CryptMethod::AesV2:
      return aes_cbc_encrypt(object_key(handler.key, id, true), random_vector(), plain);
    case CryptMethod::AesV3:
      return aes_cbc_encrypt(handler.key, random_vector(), plain);
  }
  return std::string(plain);
}

std::string encrypt_string(const SecurityHandler& handler, Reference id, std::string_view plain) {
  return hex_string(encrypt_bytes(handler, handler.string_method, id, plain));
}

std::string encrypt_stream(const SecurityHandler& handler, Reference id, std::string_view plain) {
  return encrypt_bytes(handler, handler.stream_method, id, plain);
}

std::string decrypt_bytes(const SecurityHandler& handler, CryptMethod method, Reference id,
                          std::string_view encrypted) {
  switch (method) {
    case CryptMethod::Identity:
      break;
    case CryptMethod::Rc4:
      return rc4(object_key(handler.key, id, false), encrypted);
    case CryptMethod::AesV2:
      return aes_cbc_decrypt(object_key(handler.key, id, true), encrypted);
    case CryptMethod::AesV3:
      return aes_cbc_decrypt(handler.key, encrypted);
  }
  return std::string(encrypted);
}

bool is_signature_dictionary(const Dictionary& dictionary) {
  const Object* type = dictionary.get("Type");
  return dictionary.get("ByteRange") ||
         (type && (type->is_name("Sig") || type->is_name("DocTimeStamp")));
}

void decrypt_strings(const SecurityHandler& handler, Reference id, Object& value) {
  if (handler.string_method == CryptMethod::Identity) return;
  if (auto* string = std::get_if<Object::String>(&value.value())) {
    string->bytes = decrypt_bytes(handler, handler.string_method, id, string->bytes);
  } else if (auto* array = std::get_if<Object::Array>(&value.value())) {
    for (pdf::Spanned& element : array->elements) decrypt_strings(handler, id, element.value);
  } else if (auto* dictionary = std::get_if<Dictionary>(&value.value())) {
    const bool signature = is_signature_dictionary(*dictionary);
    for (pdf::DictEntry& entry : dictionary->entries)
      if (!signature || entry.key != "Contents") decrypt_strings(handler, id, entry.value);
  }
}

std::string hex_string(std::string_view bytes) {
  constexpr std::string_view digits = "0123456789ABCDEF";
  std::string text = "<";
  text.reserve(bytes.size() * 2 + 2);
  for (const char byte : bytes) {
    text += digits[static_cast<uint8_t>(byte) >> 4];
    text += digits[static_cast<uint8_t>(byte) & 15];
  }
  return text + ">";
}

}  // namespace pdf_editor::security
