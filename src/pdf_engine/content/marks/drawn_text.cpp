#include "pdf_engine/content/marks/drawn_text.h"

#include <algorithm>
#include <cmath>

#include "pdf_engine/content/appearance_matrix.h"
#include "pdf_engine/walk/lexer.h"

namespace pdf_editor::content::marks {

using lexer::Token;
using pdf::Dictionary;
using pdf::Object;
using pdf::Reader;

namespace {

constexpr int most_forms_in_forms = 4;

struct State {
  Matrix matrix;
  Rgb colour = {0, 0, 0};
  std::string font;
  double size = 0;
};

/// Counts the letters of each look.
class LookCounter {
 public:
  explicit LookCounter(const Reader& reader) : reader_(reader) {}

  struct Look {
    State state;  ///< its matrix leads from the text's own space to the page
    size_t letters = 0;
  };
  std::vector<Look> looks;

  void read(const pdf::FetchedObject& form, State state, int depth = 0) {
    auto content = reader_.stream_data(form);
    auto tokens = content ? lexer::tokenize(*content) : std::nullopt;
    if (!tokens || depth > most_forms_in_forms) return;
    const auto resources =
        reader_.resolve_dictionary(reader_.resolve(*form.dictionary(), "Resources"));
    std::vector<State> outer;
    std::vector<double> numbers;
    std::string name;
    size_t letters = 0;
    Matrix line;
    for (const Token& token : *tokens) {
      if (token.kind == Token::Kind::Number) numbers.push_back(token.number);
      if (token.kind == Token::Kind::Name) name = pdf::decode_name(token.text);
      if (token.kind == Token::Kind::String) letters += token.text.size();
      if (token.kind != Token::Kind::Operator) continue;
      const std::string& word = token.text;
      if (word == "q") {
        outer.push_back(state);
      } else if (word == "Q" && !outer.empty()) {
        state = std::move(outer.back()), outer.pop_back();
      } else if (word == "BT") {
        line = {};
      } else if ((word == "cm" || word == "Tm") && numbers.size() == 6) {
        const Matrix matrix{numbers[0], numbers[1], numbers[2], numbers[3], numbers[4], numbers[5]};
        word == "cm" ? void(state.matrix = matrix.then(state.matrix)) : void(line = matrix);
      } else if (word == "Tf" && numbers.size() == 1) {
        state.font = font_name(resources, name), state.size = numbers[0];
      } else if (word == "g" || word == "rg" || word == "k" || word == "sc" || word == "scn") {
        state.colour = colour_of(numbers).value_or(state.colour);
      } else if (word == "Tj" || word == "TJ" || word == "'" || word == "\"") {
        count({line.then(state.matrix), state.colour, state.font, state.size}, letters);
      } else if (word == "Do") {
        read_form(resources, name, state, depth);
      }
      numbers.clear(), letters = 0;
    }
  }

 private:
  const Object* resource(const std::optional<Dictionary>& resources, std::string_view kind,
                         std::string_view name, std::optional<Dictionary>& holder) const {
    const Object* all = resources ? resources->get(kind) : nullptr;
    holder = all ? reader_.resolve_dictionary(*all) : std::nullopt;
    return holder ? holder->get(name) : nullptr;
  }

  std::string font_name(const std::optional<Dictionary>& resources, std::string_view name) const {
    std::optional<Dictionary> holder;
    const Object* value = resource(resources, "Font", name, holder);
    const auto font = value ? reader_.resolve_dictionary(*value) : std::nullopt;
    const Object base = font ? reader_.resolve(*font, "BaseFont") : Object();
    return base.name() ? pdf::decode_name(*base.name()) : std::string(name);
  }

  void read_form(const std::optional<Dictionary>& resources, std::string_view name, State state,
                 int depth) {
    std::optional<Dictionary> holder;
    const Object* value = resource(resources, "XObject", name, holder);
    if (!value || !value->reference()) return;
    auto form = reader_.get_object(*value->reference());
    if (!form || !form->is_stream || !form->dictionary() ||
        !reader_.resolve(*form->dictionary(), "Subtype").is_name("Form"))
      return;
    state.matrix = form_matrix(reader_, *form->dictionary()).then(state.matrix);
    read(*form, std::move(state), depth + 1);
  }

  void count(State state, size_t letters) {
    auto known = std::ranges::find_if(looks, [&](const Look& it) {
      return it.state.colour == state.colour && it.state.font == state.font &&
             it.state.size == state.size;
    });
    if (known == looks.end()) known = looks.insert(looks.end(), {std::move(state)});
    known->letters += letters;
  }

  const Reader& reader_;
};

/// Quarters from the way to the right to the way from `a` to `b`, down being one.
int turns_between(Point a, Point b) {
  const float right = b.x - a.x, down = b.y - a.y;
  if (std::abs(right) >= std::abs(down)) return right >= 0 ? 0 : 2;
  return down > 0 ? 1 : 3;
}

}  // namespace

std::optional<DrawnText> read_drawn_text(const Reader& reader, const Dictionary& annotation,
                                         const ShownPage& page) {
  const auto form = normal_appearance(reader, annotation);
  const auto to_page = form && form->dictionary()
                           ? appearance_matrix(reader, *form->dictionary(), annotation)
                           : std::nullopt;
  if (!to_page) return std::nullopt;
  LookCounter counter(reader);
  counter.read(*form, {.matrix = form_matrix(reader, *form->dictionary()).then(*to_page)});
  const auto most = std::ranges::max_element(counter.looks, {}, &LookCounter::Look::letters);
  if (most == counter.looks.end() || most->letters == 0) return std::nullopt;

  const State& it = most->state;
  const double size = it.size * it.matrix.turn(0, 1).length();
  if (!(size > 0.5 && size < 1000)) return std::nullopt;
  const Place start = it.matrix(0, 0), end = it.matrix(1, 0);
  return DrawnText{it.font, std::round(static_cast<float>(size) * 100) / 100, it.colour,
                   turns_between(page.to_shown(start.x, start.y), page.to_shown(end.x, end.y))};
}

}  // namespace pdf_editor::content::marks
