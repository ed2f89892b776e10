/*
 * Gathers from a widget's dictionary, its field and the form what is needed to draw it: colours,
 * border, rotation, font and format script. WidgetLook::read goes through all of it by way of the
 * helpers above it, while the free functions give one part each with the same helpers, so that
 * both agree. Fields that a broken or missing entry leaves unset keep the defaults of WidgetLook.
 */
#include "pdf_engine/acroform/widget_look.h"

#include <algorithm>
#include <cmath>

#include "pdf_engine/pdf/text_string.h"

namespace pdf_editor::pdf::acroform {
namespace {

std::optional<Colour> colour_of(const Reader& reader, const Dictionary& look,
                                std::string_view key) {
  const Object* value = look.get(key);
  auto numbers = value ? read_numbers(reader, *value) : std::nullopt;
  if (!numbers) return std::nullopt;
  return Colour::of(std::vector<float>(numbers->begin(), numbers->end()));
}

int quarter_turns(double degrees) {
  // Converting a NaN or an infinite number to int is undefined, and fmod brings the rest into the
  // range of int first.
  if (!std::isfinite(degrees)) return 0;
  int turned = static_cast<int>(std::fmod(degrees, 360));
  // Adding 360 lifts negative angles: -90 gives 270. Angles between quarters go down to the lower
  // one, so 100 gives 90.
  return (turned + 360) % 360 / 90 * 90;
}

/// Some widgets are turned by their appearance alone.
int rotation_of_appearance(const Reader& reader, const Dictionary& widget) {
  Object looks = reader.resolve(widget, "AP");
  // A check box may have a dictionary of states as its /N; that has no /Matrix, and the result is
  // 0.
  Object stream = looks.dictionary() ? reader.resolve(*looks.dictionary(), "N") : Object();
  const Object* value = stream.dictionary() ? stream.dictionary()->get("Matrix") : nullptr;
  auto matrix = value ? read_numbers(reader, *value) : std::nullopt;
  if (!matrix || matrix->size() != 6) return 0;
  double a = (*matrix)[0], b = (*matrix)[1];
  // The first two numbers are the cosine and sine of a turn: [0 1 -1 0 0 0] gives 90, [0 -1 1 0 0
  // 0] gives 270 and [-1 0 0 -1 0 0] gives 180.
  if (std::abs(b) > std::abs(a)) return b > 0 ? 90 : 270;
  return a < 0 ? 180 : 0;
}

void read_border(const Reader& reader, const Dictionary& widget, WidgetLook& look) {
  if (Object style = reader.resolve(widget, "MK"); style.dictionary())
    look.border = colour_of(reader, *style.dictionary(), "BC");
  // A border with a colour is 1 wide until /BS or /Border says otherwise. Without a colour a width
  // may still be set below, but margin() then gives 0.
  look.border_width = look.border ? 1 : 0;
  std::optional<double> width;
  if (Object style = reader.resolve(widget, "BS"); style.dictionary()) {
    width = reader.resolve(*style.dictionary(), "W").number();
    Object name = reader.resolve(*style.dictionary(), "S");
    // The first letter stands for the style, as in /D or /B; without a name the solid one stays.
    if (name.name() && !name.name()->empty()) look.border_style = name.name()->front();
  } else if (const Object* border = widget.get("Border")) {
    // /Border lists two corner radii and then the width, so [0 0 2] gives 2. It is read only where
    // /BS is no dictionary.
    if (auto numbers = read_numbers(reader, *border); numbers && numbers->size() >= 3)
      width = (*numbers)[2];
  }
  constexpr double widest = 12;
  if (width) look.border_width = static_cast<float>(std::clamp(*width, 0.0, widest));
}

/// /AA /F /JS of the widget or of its field.
std::string format_script_of(const Reader& reader, const FieldChain& chain) {
  // The nearest /AA counts as a whole: if the widget has one without /F, the /AA of its field is
  // not asked.
  Object actions = chain.value("AA");
  Object format = actions.dictionary() ? reader.resolve(*actions.dictionary(), "F") : Object();
  const Object* script = format.dictionary() ? format.dictionary()->get("JS") : nullptr;
  if (!script) return "";
  // The script may be a string or a stream. A reference to a stream is read here, and one to a
  // string goes on to the resolve below.
  if (script->reference())
    if (auto object = reader.get_object(*script->reference()); object && object->is_stream) {
      auto data = reader.stream_data(*object);
      return data ? decode_text_string(data->view()) : "";
    }
  Object text = reader.resolve(*script);
  return text.string() ? decode_text_string(*text.string()) : "";
}

Object font_in(const Reader& reader, const Object& resources, std::string_view name) {
  Object fonts =
      resources.dictionary() ? reader.resolve(*resources.dictionary(), "Font") : Object();
  const Object* font = fonts.dictionary() ? fonts.dictionary()->get(name) : nullptr;
  // The entry is returned as it stands, so a reference stays one; it is resolved only to see that
  // it leads to a dictionary.
  return font && reader.resolve(*font).dictionary() ? *font : Object();
}

Object font_of_form(const FormTree& tree, std::string_view name) {
  return tree.form() ? font_in(tree.reader(), tree.reader().resolve(*tree.form(), "DR"), name)
                     : Object();
}

/// What the form, the field or the present appearance calls `name`.
Object find_font(const FormTree& tree, const FieldChain& chain, const Dictionary& widget,
                 std::string_view name) {
  const Reader& reader = tree.reader();
  // The form's /DR comes first, then the nearest /DR of the chain, and last the resources of the
  // present appearance.
  Object font = font_of_form(tree, name);
  if (font.is_null()) font = font_in(reader, chain.value("DR"), name);
  if (!font.is_null()) return font;
  Object looks = reader.resolve(widget, "AP");
  Object stream = looks.dictionary() ? reader.resolve(*looks.dictionary(), "N") : Object();
  return stream.dictionary()
             ? font_in(reader, reader.resolve(*stream.dictionary(), "Resources"), name)
             : Object();
}

fonts::FontLook look_of(const Reader& reader, const Dictionary& font) {
  fonts::FontFacts facts;
  if (Object name = reader.resolve(font, "BaseFont"); name.name())
    facts.base_name = decode_name(*name.name());
  // The name alone decides for a standard font, and its descriptor is not read.
  if (auto standard = fonts::StandardFont::find(facts.base_name)) return standard->look;
  Object descendants = reader.resolve(font, "DescendantFonts");
  const auto* list = descendants.array();
  // A composite font has its descriptor in the font below it, a simple one in its own dictionary.
  auto inner =
      list && !list->empty() ? reader.resolve_dictionary(list->front().value) : std::nullopt;
  Object descriptor = reader.resolve(inner ? *inner : font, "FontDescriptor");
  if (const Dictionary* facts_of = descriptor.dictionary()) {
    facts.flags = static_cast<int>(reader.resolve(*facts_of, "Flags").integer().value_or(0));
    // -1 marks a weight that is not given, as 0 does for the flags above.
    facts.weight = static_cast<int>(reader.resolve(*facts_of, "FontWeight").number().value_or(-1));
    if (auto angle = reader.resolve(*facts_of, "ItalicAngle").number())
      facts.italic_angle = static_cast<int>(*angle);
  }
  return fonts::generic_look(facts);
}

fonts::FontLook look_of(const Reader& reader, const Object& font, std::string_view name) {
  auto dictionary = reader.resolve_dictionary(font);
  // Without a font dictionary the name from the default appearance has to do.
  return dictionary ? look_of(reader, *dictionary) : fonts::classify_font_name(name);
}

}  // namespace

fonts::FontLook font_look(const FormTree& tree, std::string_view name) {
  // There is no widget here, so only the form's /DR is searched.
  return look_of(tree.reader(), font_of_form(tree, name), name);
}

std::string format_script(const FormTree& tree, Reference widget) {
  const auto object = tree.reader().get_object(widget);
  if (!object || !object->dictionary()) return "";
  return format_script_of(tree.reader(), FieldChain(tree, widget, *object->dictionary()));
}

float border_margin(const Reader& reader, Reference widget) {
  // Only the border is read into this look, as margin() needs nothing else.
  WidgetLook look;
  const auto object = reader.get_object(widget);
  if (object && object->dictionary()) read_border(reader, *object->dictionary(), look);
  return look.margin();
}

WidgetLook WidgetLook::read(const FormTree& tree, const FieldRecord& record) {
  const Reader& reader = tree.reader();
  // A push button is centred whatever its record says. This is set before the widget is read, so
  // it holds even when there is no dictionary.
  WidgetLook look{.alignment = record.kind == FieldKind::PushButton ? 1 : record.alignment};
  auto object = reader.get_object(record.widget);
  if (!object || !object->dictionary()) return look;
  const Dictionary& widget = *object->dictionary();
  const FieldChain chain(tree, record.widget, widget);

  bool is_turned = false;
  if (Object style = reader.resolve(widget, "MK"); style.dictionary()) {
    look.background = colour_of(reader, *style.dictionary(), "BG");
    if (Object caption = reader.resolve(*style.dictionary(), "CA"); caption.string())
      look.caption = decode_text_string(*caption.string());
    // An /R that is a number, even 0, keeps the matrix of the appearance from being asked.
    if (auto degrees = reader.resolve(*style.dictionary(), "R").number())
      look.rotation = quarter_turns(*degrees), is_turned = true;
  }
  if (!is_turned) look.rotation = rotation_of_appearance(reader, widget);
  read_border(reader, widget, look);

  look.width = std::max(static_cast<float>(record.box.width()), 1.f);
  look.height = std::max(static_cast<float>(record.box.height()), 1.f);
  if (look.rotation % 180 != 0) std::swap(look.width, look.height);

  // The order matters: the parsed text names the font to be found, and the look is read from the
  // font found.
  look.text = DefaultAppearance::parse(record.default_appearance);
  look.form_font = find_font(tree, chain, widget, look.text.font);
  look.font = look_of(reader, look.form_font, look.text.font);
  look.format_script = format_script_of(reader, chain);
  // The clamp turns a negative index into 0 and keeps a huge one within uint32_t.
  look.top_index = static_cast<uint32_t>(
      std::clamp<int64_t>(chain.value("TI").integer().value_or(0), 0, 1'000'000));
  return look;
}

}  // namespace pdf_editor::pdf::acroform
