#pragma once

#include <optional>
#include <string>
#include <vector>

#include "ui_base/input/language_support.h"
#include "ui_base/input/languages.h"
#include "ui_base/input/state.h"

namespace ui_base::input {

struct Diagnostic {
  enum class Severity : uint8_t { Error, Warning, Information, Hint };
  TextRange range;
  Severity severity = Severity::Error;
  SharedString message;
};

/// Something about a line, shown beside its number.
struct LineMark {
  size_t line = 0;
  framework::Hsla color;
  bool fills_line = false;  ///< behind its text, too
  SharedString icon = {};   ///< "icons/check.svg"; else a bar
};

/// A column of the owner's between the numbers and the text: each span of lines has its colour.
struct LineColumn {
  struct Span {
    size_t first_line = 0, last_line = 0;
    framework::Hsla color;
  };
  float width = 0;  ///< 0: there is none
  std::vector<Span> spans = {};
};

/// A place in the strip beside the text that stands for all of it.
struct ScrollbarMark {
  size_t first_line = 0, last_line = 0;
  framework::Hsla color;
  enum class Lane : uint8_t { Left, Middle, Right, All } lane = Lane::Left;
};

/// An input for source text: its lines have numbers and fold, brackets close themselves, and tools
/// may add what they know:
///   Entity<CodeEditor> source_ = make_entity<CodeEditor>(EditorMode{.language = "json"}, text);
///   Input{.state = source_, .searchable = true}
class CodeEditor final : public InputBaseState {
 public:
  explicit CodeEditor(EditorMode mode = {}, std::string_view text = {});

  const EditorMode& editor_mode() const { return std::get<EditorMode>(mode_); }

  // --- Lines -----------------------------------------------------------------------------------
  /// Hides the lines between the two.
  struct FoldRange {
    size_t start_row = 0, end_row = 0;
    bool operator==(const FoldRange&) const = default;
  };
  const std::vector<FoldRange>& foldable_ranges() const;
  bool is_folded(size_t line) const;
  void set_folded(size_t line, bool folded);
  /// Empty rows between lines, see `TextRows::Gap`.
  void set_blocks(std::vector<TextRows::Gap> blocks);
  void set_line_marks(std::vector<LineMark> marks);
  void set_line_column(LineColumn column);
  /// Gone with the next change of the text.
  void set_scrollbar_marks(std::vector<ScrollbarMark> marks);

  // --- What tools know ---------------------------------------------------------------------------
  void set_support(LanguageSupport support);
  void set_diagnostics(std::vector<Diagnostic> diagnostics);
  bool has_definitions() const { return support_.definitions != nullptr; }
  bool has_code_actions() const { return !support_.code_actions.empty(); }
  /// Under the pointer
  const std::optional<Diagnostic>& shown_diagnostic() const { return shown_diagnostic_; }

  struct Hover {
    SharedString contents;
    TextRange range;
  };
  const std::optional<Hover>& hover() const { return hover_; }
  /// And the diagnostic
  void hide_hover();

  const std::vector<CompletionItem>& completions() const { return completions_; }
  std::string_view completed_word() const { return text_.slice(completed_); }
  void take_completion(const CompletionItem& item, framework::Window& window);
  struct OfferedAction {
    CodeAction action;
    SharedString provider_id;
  };
  const std::vector<OfferedAction>& code_actions() const { return code_actions_; }
  void perform(const OfferedAction& offered);
  void close_menus();
  uint64_t menu_number() const { return menu_number_; }  ///< another one for each list offered

 private:
  // Typing (code_editor.cpp)
  bool handles_typing(std::string_view text) override;
  bool handles_backspace() override;
  bool handles_tab() override { return take_suggestion(); }
  void break_line() override;
  bool types_over(size_t caret, std::string_view text);  ///< what stands there already
  bool closes_pair(size_t caret, std::string_view text);
  bool is_escaped(size_t offset) const;
  std::string indent_unit() const;
  std::string indent_for_newline(size_t offset) const;
  void insert_with_caret(size_t at, std::string text, size_t caret);

  void text_replaced(const TextShift& shift, std::string_view with) override;
  void text_set() override;
  void locked() override;
  void caret_placed() override;
  void scrolled() override { hide_hover(); }
  void arrange_rows();

  // What is shown (code_editor_view.cpp)
  std::vector<framework::Highlight> styles_in(TextRange line) const override;
  bool wraps() const override { return editor_mode().wraps; }
  bool has_columns() const override { return true; }
  float gutter_width() override;
  float room_below() const override;
  void laid_out(framework::Window& window) override;
  framework::Bounds gutter_bounds() const;
  /// Where the parts of the gutter begin.
  struct GutterPlaces {
    float folds = 0, column = 0, numbers = 0, numbers_width = 0, icons = 0;
  };
  GutterPlaces gutter_places() const;
  void paint_line_number(size_t line, bool is_active, const GutterPlaces& at, float y,
                         framework::Window& window) const;
  void paint_line_marks(size_t line, const GutterPlaces& at, float y,
                        framework::Window& window) const;
  float tab_width() const override;
  void paint_ground(framework::Window& window) const override;
  void paint_beside(framework::Window& window) const override;
  void paint_whitespace(const TextRows::Row& row, framework::Point at,
                        framework::Window& window) const;
  void paint_suggestion(framework::Window& window) const;
  void paint_marks(framework::Window& window) const;
  template <class F>
  void for_each_visible_row(F f) const;
  bool press_beside(const framework::PressEvent& event) override;
  framework::Bounds placeholder_bounds(size_t row) const;
  void bind_more(framework::Container& root, framework::Window& window) override;

  // Asking tools (code_editor_help.cpp)
  void move_pointer(const framework::MoveEvent& event);
  void point_at_gutter(bool inside);
  void leave();
  void hold(const framework::Modifiers& modifiers);
  void drop_links();
  void go_to_definition();
  Task<void> find_definition(size_t caret);
  Task<void> find_links(size_t offset);
  bool follow_link(const framework::PressEvent& event);
  void open(const DefinitionLink& link);
  void show_hover();
  Task<void> find_hover(size_t offset, bool at_pointer);
  void typed(std::string_view text) override;
  void show_completions();
  Task<void> find_completions(size_t start);
  Task<void> find_suggestion();
  bool take_suggestion();
  bool drop_suggestion() override;
  void toggle_code_actions();
  Task<void> find_code_actions();
  void ask_about_text();
  Task<void> find_tokens();
  Task<void> find_words(std::function<std::vector<CodeWord>(std::string_view)> read);
  void add_token(std::vector<StyleDecoration>& to, TextRange range, const SharedString& kind) const;
  void show_tokens(std::vector<StyleDecoration> styles);
  Task<void> find_colors();
  TextRange word_around(size_t offset) const;
  TextRange to_range(const CodeRange& range) const;

  struct Stamp {
    uint64_t version;
    size_t caret;
    bool operator==(const Stamp&) const = default;
  };
  Stamp now() const { return {text_version_, caret().offset}; }

  std::vector<FoldRange> folds_;  ///< by start
  mutable std::vector<FoldRange> foldable_;
  mutable std::optional<uint64_t> foldable_version_;
  std::vector<TextRows::Gap> blocks_;
  std::vector<LineMark> line_marks_;
  LineColumn line_column_;
  std::vector<ScrollbarMark> scrollbar_marks_;
  float gutter_ = 0, icons_ = 0;  ///< the widths of what stands beside the text
  bool points_at_gutter_ = false;
  std::optional<framework::Hitbox> gutter_box_, link_box_;

  LanguageSupport support_;
  RangeList<Diagnostic> diagnostics_;
  std::optional<Diagnostic> shown_diagnostic_;
  RangeList<StyleDecoration> tokens_, colors_;
  std::vector<DefinitionLink> links_;
  TextRange link_range_;
  std::optional<Hover> hover_;
  std::vector<CompletionItem> completions_;
  TextRange completed_;  ///< the word that a completion replaces
  std::vector<OfferedAction> code_actions_;
  std::string suggestion_;
  Stamp menu_at_{}, suggested_at_{};  ///< the text and the caret that they belong to
  uint64_t menu_number_ = 0;
  Task<void> pointer_task_, hover_task_, definition_task_, menu_task_, suggestion_task_,
      tokens_task_, colors_task_;
};

size_t position_to_offset(const Text& text, CodePosition position);

}  // namespace ui_base::input
