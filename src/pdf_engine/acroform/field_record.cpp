/*
 * Gathers what a form needs to know about one widget into a flat record. FieldRecord::read takes
 * type, flags, value and the like through a FieldChain, but place, visibility and looks from the
 * widget's own dictionary. The order counts: the flags settle the kind, the kind and the values
 * decide whether a check box is really a picture, and only what is still a button then gets its
 * states. is_checked works on the finished record. widgets_on finds the references that read can
 * be given.
 */
#include "pdf_engine/acroform/field_record.h"

#include <algorithm>
#include <limits>

#include "pdf_engine/pdf/text_string.h"

namespace pdf_editor::pdf::acroform {
namespace {

// Strings and names have different encodings, hence the two decoders. Any other object gives an
// empty text.
std::string text_of(const Object& value) {
  if (value.string()) return decode_text_string(*value.string());
  return value.name() ? decode_name(*value.name()) : "";
}

// A single text becomes a list of one. In an array, an element that is no text still takes its
// place as an empty one.
std::vector<std::string> texts_of(const Reader& reader, const Object& value) {
  std::vector<std::string> texts;
  if (const auto* list = value.array())
    for (const Spanned& element : *list) texts.push_back(text_of(reader.resolve(element.value)));
  else if (value.string() || value.name())
    texts.push_back(text_of(value));
  return texts;
}

std::vector<FieldOption> options_of(const Reader& reader, const Object& value) {
  std::vector<FieldOption> options;
  if (!value.array()) return options;
  for (const Spanned& element : *value.array()) {
    auto pair = texts_of(reader, reader.resolve(element.value));
    // An option is either a pair of exported and shown text or one text for both; for the latter,
    // front and back are the same element. An empty array is left out.
    if (!pair.empty()) options.push_back({pair.front(), pair.back()});
  }
  return options;
}

std::optional<FieldKind> kind_of(const Object& type, uint32_t flags) {
  if (type.is_name("Tx")) return FieldKind::Text;
  if (type.is_name("Ch")) return FieldKind::Choice;
  if (type.is_name("Sig")) return FieldKind::Signature;
  if (!type.is_name("Btn")) return std::nullopt;
  // Tested before Radio, so a field with both flags is a push button.
  if (flags & Pushbutton) return FieldKind::PushButton;
  return flags & Radio ? FieldKind::RadioButton : FieldKind::CheckBox;
}

/// A long text may be the data of a stream.
std::vector<std::string> values_of(const Reader& reader, const Object& value) {
  // The value must come here unresolved: the reference is what leads to the object and its stream.
  // A stream that can't be read counts as no value.
  if (value.reference())
    if (auto object = reader.get_object(*value.reference()); object && object->is_stream) {
      auto text = reader.stream_data(*object);
      return text ? std::vector{decode_text_string(text->view())} : std::vector<std::string>{};
    }
  return texts_of(reader, reader.resolve(value));
}

/// The first state other than off of the widget's appearance, or of the one while it is pressed.
std::optional<std::string> on_state_in(const Reader& reader, const Dictionary& appearance,
                                       std::string_view which) {
  const Object* looks = appearance.get(which);
  if (!looks) return std::nullopt;
  // One stream for all states is no state.
  if (looks->reference())
    if (auto object = reader.get_object(*looks->reference()); !object || object->is_stream)
      return std::nullopt;
  auto states = reader.resolve_dictionary(*looks);
  if (states)
    for (const DictEntry& state : states->entries)
      if (state.key != "Off") return decode_name(state.key);
  return std::nullopt;
}

/// Some documents have a picture that answers the mouse, and don't say that it is no check box: it
/// has one look, no state, and actions. A tick would take its place.
bool is_live_picture(const Reader& reader, const Dictionary& widget) {
  if (widget.find("AS") || (!widget.find("AA") && !widget.find("A"))) return false;
  const Object looks = reader.resolve(widget, "AP");
  const auto look = looks.dictionary() ? looks.dictionary()->reference("N") : std::nullopt;
  if (!look) return false;
  const auto object = reader.get_object(*look);
  return object && object->is_stream;
}

void read_states(const FormTree& tree, const Dictionary& widget, FieldRecord& record) {
  const Reader& reader = tree.reader();
  // Read before the appearances, as the name for "on" may have to come from it at the end.
  if (Object state = reader.resolve(widget, "AS"); state.name())
    record.state = decode_name(*state.name());
  Object appearance = reader.resolve(widget, "AP");
  if (appearance.dictionary()) {
    if (auto name = on_state_in(reader, *appearance.dictionary(), "N")) {
      record.on_state = *name;
      record.has_on_look = true;
      const Object states = reader.resolve(*appearance.dictionary(), "N");
      record.has_off_look = states.dictionary() && states.dictionary()->find("Off");
      return;
    }
    // The pressed look can tell the name, but there is still nothing to show for "on". has_on_look
    // stays false, and is_checked then goes by the value.
    if (auto name = on_state_in(reader, *appearance.dictionary(), "D")) {
      record.on_state = *name;
      return;
    }
  }
  // Nobody has named it yet. Each radio button of a field needs a name of its own.
  auto place = tree.place(record.widget);
  // A state that is set and is not off must be the one for "on". Failing that, a radio button
  // takes its index as its name, and "Yes" serves for the rest.
  if (record.state && *record.state != "Off")
    record.on_state = *record.state;
  else if (record.kind == FieldKind::RadioButton && place)
    record.on_state = std::to_string(place->index);
  else
    record.on_state = "Yes";
}

}  // namespace

std::optional<FieldRecord> FieldRecord::read(const FormTree& tree, Reference widget) {
  const Reader& reader = tree.reader();
  auto object = reader.get_object(widget);
  if (!object || !object->dictionary()) return std::nullopt;
  const Dictionary& own = *object->dictionary();
  const FieldChain chain(tree, widget, own);

  FieldRecord record{.widget = widget, .field = chain.field()};
  // Without /Ff no flag is set. kind_of needs the flags to tell the three kinds of button apart.
  record.flags = static_cast<uint32_t>(chain.value("Ff").integer().value_or(0));
  auto kind = kind_of(chain.value("FT"), record.flags);
  if (!kind) return std::nullopt;
  record.kind = *kind;
  record.name = chain.full_name();
  // Found but not resolved, as values_of has to see whether it is a reference to a stream.
  if (const Object* value = chain.find("V")) record.values = values_of(reader, *value);
  record.default_value = text_of(chain.value("DV"));
  record.tooltip = text_of(chain.value("TU"));
  if (Object appearance = chain.value_or_form("DA"); appearance.string())
    record.default_appearance = *appearance.string();
  record.options = options_of(reader, chain.value("Opt"));
  // Zero, negative and larger than 32 bits are all treated as no limit.
  if (auto length = chain.value("MaxLen").integer();
      length && *length > 0 && *length <= std::numeric_limits<uint32_t>::max())
    record.max_length = static_cast<uint32_t>(*length);
  record.alignment = chain.value_or_form("Q").integer().value_or(0);
  // A rectangle may name any two opposite corners. Sorted, 100 700 20 680 becomes 20 680 100 700,
  // with the lower left one first.
  if (const Object* rect = own.get("Rect"))
    if (auto box = read_box(reader, *rect))
      record.box = {std::min((*box)[0], (*box)[2]), std::min((*box)[1], (*box)[3]),
                    std::max((*box)[0], (*box)[2]), std::max((*box)[1], (*box)[3])};
  // Bits of the annotation's /F, not of the field's /Ff.
  constexpr int64_t hidden_or_no_view = 2 | 32;
  record.hidden = reader.resolve(own, "F").integer().value_or(0) & hidden_or_no_view;
  record.untold_parent = chain.untold_parent();
  if (Object looks = reader.resolve(own, "AP"); looks.dictionary())
    record.has_look = looks.dictionary()->find("N");
  // Needs the values read above, as a check box with a value is never taken for a picture. It must
  // also come before is_button below, so that a picture gets no states.
  if (record.kind == FieldKind::CheckBox && record.values.empty() && is_live_picture(reader, own))
    record.kind = FieldKind::PushButton;
  record.is_signed = record.kind == FieldKind::Signature && chain.value("V").dictionary();
  if (const Object actions = chain.value("AA"); actions.dictionary())
    record.is_calculated = actions.dictionary()->find("C");
  if (record.is_button()) read_states(tree, own, record);
  return record;
}

// The widget's own state goes before the field's value: with state "Off" and a look for "Yes", it
// is not checked even if the value is "Yes". The value decides only when there is no state or no
// look for "on".
bool FieldRecord::is_checked() const {
  if (!is_button()) return false;
  if (state && has_on_look) return *state == on_state;
  return !values.empty() && values.front() == on_state;
}

std::vector<Reference> widgets_on(const Reader& reader, Reference page) {
  const auto object = reader.get_object(page);
  const Object* list =
      object && object->dictionary() ? object->dictionary()->get("Annots") : nullptr;
  // No list, or one that can't be read, means no widgets.
  auto annotations = list ? references_of(reader, *list) : std::nullopt;
  if (!annotations) return {};
  std::erase_if(*annotations, [&](Reference id) {
    const auto annotation = reader.get_object(id);
    const Object* subtype =
        annotation && annotation->dictionary() ? annotation->dictionary()->get("Subtype") : nullptr;
    return !subtype || !subtype->is_name("Widget");
  });
  // The list lies inside an optional, so without the move it would be copied.
  return std::move(*annotations);
}

}  // namespace pdf_editor::pdf::acroform
