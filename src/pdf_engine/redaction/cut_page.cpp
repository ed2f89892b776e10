#include "pdf_engine/redaction/cut_page.h"

#include <fmt/format.h>

#include <algorithm>

#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/text_edit/lines.h"

namespace pdf_editor::redact {
namespace {

namespace walk = content::walk;
using content::Place;
using pdf::write::fmt_number;
using text_edit::Glyph;
using text_edit::PageText;
using text_edit::ShownText;

bool holds(const std::vector<pdf::Rect>& areas, Place place) {
  return std::ranges::any_of(areas, [&](const pdf::Rect& area) {
    return place.x >= area.left && place.x <= area.right && place.y >= area.bottom &&
           place.y <= area.top;
  });
}

/// A letter goes when 30 % of its middle, from the base line to half its size, is covered: marks
/// that touch a neighbouring line take nothing from it.
bool is_covered(const ShownText& shown, const Glyph& glyph, const std::vector<pdf::Rect>& areas) {
  constexpr int columns = 7, rows = 4;
  Place up = shown.matrix.turn(0, shown.state.size);
  if (up.length() > 0) up = up * (shown.size / up.length());
  int covered = 0;
  for (int x = 0; x < columns; ++x)
    for (int y = 0; y < rows; ++y) {
      Place at = glyph.origin + shown.along * (glyph.width * (x + 0.5) / columns) +
                 up * (0.5 * (y + 0.5) / rows);
      covered += holds(areas, at);
    }
  return covered >= 0.3 * columns * rows;
}

double shared(double a_low, double a_high, double b_low, double b_high) {
  return std::min(a_high, b_high) - std::max(a_low, b_low);
}
bool touches(const pdf::Rect& area, const pdf::Rect& box) {
  return shared(area.left, area.right, box.left, box.right) > 0 &&
         shared(area.bottom, area.top, box.bottom, box.top) > 0;
}
bool contains(const pdf::Rect& area, const pdf::Rect& box) {
  constexpr double slack = 0.75;
  return box.left >= area.left - slack && box.right <= area.right + slack &&
         box.bottom >= area.bottom - slack && box.top <= area.top + slack;
}

/// Shapes, pictures and marked content, stream by stream in the order of PageText.
class Cutter : public walk::Visitor {
 public:
  Cutter(const PageText& text, const std::vector<pdf::Rect>& areas, PictureCutter& pictures,
         PageCut& cut)
      : text_(text), areas_(areas), pictures_(pictures), cut_(cut) {
    for (const auto& [shown, change] : cut.change.shown)
      changed_text_.insert({text.shown[shown].stream, text.shown[shown].span.start});
  }

  void begin(const walk::Stream& stream) override {
    if (streams_ == 0) root_matrix_ = stream.matrix;
    open_.push_back(streams_++);
  }
  void end(const walk::Stream&) override {
    open_.pop_back();
    parts_.clear();
  }

  void operation(const walk::Operation& operation) override {
    if (open_.back() == 0) find_end(operation);
    constexpr std::string_view builders[] = {"m", "l", "c", "v", "y", "h", "re"};
    if (std::ranges::find(builders, operation.name) == std::end(builders)) return;
    const bool begins = operation.name == "m" || operation.name == "re" || parts_.empty();
    if (begins) parts_.push_back({});
    Part& part = parts_.back();
    part.spans.push_back(operation.span);
    std::vector<double> n;
    for (const auto& operand : operation.operands)
      if (operand.kind == content::lexer::Token::Kind::Number) n.push_back(operand.number);
    if (operation.name == "re" && n.size() >= 4)
      n = {n[0], n[1], n[0] + n[2], n[1], n[0] + n[2], n[1] + n[3], n[0], n[1] + n[3]};
    for (size_t i = 0; i + 1 < n.size(); i += 2) {
      Place at = operation.state.matrix(n[i], n[i + 1]);
      part.box = {std::min(part.box.left, at.x), std::min(part.box.bottom, at.y),
                  std::max(part.box.right, at.x), std::max(part.box.top, at.y)};
    }
  }

  void path(const walk::Path& path) override {
    // What also clips decides what else is seen.
    if (!path.clips && (path.is_filled() || path.is_stroked())) {
      size_t gone = 0;
      for (const Part& part : parts_) {
        if (!is_hidden(part.box)) continue;
        ++gone;
        for (const pdf::Span& span : part.spans) replace(span, " ");
      }
      if (gone > 0 && gone == parts_.size()) replace(path.operation.span, " n ");
    }
    parts_.clear();
  }

  void picture(const walk::Picture& picture) override {
    const auto& matrix = picture.operation.state.matrix;
    const pdf::Rect box = content::bounds(matrix, {0, 0, 1, 1});
    if (std::ranges::none_of(areas_, [&](auto& area) { return touches(area, box); })) {
      if (picture.object) cut_.drawn.insert(*picture.object);
      return;
    }
    if (picture.object) cut_.replaced.insert(*picture.object);
    if (is_hidden(box)) return replace(picture.operation.span, " ");
    if (!picture.object)
      return replace(picture.operation.span,
                     pictures_.cut_inline(picture.operation.text(), matrix, areas_).value_or(" "));
    if (auto left = pictures_.cut(*picture.object, matrix, areas_))
      cut_.change.content.push_back(
          {open_.back(), picture.operation.span, " /% Do ", pdf::write::write_reference(*left)});
    else
      replace(picture.operation.span, " ");
  }

  void text(const walk::ShownText& text) override {
    if (!changed_text_.contains({open_.back(), text.operation.span.start})) return;
    for (const walk::MarkedContent& mark : text.operation.marks)
      if (const pdf::Object* number = mark.properties.get("MCID"))
        if (auto id = number->integer()) cut_.marked_content.insert(*id);
  }

  const content::Matrix& root_matrix() const { return root_matrix_; }

  /// Behind the content's last operation, boxes would count as part of what is broken there.
  uint64_t end() const { return end_; }

  /// Forms are drawn as copies when anything in them has changed.
  void finish() {
    std::vector<bool> is_copy(text_.streams.size());
    for (const auto& [shown, change] : cut_.change.shown) is_copy[text_.shown[shown].stream] = true;
    for (const auto& edit : cut_.change.content) is_copy[edit.stream] = true;
    for (size_t i = text_.streams.size(); i-- > 1;) {
      if (is_copy[i]) is_copy[text_.streams[i].parent] = true;
      if (text_.streams[i].object)
        (is_copy[i] ? cut_.replaced : cut_.drawn).insert(*text_.streams[i].object);
    }
  }

 private:
  struct Part {
    std::vector<pdf::Span> spans;
    pdf::Rect box{INFINITY, INFINITY, -INFINITY, -INFINITY};
  };

  void find_end(const walk::Operation& operation) {
    if (is_unfinished_) return;
    // "BI" of a picture that never ends, or such a string: it takes in all that follows.
    const uint64_t name = operation.span.end - operation.name.size();
    const char before = name > 0 ? operation.stream.content[name - 1] : ' ';
    is_unfinished_ = (operation.name == "I" && before == 'B') || before == '(' || before == '<';
    if (!is_unfinished_) end_ = operation.span.end;
  }

  bool is_hidden(const pdf::Rect& box) const {
    return std::ranges::any_of(areas_, [&](auto& area) { return contains(area, box); });
  }
  void replace(const pdf::Span& span, std::string text) {
    cut_.change.content.push_back({open_.back(), span, std::move(text)});
  }

  const PageText& text_;
  const std::vector<pdf::Rect>& areas_;
  PictureCutter& pictures_;
  PageCut& cut_;
  std::set<std::pair<size_t, uint64_t>> changed_text_;  // stream, and where the operator begins
  std::vector<size_t> open_;
  size_t streams_ = 0;
  content::Matrix root_matrix_;
  uint64_t end_ = 0;
  bool is_unfinished_ = false;
  std::vector<Part> parts_;  // of the path that is being built
};

/// Boxes on top of everything, whatever state the content leaves behind. `to_page` leads from its
/// space to the page's.
void add_boxes(const PageText& text, const std::vector<pdf::Rect>& areas,
               const content::Matrix& to_page, uint64_t end, text_edit::PageChange& change) {
  std::string before, after;
  for (int i = 0; i <= text.missing_saves; ++i) before += "q ";
  if (text.open_text) after += " ET";
  for (int i = 0; i <= text.open_saves; ++i) after += " Q";
  after += " q 0 g";
  if (!(to_page == content::Matrix())) {
    const auto back = to_page.inverse().value_or(content::Matrix());
    after += fmt::format(" {} {} {} {} {} {} cm", fmt_number(back.a, 6), fmt_number(back.b, 6),
                         fmt_number(back.c, 6), fmt_number(back.d, 6), fmt_number(back.e, 4),
                         fmt_number(back.f, 4));
  }
  for (const pdf::Rect& area : areas)
    after += fmt::format(" {} {} {} {} re", fmt_number(area.left, 3), fmt_number(area.bottom, 3),
                         fmt_number(area.width(), 3), fmt_number(area.height(), 3));
  after += " f Q ";
  const uint64_t size = text.streams.front().content.size();
  const bool is_changed_behind = std::ranges::any_of(
      change.content, [&](const auto& it) { return it.stream == 0 && it.span.end > end; });
  change.content.push_back({0, {0, 0}, before});
  change.content.push_back({0, {is_changed_behind ? size : end, size}, after});
}

std::string utf8(const std::u32string& text) {
  std::string result;
  for (char32_t character : text) pdf::add_character(result, character);
  return result;
}

}  // namespace

PageCut cut_text(const PageText& text, const std::vector<pdf::Rect>& areas) {
  PageCut cut;
  std::u32string piece;
  auto end_piece = [&] {
    if (!piece.empty()) cut.words.push_back(utf8(piece));
    piece.clear();
  };
  for (size_t i = 0; i < text.shown.size(); ++i) {
    const ShownText& shown = text.shown[i];
    bool is_changed = false;
    for (size_t g = shown.first; g < shown.end; ++g) {
      const Glyph& glyph = text.glyphs[g];
      if (!is_covered(shown, glyph, areas)) {
        end_piece();
        continue;
      }
      is_changed = true;
      if (!piece.empty() && !shown.state.font->is_vertical()) {
        const Glyph& last = text.glyphs[g - 1];
        const Place step = glyph.origin - last.origin, up{-shown.along.y, shown.along.x};
        const double gap = dot(step, shown.along) - last.width;
        if (std::abs(dot(step, up)) > 0.6 * shown.size || std::abs(gap) > 2 * shown.size)
          end_piece();  // another line or column
        else if (gap > text_edit::word_gap * shown.size)
          piece += U' ';
      }
      piece += glyph.text;
      if (text_edit::can_lose_letters(shown)) cut.change.shown[i].glyphs[g].drop = true;
    }
    // What cannot be written without some of its letters goes as a whole.
    if (is_changed && !text_edit::can_lose_letters(shown))
      cut.change.content.push_back({shown.stream, shown.span, " "});
  }
  end_piece();
  cut.change.areas = areas;
  return cut;
}

void cut_shapes(walk::Walk& walk, pdf::Reference page, const PageText& text,
                const std::vector<pdf::Rect>& areas, PictureCutter& pictures, PageCut& cut) {
  Cutter cutter(text, areas, pictures, cut);
  walk.page(page, cutter);
  cutter.finish();
  add_boxes(text, areas, {}, cutter.end(), cut.change);
}

void cut_shapes(walk::Walk& walk, pdf::Reference form, const content::Matrix& matrix,
                const PageText& text, const std::vector<pdf::Rect>& areas, PictureCutter& pictures,
                PageCut& cut) {
  Cutter cutter(text, areas, pictures, cut);
  walk.form(form, matrix, cutter);
  cutter.finish();
  add_boxes(text, areas, cutter.root_matrix(), cutter.end(), cut.change);
}

}  // namespace pdf_editor::redact
