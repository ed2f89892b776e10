/*
 * Answers the platform's text input for one field. Ranges arrive and leave in UTF-16 units, while
 * the state counts bytes, so each call converts against the text as it is at that moment. Changes
 * go through the state's own type, compose, select and commit_composition. Once the input is gone,
 * queries give an empty or default answer and changes do nothing.
 */
#include "ui_base/input/input_handler.h"

#include <algorithm>

namespace ui_base::input {

using namespace framework;

namespace {

TextRange to_bytes(const Text& text, Utf16Range range) {
  size_t start = text.offset_of_utf16(range.start);
  // In "aé😀b" the units 2–4 are the bytes 3–7. A range whose end lies before its start becomes
  // empty at the start.
  return {start, std::max(start, text.offset_of_utf16(range.end))};
}

Utf16Range to_utf16(const Text& text, TextRange range) {
  return {text.utf16_before(range.start), text.utf16_before(range.end)};
}

}  // namespace

TextInputHandler::Selection InputHandler::selected_range() {
  return state_
      .update([](InputBaseState& it) {
        return Selection{to_utf16(it.text_, it.selection()), it.selections_.front().reversed};
      })
      .value_or(Selection{});
}

std::optional<Utf16Range> InputHandler::marked_range() {
  return state_
      .update([](InputBaseState& it) -> std::optional<Utf16Range> {
        if (!it.composition_) return std::nullopt;
        return to_utf16(it.text_, it.composition_->marked);
      })
      .value_or(std::nullopt);
}

std::pair<std::string, Utf16Range> InputHandler::text_for(Utf16Range range) {
  using Answer = std::pair<std::string, Utf16Range>;
  return state_
      .update([&](InputBaseState& it) {
        TextRange bytes = to_bytes(it.text_, range);
        // Converted back from the bytes, because the request may run past the end or cut a
        // surrogate pair; the caller learns which range it really got.
        Utf16Range served = to_utf16(it.text_, bytes);
        Answer answer{std::string(it.text_.slice(bytes)), served};
        // A masked text is not handed out. The dots count UTF-16 units to match the served range,
        // so an emoji gives two, though the field shows one.
        if (it.masked_) {
          answer.first.clear();
          for (size_t i = served.start; i < served.end; ++i) answer.first += InputBaseState::kDot;
        }
        return answer;
      })
      .value_or(Answer{});
}

void InputHandler::replace(std::optional<Utf16Range> range, std::string_view text) {
  state_.update([&](InputBaseState& it) {
    std::optional<TextRange> bytes;
    if (range) bytes = to_bytes(it.text_, *range);
    it.type(bytes, text);
  });
}

void InputHandler::replace_and_mark(std::optional<Utf16Range> range, std::string_view text,
                                    std::optional<Utf16Range> selection_in_text) {
  state_.update([&](InputBaseState& it) {
    std::optional<TextRange> bytes, inside;
    if (range) bytes = to_bytes(it.text_, *range);
    // This selection counts within the new text and not within the field, so it is converted
    // against that text.
    if (selection_in_text) inside = to_bytes(Text(std::string(text)), *selection_in_text);
    it.compose(bytes, text, inside);
  });
}

void InputHandler::unmark() {
  state_.update([](InputBaseState& it) { it.commit_composition(); });
}

std::optional<Bounds> InputHandler::bounds_for(Utf16Range range) {
  return state_
      .update([&](InputBaseState& it) -> std::optional<Bounds> {
        if (it.rows_.is_empty()) return std::nullopt;
        TextRange shown = it.to_shown(to_bytes(it.text_, range));
        // Stands in for a range without boxes, such as a bare caret. A range over several rows
        // answers with its first box only.
        Bounds first{it.rows_.position({shown.start}), {1, it.rows_.line_height()}};
        auto boxes = it.rows_.boxes(shown);
        if (!boxes.empty()) first = boxes.front();
        first.size.width = std::max(first.size.width, 1.f);
        return first.moved(it.text_origin());
      })
      .value_or(std::nullopt);
}

std::optional<size_t> InputHandler::index_for(Point position) {
  // Compares with the bounds from the time of painting; a point outside has no index.
  if (!bounds_.contains(position)) return std::nullopt;
  return state_.update(
      [&](InputBaseState& it) { return it.text_.utf16_before(it.place_at(position).offset); });
}

void InputHandler::select(Utf16Range range) {
  // Put in order first, since to_bytes would make a reversed range empty. The direction is lost.
  auto [start, end] = std::minmax(range.start, range.end);
  state_.update([&](InputBaseState& it) { it.select(to_bytes(it.text_, {start, end})); });
}

size_t InputHandler::text_length() {
  return state_.update([](InputBaseState& it) { return it.text_.utf16_before(it.text_.size()); })
      .value_or(0);
}

InputPurpose InputHandler::purpose() {
  return state_
      .update([](InputBaseState& it) {
        // Checked first, so a masked field reports a password whatever its options say.
        if (it.masked_) return InputPurpose::Password;
        if (it.is_multiline()) return InputPurpose::Multiline;
        return it.options_.purpose;
      })
      .value_or(InputPurpose::Text);
}

void InputHandler::insert_files(const std::vector<std::filesystem::path>& files) {
  std::string text;
  // One path per line, without a line break at the end: a and b give "a\nb".
  for (const auto& file : files) text += (text.empty() ? "" : "\n") + file.string();
  state_.update([&](InputBaseState& it) { it.type({}, text, EditKind::Other); });
}

}  // namespace ui_base::input
