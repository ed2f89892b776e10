#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <utility>

#include "foundation/trim.h"
#include "pdf_engine/recognition/recognise.h"

namespace pdf_editor::recognise {
namespace {

/// The numbers behind a name in a title: "bbox 12 30 80 44; baseline 0 -9".
std::vector<float> numbers_of(std::string_view title, std::string_view name) {
  std::vector<float> numbers;
  size_t at = title.find(name);
  if (at == title.npos) return numbers;
  std::string_view rest = title.substr(at + name.size());
  rest = rest.substr(0, rest.find(';'));
  while (!rest.empty()) {
    rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
    float value = 0;
    auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), value);
    if (error != std::errc()) break;
    numbers.push_back(value);
    rest.remove_prefix(static_cast<size_t>(end - rest.data()));
  }
  return numbers;
}

std::string plain_text(std::string_view markup) {
  std::string text;
  for (size_t i = 0; i < markup.size();) {
    if (markup[i] == '<') {
      i = std::min(markup.find('>', i), markup.size() - 1) + 1;
      continue;
    }
    bool is_entity = false;
    for (auto [name, character] : {std::pair<std::string_view, char>{"&amp;", '&'},
                                   {"&lt;", '<'},
                                   {"&gt;", '>'},
                                   {"&quot;", '"'},
                                   {"&#39;", '\''}})
      if (markup.substr(i).starts_with(name)) {
        text += character;
        i += name.size();
        is_entity = true;
        break;
      }
    if (!is_entity) text += markup[i++];
  }
  return std::string(foundation::trimmed(text));
}

struct Line {
  float left = 0, top = 0, right = 0, bottom = 0;
  float slope = 0, offset = 0;  // of the base line, from the lower left corner
  float height = 0, below = 0;
  int turns = 0;  // quarters, clockwise
  bool begins = true;

  float letters = 0, certainty = 0;  // the sum over its letters, in percent
  bool has_clear_word = false;
  void add(std::string_view word, float percent) {
    const auto count = static_cast<float>(std::ranges::count_if(word, [](char it) {
      const auto byte = static_cast<unsigned char>(it);
      return byte >= 0xc0 || std::isalnum(byte);
    }));
    letters += count, certainty += count * percent;
    has_clear_word |= count >= 4 && percent >= 90;
  }
  /// Single letters are seen everywhere. Dots that lead to a page number are read as many, none of
  /// them with certainty.
  bool is_sure() const {
    return has_clear_word || (letters > 0 && certainty >= (letters >= 4 ? 60 : 90) * letters);
  }
};

}  // namespace

std::vector<RecognisedWord> read_report(std::string_view report) {
  std::vector<RecognisedWord> words;
  Line line;
  bool is_text = false;
  for (size_t at = 0; (at = report.find("<span class='ocr", at)) != report.npos;) {
    const size_t end = report.find('>', at);
    if (end == report.npos) break;
    const std::string_view tag = report.substr(at, end - at);
    at = end + 1;
    auto box = numbers_of(tag, "bbox ");
    if (box.size() < 4) continue;
    if (tag.find("'ocrx_word'") == tag.npos) {
      // A line, a heading, a caption: whatever holds words.
      auto base = numbers_of(tag, "baseline "), height = numbers_of(tag, "x_size ");
      auto below = numbers_of(tag, "x_descenders "), angle = numbers_of(tag, "textangle ");
      is_text |= line.is_sure();
      line = {box[0], box[1], box[2], box[3]};
      line.height = height.empty() ? box[3] - box[1] : height[0];
      line.below = below.empty() ? line.height / 4 : below[0];
      line.offset = -line.below;
      if (base.size() >= 2) line.slope = base[0], line.offset = base[1];
      if (!angle.empty()) line.turns = (4 - static_cast<int>(std::lround(angle[0] / 90))) & 3;
      continue;
    }
    const size_t close = report.find("</span>", at);
    if (close == report.npos) break;
    RecognisedWord word{.text = plain_text(report.substr(at, close - at))};
    at = close;
    if (word.text.empty() || box[2] <= box[0] || box[3] <= box[1]) continue;
    if (auto percent = numbers_of(tag, "x_wconf "); !percent.empty())
      line.add(word.text, percent[0]);
    // The reading program knows no bullets.
    if (std::exchange(line.begins, false) && word.text == "¢") word.text = "•";
    // The height of the whole line: that of a word depends on its letters.
    word.size = line.height / 0.93f;
    switch (line.turns) {
      case 0: {
        const float lean = std::hypot(1.f, line.slope);
        word.dx = 1 / lean, word.dy = line.slope / lean;
        word.x = box[0];
        word.y = line.bottom + line.offset + line.slope * (box[0] - line.left);
        word.width = (box[2] - box[0]) * lean;
        break;
      }
      case 1:  // read downwards
        word.dx = 0, word.dy = 1, word.x = line.left + line.below, word.y = box[1];
        word.width = box[3] - box[1];
        break;
      case 2:
        word.dx = -1, word.dy = 0, word.x = box[2], word.y = line.top + line.below;
        word.width = box[2] - box[0];
        break;
      default:
        word.dx = 0, word.dy = -1, word.x = line.right - line.below, word.y = box[3];
        word.width = box[3] - box[1];
    }
    words.push_back(std::move(word));
  }
  // The grain of empty paper is read as words, too, but no line of it with any certainty.
  if (!is_text && !line.is_sure()) words.clear();
  return words;
}

}  // namespace pdf_editor::recognise
