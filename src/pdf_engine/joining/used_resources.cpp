#include "pdf_engine/joining/used_resources.h"

#include <algorithm>
#include <array>
#include <string>
#include <unordered_set>

#include "pdf_engine/content/lexer.h"

namespace pdf_editor::joining {

using content::lexer::Token;
using pdf::DictEntry;
using pdf::Dictionary;
using pdf::Object;

namespace {

constexpr std::array<std::string_view, 7> named_kinds = {
    "ColorSpace", "ExtGState", "Font", "Pattern", "Properties", "Shading", "XObject"};

/// Forms and fonts without resources of their own use those of the page.
bool borrows_resources(const pdf::Reader& reader, std::string_view kind, const Object& resource) {
  if (kind != "XObject" && kind != "Font") return false;
  const Object value = reader.resolve(resource);
  const Dictionary* dictionary = value.dictionary();
  const Object* subtype = dictionary ? dictionary->get("Subtype") : nullptr;
  return subtype && (subtype->is_name("Form") || subtype->is_name("Type3")) &&
         !dictionary->find("Resources");
}

}  // namespace

std::optional<Dictionary> used_resources(const pdf::Reader& reader, const Object& resources,
                                         std::string_view content) {
  auto all = reader.resolve_dictionary(resources);
  const auto tokens = all ? content::lexer::tokenize(content) : std::nullopt;
  if (!tokens) return std::nullopt;
  std::unordered_set<std::string> names;
  bool has_inline_images = false;
  for (const Token& token : *tokens) {
    if (token.kind == Token::Kind::Name) names.insert(pdf::decode_name(token.text));
    has_inline_images |= token.kind == Token::Kind::InlineImage;
  }

  bool is_smaller = false;
  for (DictEntry& kind : all->entries) {
    if (std::ranges::find(named_kinds, kind.key) == named_kinds.end()) continue;
    // Colour spaces are also used without being named there: defaults, and those of inline images.
    if (kind.key == "ColorSpace" && has_inline_images) continue;
    auto entries = reader.resolve_dictionary(kind.value);
    if (!entries) continue;
    const size_t removed = std::erase_if(entries->entries, [&](const DictEntry& entry) {
      return !names.contains(pdf::decode_name(entry.key)) && !entry.key.starts_with("Default");
    });
    for (const DictEntry& entry : entries->entries)
      if (borrows_resources(reader, kind.key, entry.value)) return std::nullopt;
    if (removed == 0) continue;
    is_smaller = true;
    kind.value = Object(std::move(*entries));
  }
  return is_smaller ? std::move(all) : std::nullopt;
}

}  // namespace pdf_editor::joining
