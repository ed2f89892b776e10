#include <algorithm>
#include <cmath>

#include "foundation/ascii.h"
#include "foundation/trim.h"
#include "pdf_engine/forms/annotations.h"
#include "pdf_engine/forms/form_edits.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::forms {

using namespace engine;
using namespace pdf::acroform;
using foundation::trimmed;
using pdf::Object;
using pdf::ObjectText;
using pdf::Reference;
using Kind = EngineError::Kind;

namespace {

std::optional<Reference> reference_at(const pdf::Reader& reader, Reference id,
                                      std::string_view key) {
  auto object = reader.get_object(id);
  return object && object->dictionary() ? object->dictionary()->reference(key) : std::nullopt;
}

/// Takes a field out of the one above, which goes too when nothing is left below it.
void remove_from_form(FormEdits& edits, Reference id, std::optional<Reference> parent) {
  const pdf::Reader& reader = edits.objects().reader();
  for (int depth = 0; parent && depth < 64; ++depth) {
    auto above = reader.get_object(*parent);
    const Object* list = above && above->dictionary() ? above->dictionary()->get("Kids") : nullptr;
    auto kids = (list ? pdf::references_of(reader, *list) : std::nullopt)
                    .value_or(std::vector<Reference>{});
    std::erase(kids, id);
    if (!kids.empty()) {
      edits.objects().set(*parent, "Kids", pdf::write::write_references(kids));
      return;
    }
    id = *parent;
    parent = reference_at(reader, id, "Parent");
  }
  edits.form().remove_field(id);
}

/// A group must not go on naming a button that is gone.
void let_go_of_choice(FormEdits& edits, const FieldRecord& removed) {
  if (!removed.is_button() || removed.values != std::vector{removed.on_state}) return;
  bool is_left = false;
  for (const PlacedWidget* widget : edits.widgets_like(removed)) {
    if (widget->record.widget == removed.widget) continue;
    if (widget->record.on_state == removed.on_state) return;
    is_left = true;
  }
  if (is_left) edits.objects().set(removed.field, "V", pdf::write::write_name("Off"));
}

/// What stands behind the last point is a field's own name; before it are those above. A point that
/// ends a word, as in "No. 5", goes: names of fields have none.
std::string own_name(std::string_view typed) {
  auto is_in_word = [&](size_t i) {
    const auto byte = static_cast<unsigned char>(i < typed.size() ? typed[i] : ' ');
    return byte >= 0x80 || byte == '_' || foundation::is_digit(byte) ||
           ((byte | 32) >= 'a' && (byte | 32) <= 'z');
  };
  std::string name;
  for (size_t i = 0; i < typed.size(); ++i)
    if (typed[i] != '.')
      name += typed[i];
    else if (is_in_word(i + 1))
      name.clear();
  return std::string(trimmed(name));
}

/// One change of the field that a widget belongs to. Answers false when it would change nothing.
class FieldChanger {
 public:
  FieldChanger(FormEdits& edits, PlacedWidget& named)
      : edits_(edits), named_(named), widgets_(edits.widgets_like(named.record)) {}

  bool operator()(const Rename& change) {
    const std::string& old = record().name;
    const std::string name = own_name(change.name);
    if (name.empty() || name == std::string_view(old).substr(old.rfind('.') + 1)) return false;
    set("T", ObjectText().text(name));
    return true;
  }
  bool operator()(const SetTooltip& change) {
    return set_text("TU", change.text, record().tooltip);
  }
  bool operator()(const SetDefaultValue& change) {
    return set_text("DV", change.text, record().default_value);
  }

  bool operator()(const SetOptions& change) {
    if (record().kind != FieldKind::Choice) return false;
    std::vector<FieldOption> options;
    for (const std::string& option : change.options)
      if (std::string text(trimmed(option)); !text.empty()) {
        // An option that stays keeps what it exports.
        auto known = std::ranges::find(record().options, text, &FieldOption::shown);
        options.push_back(known == record().options.end() ? FieldOption{text, text} : *known);
      }
    if (options == record().options) return false;
    set("Opt", option_list(options));
    for (PlacedWidget* widget : widgets_) widget->record.options = options;
    redraw();
    return true;
  }

  bool operator()(const SetFlag& change) {
    const FieldRecord& field = record();
    if (field.has(change.flag) == change.on) return false;
    if (change.flag == Multiline || change.flag == Comb) {
      if (field.kind != FieldKind::Text) return false;
      if (change.flag == Comb && change.on && (!field.max_length || field.has(Multiline)))
        return false;
    }
    set_flags(change.on ? field.flags | change.flag : field.flags & ~change.flag);
    if (change.flag == Multiline || change.flag == Comb) redraw();
    return true;
  }

  bool operator()(const SetMaxLength& change) {
    auto length = change.length.value_or(0) > 0 ? change.length : std::nullopt;
    if (record().kind != FieldKind::Text || length == record().max_length) return false;
    if (length)
      set("MaxLen", std::to_string(*length));
    else
      remove("MaxLen", "0");
    for (PlacedWidget* widget : widgets_) widget->record.max_length = length;
    if (!length && record().has(Comb)) set_flags(record().flags & ~uint32_t{Comb});
    if (record().has(Comb) || !length) redraw();
    return true;
  }

  bool operator()(const SetFontSize& change) {
    constexpr uint32_t largest = 300;
    return restyle([&](DefaultAppearance& text) {
      text.size = static_cast<float>(std::min(change.size, largest));
    });
  }
  bool operator()(const SetTextColour& change) {
    return restyle([&](DefaultAppearance& text) { text.colour = Colour::rgb(change.colour); });
  }

  bool operator()(const SetAlignment& change) {
    auto value = static_cast<int64_t>(change.alignment);
    if (!has_text() ||
        std::ranges::all_of(widgets_, [&](auto* w) { return w->record.alignment == value; }))
      return false;
    set_on_all("Q", std::to_string(value));
    for (PlacedWidget* widget : widgets_) widget->record.alignment = value;
    redraw();
    return true;
  }

  bool operator()(const SetTarget&) { return false; }

 private:
  const FieldRecord& record() const { return named_.record; }
  bool has_text() const {
    return record().kind == FieldKind::Text || record().kind == FieldKind::Choice;
  }

  void set(std::string_view key, const ObjectText& value) {
    edits_.objects().set(record().field, std::string(key), value);
  }
  /// What the field has from one above it goes on for the others: there it says `nothing`.
  void remove(std::string_view key, const ObjectText& nothing) {
    const Reference field = record().field;
    if (edits_.objects().update().raw_entry_text(field, key))
      edits_.objects().remove(field, std::string(key));
    else
      set(key, nothing);
  }
  /// Widgets may say otherwise than their field.
  void set_on_all(std::string_view key, const ObjectText& value) {
    set(key, value);
    for (PlacedWidget* widget : widgets_)
      edits_.objects().set(widget->record.widget, std::string(key), value);
  }
  bool set_text(std::string_view key, const std::string& wanted, const std::string& present) {
    std::string text(trimmed(wanted));
    if (text == present) return false;
    if (text.empty())
      remove(key, ObjectText().text(""));
    else
      set(key, ObjectText().text(text));
    return true;
  }
  void set_flags(uint32_t flags) {
    set("Ff", std::to_string(flags));
    for (PlacedWidget* widget : widgets_) widget->record.flags = flags;
  }

  template <class Change>
  bool restyle(Change change) {
    if (!has_text()) return false;
    bool is_changed = false;
    for (PlacedWidget* widget : widgets_) {
      auto text = DefaultAppearance::parse(widget->record.default_appearance);
      std::string before = text.write();
      change(text);
      std::string after = text.write();
      if (after == before) continue;
      is_changed = true;
      widget->record.default_appearance = after;
      edits_.objects().set(widget->record.widget, "DA", ObjectText().string(after));
      if (widget == &named_) set("DA", ObjectText().string(after));
    }
    if (is_changed) redraw();
    return is_changed;
  }

  void redraw() {
    if (has_text())
      for (PlacedWidget* widget : widgets_) edits_.draw(*widget, widget->record.values);
  }

  FormEdits& edits_;
  PlacedWidget& named_;
  std::vector<PlacedWidget*> widgets_;
};

}  // namespace

EditResult RemoveField::apply(EngineState& state, EngineDocument& document) const {
  auto edits = TRY(FormEdits::begin(document));
  ObjectEdits& objects = edits->objects();
  auto found = TRY(find_annotation(objects, widget));
  bool was_signed = false;
  if (PlacedWidget* placed = edits->find(widget)) {
    if (edits->is_locked(placed->record.name)) return Err(EngineError(Kind::NotApplicable));
    was_signed = placed->record.is_signed;
    let_go_of_choice(*edits, placed->record);
    auto parent = reference_at(objects.reader(), widget, "Parent");
    remove_from_form(*edits, widget, parent ? parent : placed->record.untold_parent);
  }
  std::vector<std::string> left;
  for (size_t i = 0; i < found.list.size(); ++i)
    if (i != found.index) left.push_back(found.list[i].text);
  set_annotations(objects, found.engine_page, left);
  edits->touch(found.engine_page);
  Edited edited = TRY(std::move(*edits).finish(state));
  edited.ends_signature = was_signed;
  return edited;
}

EditResult MoveField::apply(EngineState& state, EngineDocument& document) const {
  auto edits = TRY(FormEdits::begin(document));
  ObjectEdits& objects = edits->objects();
  auto found = TRY(find_annotation(objects, widget));
  auto box = TRY(page_box(objects, found.engine_page, this->box));
  PlacedWidget* placed = edits->find(widget);
  if (placed && edits->is_locked(placed->record.name)) return Err(EngineError(Kind::NotApplicable));
  objects.set(widget, "Rect", box_text(box));
  edits->touch(found.engine_page);
  if (placed) {
    // Text keeps its size; other appearances are stretched by whoever shows them.
    const pdf::Rect before = placed->record.box;
    placed->record.box = {box[0], box[1], box[2], box[3]};
    bool is_resized = std::abs(before.width() - placed->record.box.width()) > 0.01 ||
                      std::abs(before.height() - placed->record.box.height()) > 0.01;
    if (is_resized &&
        (placed->record.kind == FieldKind::Text || placed->record.kind == FieldKind::Choice))
      edits->draw(*placed, placed->record.values);
  }
  return std::move(*edits).finish(state);
}

EditResult ChangeField::apply(EngineState& state, EngineDocument& document) const {
  auto edits = TRY(FormEdits::begin(document));
  ObjectEdits& objects = edits->objects();
  if (const auto* link = std::get_if<SetTarget>(&change)) {
    auto found = TRY(find_annotation(objects, widget));
    auto target = TRY(link_entry(objects, document, link->target));
    objects.remove(widget, "A");
    objects.remove(widget, "Dest");
    objects.set(widget, target.key, target.value);
    edits->touch(found.engine_page);
    return std::move(*edits).finish(state);
  }
  PlacedWidget* placed = edits->find(widget);
  if (!placed) return Err(EngineError(Kind::PageChanged));
  if (edits->is_locked(placed->record.name) || !std::visit(FieldChanger(*edits, *placed), change))
    return Err(EngineError(Kind::NotApplicable));
  // Every change gives the pages a new revision: whoever knows the fields asks again.
  edits->touch(placed->engine_page);
  return std::move(*edits).finish(state);
}

}  // namespace pdf_editor::forms
