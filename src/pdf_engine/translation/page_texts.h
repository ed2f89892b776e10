#pragma once

#include "pdf_engine/text_edit/edits.h"

namespace pdf_editor::translation {

/// The texts of a page, cut into pieces that can be translated, and the room that their
/// translations find in the same places.
class PageTexts {
 public:
  /// What is known of the pages of a document so far.
  struct Known {
    std::set<std::string> poor_fonts;            ///< their names
    std::map<std::string, std::string> phrases;  ///< with their translations, see `phrases_of`
  };
  PageTexts(std::shared_ptr<text_edit::EditablePage> page, Known& known);

  struct Text {
    size_t number = 0;    ///< in EditablePage::texts
    std::string content;  ///< all of it
    engine::Rect box;
    struct Piece {
      size_t start = 0, end = 0;  ///< in characters
      std::string content;
      size_t usual = text_edit::nothing;  ///< a letter that looks like most words
      const text_edit::ShownFont* font = nullptr;
      /// Words that look different: names in a program, links, raised figures.
      struct Special {
        size_t start = 0, end = 0;  ///< in characters
        bool is_small = false;
        bool has_drawn_lines = false;  ///< between its parts, as in "a_b"
        bool is_link = false;
      };
      std::vector<Special> special = {};
    };
    std::vector<Piece> pieces;  ///< those with words; cells of a table stand for themselves
  };
  const std::vector<Text>& texts() const { return texts_; }
  /// Words with a look or a link of their own. Translated by themselves, too, they can be found in
  /// the translation of the whole.
  static std::vector<std::string> phrases_of(const Text::Piece& piece);

  /// How a text is to be set so that it fits into its place.
  struct Fit {
    text_edit::TextEdit edit;
    pdf::Rect area;    ///< that it takes, in the page's own space
    double scale = 1;  ///< of the letters' size
  };
  /// At most this large. None when there is no room for it.
  std::optional<Fit> fit(const Text& text, const std::vector<std::string>& translations,
                         double scale = 1);
  /// Of its letters, in tenths of a point; 0 for the cells of a table.
  int letter_size(const Text& text) const;
  bool has_several_lines(const Text& text) const;

  /// Fonts that lack a letter of this translation. Their texts get letters of another one, all of
  /// them: else pages become a patchwork.
  void note_poor_fonts(const Text& text, const std::vector<std::string>& translations);

 private:
  using TextEdit = text_edit::TextEdit;
  /// What a text takes, in the frame of its lines.
  struct Extent {
    double left = INFINITY, right = -INFINITY, bottom = 0, top = 0;
    size_t rows = 0;
    bool leaves_cell = false;  ///< runs into a line beside it
  };
  struct Column {
    double left = 0, right = 0;
  };

  std::optional<Fit> fit_whole(const Text& text, const std::vector<std::string>& translations,
                               double scale);
  void find_programs();
  void add_text(size_t number);
  bool is_torn(size_t number) const;
  bool has_only_variables(size_t number) const;
  void add_pieces(Text& text);
  std::vector<std::pair<size_t, size_t>> without_raised_figures(
      size_t number, const text_edit::ParagraphText& read,
      const std::vector<std::pair<size_t, size_t>>& cells) const;
  bool is_raised(size_t number, size_t glyph, size_t index) const;
  bool is_typewriter(size_t glyph) const;
  bool is_code(const Text::Piece& piece) const;
  bool comes_from_another(const text_edit::NewLetter& letter,
                          const text_edit::ShownFont& own) const;
  using Look = std::tuple<const text_edit::ShownFont*, long, std::string, bool>;
  Look look_of(size_t glyph) const;
  /// A bold name and what is said about it: "Note: Look here."
  std::vector<std::pair<size_t, size_t>> parts_by_look(const text_edit::ParagraphText& text,
                                                       size_t start, size_t end) const;
  void find_usual_letter(const text_edit::ParagraphText& text, Text::Piece& piece) const;
  size_t link_at(size_t glyph) const;
  void find_special_words(const text_edit::ParagraphText& text, const std::set<size_t>& underscores,
                          Text::Piece& piece) const;
  TextEdit edit_for(const Text& text, const std::vector<std::string>& translations,
                    double scale = 1);
  void stay_in_column(TextEdit& edit) const;
  Column free_column(size_t number, double beyond_margin = 0) const;
  bool covers_others(size_t number, const std::vector<text_edit::Row>& rows, double shift) const;
  std::optional<Extent> set(const TextEdit& edit);
  bool crosses_rule(const text_edit::Line& frame, const text_edit::Word& word, double base) const;
  Extent old_extent(size_t number) const;
  bool is_comfortable(const TextEdit& edit, const Extent& now) const;
  Fit fit_of(const TextEdit& edit, const Extent& extent) const;

  const text_edit::PageModel& model() const { return page_->model(); }
  const text_edit::Line& line(size_t text, size_t index = 0) const;

  std::shared_ptr<text_edit::EditablePage> page_;
  Known& known_;
  std::vector<Text> texts_;
  std::set<size_t> programs_;    ///< texts that are lines of one
  std::set<size_t> tables_;      ///< texts with cells
  std::set<size_t> underlined_;  ///< letters of the page
};

}  // namespace pdf_editor::translation
