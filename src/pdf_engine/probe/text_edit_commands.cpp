/*
 * Changes the texts and pictures of a page from the command line, and lists them in the order by
 * which those changes number them. A change starts from the editable page that the engine reads,
 * finds its target there, and becomes an edit that the opened file applies. The "change" command
 * takes several steps in a row: each is parsed into named values and handled by the function for
 * new text, pictures or existing text. Numbers count from 1 outside and from 0 inside.
 */
#include <fmt/format.h>

#include "foundation/read_number.h"
#include "foundation/split.h"
#include "pdf_engine/content/marks/read_image.h"
#include "pdf_engine/probe/opened.h"
#include "pdf_engine/text_edit/edits.h"
#include "platform/read_file.h"

namespace pdf_editor::probe {
namespace {

using content::marks::Colour;
using text_edit::Alignment;

/// "text=3;bold=1;size=14;say=New words": what stands behind "say=" is the rest.
class Step {
 public:
  // Takes one field at a time off the front of the text. "bold=1;say=a;b" gives bold the value "1"
  // and say the value "a;b", because a field that starts with "say=" swallows everything left,
  // semicolons too.
  explicit Step(std::string_view text) {
    while (!text.empty()) {
      std::string_view field =
          text.starts_with("say=") ? std::exchange(text, {}) : foundation::take_until(text, ';');
      const std::string_view name = foundation::take_until(field, '=');
      // emplace keeps what is there, so the first of two fields with the same name counts.
      values_.emplace(name, field);
    }
  }

  bool has(std::string_view name) const { return values_.contains(name); }
  // A missing name and an empty value both give an empty string; has() tells them apart.
  std::string text(std::string_view name) const {
    return has(name) ? std::string(values_.find(name)->second) : "";
  }
  std::vector<float> numbers(std::string_view name) const {
    std::vector<float> numbers;
    for (const std::string_view piece : foundation::split(text(name), ','))
      numbers.push_back(foundation::read_number<float>(piece).value_or(0));
    // Filled up with zeros to at least two numbers, so that callers can take [0] and [1] without
    // asking. A single 5 becomes 5, 0, and longer lists keep their length.
    numbers.resize(std::max<size_t>(numbers.size(), 2));
    return numbers;
  }
  // Three answers: nothing when the name is absent, false for "0", and true for any other value,
  // even an empty one.
  std::optional<bool> flag(std::string_view name) const {
    return has(name) ? std::optional(text(name) != "0") : std::nullopt;
  }
  std::optional<Colour> colour() const {
    if (!has("colour")) return std::nullopt;
    // Six hexadecimal digits, two for each part: "ff8000" gives 255, 128 and 0, as each cast keeps
    // only the lowest eight bits. What cannot be read counts as 0, which is black.
    const auto value = foundation::read_number<uint32_t>(text("colour"), 16).value_or(0);
    return Colour{static_cast<uint8_t>(value >> 16), static_cast<uint8_t>(value >> 8),
                  static_cast<uint8_t>(value)};
  }
  std::optional<Alignment> alignment() const {
    if (!has("alignment")) return std::nullopt;
    // The number is the value of the enum. By the names in texts() below, 0 is left, 1 centre, 2
    // right and 3 justify.
    return static_cast<Alignment>(static_cast<int>(numbers("alignment")[0]));
  }

 private:
  std::map<std::string, std::string, std::less<>> values_;
};

/// By its number, or by what it says.
size_t find_text(const Step& step, const text_edit::EditablePage& page) {
  // A 0 would wrap to the largest size_t here, which the range check in change_text then refuses.
  if (!step.has("like")) return number(step.text("text")) - size_t{1};
  const auto letters = [](std::string text) {
    // Blanks and line breaks are left out on both sides, so that "New words" also finds a text
    // that is broken between the two words.
    std::erase_if(text, [](char c) { return c == ' ' || c == '\n'; });
    return text;
  };
  // The whole text has to agree, not a part of it, and the first that does is taken.
  for (size_t i = 0; i < page.texts().size(); ++i)
    if (letters(page.texts()[i].text) == letters(step.text("like"))) return i;
  stop("no text says only this: " + step.text("like"));
}

// Builds the wish for a text that exists. What the step does not name falls back to the old words,
// an empty optional or 0, so a step with only "bold=1" keeps the words as they are.
DocumentEdit change_text(const Step& step, PageKey key, const text_edit::EditablePage& page) {
  const size_t text = find_text(step, page);
  if (text >= page.texts().size()) stop("there is no such text");
  const text_edit::EditablePage::Text& it = page.texts()[text];
  const std::string& old = it.text;
  const std::vector<float> moved = step.numbers("moved");
  // As the window does it: who chooses what the text has anyway changes nothing.
  const auto unless = [](const auto& old, auto wished) {
    if (wished == old) wished.reset();
    return wished;
  };
  text_edit::TextWish wish{.text = text,
                           .new_text = step.has("say") ? step.text("say") : old,
                           .bold = unless(it.look.bold, step.flag("bold")),
                           .italic = unless(it.look.italic, step.flag("italic")),
                           .underline = unless(page.underlining(text).most, step.flag("underline")),
                           .family = step.text("family"),
                           .size = step.numbers("size")[0],
                           .colour = unless(it.colour, step.colour()),
                           .alignment = unless(it.alignment, step.alignment()),
                           .moved = {moved[0], moved[1]},
                           .may_overlap = step.has("over"),
                           .any_font = step.has("any")};
  if (step.has("generic"))
    wish.generic = static_cast<pdf::fonts::GenericClass>(step.numbers("generic")[0]);
  // Relative to the present size, and stronger than "size" when both are given: a text of 12 with
  // "larger=2" is to become 14.
  if (step.has("larger")) wish.size = page.texts()[text].size + step.numbers("larger")[0];
  if (step.has("width")) wish.width = step.numbers("width")[0];
  return text_edit::ChangeText{key, old, std::move(wish)};
}

// Places a new text with its corner at the two numbers of "add". The box has a width but no
// height, as a step cannot give one.
DocumentEdit add_text(const Step& step, PageKey key, const text_edit::EditablePage& page) {
  const std::vector<float> at = step.numbers("add");
  // A step without a size gives 0 here, which turns into 12 below.
  const float size = step.numbers("size")[0];
  return text_edit::AddText{
      .page = key,
      .text = step.text("say"),
      .box = {at[0], at[1], step.numbers("width")[0], 0},
      .size = size > 0 ? size : 12,
      .look = {.bold = step.flag("bold").value_or(false),
               .italic = step.flag("italic").value_or(false)},
      .family = step.has("family") ? page.family_key_of(step.text("family")) : "",
      .colour = step.colour().value_or(Colour()),
      .alignment = step.alignment().value_or(Alignment::Left),
      .underline = step.flag("underline").value_or(false)};
}

DocumentEdit change_picture(const Step& step, PageKey key, const text_edit::EditablePage& page) {
  // As with texts, a 0 would wrap to a huge index and be refused by the next line.
  const size_t picture = number(step.text("picture")) - size_t{1};
  if (picture >= page.pictures().size()) stop("there is no such picture");
  const Rect& box = page.pictures()[picture].box;
  // The old box goes along with the index in every case. What is added after it depends on the
  // step: a new image, a new box, or nothing when the picture is only removed.
  text_edit::ChangePicture change{
      .page = key, .picture = picture, .old_box = box, .remove = step.has("remove")};
  // A file goes before moving and scaling: with "file" in the step, "moved" and "scale" are not
  // looked at and new_box stays unset.
  if (step.has("file")) {
    auto image = content::marks::read_image(need(platform::read_file(step.text("file"))));
    if (!image) stop("this is no picture");
    change.image = std::make_shared<const content::marks::Image>(std::move(*image));
  } else if (!change.remove) {
    const std::vector<float> moved = step.numbers("moved");
    const float scale = step.has("scale") ? step.numbers("scale")[0] : 1;
    // Scaling keeps the corner where the move puts it. A box at 100, 50 of 60 by 40 with
    // "moved=10,0" and "scale=2" ends at 110, 50 with 120 by 80.
    change.new_box =
        Rect{box.x + moved[0], box.y + moved[1], box.width * scale, box.height * scale};
  }
  return change;
}

/// `anyway` is as the window does it when it is told twice: over what lies there, and in any font.
template <bool anyway>
int replace(const Arguments& arguments) {
  // One function serves two commands. The flag is a template parameter because the table holds
  // plain function pointers that take nothing but the arguments.
  Opened file(arguments);
  file.edit(text_edit::ReplaceWord{file.page(arguments.files[1]).key, arguments.files[2],
                                   arguments.files[3], anyway});
  file.save(arguments.files[4]);
  return 0;
}

/// In one of the texts that "texts" lists, and no other. The first is 1.
int retype(const Arguments& arguments) {
  Opened file(arguments);
  const PageKey key = file.page(arguments.files[1]).key;
  const auto page = need(text_edit::editable_page(file.engine, file.id(), key).wait());
  // A 0 wraps to an index past the end and is refused below.
  const size_t text = number(arguments.files[2]) - size_t{1};
  if (text >= page->texts().size()) stop("there is no such text");
  const std::string &before = page->texts()[text].text, &old = arguments.files[3];
  // Only the first place is changed: in "one two one", replacing "one" by "six" gives "six two
  // one". An empty OLD is found at 0, so NEW is put in front.
  const size_t at = before.find(old);
  if (at == before.npos) stop("the words are not there");
  // Works on a copy, since the edit also carries the text as it was before.
  std::string after = before;
  after.replace(at, old.size(), arguments.files[4]);
  file.edit(text_edit::ChangeText{key, before, {.text = text, .new_text = std::move(after)}});
  file.save(arguments.files[5]);
  return 0;
}

int texts(const Arguments& arguments) {
  Opened file(arguments);
  auto page = need(
      text_edit::editable_page(file.engine, file.id(), file.page(arguments.files[1]).key).wait());
  // In the order of the Alignment enum, whose value is the index below.
  constexpr std::string_view names[] = {"left", "centre", "right", "justify"};
  // Counts bytes, not letters, because it is given to substr.
  const size_t length = number(arguments.option("--length", "150"));
  for (const auto& text : page->texts()) {
    std::string shown = text.text;
    // Puts "|" for each line break so that a text fills one line of the output. The search may go
    // on from the same place, as "|" is not found again.
    for (size_t at = 0; (at = shown.find('\n', at)) != shown.npos;) shown.replace(at, 1, "|");
    // The four numbers are two opposite corners, not a corner and a size. The place of a line in
    // this list, counted from 1, is the number that "retype" and "text=" want.
    fmt::print("{:7} {:2} lines {:6.1f} {:6.1f} {:6.1f} {:6.1f} {}: {}\n",
               names[static_cast<size_t>(text.alignment)], text.lines, text.box.x, text.box.y,
               text.box.x + text.box.width, text.box.y + text.box.height, text.family,
               shown.substr(0, length));
  }
  return 0;
}

/// One change after another, as the window makes them.
int change(const Arguments& arguments) {
  Opened file(arguments);
  // The steps follow FILE, PAGE and OUT. Nothing is saved until all of them are done, so a step
  // that stops the program leaves OUT unwritten.
  for (size_t i = 3; i < arguments.files.size(); ++i) {
    const Step step(arguments.files[i]);
    if (step.has("undo")) {
      // An undo goes straight to the engine and not through file.edit, so the document that comes
      // back has to be stored here for the steps after it.
      file.document = need(file.engine.undo(file.id()).wait());
      continue;
    }
    const PageKey key = file.page(arguments.files[1]).key;
    // Read afresh for each step: an edit may change the number, the words or the box of what the
    // next step looks for.
    const auto page = need(text_edit::editable_page(file.engine, file.id(), key).wait());
    // "add" goes before "picture", and what names neither is a change of text. So a step with
    // "add" never alters a text that exists.
    file.edit(step.has("add")       ? add_text(step, key, *page)
              : step.has("picture") ? change_picture(step, key, *page)
                                    : change_text(step, key, *page));
  }
  file.save(arguments.files[2]);
  return 0;
}

int pictures(const Arguments& arguments) {
  Opened file(arguments);
  const PageKey key = file.page(arguments.files[1]).key;
  const auto page = need(text_edit::editable_page(file.engine, file.id(), key).wait());
  // The order is that of "picture=" in a step, where the first is 1.
  for (const auto& picture : page->pictures())
    fmt::print("{:.1f} {:.1f} {:.1f} x {:.1f}\n", picture.box.x, picture.box.y, picture.box.width,
               picture.box.height);
  return 0;
}

constexpr Command commands[] = {
    {"replace", "FILE PAGE OLD NEW OUT", 5, replace<false>},
    {"texts", "FILE PAGE [--length N]", 2, texts},
    {"type-over", "FILE PAGE OLD NEW OUT", 5, replace<true>},
    {"retype", "FILE PAGE TEXT OLD NEW OUT", 6, retype},
    {"change", "FILE PAGE OUT STEP…, such as \"text=3;bold=1;size=14;say=New words\"", 4, change,
     Command::any_number},
    {"pictures", "FILE PAGE", 2, pictures},
};

}  // namespace

std::span<const Command> text_edit_commands() {
  return commands;
}

}  // namespace pdf_editor::probe
