#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/function_ref.h"
#include "framework/text_input.h"
#include "framework/window.h"
#include "ui_base/actions.h"
#include "ui_base/auto_scroll.h"
#include "ui_base/input/blink_cursor.h"
#include "ui_base/input/inline_tokens.h"
#include "ui_base/input/modes.h"
#include "ui_base/input/range_list.h"
#include "ui_base/input/search.h"
#include "ui_base/input/selection.h"
#include "ui_base/input/spelling.h"
#include "ui_base/input/text.h"
#include "ui_base/input/text_rows.h"
#include "ui_base/input/undo_manager.h"
#include "ui_base/overscroll.h"
#include "ui_base/touch_selection.h"

namespace ui_base::input {

/// What an input tells its owner:
///   subscribe<InputEvent>(name_, [this](const InputEvent& it) { ... });
struct InputEvent {
  enum class Kind : uint8_t { Change, Enter, Escape, Focus, Blur } kind;
  // Of Enter
  bool secondary = false;  ///< with the Control key
  bool shift = false;
  bool operator==(const InputEvent&) const = default;
};

/// What whoever shows an input says of it in every frame.
struct InputOptions {
  SharedString placeholder = {};
  SharedString name = {};  ///< for screen readers
  SharedString description = {};
  framework::InputPurpose purpose = framework::InputPurpose::Text;
  framework::TextAlign align = framework::TextAlign::Start;
  bool keeps_side = false;  ///< the start is at the left in Hebrew, too, as on a page
  /// Around the text. A press there counts as one on the text.
  framework::Edges<float> insets = {};
  bool disabled = false;
  bool read_only = false;
  bool clears_on_escape = false;
  bool searchable = false;  ///< its text can be searched, with a panel of its own
  bool operator==(const InputOptions&) const = default;
};

/// One text that the user edits, with its selections, its history and its view:
///
///   Entity<InputBaseState> name_ = make_entity<InputBaseState>(InputMode{}, "Anna");
///   name_.update([](InputBaseState& it) { it.set_value("Zoë"); });
///   save(name_->value());
///
/// `ui_component::input::Input` puts it into a frame. Offsets are bytes.
class InputBaseState : public framework::View {
 public:
  explicit InputBaseState(Mode mode = InputMode{}, std::string_view text = {});
  ~InputBaseState() override;

  const std::string& value() const { return text_.str(); }
  /// Without what a mask adds, such as separators between thousands.
  std::string unmasked_value() const;
  /// A text of the program's own: the history begins anew, and nobody is told.
  void set_value(std::string_view text);
  /// A new text that the user can undo.
  void replace_all(std::string_view text);
  bool can_redo() const { return history_.can_redo(); }
  /// What is typed from now on is undone by itself.
  void end_undo_step() { history_.end_step(); }
  void redo();
  /// As if it were typed: in place of what is selected.
  void insert(std::string_view text);

  TextRange selection() const { return selections_.front().range(); }
  void select(TextRange range);
  void select_all();

  void focus(framework::Window& window);
  const framework::FocusHandle& focus_handle() const { return focus_; }
  /// Also while a menu of its own has taken the focus.
  bool is_focused(const framework::Window& window) const;

  /// Hides the text behind dots. It can't be copied then. From the first time on the text is a
  /// secret: it has no history, and is overwritten when it goes.
  void set_masked(bool masked);
  bool is_masked() const { return masked_; }
  /// In code points, as forms count.
  void set_max_length(std::optional<size_t> length) { max_length_ = length; }

  /// Underlines what is misspelled: `set_spell_checker(desktop_spell_checker())`
  void set_spell_checker(std::shared_ptr<SpellChecker> checker);
  /// The word at the caret, or where the menu was asked for, if it is wrong.
  std::optional<TextRange> misspelling_at_caret() const;
  std::vector<SharedString> spelling_suggestions() const;

  /// Gets first what is pasted; true if it took it: pictures, files.
  using PasteHandler = std::function<bool(const framework::ClipboardItem&, framework::Window&)>;
  void set_paste_handler(PasteHandler handler) { paste_handler_ = std::move(handler); }

  /// Rows that the owner breaks and places, for a text that belongs to a printed page.
  void set_row_breaker(TextRows::Breaker breaker);

  /// Tells where the words of a text begin, behind a bullet: Home and "Select All" stop there
  /// first.
  using WordsStart = std::function<size_t(std::string_view text)>;
  void set_words_start(WordsStart find) { words_start_ = std::move(find); }

  /// Looks of parts of the text, in place of those that the layer had; higher layers lie above.
  /// They follow the text while it is edited.
  void set_styles(uint32_t layer, std::vector<StyleDecoration> styles);
  void set_highlights(uint32_t layer, std::vector<HighlightDecoration> highlights);

  void set_tokens(std::vector<InlineToken> tokens);
  const std::vector<InlineToken>& tokens() const { return tokens_.items(); }
  void set_token_presenter(TokenPresenter presenter);

  // Searching in the text, which the user starts with `input::Search` and `input::Replace`
  const Search& search() const { return search_; }
  void search_for(std::string_view query, bool case_insensitive);
  void step_match(int by);  ///< around the ends of the text
  void set_replace_mode(bool replace);
  void replace_match(std::string_view with);  ///< and go on to the next
  void replace_all_matches(std::string_view with);
  void close_search(framework::Window& window);

  const Mode& mode() const { return mode_; }
  bool is_multiline() const { return area_of(mode_) != nullptr; }
  const InputOptions& options() const { return options_; }
  void set_options(InputOptions options);
  bool can_edit() const { return !options_.disabled && !options_.read_only; }
  bool can_copy() const { return !masked_ && !selection().empty(); }

  /// Scrolls to a place, and leaves the caret where it is.
  void reveal(TextRange range);
  /// Where a range stands in the window, by the last frame; none if it is out of view.
  std::optional<framework::Bounds> bounds_of(TextRange range) const;
  TextRange caret_range() const { return {caret().offset, caret().offset}; }

  framework::Element render(framework::Window& window) override;

 private:
  friend class CodeEditor;
  friend class InputElement;
  friend class InputHandler;

  struct Edit {
    TextRange range;
    std::string text;
  };
  using Edits = std::vector<Edit>;

  // What a code editor does differently (code_editor.h)
  /// Takes a typed character in its own way, if it does.
  virtual bool handles_typing(std::string_view) { return false; }
  virtual void typed(std::string_view) {}
  virtual bool handles_backspace() { return false; }
  virtual bool handles_tab() { return false; }
  /// Takes back what is offered behind the caret; false if nothing is.
  virtual bool drop_suggestion() { return false; }
  virtual void break_line() { type({}, "\n", EditKind::Other); }
  virtual void text_replaced(const TextShift&, std::string_view) {}
  virtual void text_set() {}
  virtual void locked() {}  ///< it can't be edited any more
  virtual void caret_placed() {}
  virtual void scrolled() {}
  virtual std::vector<framework::Highlight> styles_in(TextRange line) const;
  virtual float gutter_width() { return 0; }
  virtual float tab_width() const { return 0; }
  virtual bool wraps() const { return is_multiline(); }
  /// A block may go beyond the ends of lines: what is typed there fills them up with spaces.
  virtual bool has_columns() const { return false; }
  virtual float room_below() const { return 0; }  ///< to scroll on past the last row
  virtual void laid_out(framework::Window&) {}
  virtual void paint_ground(framework::Window&) const {}
  virtual void paint_beside(framework::Window&) const {}
  /// A press that is not meant for the text.
  virtual bool press_beside(const framework::PressEvent&) { return false; }
  virtual void bind_more(framework::Container&, framework::Window&) {}

  // Tokens (inline_tokens.cpp)
  bool shows_tokens() const;
  /// The range with all of the tokens that it cuts.
  TextRange around_tokens(TextRange range) const;
  std::vector<InlineToken> tokens_in(TextRange range) const;
  void add_tokens(std::vector<InlineToken> tokens);
  void activate_token(const InlineToken& token, framework::Window& window);
  void activate_selected_token(framework::Window& window);
  framework::Element token_element(const InlineToken& token) const;
  void click_token(const InlineToken& token, const framework::ClickEvent& event,
                   framework::Window& window);

  // Searching (search.cpp)
  void open_search(bool replace, framework::Window& window);
  void refresh_matches();

  // Editing (editing.cpp)
  /// All changes of a part of the text go through here: what belongs to it moves along.
  void replace_text(TextRange range, std::string_view with);
  /// The same text for several places, in one step.
  void replace_ranges(std::vector<TextRange> ranges, std::string_view with);
  Selections moved_selections(const Edits& edits) const;
  /// What typing or pasting a text does there.
  static Edit edit_at(const Selection& selection, std::string_view text);
  /// The one place where the user's text changes: checks, masks, records and tells. Carets go
  /// behind what was inserted, unless `after` says where they go.
  void apply(Edits edits, EditKind kind, std::optional<Selections> after = {});
  void type(std::optional<TextRange> range, std::string_view text,
            std::optional<EditKind> kind = {});
  std::string filter(std::string_view text) const;
  bool refuses(const Edits& edits) const;
  void fit_length(Edits& edits) const;
  bool accepts(std::string_view text) const;
  /// Writes the text as the mask wants it. True if that changed anything.
  bool apply_mask();
  void text_changed();
  void shown_changed();
  void keep_in_limits();

  void erase(EditKind kind, FunctionRef<size_t(size_t caret)> target);
  void backspace(framework::Window& window);
  void delete_forward();
  void delete_word_back();
  void delete_word_forward();
  void delete_to_line_start();
  void delete_to_line_end();
  void enter(const ::input::Enter& action, framework::Window& window);
  void escape(framework::Window& window);
  enum class Indentation { More, Less };
  void indent(Indentation direction, bool whole_lines);

  // Text that an input method still composes. To the history it was never there: when it is done,
  // the text before comes back and the result is typed.
  struct Composition {
    TextRange marked;
    std::string replaced;
    std::vector<InlineToken> tokens;  ///< of what is replaced
    Selections before;
  };
  void compose(std::optional<TextRange> range, std::string_view text,
               std::optional<TextRange> selection_in_text);
  void commit_composition();
  void take_back_composition();

  // History and clipboard (editing.cpp)
  void undo();
  void replay(UndoManager::Step* step, bool backwards);
  void copy(framework::Window& window);
  void cut();
  void paste(framework::Window& window);
  Task<void> paste_later(Task<std::optional<framework::ClipboardItem>> coming, uint64_t version,
                         Selections selections, framework::WindowHandle window);
  /// The text that was selected last, in any program, at a place of this one.
  Task<void> drop_selection(size_t place);
  void paste_item(const std::optional<framework::ClipboardItem>& item, framework::Window& window);
  void paste_text(const std::string& text);
  std::string selected_text() const;
  void correct_spelling(const ::input::CorrectSpelling& action);
  void learn_spelling();
  const std::vector<TextRange>& misspellings() const;
  /// The middle button pastes it, here and in other programs.
  void offer_selection() const;

  // The caret (movement.cpp)
  enum class Select : bool { No, Yes };
  enum class Towards : bool { Left, Right };
  void move_each(Select select, FunctionRef<CaretPlace(const Selection&)> target);
  /// To the next character on the screen, or the one before.
  size_t step(size_t from, bool goes_on) const;
  void move_sideways(Towards side, Select select, framework::Window& window);
  void move_by_word(Towards side, Select select);
  void move_to_line_edge(Towards side, Select select);
  void move_to(size_t offset, Select select);
  /// The start of the text, or that of its words for whoever is behind it.
  size_t start_before(size_t offset) const;
  void move_by_rows(int rows, Select select);
  void add_caret(int rows);
  int page() const;
  bool flips(size_t offset) const;
  CaretPlace caret() const { return {selections_.front().head(), at_row_end_}; }
  /// In the text that is shown.
  CaretPlace caret_of(const Selection& selection) const;
  size_t clip_caret(size_t offset, Bias bias = Bias::Left) const;
  void caret_moved();

  // The pointer (pointer.cpp)
  enum class DragUnit : uint8_t { Character, Word, Line };
  void press(const framework::PressEvent& event, framework::Window& window);
  void drag(framework::Point pointer);
  void extend_drag();
  void select_column(framework::Point from, framework::Point to);
  void end_drag();
  void wheel(const framework::WheelEvent& event, framework::Window& window);
  void touch(const framework::TouchEvent& event, framework::Window& window);
  /// What a finger means that rests there: a word, or a place for the caret.
  TextRange word_under(framework::Point finger) const;
  void offer_handles(framework::Window& window);
  bool hide_handles(framework::Window& window);
  std::optional<touch_selection::Ends> handles(const framework::Window& window) const;
  touch_selection::Handle move_handle(touch_selection::Handle handle, framework::Point to);
  /// Where the text would stand then; none if it can't go further.
  std::optional<framework::Point> scrolled_by(framework::Point pixels) const;
  /// With a phase it pulls the text past its ends.
  void scroll_by_gesture(framework::Point pixels, std::optional<framework::GesturePhase> phase,
                         framework::Window& window);
  CaretPlace place_at(framework::Point in_window) const;
  TextRange unit_at(size_t offset) const;
  /// One step of it, while the pointer is held beyond an edge.
  bool scroll_for_drag();

  // What is shown (element.cpp)
  static constexpr std::string_view kDot = "•";
  static constexpr float kCaretWidth = 2;
  /// The text as it is drawn: dots, if it is masked.
  const Text& shown_text() const { return masked_ ? dots_ : text_; }
  size_t to_shown(size_t offset) const;
  size_t from_shown(size_t offset) const;
  TextRange to_shown(TextRange range) const { return {to_shown(range.start), to_shown(range.end)}; }
  void lay_out_text(float width);
  void lay_out_placeholder(const TextRows::Look& look);
  void lay_out(const framework::Bounds& bounds, framework::Window& window);
  void show_place(TextRange range, framework::Window& window);
  /// Kept free between a caret and the edge that the text goes beyond.
  float room_at_edge() const;
  TextRange visible_range() const;
  void for_each_box(TextRange range, FunctionRef<void(const framework::Bounds&)> f) const;
  void paint_highlights(framework::Window& window) const;
  float height_in(float width);  ///< of a text area that grows
  void paint(framework::Window& window);
  void paint_text(framework::Window& window) const;
  void paint_carets(framework::Window& window) const;
  void listen_to_drag(framework::Window& window);
  framework::Bounds caret_bounds() const;
  framework::Point text_origin() const;
  void describe_rows(framework::Window& window) const;

  // The view (view.cpp)
  template <class A, class F>
  void on(framework::Container& root, F f);
  void bind_movement(framework::Container& root);
  void bind_rows(framework::Container& root);
  void bind_editing(framework::Container& root);
  void describe(framework::Container& root, const framework::Window& window);
  void watch_focus(framework::Window& window);
  void follow_focus(framework::Window& window);
  void tell(InputEvent::Kind kind) { emit(InputEvent{kind}); }

  Mode mode_;
  InputOptions options_;
  std::optional<size_t> max_length_;
  bool is_secret_ = false;
  bool masked_ = false;

  Text text_, dots_;
  uint64_t text_version_ = 0;
  uint64_t style_version_ = 0;  ///< of how its parts look
  uint64_t placeholder_version_ = 0;
  Selections selections_{Selection{}};
  uint64_t next_selection_ = 1;
  bool at_row_end_ = false;  ///< the primary caret stands at the end of a wrapped row
  UndoManager history_;
  std::optional<Composition> composition_;

  std::map<uint32_t, RangeList<StyleDecoration>> styles_;
  std::map<uint32_t, RangeList<HighlightDecoration>> highlights_;
  RangeList<InlineToken> tokens_;
  TokenPresenter token_presenter_;
  Search search_;
  std::optional<uint64_t> searched_version_;

  std::shared_ptr<SpellChecker> spell_checker_;
  mutable std::vector<TextRange> misspellings_;
  mutable std::optional<uint64_t> checked_version_;
  std::optional<size_t> menu_place_;  ///< of a right press on what is selected

  framework::FocusHandle focus_ = framework::FocusHandle::create();
  framework::Entity<BlinkCursor> blink_ = framework::make_entity<BlinkCursor>();
  bool has_focus_ = false;
  bool keeps_selection_ = false;  ///< when it gets the focus next
  framework::WindowId watched_window_ = 0;
  std::vector<framework::Subscription> window_subscriptions_;
  PasteHandler paste_handler_;
  WordsStart words_start_;

  struct Drag {
    DragUnit unit = DragUnit::Character;
    TextRange origin;  ///< what the press selected stays selected
    framework::Point pointer;
    std::optional<framework::Point> corner = {};  ///< of a block of columns, in the text
    bool moves_caret = false;                     ///< and selects nothing
    bool moves_handle = false;                    ///< which stays with the selection
  };
  std::optional<Drag> drag_;
  framework::Point pressed_at_;
  bool was_dragged_ = false;  ///< since the last press: that is no click
  framework::Point touched_at_;
  std::optional<TextRange> touched_;  ///< what a finger selected
  auto_scroll::AutoScroll drag_scroll_;

  framework::TextStyle style_;
  TextRows rows_, placeholder_rows_;
  std::optional<std::pair<TextRows::Look, uint64_t>> laid_out_placeholder_;
  uint64_t placeholder_turn_ = 0;
  framework::Bounds bounds_;  ///< of the text's area in the window, by the last layout
  std::shared_ptr<framework::ContainerScroll> scroll_ =
      std::make_shared<framework::ContainerScroll>();
  overscroll::Overscroll overscroll_;
  bool shows_caret_next_ = false;                ///< scrolls to the caret in the next frame
  std::optional<TextRange> shows_next_;          ///< or to this
  std::optional<framework::Bounds> told_caret_;  ///< where input methods think it is
  framework::Size seen_window_;
};

template <class A, class F>
void InputBaseState::on(framework::Container& root, F f) {
  root.on_action<A>(
      listener([f = std::move(f)](const A& action, framework::Window& window) mutable {
        if constexpr (std::is_invocable_v<F&, const A&, framework::Window&>)
          f(action, window);
        else
          framework::detail::call_with(f, window);
      }));
}

}  // namespace ui_base::input
