#include "pdf_engine/content/marks/recoloured_look.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/object_copy.h"
#include "pdf_engine/pdf/stream_filter.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/walk/lexer.h"

namespace pdf_editor::content::marks {

using lexer::Token;
using pdf::Dictionary;
using pdf::FetchedObject;
using pdf::Object;
using pdf::Reference;
using pdf::SourceBytes;
using pdf::edit::ByteEdit;
using pdf::update::IncrementalUpdate;

namespace {

constexpr int most_forms_in_forms = 6;

struct ColourOperator {
  std::string_view name;
  size_t operands;
  std::string_view rgb_name;
  bool fills = name[0] >= 'a';
};
constexpr ColourOperator colour_operators[] = {
    {"G", 1, "RG"},  {"g", 1, "rg"},  {"K", 4, "RG"},  {"k", 4, "rg"},    {"RG", 3, "RG"},
    {"rg", 3, "rg"}, {"SC", 3, "SC"}, {"sc", 3, "sc"}, {"SCN", 3, "SCN"}, {"scn", 3, "scn"}};

struct ColourChoice {
  const ColourOperator& chosen_by;
  Rgb colour;
  pdf::Span span;  ///< with its operands; of them alone where a pattern is named as well
  bool with_pattern = false;

  ByteEdit replaced_by(const Rgb& other) const {
    return {span.start, span.end,
            components(other) + (with_pattern ? "" : " " + std::string(chosen_by.rgb_name))};
  }
};

/// Calls `found(ColourChoice)` and `other(operator)`.
template <class Found, class Other>
void each_operator(const std::vector<Token>& tokens, const Found& found, const Other& other) {
  std::vector<double> numbers;
  size_t first = 0;
  for (size_t i = 0; i < tokens.size(); ++i) {
    const Token& token = tokens[i];
    if (token.kind == Token::Kind::Number) {
      if (numbers.empty()) first = i;
      numbers.push_back(token.number);
      continue;
    }
    if (token.kind == Token::Kind::Name && !numbers.empty()) continue;
    auto known = std::ranges::find(colour_operators, token.text, &ColourOperator::name);
    const size_t last = first + numbers.size();
    const bool with_pattern = last + 1 == i;
    if (token.kind == Token::Kind::Operator && known != std::end(colour_operators) &&
        numbers.size() == known->operands && (last == i || with_pattern))
      found(ColourChoice{*known,
                         *colour_of(numbers),
                         {tokens[first].span.start, tokens[with_pattern ? last - 1 : i].span.end},
                         with_pattern});
    else if (token.kind == Token::Kind::Operator)
      other(token);
    numbers.clear();
  }
}

/// Those of shown text; nothing: the one that was there before.
std::vector<std::optional<Rgb>> text_colours(const std::vector<Token>& tokens) {
  std::vector<std::optional<Rgb>> outer, found;
  std::optional<Rgb> now;
  each_operator(
      tokens,
      [&](const ColourChoice& it) {
        if (it.chosen_by.fills) now = it.colour;
      },
      [&](const Token& token) {
        if (token.text == "q") outer.push_back(now);
        if (token.text == "Q" && !outer.empty()) now = outer.back(), outer.pop_back();
        for (std::string_view shows : {"Tj", "TJ", "'", "\""})
          if (token.text == shows && std::ranges::find(found, now) == found.end())
            found.push_back(now);
      });
  return found;
}

/// What `colour` is to `old`, a tint or a shade of it, for `next`; nothing when it is neither.
std::optional<Rgb> same_shade(const Rgb& colour, const Rgb& old, const Rgb& next) {
  constexpr float least_tone = 0.2f, most_mixed = 0.85f;
  const auto [least, most] = std::ranges::minmax(old);
  if (most - least < least_tone) return std::nullopt;  // every grey would be one
  const auto mixed = [](const Rgb& from, float with, float share) {
    Rgb result;
    for (size_t i = 0; i < 3; ++i) result[i] = from[i] + share * (with - from[i]);
    return result;
  };
  for (float with : {1.f, 0.f}) {
    float along = 0, length = 0;
    for (size_t i = 0; i < 3; ++i) {
      along += (colour[i] - old[i]) * (with - old[i]);
      length += (with - old[i]) * (with - old[i]);
    }
    const float share = along / length;
    if (share > 0 && share < most_mixed && is_near(mixed(old, with, share), colour))
      return mixed(next, with, share);
  }
  return std::nullopt;
}

std::vector<ByteEdit> colour_edits(const std::vector<Token>& tokens, const OldColours& old,
                                   const Rgb& colour) {
  std::vector<ByteEdit> edits;
  std::vector<Rgb> replaced = old.colours;
  if (old.of_text) {
    replaced.clear();
    for (const auto& it : text_colours(tokens)) {
      if (it)
        replaced.push_back(*it);
      else
        edits.push_back({0, 0, components(colour) + " rg\n"});
    }
  }
  each_operator(
      tokens,
      [&](const ColourChoice& it) {
        if (old.of_text && !it.chosen_by.fills) return;
        for (const Rgb& other : replaced) {
          const auto next = is_near(it.colour, other) ? std::optional(colour)
                            : old.with_shades         ? same_shade(it.colour, other, colour)
                                                      : std::nullopt;
          if (next) return edits.push_back(it.replaced_by(*next));
        }
      },
      [](const Token&) {});
  return edits;
}

/// A dictionary with the object that its text stands in.
struct Held {
  std::shared_ptr<const FetchedObject> in;
  const Dictionary* it;
};

class LookWriter {
 public:
  LookWriter(const OldColours& old, const Rgb& colour, IncrementalUpdate& update)
      : old_(old), colour_(colour), update_(update) {}

  std::optional<Reference> write(FetchedObject look, int depth = 0) {
    if (look.malformed) return std::nullopt;
    auto content = reader_.stream_data(look);
    auto tokens = content ? lexer::tokenize(*content) : std::nullopt;
    if (!tokens) return std::nullopt;
    const auto object = std::make_shared<const FetchedObject>(std::move(look));
    const Held form{object, object->dictionary()};
    auto edits = colour_edits(*tokens, old_, colour_);
    const auto forms = depth < most_forms_in_forms ? drawn_forms(form, *tokens, depth) : Written();
    if (edits.empty() && forms.empty()) return std::nullopt;
    auto changed = pdf::edit::apply_edits(std::move(edits), *content, {0, content->size()});
    if (!changed) return std::nullopt;
    const Reference id = update_.new_object();
    // What cannot be read is copied as it stands.
    const auto resources = held(form, "Resources");
    const auto objects = resources ? held(*resources, "XObject") : std::nullopt;
    std::string entries =
        others(form, {"Filter", "Length", "DecodeParms", resources ? "Resources" : ""}, id);
    if (resources) entries += " /Resources <<" + others(*resources, {objects ? "XObject" : ""}, id);
    if (objects) entries += " /XObject <<" + others(*objects, {}, id, forms) + " >>";
    if (resources) entries += " >>";
    update_.add_stream(id, entries + " /Filter /FlateDecode",
                       SourceBytes::own(pdf::deflate(*changed)));
    return id;
  }

 private:
  /// New forms by the names that the old ones are drawn with.
  using Written = std::map<std::string, Reference>;

  std::optional<Held> held(const Held& owner, std::string_view key) const {
    const Object* value = owner.it->get(key);
    if (!value) return std::nullopt;
    if (const Dictionary* direct = value->dictionary()) return Held{owner.in, direct};
    if (!value->reference()) return std::nullopt;
    auto object = reader_.get_object(*value->reference());
    if (!object || !object->dictionary() || object->malformed) return std::nullopt;
    const auto in = std::make_shared<const FetchedObject>(std::move(*object));
    return Held{in, in->dictionary()};
  }

  Written drawn_forms(const Held& form, const std::vector<Token>& tokens, int depth) {
    Written written;
    const auto resources = held(form, "Resources");
    const auto objects = resources ? held(*resources, "XObject") : std::nullopt;
    for (size_t i = 1; objects && i < tokens.size(); ++i) {
      if (!tokens[i].is_operator("Do") || tokens[i - 1].kind != Token::Kind::Name) continue;
      const std::string& name = tokens[i - 1].text;
      const Object* drawn = written.contains(name) ? nullptr : objects->it->get(name);
      if (!drawn || !drawn->reference()) continue;
      if (auto id = write_drawn(*drawn->reference(), depth + 1)) written[name] = *id;
    }
    return written;
  }

  /// Forms may draw the same ones again and again, and even themselves.
  std::optional<Reference> write_drawn(Reference form, int depth) {
    const auto [known, is_new] = known_.try_emplace(form);
    if (!is_new) return known->second;
    auto object = reader_.get_object(form);
    if (object && object->is_stream &&
        reader_.resolve(*object->dictionary(), "Subtype").is_name("Form"))
      known->second = write(std::move(*object), depth);
    return known->second;
  }

  /// The entries of a dictionary, as they may stand in `target`.
  std::string others(const Held& from, std::initializer_list<std::string_view> without,
                     Reference target, const Written& instead = {}) const {
    std::string text;
    for (const pdf::DictEntry& entry : from.it->entries) {
      if (std::ranges::find(without, entry.key) != without.end()) continue;
      const auto changed = instead.find(entry.key);
      text += fmt::format(" /{} {}", entry.key,
                          changed != instead.end() ? pdf::write::write_reference(changed->second)
                                                   : pdf::text_for(reader_, *from.in, entry.value,
                                                                   entry.value_span(), target));
    }
    return text;
  }

  const OldColours& old_;
  const Rgb& colour_;
  IncrementalUpdate& update_;
  const pdf::Reader& reader_ = update_.reader();
  std::map<Reference, std::optional<Reference>> known_;  ///< the new ones of drawn forms
};

}  // namespace

bool is_near(const Rgb& a, const Rgb& b) {
  return std::ranges::equal(a, b, [](float x, float y) { return std::abs(x - y) <= 0.03f; });
}

std::string components(const Rgb& colour) {
  return fmt::format("{} {} {}", pdf::write::fmt_number(colour[0], 4),
                     pdf::write::fmt_number(colour[1], 4), pdf::write::fmt_number(colour[2], 4));
}

std::optional<Reference> recoloured_look(const Dictionary& annotation, const OldColours& old,
                                         const Rgb& colour, IncrementalUpdate& update) {
  auto look = normal_appearance(update.reader(), annotation);
  return look ? LookWriter(old, colour, update).write(std::move(*look)) : std::nullopt;
}

std::optional<Rgb> only_colour(const Dictionary& annotation, const pdf::Reader& reader) {
  const auto look = normal_appearance(reader, annotation);
  const auto content =
      look ? reader.stream_data(*look) : Result<SourceBytes, pdf::ReadError>(SourceBytes());
  const auto tokens = content ? lexer::tokenize(*content) : std::nullopt;
  std::vector<Rgb> found;
  if (tokens)
    each_operator(
        *tokens,
        [&](const ColourChoice& it) {
          if (std::ranges::none_of(found, [&](const Rgb& known) { return known == it.colour; }))
            found.push_back(it.colour);
        },
        [](const Token&) {});
  return found.size() == 1 ? std::optional(found[0]) : std::nullopt;
}

std::string with_text_colour(std::string_view default_appearance, const Rgb& colour) {
  const std::string added = components(colour) + " rg";
  auto tokens = lexer::tokenize(default_appearance);
  if (!tokens) return "/Helv 12 Tf " + added;
  std::vector<ByteEdit> edits;
  each_operator(
      *tokens, [&](const ColourChoice& it) { edits.push_back(it.replaced_by(colour)); },
      [](const Token&) {});
  const bool has_colour = !edits.empty();
  std::string text =
      pdf::edit::apply_edits(std::move(edits), default_appearance, {0, default_appearance.size()})
          .value();
  return has_colour ? text : text + (text.empty() ? "" : " ") + added;
}

}  // namespace pdf_editor::content::marks
