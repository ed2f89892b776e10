#include "pdf_engine/acroform/field_record.h"

#include <algorithm>
#include <limits>

#include "pdf_engine/pdf/text_string.h"

namespace pdf_editor::pdf::acroform {
namespace {

/// The widget's dictionary, its field's and those above, and the form's.
class FieldChain {
 public:
  FieldChain(const Reader& reader, const FetchedObject& widget) : reader_(reader) {
    constexpr size_t highest = 64;
    levels_.push_back({widget.id, *widget.dictionary()});
    while (levels_.size() <= highest) {
      const Object* parent = levels_.back().dictionary.get("Parent");
      if (!parent || !parent->reference()) break;
      auto object = reader.get_object(*parent->reference());
      if (!object || !object->dictionary()) break;
      levels_.push_back({object->id, *object->dictionary()});
    }
    auto catalog = reader.catalog();
    if (catalog && catalog->dictionary())
      if (const Object* form = catalog->dictionary()->get("AcroForm"))
        form_ = reader.resolve_dictionary(*form);
  }

  /// From the nearest dictionary that has it.
  Object value(std::string_view key) const {
    for (const Level& level : levels_)
      if (level.dictionary.find(key)) return reader_.resolve(level.dictionary, key);
    return {};
  }
  Object value_or_form(std::string_view key) const {
    Object own = value(key);
    return own.is_null() && form_ ? reader_.resolve(*form_, key) : own;
  }

  Reference field() const {
    for (const Level& level : levels_)
      if (level.dictionary.find("T")) return level.id;
    return levels_.front().id;
  }
  std::string full_name() const {
    std::string name;
    for (const Level& level : levels_) {
      Object part = reader_.resolve(level.dictionary, "T");
      if (part.string())
        name = decode_text_string(*part.string()) + (name.empty() ? "" : "." + name);
    }
    return name;
  }

 private:
  struct Level {
    Reference id;
    Dictionary dictionary;
  };
  const Reader& reader_;
  std::vector<Level> levels_;
  std::optional<Dictionary> form_;
};

std::string text_of(const Object& value) {
  if (value.string()) return decode_text_string(*value.string());
  return value.name() ? decode_name(*value.name()) : "";
}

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
    if (!pair.empty()) options.push_back({pair.front(), pair.back()});
  }
  return options;
}

std::optional<FieldKind> kind_of(const Object& type, uint32_t flags) {
  if (type.is_name("Tx")) return FieldKind::Text;
  if (type.is_name("Ch")) return FieldKind::Choice;
  if (type.is_name("Sig")) return FieldKind::Signature;
  if (!type.is_name("Btn")) return std::nullopt;
  if (flags & Pushbutton) return FieldKind::PushButton;
  return flags & Radio ? FieldKind::RadioButton : FieldKind::CheckBox;
}

std::optional<std::string> on_state_of(const Reader& reader, const Dictionary& widget) {
  Object appearance = reader.resolve(widget, "AP");
  if (!appearance.dictionary()) return std::nullopt;
  const Object* normal = appearance.dictionary()->get("N");
  // One stream for all states is no state.
  if (!normal || (normal->reference() && [&] {
        auto object = reader.get_object(*normal->reference());
        return !object || object->is_stream;
      }()))
    return std::nullopt;
  auto states = reader.resolve_dictionary(*normal);
  if (!states) return std::nullopt;
  for (const DictEntry& state : states->entries)
    if (state.key != "Off") return decode_name(state.key);
  return "Yes";
}

}  // namespace

std::optional<FieldRecord> FieldRecord::read(const Reader& reader, Reference widget) {
  auto object = reader.get_object(widget);
  if (!object || !object->dictionary()) return std::nullopt;
  const Dictionary& own = *object->dictionary();
  const FieldChain chain(reader, *object);

  FieldRecord record{.widget = widget, .field = chain.field()};
  record.flags = static_cast<uint32_t>(chain.value("Ff").integer().value_or(0));
  auto kind = kind_of(chain.value("FT"), record.flags);
  if (!kind) return std::nullopt;
  record.kind = *kind;
  record.name = chain.full_name();
  record.values = texts_of(reader, chain.value("V"));
  record.default_value = text_of(chain.value("DV"));
  record.tooltip = text_of(chain.value("TU"));
  if (Object appearance = chain.value_or_form("DA"); appearance.string())
    record.default_appearance = *appearance.string();
  record.options = options_of(reader, chain.value("Opt"));
  if (auto length = chain.value("MaxLen").integer();
      length && *length >= 0 && *length <= std::numeric_limits<uint32_t>::max())
    record.max_length = static_cast<uint32_t>(*length);
  record.alignment = chain.value_or_form("Q").integer().value_or(0);
  if (const Object* rect = own.get("Rect"))
    if (auto box = read_box(reader, *rect))
      record.box = {std::min((*box)[0], (*box)[2]), std::min((*box)[1], (*box)[3]),
                    std::max((*box)[0], (*box)[2]), std::max((*box)[1], (*box)[3])};
  constexpr int64_t hidden_or_no_view = 2 | 32;
  record.hidden = reader.resolve(own, "F").integer().value_or(0) & hidden_or_no_view;
  record.on_state = on_state_of(reader, own);
  if (Object state = reader.resolve(own, "AS"); state.name())
    record.state = decode_name(*state.name());
  return record;
}

bool FieldRecord::is_checked() const {
  if (kind != FieldKind::CheckBox && kind != FieldKind::RadioButton) return false;
  if (!on_state) return false;
  if (state) return *state == *on_state;
  return !values.empty() && values.front() == *on_state;
}

}  // namespace pdf_editor::pdf::acroform
