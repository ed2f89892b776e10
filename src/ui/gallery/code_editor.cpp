#include "ui_base/input/code_editor.h"
#include "ui/gallery/gallery.h"
#include "ui_component/input/input.h"

namespace ui::gallery {

using namespace framework;
using ui_base::input::CodeEditor;
using ui_base::input::CodeWord;
using ui_base::input::Diagnostic;
using ui_base::input::EditorMode;
using ui_component::input::Input;
using ui_component::input::InputBaseState;
using ui_component::input::TextareaMode;

namespace {

constexpr std::string_view kSource = R"({
  "title": "Annual report",
  "pages": [
    1,
    2,
    3
  ],
  "paper": {
    "size": "A4",
    "margin": 18,
    "colour": "#2b6cb0"
  },
  "copies": 1O
}
)";

// --- What a tool would know of such a text -------------------------------------------------------

using ui_base::input::CodePosition;
using ui_base::input::CompletionItem;
using ui_base::input::DefinitionLink;
using ui_base::input::HoverResult;
using ui_base::input::SemanticTokens;

Task<std::vector<CompletionItem>> complete() {
  std::vector<CompletionItem> items(3);
  items[0] = {.label = "paper", .detail = "size and margins", .documentation = "The **paper**."};
  items[1] = {.label = "pages", .detail = "numbers"};
  items[2] = {.label = "sheets", .detail = "see pages", .is_deprecated = true};
  co_return items;
}

Task<std::string> suggest() {
  co_return "\"colour\": true";
}

Task<std::optional<HoverResult>> explain(size_t offset) {
  std::string text = fmt::format("Letter {} of the text.\n\n", offset);
  for (int i = 1; i <= 30; ++i) text += fmt::format("- Paragraph {} of a long explanation\n", i);
  co_return HoverResult{SharedString(text)};
}

Task<std::vector<DefinitionLink>> define() {
  std::vector<DefinitionLink> links;
  links.push_back({.target_range = {{8, 0}, {8, 4}}});
  co_return links;
}

Task<std::vector<ui_base::input::CodeAction>> actions() {
  std::vector<ui_base::input::CodeAction> all(1);
  all[0].title = "Do nothing";
  co_return all;
}

/// Names, texts and numbers.
Task<SemanticTokens> read_tokens(std::string text) {
  SemanticTokens tokens{.legend = {"property", "string", "number"}};
  CodePosition at, last;
  for (size_t i = 0; i < text.size();) {
    size_t length = 1, kind = 3;
    if (text[i] == '"') {
      length = std::min(text.find('"', i + 1), text.size() - 1) + 1 - i;
      kind = text.substr(i + length).starts_with(':') ? 0 : 1;
    } else if (std::isdigit(static_cast<uint8_t>(text[i])) != 0) {
      kind = 2;
    }
    uint32_t lines = at.line - last.line, by = lines ? at.character : at.character - last.character;
    if (kind < 3) {
      for (size_t it : {size_t{lines}, size_t{by}, length, kind, size_t{0}})
        tokens.data.push_back(static_cast<uint32_t>(it));
      last = at;
    }
    at.character += static_cast<uint32_t>(length);
    if (text[i] == '\n') at = {at.line + 1, 0};
    i += length;
  }
  co_return tokens;
}

ui_base::input::LanguageSupport example_support() {
  ui_base::input::LanguageSupport support;
  support.completions = [](std::string, size_t, std::string) { return complete(); };
  support.inline_suggestion = [](std::string, size_t) { return suggest(); };
  support.hover = [](std::string, size_t offset) { return explain(offset); };
  support.definitions = [](std::string, size_t) { return define(); };
  support.semantic_tokens = [](std::string text) { return read_tokens(std::move(text)); };
  support.code_actions = {{.id = "example",
                           .code_actions = [](std::string, auto) { return actions(); },
                           .perform = [](const auto&) {}}};
  return support;
}

/// Titles, keys, texts and what follows a "#".
std::vector<CodeWord> toml_words(std::string_view code) {
  std::vector<CodeWord> words;
  for (size_t start = 0; start < code.size();) {
    const size_t end = std::min(code.find('\n', start), code.size());
    auto add = [&](size_t from, size_t to, SharedString kind) {
      if (from < to && to <= end) words.push_back({from, to, std::move(kind)});
    };
    auto find = [&](char c, size_t from) { return std::min(code.find(c, from), end); };
    const size_t comment = find('#', start), text = find('"', start);
    if (code[start] == '[') add(start, find(']', start) + 1, "title");
    add(start, find('=', start) < end ? find('=', start) : start, "attribute");
    if (text < comment) add(text, find('"', text + 1) + 1, "string");
    add(comment, end, "comment");
    start = end + 1;
  }
  return words;
}

constexpr std::string_view kSettings = R"([page]
size = "A4"
margin = 18
[printer]
name = "Upstairs"  # drag with Alt to write in several lines
copies = 2
)";

constexpr std::string_view kWords =
    "Several looks in one text: bold words, a red one, {page 12} as a whole, and what is found.";

class Code final : public View {
 public:
  Code() {
    auto place = [](std::string_view text, std::string_view part) {
      size_t start = text.find(part);
      return ui_base::input::TextRange{start, start + part.size()};
    };
    source_.update([&](CodeEditor& it) {
      it.set_diagnostics(
          {{place(kSource, "1O"), Diagnostic::Severity::Error, "This is no number."}});
      it.set_support(example_support());
      it.set_styles(0, {{place(kSource, "#2b6cb0"), {.color = rgb(0x2b6cb0)}}});
      it.set_highlights(0, {{place(kSource, "\"A4\",\n    \"margin\": 18"), {}, true}});
      it.set_folded(2, true);
      it.set_line_marks({{8, rgb(0x2f855a), true}, {11, rgb(0xc4231b), false, "icons/info.svg"}});
      it.set_line_column({4, {{1, 1, rgb(0x2b6cb0)}, {7, 9, rgb(0xb7791f)}}});
      it.search_for("\"", true);
    });
    words_.update([&](InputBaseState& it) {
      it.set_styles(0, {{place(kWords, "bold words"), {.weight = 700}},
                        {place(kWords, "red"), {.color = rgb(0xc4231b)}}});
      it.set_tokens({{place(kWords, "{page 12}"), "page", "12", "Page 12"}});
      it.set_token_presenter(
          {.on_activate = listener([this](const auto&...) { ++opened_, notify(); })});
    });
    std::string lines;
    for (int i = 1; i <= 30; ++i)
      lines += fmt::format("{}{}. A line that wraps where the view ends, below its first letter\n",
                           std::string(static_cast<size_t>(i % 4) * 2, ' '), i);
    wrapped_.update([&](CodeEditor& it) { it.set_value(lines); });
  }

  Element render(Window& window) override {
    if (std::exchange(is_new_, false)) {
      source_.update([&](CodeEditor& it) { it.focus(window); });
      window.defer([words = words_](Window& it) {
        words.update([&](InputBaseState& text) { text.focus(it); });
        it.dispatch(::input::Replace{});
      });
    }
    auto mono = [](float height) { return style().height(height).font_family("monospace"); };
    return page()
        .child(section("Source text", Input{.state = source_,
                                            .name = "Source",
                                            .searchable = true,
                                            .lists_stretch = true,
                                            .style = mono(300)}))
        .child(
            section(SharedString(fmt::format(
                        "Several looks, search and replace; page 12 was opened {} times", opened_)),
                    Input{.state = words_,
                          .name = "Words",
                          .searchable = true,
                          .style = style().height(160)}))
        .child(section("A language of the program's own",
                       Input{.state = settings_, .name = "Settings", .style = mono(140)}))
        .child(section("Wrapped lines, numbers behind the text",
                       Input{.state = wrapped_, .name = "Wrapped", .style = mono(300)}));
  }

 private:
  Entity<CodeEditor> source_ = make_entity<CodeEditor>(EditorMode{.language = "json"}, kSource);
  Entity<InputBaseState> words_ = make_entity<InputBaseState>(TextareaMode{}, kWords);
  Entity<CodeEditor> settings_ = make_entity<CodeEditor>(EditorMode{.language = "toml"}, kSettings);
  Entity<CodeEditor> wrapped_ =
      make_entity<CodeEditor>(EditorMode{.wraps = true, .gutter_at_end = true});
  bool is_new_ = true;
  int opened_ = 0;
};

}  // namespace

void add_example_language() {
  ui_base::input::add_language("toml", {.brackets = {{"[", "]"}},
                                        .auto_close_pairs = {{"[", "]"}, {"\"", "\""}},
                                        .words = toml_words});
}

Page code_editor_page() {
  return {"code-editor", "Code editor", [](Window&) { return make_entity<Code>(); }};
}

}  // namespace ui::gallery
