#pragma once

#include "pdf_engine/content/marks/shown_page.h"
#include "pdf_engine/engine/engine.h"
#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/text_edit/backdrop.h"
#include "pdf_engine/text_edit/text_change.h"

namespace pdf_editor::text_edit {

using content::marks::Colour;
using pdf::fonts::LetterShape;

struct AddText;

/// What is to become of a text of a page. Places are those of the page as it is shown.
struct TextWish {
  size_t text = 0;  ///< in EditablePage::texts
  std::string new_text;
  std::optional<bool> bold = {}, italic = {}, underline = {};
  std::optional<pdf::fonts::GenericClass> generic = {};  ///< a font of this kind
  std::string family = {};                               ///< or one that the page has
  float size = 0;                                        ///< in points; 0: as it is
  std::optional<Colour> colour = {};
  std::optional<Alignment> alignment = {};
  std::optional<float> width = {};
  engine::Rect moved = {};   ///< by x and y
  bool may_overlap = false;  ///< other texts, if there is no room
  bool any_font = false;     ///< for letters that its own lacks, however they look

  bool operator==(const TextWish&) const = default;
};

/// What can be changed on a page, and how it would stand. Made by the engine; from then on it
/// belongs to the thread that asked for it, which needs no engine to see what becomes of a text.
class EditablePage {
 public:
  struct Text {
    enum class Lock : uint8_t { None, Turned, Hidden, Leftwards, Unreadable };
    Lock lock = Lock::None;
    engine::Rect box;
    std::string text;  ///< with a line feed where its writer began a line
    size_t lines = 1;
    float size = 12, leading = 14;
    Alignment alignment = Alignment::Left;
    std::string family;  ///< as people call it
    FontLook look;
    Colour colour;
  };
  struct Picture {
    engine::Rect box;
  };

  EditablePage(std::unique_ptr<engine::ObjectEdits> file, size_t page);
  EditablePage(const EditablePage&) = delete;

  const std::vector<Text>& texts() const { return texts_; }
  const std::vector<Picture>& pictures() const { return pictures_; }
  const std::vector<std::string>& families() const { return families_; }

  /// The text that somebody means who points there. Some lie over others, as "DRAFT" does over a
  /// whole page: what can be edited comes first, then what has the smaller letters.
  std::optional<size_t> text_at(content::marks::Point at) const;

  struct Underlining {
    bool most = false;                ///< of the letters have a line below them
    std::vector<engine::Rect> rules;  ///< all that go with letters, also through them
  };
  Underlining underlining(size_t text) const;
  /// The pieces of a text, as each is drawn,
  std::vector<DrawnText> drawn_texts(size_t text) const;
  /// and those of all others on the page.
  std::vector<DrawnText> drawn_texts_of_others(size_t text) const;

  /// How a letter is drawn.
  struct Drawn {
    std::u32string text;
    std::shared_ptr<const ShownFont> font;          ///< null: a built-in one
    FontLook look;                                  ///< of the built-in one that comes nearest
    std::shared_ptr<const LetterShape> shape = {};  ///< of a font that comes into the file
    float size = 0;
    float outline = 0;  ///< how wide a line is around it, which makes it look bold
    /// From the letter's own space, of size 1 and upwards, to the page as it is shown.
    std::array<float, 6> matrix;
    Colour colour;
  };
  /// The letters that are known to be in each of the page's fonts, and some that may be.
  std::map<std::string, std::u32string> known_letters() const;

  /// A row of a text with some wishes, as it will stand on the page.
  struct Row {
    size_t start = 0, end = 0;  ///< bytes of the new text
    bool wraps = false;         ///< the next row goes on with the same line
    float baseline = 0;
    struct Letter {
      size_t start;  ///< its first byte
      float x, right;
    };
    std::vector<Letter> letters;  ///< without blanks
    float right = 0;              ///< behind the last one
    std::vector<Drawn> drawn;     ///< the same letters, as they look
  };
  /// Under letters, or through them.
  struct Rule {
    engine::Rect box;
    Colour colour;         ///< of the letters, as a rule
    bool stroked = false;  ///< a line, not an area: the page draws these in different ways
  };
  struct Setting {
    std::vector<Row> rows;
    std::vector<Rule> rules;
    bool covers_text_below = false;  ///< if it may overlap others
  };
  Result<Setting, EngineError> set(const TextWish& wish);
  /// The same of a text that is new on the page.
  Result<Setting, EngineError> set(const AddText& text);
  /// Whether something that is written there would lie over a text of the page.
  bool has_text_in(const engine::Rect& area) const;
  /// What its fonts are called in a file.
  std::string family_key_of(const std::string& family) const;

  /// The edit of the page's own text that a wish stands for.
  TextEdit edit_for(const TextWish& wish) const;
  const PageModel& model() const { return model_; }
  LetterCase& letters() { return letters_; }
  engine::ObjectEdits& file() { return *file_; }
  const content::marks::ShownPage& shown() const { return shown_; }

 private:
  void add_text(size_t paragraph);
  bool is_unreadable(const Paragraph& paragraph);
  /// Its letters, with the copies that make them bold, and the operators that draw them.
  std::set<size_t> letters_of(size_t text) const;
  std::set<size_t> drawn_with(const std::set<size_t>& letters) const;
  DrawnText drawn(size_t shown) const;
  size_t usual_letter(const Paragraph& paragraph) const;
  Colour colour_of(size_t glyph) const;
  /// `colour`: another one than its own.
  void draw(const Letter& letter, Place origin, const std::optional<Colour>& colour,
            std::vector<Drawn>& drawn);
  void draw_signs(const Letter& letter, Place origin, const std::optional<Colour>& colour,
                  std::vector<Drawn>& drawn);
  /// Of a letter that is drawn more than once, `copy` is the one that is meant.
  Drawn drawn(const Letter& letter, Place origin, size_t copy);
  std::shared_ptr<const LetterShape> shape_of(size_t font, char32_t character);
  std::shared_ptr<const LetterShape> shape_of(const ShownFont& font, uint32_t code);
  engine::Rect to_shown(const pdf::Rect& box) const;

  std::unique_ptr<engine::ObjectEdits> file_;
  content::marks::ShownPage shown_;
  PageModel model_;
  LetterCase letters_;
  std::vector<Text> texts_;  // one for each paragraph of the model
  std::vector<Picture> pictures_;
  std::vector<std::string> families_;
  std::map<std::pair<size_t, char32_t>, std::shared_ptr<const LetterShape>> shapes_;
  struct Shapes {
    std::map<uint32_t, std::shared_ptr<const LetterShape>> by_code;
    bool has_all = false;
  };
  std::map<const ShownFont*, Shapes> drawn_;
};

engine::Ticket<std::shared_ptr<EditablePage>> editable_page(const engine::Engine& engine,
                                                            engine::DocumentId document,
                                                            engine::PageKey page);

std::u32string characters_of(std::string_view utf8);

}  // namespace pdf_editor::text_edit
