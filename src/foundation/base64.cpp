/*
 * Converts between bytes and standard Base64 with libsodium, sizing each buffer beforehand and
 * cutting it to the real length.
 */
#include "foundation/base64.h"

#include <sodium/utils.h>

namespace foundation {

std::string to_base64(std::string_view bytes) {
  constexpr int form = sodium_base64_VARIANT_ORIGINAL;
  std::string text(sodium_base64_ENCODED_LEN(bytes.size(), form), '\0');
  sodium_bin2base64(text.data(), text.size(), reinterpret_cast<const uint8_t*>(bytes.data()),
                    bytes.size(), form);
  text.pop_back();  // a zero at the end
  return text;
}

std::optional<std::string> from_base64(std::string_view text) {
  // Four characters give at most three bytes; "QQ==" gives one, and the resize below drops the
  // other two.
  std::string bytes(text.size() / 4 * 3, '\0');
  size_t size = 0;
  const char* end = nullptr;
  // Given an end pointer, libsodium can succeed and stop early, so the end must be compared too.
  if (sodium_base642bin(reinterpret_cast<uint8_t*>(bytes.data()), bytes.size(), text.data(),
                        text.size(), nullptr, &size, &end, sodium_base64_VARIANT_ORIGINAL) != 0 ||
      end != text.data() + text.size())
    return std::nullopt;
  bytes.resize(size);
  return bytes;
}

}  // namespace foundation
