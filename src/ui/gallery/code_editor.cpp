#include "ui_base/input/code_editor.h"
#include "ui/gallery/gallery.h"
#include "ui_component/input/input.h"

namespace ui::gallery {

using namespace framework;
using ui_base::input::CodeEditor;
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
      it.set_styles(0, {{place(kSource, "#2b6cb0"), {.color = rgb(0x2b6cb0)}}});
      it.set_folded(2, true);
      it.set_line_marks({{8, rgb(0x2f855a), true}});
      it.search_for("\"", true);
    });
    words_.update([&](InputBaseState& it) {
      it.set_styles(0, {{place(kWords, "bold words"), {.weight = 700}},
                        {place(kWords, "red"), {.color = rgb(0xc4231b)}}});
      it.set_tokens({{place(kWords, "{page 12}"), "page", "12", "Page 12"}});
    });
  }

  Element render(Window& window) override {
    if (std::exchange(is_new_, false)) {
      source_.update([&](CodeEditor& it) { it.focus(window); });
      window.defer([words = words_](Window& it) {
        words.update([&](InputBaseState& text) { text.focus(it); });
        it.dispatch(::input::Replace{});
      });
    }
    Style mono = style().height(300).font_family("monospace");
    return page()
        .child(
            section("Source text",
                    Input{.state = source_, .name = "Source", .searchable = true, .style = mono}))
        .child(section("Several looks, search and replace", Input{.state = words_,
                                                                  .name = "Words",
                                                                  .searchable = true,
                                                                  .style = style().height(160)}));
  }

 private:
  Entity<CodeEditor> source_ = make_entity<CodeEditor>(EditorMode{.language = "json"}, kSource);
  Entity<InputBaseState> words_ = make_entity<InputBaseState>(TextareaMode{}, kWords);
  bool is_new_ = true;
};

}  // namespace

Page code_editor_page() {
  return {"code-editor", "Code editor", [](Window&) { return make_entity<Code>(); }};
}

}  // namespace ui::gallery
