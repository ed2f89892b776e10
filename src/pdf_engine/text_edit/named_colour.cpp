#include "pdf_engine/text_edit/named_colour.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "foundation/read_number.h"
#include "pdf_engine/content/marks/drawing.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/text_edit/look.h"
#include "pdf_engine/walk/lexer.h"

namespace pdf_editor::text_edit {
namespace {

using Numbers = std::vector<double>;
using pdf::Object;

constexpr int deepest = 8;

/// A function that is a small program: "{ dup 0.5 mul exch }".
class Calculator {
 public:
  explicit Calculator(std::string_view program) {
    for (size_t at = 0; at < program.size();) {
      constexpr std::string_view blanks = " \t\r\n\f", ends = " \t\r\n\f{}";
      at = std::min(program.find_first_not_of(blanks, at), program.size());
      if (at == program.size()) break;
      const bool is_brace = program[at] == '{' || program[at] == '}';
      const size_t end =
          is_brace ? at + 1 : std::min(program.find_first_of(ends, at), program.size());
      words_.push_back(program.substr(at, end - at));
      at = end;
    }
  }

  std::optional<Numbers> run(Numbers values) {
    stack_ = std::move(values);
    if (words_.empty() || words_[0] != "{" || !run_block(0, 0)) return std::nullopt;
    return std::move(stack_);
  }

 private:
  size_t behind(size_t block) const {
    size_t open = 0;
    for (size_t i = block; i < words_.size(); ++i) {
      if (words_[i] == "{") ++open;
      if (words_[i] == "}" && --open == 0) return i + 1;
    }
    return words_.size();
  }

  bool run_block(size_t block, int depth) {
    if (depth > deepest) return false;
    std::vector<size_t> blocks;  // for "if" and "ifelse"
    const size_t end = behind(block) - 1;
    for (size_t i = block + 1; i < end; ++i) {
      const std::string_view word = words_[i];
      if (word == "{") {
        blocks.push_back(i);
        i = behind(i) - 1;
      } else if (word == "if" || word == "ifelse") {
        const size_t wanted = word == "if" ? 1 : 2;
        if (blocks.size() < wanted || stack_.empty()) return false;
        const bool is_true = take() != 0;
        const size_t first = blocks.size() - wanted;
        if ((is_true || wanted == 2) && !run_block(blocks[first + (is_true ? 0 : 1)], depth + 1))
          return false;
        blocks.clear();
      } else if (const auto number = foundation::read_number<double>(word)) {
        stack_.push_back(*number);
      } else if (!run_word(word)) {
        return false;
      }
      constexpr size_t most = 100;
      if (stack_.size() > most) return false;
    }
    return true;
  }

  double take() {
    const double value = stack_.back();
    stack_.pop_back();
    return value;
  }

  bool run_word(std::string_view word) {
    if (word == "true" || word == "false") return stack_.push_back(word == "true"), true;
    if (stack_.empty()) return false;
    const double b = take();
    const auto give = [&](double value) { return stack_.push_back(value), true; };
    if (word == "pop") return true;
    if (word == "dup") return give(b), give(b);
    if (word == "neg") return give(-b);
    if (word == "abs") return give(std::abs(b));
    if (word == "sqrt") return give(std::sqrt(std::max(b, 0.)));
    if (word == "ceiling") return give(std::ceil(b));
    if (word == "floor") return give(std::floor(b));
    if (word == "round") return give(std::round(b));
    if (word == "truncate" || word == "cvi") return give(std::trunc(b));
    if (word == "cvr") return give(b);
    if (word == "not") return give(b == 0);
    const auto size = static_cast<double>(stack_.size());
    if (word == "index") {
      if (!(b >= 0 && b < size)) return false;
      return give(stack_[stack_.size() - 1 - static_cast<size_t>(b)]);
    }
    if (word == "copy") {
      if (!(b >= 0 && b <= size)) return false;
      const Numbers top(stack_.end() - static_cast<long>(b), stack_.end());
      stack_.insert(stack_.end(), top.begin(), top.end());
      return true;
    }
    if (stack_.empty()) return false;
    const double a = take();
    if (word == "roll") {
      constexpr double farthest = 1e6;
      if (!(a >= 0 && a < size && std::abs(b) < farthest)) return false;
      const auto count = static_cast<long>(a);
      if (count == 0) return true;
      const long by = ((static_cast<long>(b) % count) + count) % count;
      std::rotate(stack_.end() - count, stack_.end() - by, stack_.end());
      return true;
    }
    if (word == "exch") return give(b), give(a);
    if (word == "add") return give(a + b);
    if (word == "sub") return give(a - b);
    if (word == "mul") return give(a * b);
    if (word == "div") return b != 0 && give(a / b);
    if (word == "idiv") return b != 0 && give(std::trunc(a / b));
    if (word == "mod") return b != 0 && give(std::fmod(a, b));
    if (word == "exp") return give(std::pow(a, b));
    if (word == "eq") return give(a == b);
    if (word == "ne") return give(a != b);
    if (word == "gt") return give(a > b);
    if (word == "ge") return give(a >= b);
    if (word == "lt") return give(a < b);
    if (word == "le") return give(a <= b);
    if (word == "and") return give(a != 0 && b != 0);
    if (word == "or") return give(a != 0 || b != 0);
    return false;
  }

  std::vector<std::string_view> words_;
  Numbers stack_;
};

class Spaces {
 public:
  Spaces(const pdf::Reader& reader, ColourTables& tables) : reader_(reader), tables_(tables) {}

  /// What a plain space calls the colour: one number, three or four.
  std::optional<Numbers> plain(const Object& space, Numbers values, int depth = 0) const {
    const auto is_finite = [](double value) { return std::isfinite(value); };
    if (depth > deepest || !std::ranges::all_of(values, is_finite)) return std::nullopt;
    const Object resolved = reader_.resolve(space);
    const auto* parts = resolved.array();
    const auto part = [&](size_t i) {
      return parts && i < parts->size() ? reader_.resolve((*parts)[i].value) : Object();
    };
    const Object kind = parts ? part(0) : resolved;
    if (!kind.name()) return std::nullopt;
    const std::string& name = *kind.name();
    const auto begin_with = [&](const Numbers& first) {
      if (values.empty()) values = first;
      return values.size() == first.size() ? std::optional(values) : std::nullopt;
    };
    if (name == "DeviceGray" || name == "G" || name == "CalGray") return begin_with({0});
    if (name == "DeviceRGB" || name == "RGB" || name == "CalRGB") return begin_with({0, 0, 0});
    if (name == "DeviceCMYK" || name == "CMYK") return begin_with({0, 0, 0, 1});
    if (name == "Lab") return begin_with({0, 0, 0}) ? std::optional(of_lab(values)) : std::nullopt;
    if (name == "ICCBased") {
      const auto profile = reader_.resolve_dictionary(part(1));
      const auto count = profile ? reader_.resolve(*profile, "N").integer() : std::nullopt;
      return begin_with(count == 1 ? Numbers{0} : count == 4 ? Numbers{0, 0, 0, 1} : Numbers(3));
    }
    if (name == "Indexed" || name == "I") return of_table(parts, values, depth);
    if (name != "Separation" && name != "DeviceN") return std::nullopt;
    const Object inks = part(1);
    if (values.empty()) values.assign(inks.array() ? inks.array()->size() : 1, 1);
    if (values.empty()) return std::nullopt;
    if (parts && parts->size() > 3)
      if (auto mixed = apply((*parts)[3].value, values, 0))
        if (auto found = plain((*parts)[2].value, std::move(*mixed), depth + 1)) return found;
    return Numbers{1 - std::ranges::max(values)};  // more ink is darker
  }

 private:
  static Numbers of_lab(const Numbers& lab) {
    const double y = (lab[0] + 16) / 116;
    const auto linear = [](double t) {
      return t > 6. / 29 ? t * t * t : (t - 4. / 29) * 108 / 841;
    };
    const double x = 0.9505 * linear(y + lab[1] / 500), z = 1.089 * linear(y - lab[2] / 200);
    const double light = linear(y);
    const auto seen = [](double v) {
      return v <= 0.0031308 ? std::max(0., 12.92 * v) : 1.055 * std::pow(v, 1 / 2.4) - 0.055;
    };
    return {seen(3.2406 * x - 1.5372 * light - 0.4986 * z),
            seen(-0.9689 * x + 1.8758 * light + 0.0415 * z),
            seen(0.0557 * x - 0.204 * light + 1.057 * z)};
  }

  std::optional<Numbers> of_table(const std::vector<pdf::Spanned>* parts, const Numbers& values,
                                  int depth) const {
    if (!parts || parts->size() < 4) return std::nullopt;
    const auto first = plain((*parts)[1].value, {}, depth + 1);
    if (!first) return std::nullopt;
    std::string_view bytes;
    const Object& table = (*parts)[3].value;
    const Object said = reader_.resolve(table);
    if (said.string())
      bytes = *said.string();
    else if (const auto* data = tables_.find(reader_, table))
      bytes = data->view();
    const size_t entry = values.empty() ? 0 : static_cast<size_t>(std::clamp(values[0], 0., 255.));
    const size_t width = first->size();
    if ((entry + 1) * width > bytes.size()) return std::nullopt;
    Numbers found;
    for (size_t i = 0; i < width; ++i)
      found.push_back(static_cast<uint8_t>(bytes[entry * width + i]) / 255.);
    return plain((*parts)[1].value, std::move(found), depth + 1);
  }

  std::optional<Numbers> apply(const Object& function, const Numbers& values, int depth) const {
    const auto said = reader_.resolve_dictionary(function);
    if (!said || depth > deepest || values.empty()) return std::nullopt;
    const auto numbers = [&](std::string_view key) {
      return pdf::read_numbers(reader_, reader_.resolve(*said, key)).value_or(Numbers());
    };
    switch (reader_.resolve(*said, "FunctionType").integer().value_or(-1)) {
      case 0:
        return sample(function, *said, numbers, values);
      case 2: {
        Numbers from = numbers("C0"), to = numbers("C1");
        if (from.empty()) from = {0};
        if (to.empty()) to = {1};
        const double part = std::pow(values[0], reader_.resolve(*said, "N").number().value_or(1));
        for (size_t i = 0; i < std::min(from.size(), to.size()); ++i)
          from[i] += part * (to[i] - from[i]);
        return from;
      }
      case 3: {
        const Object parts = reader_.resolve(*said, "Functions");
        const Numbers bounds = numbers("Bounds"), domain = numbers("Domain"),
                      encode = numbers("Encode");
        const auto past = std::ranges::upper_bound(bounds, values[0]);
        const auto at = static_cast<size_t>(past - bounds.begin());
        if (!parts.array() || at >= parts.array()->size() || domain.size() < 2 ||
            encode.size() < 2 * at + 2)
          return std::nullopt;
        const double low = at == 0 ? domain[0] : bounds[at - 1];
        const double high = at < bounds.size() ? bounds[at] : domain[1];
        const double part = high > low ? (values[0] - low) / (high - low) : 0;
        return apply((*parts.array())[at].value,
                     {encode[2 * at] + part * (encode[2 * at + 1] - encode[2 * at])}, depth + 1);
      }
      case 4:
        constexpr size_t longest_program = 1 << 16;
        if (const auto* program = tables_.find(reader_, function);
            program && program->size() < longest_program)
          return Calculator(program->view()).run(values);
    }
    return std::nullopt;
  }

  /// The nearest entry of a table is near enough.
  std::optional<Numbers> sample(const Object& function, const pdf::Dictionary& said,
                                const auto& numbers, const Numbers& values) const {
    const auto* data = tables_.find(reader_, function);
    const Numbers size = numbers("Size"), domain = numbers("Domain"), range = numbers("Range");
    Numbers decode = numbers("Decode");
    if (decode.empty()) decode = range;
    const int64_t bits = reader_.resolve(said, "BitsPerSample").integer().value_or(8);
    const size_t results = range.size() / 2;
    if (!data || (bits != 8 && bits != 16) || size.size() != values.size() ||
        domain.size() != 2 * values.size() || decode.size() != range.size())
      return std::nullopt;
    double entry = 0, step = 1;
    for (size_t i = 0; i < values.size(); ++i) {
      const double width = domain[2 * i + 1] - domain[2 * i];
      const double part = width > 0 ? std::clamp((values[i] - domain[2 * i]) / width, 0., 1.) : 0;
      entry += step * std::round(part * std::max(size[i] - 1, 0.));
      step *= size[i];
    }
    const auto bytes = static_cast<size_t>(bits / 8);
    const double at = entry * static_cast<double>(results * bytes);
    if (!(at >= 0 &&
          at + static_cast<double>(results * bytes) <= static_cast<double>(data->size())))
      return std::nullopt;
    Numbers found;
    for (size_t i = 0; i < results; ++i) {
      const auto high = static_cast<uint8_t>(data->view()[static_cast<size_t>(at) + i * bytes]);
      found.push_back(decode[2 * i] + high / 255. * (decode[2 * i + 1] - decode[2 * i]));
    }
    return found;
  }

  const pdf::Reader& reader_;
  ColourTables& tables_;
};

}  // namespace

const pdf::SourceBytes* ColourTables::find(const pdf::Reader& reader, const Object& value) {
  constexpr size_t largest = 8 << 20, most = 256 << 20;
  if (!value.reference()) return nullptr;
  const auto [known, is_new] = known_.try_emplace(*value.reference());
  if (is_new && unpacked_ < most) {
    const auto stream = reader.get_object(*value.reference());
    auto data =
        stream && stream->is_stream ? std::optional(reader.stream_data(*stream)) : std::nullopt;
    if (data && *data) {
      unpacked_ += (*data)->size();
      if ((*data)->size() <= largest) known->second = std::move(**data);
    }
  }
  return known->second.size() > 0 ? &known->second : nullptr;
}

std::string with_look(const pdf::Reader& reader, const pdf::Dictionary& resources,
                      const std::string& fill, ColourTables& tables) {
  using content::lexer::Token;
  if (!fill.starts_with('/')) return fill;
  const auto tokens = content::lexer::tokenize(fill);
  if (!tokens || tokens->size() < 2 || ((*tokens)[1].text != "cs" && (*tokens)[1].text != "CS"))
    return fill;
  Numbers values;
  for (const Token& token : std::span(*tokens).subspan(2)) {
    if (token.kind == Token::Kind::Name) return fill;
    if (token.kind == Token::Kind::Number) values.push_back(token.number);
  }
  const std::string& name = (*tokens)[0].text;
  const auto spaces = reader.resolve_dictionary(reader.resolve(resources, "ColorSpace"));
  const Object* space = spaces ? spaces->get(name) : nullptr;
  const auto plain =
      Spaces(reader, tables).plain(space ? *space : Object(Object::Name{name}), std::move(values));
  if (!plain) return fill;
  return content::marks::colour_numbers(plain_colour(*plain)) + " rg " + fill;
}

std::string_view without_look(std::string_view fill) {
  constexpr std::string_view end = " rg /";
  const size_t look = fill.find(end);
  return look == fill.npos ? fill : fill.substr(look + end.size() - 1);
}

}  // namespace pdf_editor::text_edit
