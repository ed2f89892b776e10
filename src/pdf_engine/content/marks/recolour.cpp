#include "pdf_engine/content/marks/recolour.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/content/lexer.h"
#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/object_copy.h"
#include "pdf_engine/pdf/stream_filter.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::content::marks {

using engine::EngineError;
using lexer::Token;
using pdf::Dictionary;
using pdf::ObjectText;
using pdf::Reference;
using pdf::SourceBytes;
using pdf::edit::ByteEdit;
using pdf::update::IncrementalUpdate;

namespace {

bool is_near(const Rgb& a, const Rgb& b) {
  return std::ranges::equal(a, b, [](float x, float y) { return std::abs(x - y) <= 0.03f; });
}

std::string components(const Rgb& colour) {
  return fmt::format("{} {} {}", pdf::write::fmt_number(colour[0], 4),
                     pdf::write::fmt_number(colour[1], 4), pdf::write::fmt_number(colour[2], 4));
}

struct ColourOperator {
  std::string_view name;
  size_t operands;
  std::string_view rgb_name;
};
constexpr ColourOperator colour_operators[] = {
    {"G", 1, "RG"},  {"g", 1, "rg"},  {"K", 4, "RG"},  {"k", 4, "rg"},    {"RG", 3, "RG"},
    {"rg", 3, "rg"}, {"SC", 3, "SC"}, {"sc", 3, "sc"}, {"SCN", 3, "SCN"}, {"scn", 3, "scn"}};

/// Calls `replace(colour)` for each operator that sets one, and puts the new one there when it says
/// so.
template <class Replace>
std::vector<ByteEdit> colour_edits(const std::vector<Token>& tokens, const Rgb& colour,
                                   const Replace& replace) {
  std::vector<ByteEdit> edits;
  std::vector<double> numbers;
  for (size_t i = 0; i < tokens.size(); ++i) {
    const Token& token = tokens[i];
    if (token.kind == Token::Kind::Number) {
      numbers.push_back(token.number);
      continue;
    }
    auto known = std::ranges::find(colour_operators, token.text, &ColourOperator::name);
    if (token.kind == Token::Kind::Operator && known != std::end(colour_operators) &&
        numbers.size() == known->operands && replace(*colour_of(numbers)))
      edits.push_back({tokens[i - known->operands].span.start, token.span.end,
                       components(colour) + " " + std::string(known->rgb_name)});
    numbers.clear();
  }
  return edits;
}

/// The normal appearance with other colours, as a new object.
std::optional<Reference> recolour_appearance(const Dictionary& annotation,
                                             const std::vector<Rgb>& old, const Rgb& colour,
                                             IncrementalUpdate& update) {
  const pdf::Reader& reader = update.reader();
  auto appearance = normal_appearance(reader, annotation);
  if (!appearance) return std::nullopt;
  auto content = reader.stream_data(*appearance);
  auto changed = content ? replace_colours(*content, old, colour) : std::nullopt;
  if (!changed) return std::nullopt;
  Reference id = update.new_object();
  std::string entries;
  for (const pdf::DictEntry& entry : appearance->dictionary()->entries)
    if (entry.key != "Filter" && entry.key != "Length" && entry.key != "DecodeParms")
      entries +=
          fmt::format("/{} {} ", entry.key,
                      pdf::text_for(reader, *appearance, entry.value, entry.value_span(), id));
  update.add_stream(id, entries + "/Filter /FlateDecode", SourceBytes::own(pdf::deflate(*changed)));
  return id;
}

}  // namespace

std::optional<std::string> replace_colours(std::string_view content, const std::vector<Rgb>& old,
                                           const Rgb& colour) {
  auto tokens = lexer::tokenize(content);
  if (!tokens) return std::nullopt;
  auto edits = colour_edits(*tokens, colour, [&](const Rgb& present) {
    return std::ranges::any_of(old, [&](const Rgb& other) { return is_near(present, other); });
  });
  if (edits.empty()) return std::nullopt;
  return pdf::edit::apply_edits(std::move(edits), content, {0, content.size()});
}

std::string with_text_colour(std::string_view default_appearance, const Rgb& colour) {
  std::string added = components(colour) + " rg";
  auto tokens = lexer::tokenize(default_appearance);
  if (!tokens) return "/Helv 12 Tf " + added;
  std::vector<ByteEdit> edits = colour_edits(*tokens, colour, [](const Rgb&) { return true; });
  pdf::Span whole{0, default_appearance.size()};
  std::string text = pdf::edit::apply_edits(edits, default_appearance, whole).value();
  return edits.empty() ? text + (text.empty() ? "" : " ") + added : text;
}

Result<Entries, EngineError> recoloured_entries(const Dictionary& annotation, Colour colour,
                                                const ShownPage& page, IncrementalUpdate& update) {
  const pdf::Reader& reader = update.reader();
  const EngineError refused(EngineError::Kind::NotApplicable);
  Rgb next = *colour_of({colour.red / 255., colour.green / 255., colour.blue / 255.});
  auto subtype = reader.resolve(annotation, "Subtype");
  auto c = read_colour(reader, annotation, "C"), ic = read_colour(reader, annotation, "IC");
  Entries entries;
  std::vector<Rgb> old;
  if (subtype.is_name("FreeText")) {
    auto value = reader.resolve(annotation, "DA");
    const std::string written = value.string() ? *value.string() : "/Helv 12 Tf 0 g";
    old.push_back(read_default_appearance(written).colour);
    // The text's colour; "C" is the box's, unless both are the same.
    if (c && is_near(*c, old[0])) entries.emplace_back("C", "[" + components(next) + "]");
    entries.emplace_back("DA", ObjectText().string(with_text_colour(written, next)));
  } else {
    if (c) old.push_back(*c);
    if (ic) old.push_back(*ic);
    entries.emplace_back("C", "[" + components(next) + "]");
    if (ic) entries.emplace_back("IC", "[" + components(next) + "]");
  }
  if (old.empty() ||
      std::ranges::all_of(old, [&](const Rgb& present) { return to_colour(present) == colour; }))
    return Err(refused);

  if (auto appearance = recolour_appearance(annotation, old, next, update)) {
    entries.emplace_back("AP",
                         fmt::format("<< /N {} >>", pdf::write::write_reference(*appearance)));
    return entries;
  }
  if (auto mark = read_annotation(reader, annotation, page))
    return annotation_entries(mark->shape, colour, page, update);
  if (!annotation.get("AP")) return entries;
  // Every program draws these by itself.
  constexpr std::string_view plain[] = {"Ink",      "Text",      "Square",    "Circle",
                                        "Squiggly", "Highlight", "Underline", "StrikeOut"};
  if (!subtype.name() || std::ranges::find(plain, *subtype.name()) == std::end(plain))
    return Err(refused);
  entries.emplace_back("AP", std::nullopt);
  return entries;
}

}  // namespace pdf_editor::content::marks
