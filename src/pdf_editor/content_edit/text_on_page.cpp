#include "pdf_editor/content_edit/text_on_page.h"

#include <algorithm>
#include <cmath>

#include "foundation/trim.h"
#include "foundation/utf8.h"
#include "framework/app.h"
#include "pdf_editor/document/messages.h"
#include "pdf_engine/engine/boxes.h"
#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/fonts/composed_text.h"

namespace pdf_editor::content_edit {

using namespace framework;
using pdf::fonts::GenericClass;
using text_edit::Alignment;

namespace {

constexpr float new_size = 12, new_width = 120;

/// Letters and digits alone, in lower case: "Times New Roman" and "timesnewroman" are one family.
std::string folded(std::string_view name) {
  std::string key;
  for (char c : name)
    if (std::isalnum(static_cast<unsigned char>(c)) || c < 0)
      key += static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
  return key;
}

/// A text with boxes for the letters that cannot be written.
struct Boxed {
  std::string text;
  std::vector<size_t> places;  ///< of each of its bytes in what was typed, and of its end
};

bool lacks_letters(const engine::EngineError& error) {
  using Kind = engine::EngineError::Kind;
  return error.kind == Kind::NoFontForText || error.kind == Kind::JoinedLetters;
}

/// The words of what was typed that are others than before, as bytes.
std::pair<size_t, size_t> changed_words(std::string_view typed, std::string_view old) {
  const auto start = std::ranges::mismatch(typed, old).in1 - typed.begin();
  const auto rest = typed.substr(static_cast<size_t>(start));
  const auto same = std::mismatch(rest.rbegin(), rest.rend(), old.rbegin(), old.rend()).first;
  const size_t first = typed.find_last_of(" \n", static_cast<size_t>(start) - 1);
  const size_t end = typed.find_first_of(" \n", typed.size() - (same - rest.rbegin()));
  return {start == 0 || first == typed.npos ? 0 : first + 1, std::min(end, typed.size())};
}

/// `anew`: bytes whose letters would have to be joined again, also where the text has them.
Boxed with_boxes(std::string_view typed, std::string_view old, std::pair<size_t, size_t> anew) {
  const std::u32string known = foundation::to_utf32(old);
  const auto runs_otherwise = [&](char32_t letter, size_t place) {
    return (engine::is_read_leftwards(letter) || pdf::fonts::changes_in_word(letter)) &&
           (!known.contains(letter) || (anew.first <= place && place < anew.second));
  };
  const auto each_letter = [&](auto&& take) {
    for (std::string_view left = typed; !left.empty();) {
      const size_t place = typed.size() - left.size();
      take(foundation::take_character(left), place);
    }
  };
  // Or no font has them: it is one that is new and not Latin.
  constexpr char32_t behind_latin = 0x250;
  bool is_clear = false;
  each_letter([&](char32_t letter, size_t place) { is_clear |= runs_otherwise(letter, place); });
  Boxed boxed;
  each_letter([&](char32_t letter, size_t place) {
    const bool is_missing = is_clear ? runs_otherwise(letter, place)
                                     : letter >= behind_latin && !known.contains(letter);
    foundation::add_character(boxed.text, is_missing ? U'□' : letter);
    boxed.places.resize(boxed.text.size(), place);
  });
  boxed.places.push_back(typed.size());
  return boxed;
}

}  // namespace

Font built_in_font(const text_edit::FontLook& look) {
  static const SharedString families[] = {"Liberation Sans", "Liberation Serif", "Liberation Mono"};
  return {.family = families[static_cast<size_t>(look.generic)],
          .weight = look.bold ? 700.f : 400.f,
          .slant = look.italic ? FontSlant::Italic : FontSlant::Normal};
}

std::optional<PageItem> item_at(const EditablePage& page, Point at) {
  using Kind = PageItem::Kind;
  if (const auto text = page.text_at({at.x, at.y}))
    return PageItem{
        page.texts()[*text].lock == EditablePage::Text::Lock::None ? Kind::Text : Kind::LockedText,
        *text};
  // The one on top was drawn last.
  for (size_t i = page.pictures().size(); i-- > 0;)
    if (holds(page.pictures()[i].box, at, 0)) return PageItem{Kind::Picture, i};
  return std::nullopt;
}

TextOnPage::TextOnPage(engine::PageKey page, std::shared_ptr<EditablePage> content, size_t text)
    : page_(page), content_(std::move(content)) {
  wish_.text = text;
  wish_.new_text = old().text;
  underlining_ = content_->underlining(text);
}

TextOnPage::TextOnPage(engine::PageKey page, std::shared_ptr<EditablePage> content, Point start)
    : page_(page), content_(std::move(content)), is_new_(true) {
  new_text_.box = {start.x, start.y, new_width, 1.2f * new_size};
  new_text_.size = new_size;
  new_text_.leading = 1.2f * new_size;
}

text_edit::FontLook TextOnPage::look() const {
  text_edit::FontLook look = old().look;
  look.bold = wish_.bold.value_or(look.bold);
  look.italic = wish_.italic.value_or(look.italic);
  look.generic = wish_.generic.value_or(look.generic);
  return look;
}

std::string TextOnPage::family() const {
  if (wish_.generic) return "";
  return wish_.family.empty() ? old().family : wish_.family;
}

/// Nothing when it cannot be written like this.
std::vector<EditablePage::Drawn> TextOnPage::drawn() const {
  TextWish wish = wish_;
  wish.may_overlap = wish.any_font = true;
  auto new_text = added(text_.value_or(""));
  new_text.any_font = true;
  auto set = is_new() ? content_->set(new_text) : content_->set(wish);
  std::vector<EditablePage::Drawn> letters;
  if (set)
    for (EditablePage::Row& row : set->rows)
      std::ranges::move(row.drawn, std::back_inserter(letters));
  return letters;
}

bool TextOnPage::keeps_letters(const TextWish& wish) const {
  TextOnPage other = *this;
  other.wish_ = wish;
  const auto letters = drawn(), others = other.drawn();
  const auto is_same = [](const EditablePage::Drawn& a, const EditablePage::Drawn& b) {
    if (a.outline != b.outline) return false;
    return a.shape && b.shape ? a.shape->steps == b.shape->steps
                              : a.shape == b.shape && a.font == b.font && a.look == b.look;
  };
  return !letters.empty() && std::ranges::equal(letters, others, is_same);
}

Font TextOnPage::font() const {
  Font font = built_in_font(look());
  if (std::string wanted = folded(family()); !wanted.empty())
    for (const SharedString& installed : app().text_system().families())
      if (folded(installed) == wanted) font.family = installed;
  return font;
}

const TextOnPage::Rows& TextOnPage::rows(std::string_view text) {
  if (text_ == text) return rows_;
  text_ = text;
  ++revision_;
  if (set_rows(text)) return rows_;
  // Whoever types on has to see that, though the change is refused later.
  Boxed boxed = with_boxes(text, old().text, {});
  bool is_set = set_rows(boxed.text);
  if (!is_set) {
    boxed = with_boxes(text, old().text, changed_words(text, old().text));
    is_set = set_rows(boxed.text);
  }
  if (is_set)
    for (EditablePage::Row& row : rows_) {
      row.start = boxed.places[row.start], row.end = boxed.places[row.end];
      for (auto& letter : row.letters) letter.start = boxed.places[letter.start];
    }
  if (!is_new()) wish_.new_text = text;
  return rows_;
}

/// What is wished without what the text has anyway: who chooses that again changes nothing.
TextWish TextOnPage::news() const {
  TextWish wish = wish_;
  if (wish.size > 0 && std::abs(wish.size - old().size) <= 0.01f) wish.size = 0;
  if (std::abs(wish.moved.x) + std::abs(wish.moved.y) <= 0.01f) wish.moved = {};
  auto forget_if = [](auto& wished, const auto& old) {
    if (wished == old) wished.reset();
  };
  forget_if(wish.bold, old().look.bold);
  forget_if(wish.italic, old().look.italic);
  forget_if(wish.underline, underlining_.most);
  forget_if(wish.colour, old().colour);
  forget_if(wish.alignment, old().alignment);
  return wish;
}

/// False if there are letters that cannot be written: then the rows stay as they were.
bool TextOnPage::set_rows(std::string_view text) {
  if (is_new()) return set_new_text(text);
  wish_.new_text = text;
  TextWish wish = news();
  wish.may_overlap = wish.any_font = false;
  auto set = content_->set(wish);
  overlaps_ = false;
  unlike_.clear();
  using Kind = engine::EngineError::Kind;
  if (!set && set.error().kind == Kind::NoLikeFont) {
    unlike_ = set.error().text;
    wish.any_font = true;
    set = content_->set(wish);
  }
  if (!set && set.error().kind == Kind::TextWouldMoveOthers) {
    wish.may_overlap = true;
    set = content_->set(wish);
    overlaps_ = set.has_value();
    covers_text_below_ = set && set->covers_text_below;
  }
  if (!set) return !lacks_letters(set.error());
  rows_ = std::move(set->rows), rules_ = std::move(set->rules);
  return true;
}

SharedString TextOnPage::warning() const {
  SharedString text;
  if (overlaps_)
    text = tr(is_new() || covers_text_below_ ? "edit.overlaps"_text : "edit.no_room"_text);
  if (unlike_.empty()) return text;
  const SharedString unlike =
      document::change_failure({engine::EngineError::Kind::NoLikeFont, unlike_});
  // Both end with what to do.
  if (!overlaps_) text = tr("edit.keep_letters");
  return SharedString(unlike.str() + " " + text.str());
}

text_edit::AddText TextOnPage::added(std::string text) const {
  return {.page = page_,
          .text = std::move(text),
          .box = {old().box.x + wish_.moved.x, old().box.y + wish_.moved.y,
                  wish_.width.value_or(room_), 0},
          .size = size(),
          .look = look(),
          .family = content_->family_key_of(family()),
          .colour = colour(),
          .alignment = alignment(),
          .underline = is_underlined(),
          .any_font = !unlike_.empty()};
}

bool TextOnPage::set_new_text(std::string_view text) {
  room_ = 0;
  unlike_.clear();
  auto set = content_->set(added(std::string(text)));
  if (!set && set.error().kind == engine::EngineError::Kind::NoLikeFont) {
    unlike_ = set.error().text;
    set = content_->set(added(std::string(text)));
  }
  if (!set) return !lacks_letters(set.error());
  // What is typed or pasted goes on below before it leaves the page.
  constexpr float margin = 12, narrowest = 60;
  const float right = content_->shown().width() - margin, room = right - added("").box.x;
  if (!wish_.width && room > narrowest &&
      std::ranges::any_of(set->rows, [&](const auto& row) { return row.right > right; })) {
    room_ = room;
    if (auto wrapped = content_->set(added(std::string(text)))) set = std::move(wrapped);
  }
  rows_ = std::move(set->rows), rules_ = std::move(set->rules);
  overlaps_ = std::ranges::any_of(rows_, [&](const EditablePage::Row& row) {
    if (row.letters.empty()) return false;
    const float left = row.letters.front().x, height = 0.5f * size();
    return content_->has_text_in({left, row.baseline - height, row.right - left, height});
  });
  return true;
}

float TextOnPage::first_baseline() {
  if (!rows_.empty()) return rows_.front().baseline;
  return old().box.y + wish_.moved.y + 0.9f * old().size;
}

engine::Rect TextOnPage::box() {
  float left = INFINITY, right = -INFINITY;
  for (const EditablePage::Row& row : rows_)
    if (!row.letters.empty()) {
      left = std::min(left, row.letters.front().x);
      right = std::max(right, row.right);
    }
  engine::Rect box = old().box;
  box.x += wish_.moved.x, box.y += wish_.moved.y;
  if (left > right) left = box.x, right = box.x + (is_new() ? new_width : box.width);
  if (wish_.width) left = std::min(left, box.x), right = std::max(right, box.x + *wish_.width);
  float top = first_baseline() - 0.9f * size();
  float last = rows_.empty() ? first_baseline() : rows_.back().baseline;
  return {left, top, right - left, last + 0.25f * size() - top};
}

size_t TextOnPage::near(Point on_page) {
  const Rows& rows = this->rows(wish_.new_text);
  const auto row = std::ranges::min_element(rows, {}, [&](const EditablePage::Row& it) {
    return std::abs(it.baseline - 0.35f * size() - on_page.y);
  });
  if (row == rows.end() || row->letters.empty()) return 0;
  const auto& letters = row->letters;
  auto distance = [&](const EditablePage::Row::Letter& it) {
    return std::max({it.x - on_page.x, on_page.x - it.right, 0.f});
  };
  const auto letter = std::ranges::min_element(letters, {}, distance);
  if (on_page.x < (letter->x + letter->right) / 2) return letter->start;
  return end_of(*row, static_cast<size_t>(letter - letters.begin()));
}

size_t TextOnPage::end_of(const EditablePage::Row& row, size_t letter) const {
  const size_t next = letter + 1 < row.letters.size() ? row.letters[letter + 1].start : row.end;
  return text_->find_last_not_of(" \t\r\n", next - 1) + 1;
}

Point TextOnPage::place_of(size_t byte) const {
  Point place{old().box.x, old().box.y};
  for (const EditablePage::Row& row : rows_) {
    if (row.start > byte) break;
    place = {row.right, row.baseline - 0.35f * size()};
    for (const auto& letter : row.letters)
      if (letter.start >= byte) {
        place.x = letter.x;
        break;
      }
  }
  return place;
}

bool TextOnPage::brings_leftwards(std::string_view text) const {
  const std::u32string before = text_edit::characters_of(old().text);
  return std::ranges::any_of(text_edit::characters_of(text), [&](char32_t letter) {
    return engine::is_read_leftwards(letter) && before.find(letter) == before.npos;
  });
}

std::optional<engine::DocumentEdit> TextOnPage::edit(std::string text) const {
  if (is_new()) {
    if (text.find_first_not_of(" \t\r\n") == std::string::npos) return std::nullopt;
    return added(std::move(text));
  }
  // Blank lines at the end show nothing.
  if (text.starts_with(old().text) && foundation::trimmed(text.substr(old().text.size())).empty())
    text = old().text;
  // All words of an item were deleted: its bullet alone says nothing.
  if (const size_t words = text_edit::end_of_bullet(text);
      words > 0 && words == text.size() && text != old().text)
    text.clear();
  TextWish wish = news(), untouched{.text = wish_.text, .new_text = old().text};
  wish.new_text = std::move(text);
  untouched.may_overlap = wish.may_overlap = overlaps_;
  untouched.any_font = wish.any_font = !unlike_.empty();
  if (wish == untouched) return std::nullopt;
  return text_edit::ChangeText{page_, old().text, std::move(wish)};
}

}  // namespace pdf_editor::content_edit
