/*
 * Adds one annotation to a page: a text field, a choice field, a check box, a radio button or a
 * link. AddField::apply finds the page, opens a FormEdits and works out a Place; FieldMaker then
 * picks the make() for the kind and writes the dictionary as PDF text. Fields are also entered in
 * the form, a radio button through the group above it, while a link only joins the page's
 * annotations. Last, apply lists the annotation on the page and finishes the edits; an error
 * before that returns without finishing.
 */
#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <set>

#include "foundation/trim.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/forms/annotations.h"
#include "pdf_engine/forms/form_edits.h"
#include "pdf_engine/pdf/object_copy.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::forms {

using namespace engine;
using namespace pdf::acroform;
using foundation::trimmed;
using pdf::ObjectText;
using pdf::Reference;
using pdf::write::write_reference;
using Kind = EngineError::Kind;

namespace {

// look() writes the same colour as /BC, so the two have to change together.
constexpr Colour line_colour{{0.56f, 0.56f, 0.58f}, 3};

/// Where and how a new widget stands.
struct Place {
  Reference page;
  pdf::Box box;
  int rotation;

  // The dictionary is left open here; its user adds further entries and the closing >>.
  std::string head() const {
    return fmt::format("<< /Type /Annot /Subtype /Widget /F 4 /P {} /Rect {} ",
                       write_reference(page), box_text(box));
  }
  std::string look(std::string_view sign = "") const {
    return fmt::format("/MK << /BC [0.56 0.56 0.58] /BG [1 1 1]{}{} >> /BS << /W 1 /S /S >> ",
                       sign.empty() ? "" : fmt::format(" /CA ({})", sign),
                       rotation ? fmt::format(" /R {}", rotation) : "");
  }
  WidgetLook widget_look() const {
    WidgetLook look{.width = static_cast<float>(box[2] - box[0]),
                    .height = static_cast<float>(box[3] - box[1]),
                    .rotation = rotation,
                    .background = Colour{{1, 1, 1}, 3},
                    .border = line_colour,
                    .border_width = 1};
    // At a quarter turn the sides change places: a box of 100 by 20 is laid out as 20 wide and 100
    // high.
    if (rotation % 180 != 0) std::swap(look.width, look.height);
    return look;
  }
};

class FieldMaker {
 public:
  FieldMaker(const AddField& field, const EngineDocument& document, FormEdits& edits,
             const Place& place)
      : field_(field), document_(document), edits_(edits), place_(place) {}

  Result<Reference, EngineError> make() {
    return std::visit([&](const auto& kind) { return make(kind); }, field_.kind);
  }

 private:
  using Made = Result<Reference, EngineError>;

  uint32_t flags() const {
    return (field_.read_only ? ReadOnly : 0u) | (field_.required ? Required : 0u);
  }
  ObjectText name() const { return ObjectText("/T ").text(trimmed(field_.name)).literal(" "); }
  ObjectText tooltip() const {
    const auto text = trimmed(field_.tooltip);
    return text.empty() ? ObjectText() : ObjectText("/TU ").text(text).literal(" ");
  }

  // A negative size becomes 0, which in PDF lets the viewer choose the size. A font that the form
  // does not have is ignored, and the default of DefaultAppearance stays.
  std::string default_appearance() const {
    DefaultAppearance text{.size = std::max(field_.font_size, 0.f),
                           .colour = Colour::rgb(field_.text_colour)};
    if (!field_.font.empty() && edits_.form().has_font(field_.font)) text.font = field_.font;
    return text.write();
  }

  // Closes the dictionary and enters it as a field of the form, so it only suits objects that are
  // field and widget in one.
  Made add(ObjectText text) {
    Reference id = edits_.objects().update().add_object(text.literal(">>"));
    edits_.form().add_field(id);
    return id;
  }

  /// What text fields and lists have in common, the appearance of the empty field included.
  ObjectText text_entries(FieldRecord record) {
    ObjectText text = name();
    text.literal("/DA ").string(default_appearance());
    // Left is PDF's default and is left out; the others go out as their enum number, which has to
    // match what /Q means by it.
    if (field_.alignment != FieldAlignment::Left)
      text.literal(fmt::format(" /Q {}", static_cast<int>(field_.alignment)));
    text.literal(" ").append(tooltip());
    return text.literal("/AP " + edits_.appearances().text(record, place_.widget_look(), {}) + " ");
  }

  Made make(const NewText& kind) {
    // Without a maximum the length is 0, and no /MaxLen is written. Comb needs a length to divide
    // the box into cells, and neither it nor Password goes with several lines.
    uint32_t length = field_.max_length.value_or(0), flags = this->flags();
    if (kind.multiline) flags |= Multiline;
    if (field_.password && !kind.multiline) flags |= Password;
    if (field_.comb && length > 0 && !kind.multiline) flags |= Comb;
    ObjectText text(place_.head() + "/FT /Tx ");
    if (flags) text.literal(fmt::format("/Ff {} ", flags));
    text.literal(place_.look());
    FieldRecord record{.kind = FieldKind::Text, .flags = flags};
    if (length > 0) record.max_length = length;
    text.append(text_entries(record));
    if (length > 0) text.literal(fmt::format("/MaxLen {} ", length));
    if (!field_.default_value.empty()) text.literal("/DV ").text(field_.default_value);
    return add(text);
  }

  Made make(const NewChoice& kind) {
    uint32_t flags = this->flags();
    if (!kind.is_list_box) flags |= Combo | (kind.takes_text ? FieldFlag::Edit : 0u);
    if (kind.takes_several) flags |= MultiSelect;
    FieldRecord record{.kind = FieldKind::Choice, .flags = flags};
    // An option is dropped when its shown text is blank. Otherwise only that text is trimmed: "
    // Red " that exports "r" becomes "Red" and still exports "r".
    for (const FieldOption& option : kind.options)
      if (std::string shown(trimmed(option.shown)); !shown.empty())
        record.options.push_back({option.exported, std::move(shown)});
    ObjectText text(place_.head() + fmt::format("/FT /Ch /Ff {} ", flags) + place_.look());
    text.append(text_entries(record)).literal("/Opt ").append(option_list(record.options));
    if (!field_.default_value.empty()) text.literal(" /DV ").text(field_.default_value);
    return add(text.literal(" "));
  }

  // The state names the appearance that means on, while /AS starts the button off. In
  // ZapfDingbats, 4 is a check mark and l a filled circle.
  std::string button_entries(FieldKind kind, const std::string& state) {
    FieldRecord record{.kind = kind, .on_state = state};
    return "/AS /Off " + place_.look(kind == FieldKind::CheckBox ? "4" : "l") + "/AP " +
           edits_.appearances().button(record, place_.widget_look()) + " ";
  }

  Made make(const NewCheckBox&) {
    ObjectText text(place_.head() + fmt::format("/FT /Btn /Ff {} /V /Off ", flags()) +
                    button_entries(FieldKind::CheckBox, "Yes"));
    return add(text.append(name()).append(tooltip()).literal("/DA ").string("/ZaDb 0 Tf 0 g"));
  }

  Made make(const NewRadioButton& kind) {
    auto& update = edits_.objects().update();
    // The button's number is reserved first because the group's /Kids and the button's /Parent
    // name each other.
    Reference button = update.new_object(), group;
    std::string state = "Choice1";
    if (kind.group) {
      PlacedWidget* other = edits_.find(*kind.group);
      if (!other || other->record.kind != FieldKind::RadioButton)
        return Err(EngineError(Kind::PageChanged));
      // The group has to exist before join can write its /Kids. Name and flags stay those of the
      // group; the ones in field_ are not used in this branch.
      group = group_of(other->record);
      state = join(other->record, group, button);
    } else {
      group = update.add_object(
          ObjectText(fmt::format("<< /FT /Btn /Ff {} /V /Off /Kids [{}] ",
                                 flags() | Radio | NoToggleToOff, write_reference(button)))
              .append(name())
              .literal("/DA ")
              .string("/ZaDb 0 Tf 0 g")
              .literal(" >>"));
      // Only the group is entered in the form; the button is reached through /Kids.
      edits_.form().add_field(group);
    }
    update.add_object(button, place_.head() + fmt::format("/Parent {} ", write_reference(group)) +
                                  button_entries(FieldKind::RadioButton, state) + ">>");
    return button;
  }

  /// The field above a button. One that is its own field gets a new one above it.
  Reference group_of(const FieldRecord& button) {
    if (button.field != button.widget) return button.field;
    ObjectEdits& objects = edits_.objects();
    auto widget = objects.reader().get_object(button.widget);
    Reference group = objects.update().new_object();
    ObjectText text("<<");
    // These entries belong to the field, so they move up and leave the widget. /Parent moves too,
    // which hangs the new group where the button hung.
    for (const char* key : {"FT", "Ff", "T", "TU", "V", "DV", "Opt", "Parent"})
      if (const pdf::DictEntry* entry = widget ? widget->dictionary()->find(key) : nullptr) {
        text.literal(fmt::format(
            " /{} {}", key,
            pdf::text_for(objects.reader(), *widget, entry->value, entry->value_span(), group)));
        objects.remove(button.widget, key);
      }
    objects.update().add_object(group, text.literal(" >>"));
    // Has to follow the loop, which removes the old /Parent.
    objects.set(button.widget, "Parent", write_reference(group));
    // widget was read before /Parent was set anew, and the old parent is what counts here: its
    // /Kids must name the group in place of the button. A field without a parent is replaced in
    // the form itself.
    const pdf::Object* above = widget ? widget->dictionary()->get("Parent") : nullptr;
    if (above && above->reference()) {
      auto kids = references_in(*above->reference(), "Kids");
      std::ranges::replace(kids, button.widget, group);
      objects.set(*above->reference(), "Kids", pdf::write::write_references(kids));
    } else {
      edits_.form().replace_field(button.widget, group);
    }
    return group;
  }

  std::vector<Reference> references_in(Reference owner, std::string_view key) const {
    const pdf::Reader& reader = edits_.objects().reader();
    auto object = reader.get_object(owner);
    const pdf::Object* list =
        object && object->dictionary() ? object->dictionary()->get(key) : nullptr;
    return (list ? pdf::references_of(reader, *list) : std::nullopt)
        .value_or(std::vector<Reference>{});
  }

  /// Puts one more button into a group and answers the name of its state.
  std::string join(const FieldRecord& other, Reference group, Reference button) {
    auto kids = references_in(group, "Kids");
    // A group fresh from group_of has no /Kids yet, so the button that was there before goes in
    // first.
    if (kids.empty()) kids.push_back(other.widget);
    auto exported = exported_values(group);
    std::string name;
    if (!exported.empty() && exported.size() == kids.size()) {
      // What each button exports stands in a list, and the states are named by the places there.
      auto place = static_cast<size_t>(std::ranges::find(kids, other.widget) - kids.begin());
      exported.push_back(place < exported.size() ? exported[place] : "()");
      edits_.objects().set(group, "Opt", fmt::format("[{}]", fmt::join(exported, " ")));
      // kids does not hold the new button yet, so its size is the next free place: after the
      // states 0, 1 and 2 comes 3.
      name = std::to_string(kids.size());
    } else {
      std::set<std::string> taken;
      for (const PlacedWidget* widget : edits_.widgets_like(other))
        taken.insert(widget->record.on_state);
      // The empty name forces the first round; with Choice1 and Choice2 taken, the loop ends at
      // Choice3.
      for (int i = 1; name.empty() || taken.contains(name); ++i) name = fmt::format("Choice{}", i);
    }
    kids.push_back(button);
    edits_.objects().set(group, "Kids", pdf::write::write_references(kids));
    return name;
  }

  std::vector<std::string> exported_values(Reference group) const {
    const pdf::Reader& reader = edits_.objects().reader();
    auto holder = reader.get_object(group);
    const pdf::Object* value =
        holder && holder->dictionary() ? holder->dictionary()->get("Opt") : nullptr;
    if (!value) return {};
    // A copy, because value points into holder, which may be replaced below. holder has to end up
    // as the object that the list stands in, since the spans of the elements are read together
    // with it.
    pdf::Object list = *value;
    if (value->reference()) {
      holder = reader.get_object(*value->reference());
      if (!holder) return {};
      list = holder->value;
    }
    std::vector<std::string> texts;
    if (list.array())
      for (const pdf::Spanned& element : *list.array())
        texts.push_back(pdf::text_for(reader, *holder, element.value, element.span, group));
    return texts;
  }

  Made make(const NewLink& kind) {
    auto target = TRY(link_entry(edits_.objects(), document_, kind.target));
    // Written without add(), which would enter the link as a field of the form.
    return edits_.objects().update().add_object(
        ObjectText(fmt::format("<< /Type /Annot /Subtype /Link /F 4 /P {} /Rect {} /Border [0 0 0] "
                               "/{} ",
                               write_reference(place_.page), box_text(place_.box), target.key))
            .append(target.value)
            .literal(" >>"));
  }

  const AddField& field_;
  const EngineDocument& document_;
  FormEdits& edits_;
  const Place& place_;
};

}  // namespace

EditResult AddField::apply(EngineState& state, EngineDocument& document) const {
  uint32_t position = TRY(page_positions(document.pages, {page_id})).front();
  uint32_t engine_page = (*document.pages)[position].engine_page;
  auto edits = TRY(FormEdits::begin(document));
  ObjectEdits& objects = edits->objects();
  const pdf::PageEntry& page = objects.pages().at(engine_page);
  // A remainder keeps its sign in C++, hence the + 4 and the second % 4: -90 gives -1, then 3, so
  // 270; 450 gives 5, then 1, so 90.
  const Place place{page.page, TRY(page_box(objects, engine_page, box)),
                    static_cast<int>((page.rotate.value_or(0) / 90 % 4 + 4) % 4 * 90)};
  const bool is_link = std::holds_alternative<NewLink>(kind);
  // Comes before the field is made, because default_appearance asks the form whether it has the
  // font.
  if (!is_link) edits->form().add_field_fonts();
  Reference annotation = TRY(FieldMaker(*this, document, *edits, place).make());

  std::vector<std::string> list;
  // The page's list is written anew as a whole, so the annotations already there are collected
  // first, and the new one goes last.
  for (const auto& listed : content::marks::page_annotations(objects.reader(), page.page))
    list.push_back(listed.text);
  list.push_back(write_reference(annotation));
  set_annotations(objects, engine_page, list);
  edits->touch(engine_page);
  return std::move(*edits).finish(state);
}

}  // namespace pdf_editor::forms
