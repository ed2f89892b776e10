/*
 * Changes a page's resources according to what its content names. used_resources drops entries
 * that are not named, and replaced_lost_fonts puts Helvetica where text uses a font that is not
 * there. Both work on a copy and answer nothing when the resources should stay as they are.
 * NameCollector also follows forms and Type 3 fonts that borrow the page's resources, since their
 * names count as used too.
 */
#include "pdf_engine/joining/used_resources.h"

#include <algorithm>
#include <array>
#include <map>
#include <string>
#include <unordered_set>

#include "pdf_engine/walk/lexer.h"

namespace pdf_editor::joining {

using content::lexer::Token;
using pdf::DictEntry;
using pdf::Dictionary;
using pdf::Object;

namespace {

// Only entries of these kinds are ever removed; whatever else is in the resources stays.
constexpr std::array<std::string_view, 7> named_kinds = {
    "ColorSpace", "ExtGState", "Font", "Pattern", "Properties", "Shading", "XObject"};

/// The names in the content, and in that of forms and fonts which have no resources of their own.
class NameCollector {
 public:
  NameCollector(const pdf::Reader& reader, const Dictionary& resources)
      : reader_(reader), resources_(resources) {}

  /// False when it cannot be told.
  bool add(std::string_view content) {
    const auto tokens = content::lexer::tokenize(content);
    if (!tokens) return false;
    for (const Token& token : *tokens) {
      has_inline_images |= token.kind == Token::Kind::InlineImage;
      // Every name counts, whatever operator it belongs to. A name that is no resource can at most
      // keep an entry that was not needed.
      if (token.kind != Token::Kind::Name) continue;
      const std::string name = pdf::decode_name(token.text);
      // A name is followed only the first time, so a form that draws itself does not recurse
      // forever.
      if (names.insert(name).second && !add_borrowers(name)) return false;
    }
    return true;
  }

  std::unordered_set<std::string> names;
  bool has_inline_images = false;

 private:
  bool add_borrowers(const std::string& name) {
    // The operator is not looked at, so a name may mean a form or a font, and both are searched.
    for (const char* kind : {"XObject", "Font"}) {
      const Object entries = reader_.resolve(resources_, kind);
      if (!entries.dictionary()) continue;
      for (const DictEntry& entry : entries.dictionary()->entries)
        if (pdf::decode_name(entry.key) == name && entry.value.reference() &&
            !add_borrower(*entry.value.reference()))
          return false;
    }
    return true;
  }

  bool add_borrower(pdf::Reference id) {
    const auto object = reader_.get_object(id);
    const Dictionary* dictionary = object ? object->dictionary() : nullptr;
    const Object* subtype = dictionary ? dictionary->get("Subtype") : nullptr;
    // With resources of its own it borrows nothing from the page. An object that cannot be read
    // has no names to add either.
    if (!subtype || dictionary->find("Resources")) return true;
    if (subtype->is_name("Form")) return add_stream(id);
    if (!subtype->is_name("Type3")) return true;
    // Each letter of a Type 3 font is a content stream, which may name resources like a page does.
    const Object letters = reader_.resolve(*dictionary, "CharProcs");
    return !letters.dictionary() ||
           std::ranges::all_of(letters.dictionary()->entries, [&](const DictEntry& letter) {
             return !letter.value.reference() || add_stream(*letter.value.reference());
           });
  }

  bool add_stream(pdf::Reference id) {
    const auto stream = reader_.get_object(id);
    if (!stream || !stream->is_stream) return true;
    const auto data = reader_.stream_data(*stream);
    // Unreadable data may name anything, so the answer is false and in the end nothing is removed.
    return data && add(*data);
  }

  const pdf::Reader& reader_;
  const Dictionary& resources_;
};

}  // namespace

std::optional<Dictionary> used_resources(const pdf::Reader& reader, const Object& resources,
                                         std::string_view content) {
  auto all = reader.resolve_dictionary(resources);
  if (!all) return std::nullopt;
  NameCollector used(reader, *all);
  if (!used.add(content)) return std::nullopt;
  bool is_smaller = false;
  for (DictEntry& kind : all->entries) {
    if (std::ranges::find(named_kinds, kind.key) == named_kinds.end()) continue;
    // Colour spaces are also used without being named there: defaults, and those of inline images.
    if (kind.key == "ColorSpace" && used.has_inline_images) continue;
    auto entries = reader.resolve_dictionary(kind.value);
    if (!entries) continue;
    // With F1, F2 and F3 in "Font" and only "/F1 12 Tf" in the content, two entries go. Keys are
    // decoded first, because the same name can be spelled with or without #xx codes.
    const size_t removed = std::erase_if(entries->entries, [&](const DictEntry& entry) {
      return !used.names.contains(pdf::decode_name(entry.key)) && !entry.key.starts_with("Default");
    });
    if (removed == 0) continue;
    is_smaller = true;
    // The shortened copy stands directly in the dictionary. An object that other pages may share
    // is not touched.
    kind.value = Object(std::move(*entries));
  }
  return is_smaller ? std::move(all) : std::nullopt;
}

std::optional<Dictionary> replaced_lost_fonts(const pdf::Reader& reader, const Object& resources,
                                              std::string_view content) {
  // Missing resources or fonts start out empty, so that a page without them can still get a
  // replacement.
  Dictionary all = reader.resolve_dictionary(resources).value_or(Dictionary{});
  Dictionary fonts = reader.resolve_dictionary(reader.resolve(all, "Font")).value_or(Dictionary{});
  const auto is_there = [&](std::string_view name) {
    return std::ranges::any_of(fonts.entries, [&](const DictEntry& font) {
      // An entry is not enough: if it leads to no dictionary, the font counts as lost.
      return pdf::decode_name(font.key) == name && reader.resolve_dictionary(font.value);
    });
  };
  struct Codes {
    // Gathered over all strings shown in one lost font: a single zero byte sets the first, a
    // single odd length clears the second.
    bool have_zeros = false, are_pairs = true;
  };
  std::map<std::string, Codes> lost;
  auto font = lost.end();
  std::string name;
  Token token;
  // The last name before "Tf" is the font, as in "/F1 12 Tf", and the strings that follow belong
  // to it. While `font` is at the end, no lost font is in use and strings are passed over. A font
  // chosen again goes on with its earlier entry.
  for (size_t position = 0; content::lexer::next_token(content, position, token);) {
    if (token.kind == Token::Kind::Name)
      name = token.text;
    else if (token.is_operator("Tf"))
      font = is_there(pdf::decode_name(name)) ? lost.end() : lost.try_emplace(name).first;
    else if (token.kind == Token::Kind::String && font != lost.end())
      font->second = {font->second.have_zeros || token.text.contains('\0'),
                      font->second.are_pairs && token.text.size() % 2 == 0};
  }
  // Letters of two bytes mean others in Helvetica.
  std::erase_if(lost, [](const auto& it) { return it.second.have_zeros && it.second.are_pairs; });
  if (lost.empty()) return std::nullopt;

  const auto replace = [](Dictionary& dictionary, std::string_view key, Object value) {
    // The old entry goes first, so that a font leading nowhere is not left beside its replacement
    // under the same key.
    std::erase_if(dictionary.entries, [&](const DictEntry& entry) { return entry.key == key; });
    dictionary.entries.push_back({std::string(key), std::move(value)});
  };
  Dictionary helvetica;
  for (const auto& [key, value] :
       {std::pair{"Type", "Font"}, std::pair{"Subtype", "Type1"},
        std::pair{"BaseFont", "Helvetica"}, std::pair{"Encoding", "WinAnsiEncoding"}})
    replace(helvetica, key, Object(Object::Name{value}));
  for (const auto& [key, _] : lost) replace(fonts, key, Object(helvetica));
  replace(all, "Font", Object(std::move(fonts)));
  return all;
}

}  // namespace pdf_editor::joining
