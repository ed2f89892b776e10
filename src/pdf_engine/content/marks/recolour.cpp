#include "pdf_engine/content/marks/recolour.h"

#include <fmt/format.h>

#include <algorithm>

#include "pdf_engine/content/marks/recoloured_look.h"
#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::content::marks {

using engine::EngineError;
using pdf::Dictionary;
using pdf::ObjectText;
using pdf::update::IncrementalUpdate;

namespace {

/// Rich text and its style name the text's colour as web pages do, and editors believe them.
std::string with_web_colour(std::string text, Colour colour) {
  constexpr std::string_view property = "color:";
  const std::string value =
      fmt::format("#{:02X}{:02X}{:02X}", colour.red, colour.green, colour.blue);
  for (size_t at = 0; (at = text.find(property, at)) != text.npos;) {
    const bool is_whole = at == 0 || text[at - 1] != '-';  // no "background-color"
    at += property.size();
    const size_t end = std::min(text.find_first_of(";\"' )", at), text.size());
    if (is_whole && end > at) text.replace(at, end - at, value);
  }
  return text;
}

/// The new appearance, if the old one shows its colour.
std::optional<std::string> recoloured(const Dictionary& annotation, const OldColours& old,
                                      const Rgb& next, IncrementalUpdate& update) {
  auto look = recoloured_look(annotation, old, next, update);
  if (!look)
    if (auto only = only_colour(annotation, update.reader()))
      look = recoloured_look(annotation, {.colours = {*only}}, next, update);
  if (!look) return std::nullopt;
  return fmt::format("<< /N {} >>", pdf::write::write_reference(*look));
}

/// The text's colour; "C" is the box's, unless both are the same.
Result<Entries, EngineError> recoloured_text(const Dictionary& annotation, Colour colour,
                                             const Rgb& next, const ShownPage& page,
                                             IncrementalUpdate& update) {
  const pdf::Reader& reader = update.reader();
  auto value = reader.resolve(annotation, "DA");
  const std::string written = value.string() ? *value.string() : "/Helv 12 Tf 0 g";
  const Rgb old = read_default_appearance(written).colour;
  Entries entries{{"DA", ObjectText().string(with_text_colour(written, next))}};
  if (auto box = read_colour(reader, annotation, "C"); box && is_near(*box, old))
    entries.emplace_back("C", "[" + components(next) + "]");
  for (const char* key : {"DS", "RC"})
    if (auto rich = reader.resolve(annotation, key); rich.string())
      entries.emplace_back(
          key, ObjectText().text(with_web_colour(pdf::decode_text_string(*rich.string()), colour)));
  if (auto look = recoloured(annotation, {.of_text = true}, next, update))
    return entries.emplace_back("AP", *look), entries;
  auto mark = read_annotation(reader, annotation, page);
  if (!mark || to_colour(old) == colour) return Err(EngineError(EngineError::Kind::NotApplicable));
  // A drawing without a text is nothing that could be written anew.
  if (annotation.get("AP") && std::get<TextBox>(mark->shape).text.empty()) return entries;
  return annotation_entries(mark->shape, colour, page, update);
}

}  // namespace

Result<Entries, EngineError> recoloured_entries(const Dictionary& annotation, Colour colour,
                                                const ShownPage& page, IncrementalUpdate& update) {
  const pdf::Reader& reader = update.reader();
  const EngineError refused(EngineError::Kind::NotApplicable);
  const Rgb next = *colour_of({colour.red / 255., colour.green / 255., colour.blue / 255.});
  const auto subtype = reader.resolve(annotation, "Subtype");
  if (subtype.is_name("FreeText")) return recoloured_text(annotation, colour, next, page, update);

  const auto inside = read_colour(reader, annotation, "IC");
  const auto border = read_colour(reader, annotation, "C");
  const auto old = border ? border : inside;
  if (!old || to_colour(*old) == colour) return Err(refused);
  const std::string written = "[" + components(next) + "]";
  Entries entries;
  if (border) entries.emplace_back("C", written);
  // What fills it has a colour of its own, unless both are the same.
  if (inside && is_near(*inside, *old)) entries.emplace_back("IC", written);
  // Icons play with their colour; in drawings another one is a choice.
  const OldColours replaced{.colours = {*old}, .with_shades = subtype.is_name("Text")};
  if (auto look = recoloured(annotation, replaced, next, update))
    return entries.emplace_back("AP", *look), entries;
  if (auto mark = read_annotation(reader, annotation, page))
    return annotation_entries(mark->shape, colour, page, update);
  if (!annotation.get("AP")) return entries;
  const auto box = pdf::read_box(reader, reader.resolve(annotation, "Rect"));
  // An icon made of pixels.
  if (subtype.is_name("Text") && box) {
    const Rect shown = page.to_shown(*box);
    const auto text = reader.resolve(annotation, "Contents");
    return annotation_entries(Note{text.string() ? text_of_annotation(*text.string()) : "",
                                   {shown.x + shown.width / 2, shown.y + shown.height / 2}},
                              colour, page, update);
  }
  // Every program draws these by itself.
  constexpr std::string_view plain[] = {"Ink",       "Square",    "Circle",   "Squiggly",
                                        "Highlight", "Underline", "StrikeOut"};
  if (!subtype.name() || std::ranges::find(plain, *subtype.name()) == std::end(plain))
    return Err(refused);
  entries.emplace_back("AP", std::nullopt);
  return entries;
}

}  // namespace pdf_editor::content::marks
