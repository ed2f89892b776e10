#include "pdf_engine/content/analysis.h"

#include <algorithm>
#include <span>

namespace pdf_editor::content::analysis {
namespace {

using lexer::Token;
using Kind = ContentObject::Kind;
using TokenKind = Token::Kind;

constexpr Matrix identity = {1, 0, 0, 1, 0, 0};

Matrix multiply(const Matrix& m, const Matrix& n) {
  return {m[0] * n[0] + m[1] * n[2],        m[0] * n[1] + m[1] * n[3],
          m[2] * n[0] + m[3] * n[2],        m[2] * n[1] + m[3] * n[3],
          m[4] * n[0] + m[5] * n[2] + n[4], m[4] * n[1] + m[5] * n[3] + n[5]};
}

bool is_any(std::string_view word, std::initializer_list<std::string_view> words) {
  return std::ranges::find(words, word) != words.end();
}

class Analyser {
 public:
  std::optional<ContentAnalysis> run(const std::vector<Token>& tokens) {
    for (const Token& token : tokens) {
      if (token.kind == TokenKind::InlineImage) {
        add(Kind::InlineImage, token);
      } else if (token.kind != TokenKind::Operator) {
        operands_.push_back(&token);
        continue;
      } else if (!handle(token)) {
        return std::nullopt;
      }
      operands_.clear();
    }
    if (!tokens.empty()) end_text(tokens.back().span.end);
    result_.open_text = in_text_;
    return std::move(result_);
  }

 private:
  struct State {
    Matrix matrix = identity;
    std::optional<Box> clip;
    std::optional<std::string> font;
    double font_size = 0, horizontal_scale = 1;
  };
  struct Save {
    State state;
    uint64_t position;
    size_t objects;  // there were so many before it
  };

  bool handle(const Token& token) {
    const std::string& name = token.text;
    if (name == "q") {
      saves_.push_back({state_, token.span.start, result_.objects.size()});
      ++result_.final_depth;
    } else if (name == "Q") {
      restore(token);
    } else if (name == "cm") {
      auto numbers = numeric_operands();
      if (numbers.size() != 6 || operands_.size() != 6) return false;
      Matrix matrix;
      std::ranges::transform(numbers, matrix.begin(), [](double n) { return float(n); });
      state_.matrix = multiply(matrix, state_.matrix);
    } else if (is_any(name, {"m", "l", "c", "v", "y", "re"})) {
      extend_path(name == "re");
    } else if (name == "W" || name == "W*") {
      return clip();
    } else if (name == "n") {
      path_pending_ = false;
    } else if (is_any(name, {"S", "s", "f", "F", "B", "b", "f*", "B*", "b*"})) {
      if (std::exchange(path_pending_, false)) add(Kind::Path, token);
    } else if (name == "Do") {
      add(Kind::External, token);
    } else if (name == "sh") {
      add(Kind::Shading, token);
    } else if (is_any(name, {"BT", "Td", "TD", "Tm", "T*"})) {
      if (name == "BT") in_text_ = true;
      previous_text_.reset();
    } else if (name == "ET") {
      in_text_ = false;
      end_text(token.span.end);
    } else if (name == "Tf") {
      state_.font.reset();
      for (const Token* operand : operands_)
        if (operand->kind == TokenKind::Name && !state_.font) state_.font = operand->text;
      state_.font_size = last_number(0);
    } else if (name == "Tz") {
      state_.horizontal_scale = last_number(100) / 100;
    } else if (is_any(name, {"Tj", "TJ", "'", "\""})) {
      return show_text(token);
    }
    return true;
  }

  std::vector<double> numeric_operands() const {
    std::vector<double> numbers;
    for (const Token* operand : operands_)
      if (operand->kind == TokenKind::Number) numbers.push_back(operand->number);
    return numbers;
  }
  double last_number(double otherwise) const {
    auto numbers = numeric_operands();
    return numbers.empty() ? otherwise : numbers.back();
  }

  ContentObject& add(Kind kind, const Token& token) {
    ContentObject object{.kind = kind,
                         .span = token.span,
                         .operation = token.span,
                         .after = token.span.end,
                         .matrix = state_.matrix,
                         .clip = state_.clip};
    if (!operands_.empty()) object.span.start = operands_.front()->span.start;
    if (!saves_.empty()) object.save = saves_.back().position;
    return result_.objects.emplace_back(std::move(object));
  }

  void restore(const Token& token) {
    result_.min_depth = std::min(result_.min_depth, --result_.final_depth);
    if (!saves_.empty()) {
      Save save = std::move(saves_.back());
      saves_.pop_back();
      state_ = std::move(save.state);
      for (size_t i = save.objects; i < result_.objects.size(); ++i)
        if (result_.objects[i].save == save.position)
          result_.objects[i].block = {save.position, token.span.end};
    }
    result_.restore_points.push_back({token.span.end, state_.matrix, state_.clip, in_text_});
  }

  void extend_path(bool rectangle) {
    if (!std::exchange(path_pending_, true)) path_.reset();
    auto numbers = numeric_operands();
    auto add_point = [&](double x, double y) {
      const Matrix& m = state_.matrix;
      auto px = static_cast<float>(m[0] * x + m[2] * y + m[4]);
      auto py = static_cast<float>(m[1] * x + m[3] * y + m[5]);
      if (!path_) path_ = Box{px, py, px, py};
      path_ = Box{std::min(path_->left, px), std::min(path_->bottom, py),
                  std::max(path_->right, px), std::max(path_->top, py)};
    };
    if (rectangle && numbers.size() >= 4) {
      auto [x, y, w, h] = std::tie(numbers[0], numbers[1], numbers[2], numbers[3]);
      for (auto [dx, dy] : {std::pair(0., 0.), {w, 0.}, {0., h}, {w, h}}) add_point(x + dx, y + dy);
    } else if (!rectangle) {
      for (size_t i = 0; i + 1 < numbers.size(); i += 2) add_point(numbers[i], numbers[i + 1]);
    }
  }

  bool clip() {
    if (!path_) return false;
    Box box = *path_;
    if (state_.clip)
      box = {std::max(box.left, state_.clip->left), std::max(box.bottom, state_.clip->bottom),
             std::min(box.right, state_.clip->right), std::min(box.top, state_.clip->top)};
    state_.clip = box;
    return true;
  }

  bool show_text(const Token& token) {
    ShownText text{.operation = token.text,
                   .font = state_.font,
                   .font_size = state_.font_size,
                   .horizontal_scale = state_.horizontal_scale};
    if (token.text == "TJ") {
      for (const Token* operand : operands_) {
        if (operand->kind == TokenKind::Number)
          text.elements.emplace_back(operand->number);
        else if (operand->kind == TokenKind::String)
          text.elements.emplace_back(operand->text);
        else if (operand->kind != TokenKind::ArrayStart && operand->kind != TokenKind::ArrayEnd)
          return false;
      }
    } else {
      auto last = std::find_if(operands_.rbegin(), operands_.rend(), [](const Token* operand) {
        return operand->kind == TokenKind::String;
      });
      if (last == operands_.rend()) return false;
      text.elements.emplace_back((*last)->text);
    }
    if (token.text == "\"") {
      std::vector<pdf::Span> numbers;
      for (const Token* operand : operands_)
        if (operand->kind == TokenKind::Number) numbers.push_back(operand->span);
      if (numbers.size() != 2) return false;
      text.spacing = {numbers[0], numbers[1]};
    }
    size_t index = result_.objects.size();
    if (previous_text_ && token.text.starts_with('T'))
      result_.objects[*previous_text_].text->successor = index;
    previous_text_ = index;
    open_texts_.push_back(index);
    add(Kind::Text, token).text = std::move(text);
    return true;
  }

  void end_text(uint64_t position) {
    for (size_t index : open_texts_) result_.objects[index].after = position;
    open_texts_.clear();
  }

  ContentAnalysis result_;
  State state_;
  std::vector<Save> saves_;
  std::vector<const Token*> operands_;
  std::optional<Box> path_;  // all points of the path
  bool path_pending_ = false, in_text_ = false;
  std::optional<size_t> previous_text_;
  std::vector<size_t> open_texts_;  // since the last "ET"
};

bool is_blank(const ContentObject& object) {
  if (object.kind != Kind::Text) return false;
  return !object.text->font || std::ranges::none_of(object.text->elements, [](const auto& element) {
    const auto* string = std::get_if<std::string>(&element);
    return string && !string->empty();
  });
}

bool fits(const ContentObject& object, PdfiumObject listed) {
  switch (listed) {
    case PdfiumObject::Text:
      return object.kind == Kind::Text && !is_blank(object);
    case PdfiumObject::Path:
      return object.kind == Kind::Path;
    case PdfiumObject::Image:
      return object.kind == Kind::External || object.kind == Kind::InlineImage;
    case PdfiumObject::Form:
      return object.kind == Kind::External;
    case PdfiumObject::Shading:
      return object.kind == Kind::Shading;
  }
  return false;
}

}  // namespace

std::optional<ContentAnalysis> analyse_objects(const std::vector<Token>& tokens) {
  return Analyser().run(tokens);
}

std::optional<std::vector<size_t>> match_objects(const std::vector<ContentObject>& objects,
                                                 const std::vector<PdfiumObject>& listed) {
  // PDFium lists nothing for text without letters and for external objects that it cannot draw.
  auto may_be_missing = [](const ContentObject& object) {
    return is_blank(object) || object.kind == Kind::External;
  };
  std::vector<size_t> matches;
  size_t next = 0;
  for (PdfiumObject kind : listed) {
    while (next < objects.size() && !fits(objects[next], kind))
      if (!may_be_missing(objects[next++])) return std::nullopt;
    if (next == objects.size()) return std::nullopt;
    matches.push_back(next++);
  }
  if (!std::all_of(objects.begin() + static_cast<long>(next), objects.end(), may_be_missing))
    return std::nullopt;
  return matches;
}

}  // namespace pdf_editor::content::analysis
