#include "pdf_engine/pdf/object_text.h"

#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::pdf {

ObjectText& ObjectText::literal(std::string_view text) {
  pieces_.emplace_back(std::string(text));
  return *this;
}

ObjectText& ObjectText::new_ref(size_t index) {
  pieces_.emplace_back(NewRef{index});
  return *this;
}

ObjectText& ObjectText::string(std::string_view bytes) {
  pieces_.emplace_back(String{std::string(bytes)});
  return *this;
}

ObjectText& ObjectText::text(std::string_view utf8) {
  return string(text_string(utf8));
}

ObjectText& ObjectText::append(const ObjectText& other) {
  pieces_.insert(pieces_.end(), other.pieces_.begin(), other.pieces_.end());
  return *this;
}

std::string ObjectText::render(const security::SecurityHandler& security, Reference id,
                               std::span<const Reference> new_objects) const {
  std::string text;
  for (const auto& piece : pieces_) {
    if (const auto* literal = std::get_if<std::string>(&piece))
      text += *literal;
    else if (const auto* reference = std::get_if<NewRef>(&piece))
      text += write::write_reference(
          reference->index < new_objects.size() ? new_objects[reference->index] : Reference{});
    else
      text += security::encrypt_string(security, id, std::get<String>(piece).bytes);
  }
  return text;
}

}  // namespace pdf_editor::pdf
