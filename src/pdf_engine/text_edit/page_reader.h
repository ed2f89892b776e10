#pragma once

#include <map>

#include "pdf_engine/text_edit/named_colour.h"
#include "pdf_engine/text_edit/page_text.h"

namespace pdf_editor::text_edit {

/// Reads what a page shows, and remembers where it was written.
class PageReader : public content::walk::Visitor {
 public:
  PageReader(PageText& page, const pdf::Reader& reader);
  void begin(const content::walk::Stream& stream) override;
  void end(const content::walk::Stream&) override;
  void operation(const content::walk::Operation& operation) override;
  size_t added_text(std::span<const content::walk::MarkedContent> marks);
  void text(const content::walk::ShownText& text) override;

  // Lines and areas: page_paths.cpp
  void path(const content::walk::Path& path) override;
  void paint(const content::walk::Path& path);
  void unread(const content::walk::Stream&, const pdf::Span& span) override;

  // Pictures and texts: page_reader.cpp
  void picture(const content::walk::Picture& picture) override;
  /// A ground that changes its colour little by little is drawn in stripes, each right beside the
  /// one before it. They are no lines.
  template <typename Stripe>
  static void drop_stripes(std::vector<Stripe>& all) {
    constexpr double exact = 0.05;
    constexpr size_t fewest = 8;
    const auto meets = [](double a, double b) { return std::abs(a - b) < exact; };
    const auto goes_on = [&](const pdf::Rect& a, const pdf::Rect& b) {
      return (meets(a.left, b.left) && meets(a.right, b.right) && a.width() > a.height() &&
              (meets(a.bottom, b.top) || meets(a.top, b.bottom))) ||
             (meets(a.bottom, b.bottom) && meets(a.top, b.top) && a.height() > a.width() &&
              (meets(a.left, b.right) || meets(a.right, b.left)));
    };
    size_t kept = 0;
    for (size_t i = 0, end = 0; i < all.size(); i = end) {
      for (end = i + 1; end < all.size() && goes_on(all[end - 1].box, all[end].box);) ++end;
      for (size_t k = i; end - i < fewest && k < end; ++k, ++kept)
        if (kept != k) all[kept] = std::move(all[k]);
    }
    all.erase(all.begin() + static_cast<long>(kept), all.end());
  }
  void drop_stripes();
  void join_dots();
  void read_said_texts();
  void measure_type3_fonts();
  void shrink_signs(const std::vector<size_t>& texts);
  void find_covered_letters();
  void find_words_seen_in_part();
  void forget_hidden_drawings();
  void forget_seams();

 private:
  static constexpr size_t most_fills = 1000;
  static constexpr double thickest_rule = 2, shortest_rule = 2.5;
  static constexpr size_t most_rules = 20000;    // maps have more, and no tables
  static constexpr size_t most_drawn = 200'000;  // of drawings
  /// What all edges of a path have in common.
  struct Edges {
    Obstacle::Kind kind;
    pdf::Rect clip;
    bool are_seen, are_white_lines;
  };
  void cover_what_is_below(const content::walk::Path& path, bool is_colour);
  void add_figure(const content::walk::Path& path);
  void add_colour(const content::walk::Path& path);
  void add_edges(const content::walk::Path& path, bool is_colour);
  bool is_lost(const pdf::Rect& line, const Edges& edges) const;
  void add_edge(Place a, Place b, const Edges& edges);
  void add_sides(const pdf::Rect& box, const Edges& edges);
  void add_outline(const content::walk::Path& path, const Edges& edges);
  static std::vector<Place> outline_of(const content::walk::Path& path);
  static Place on_curve(const std::array<Place, 4>& points, double t);
  void add_cover(const pdf::Rect& box, const pdf::Rect& clip, bool is_colour,
                 std::vector<Place> outline = {}, std::string colour = "", bool hides = false);
  bool is_cut_to_boxes() const;

  // Colours: page_colours.cpp
  static bool is_pattern(std::string_view fill);
  bool hides_all(const content::walk::Picture& picture) const;
  bool is_opaque() const;
  void forget_lines_below(const content::walk::Path& path);
  bool has_colour_of_ground(const content::walk::Path& path);
  bool repeats_ground(const pdf::Rect& box) const;
  bool lies_on_colour(const pdf::Rect& edge) const;
  bool is_faint(const content::walk::Path& path);
  bool is_watermark(const content::walk::Path& path);
  const std::string& fill_of(const content::walk::Operation& operation);
  const std::string& shown_colour(const content::walk::Operation& operation,
                                  const std::string& colour);
  static bool is_white(const std::string& fill);

  // What becomes of lines and areas: page_paths.cpp
  void add_ends(const content::walk::Path& path);
  void add_picture(const pdf::Rect& box);
  void add_piece(const pdf::Rect& box);
  static double reach_of_thick_line(const content::walk::Path& path);
  void add_curve(const std::array<Place, 4>& points, const pdf::Rect& clip, double reach);
  static bool is_interrupted_line(const content::walk::Path& path, const pdf::Rect& box);
  static bool are_two_marks(const content::walk::Path& path, const pdf::Rect& box);
  static std::optional<std::pair<double, double>> dashes_of(const content::walk::Path& path);
  static std::string painting_of(const content::walk::Path& path);
  void remember_rule(const content::walk::Path& path, pdf::Rect box);

  struct State;
  void choose_opacity(const content::walk::Operation& operation, State& state) const;
  static void choose_stroke(const content::walk::Operation& operation, std::string& stroke);
  static bool is_around(const pdf::Rect& frame, const pdf::Rect& box);
  static bool is_rounded_ground(const content::walk::Path& path, const pdf::Rect& box);
  bool lies_on_line(const pdf::Rect& box) const;
  void add_badge(const pdf::Rect& box);
  void remember_ground(const content::walk::Path& path);
  static bool is_single_point(const content::walk::Operation& operation);
  void add_line(const pdf::Rect& box, bool white = false);
  void add_rule(Obstacle::Kind kind, const pdf::Rect& box, bool white = false);
  size_t clip() const;
  void add_clip(std::optional<pdf::Span> span, const Matrix& matrix, const pdf::Rect& box,
                const pdf::Span& path = {}, bool is_box = true);

  PageText& page_;
  const pdf::Reader& reader_;

  struct State {
    size_t clip = SIZE_MAX, setting = SIZE_MAX;
    std::string stroke = {};  ///< operators that choose the colour of lines; empty: none did
    double opacity = 1, group_opacity = 1;  ///< of what is filled, and of the form around it
    bool is_masked = false;                 ///< by a picture, which says how much of it is seen
    bool blends = false;                    ///< with the colours below it
  };
  std::vector<std::vector<State>> states_;  // of each open stream: those saved, the present one
  std::vector<size_t> open_;
  bool behind_restore_ = false, behind_fill_ = false;
  bool is_unfinished_ = false;  // the page's own content
  /// Texts in marked content that says what they are, by its stream and place.
  std::map<std::pair<size_t, uint64_t>, std::vector<std::pair<size_t, pdf::Object>>> said_;

  struct Fill {
    pdf::Rect box;
    std::string colour;
  };
  std::vector<Fill> fills_;                                              // boxes
  std::map<std::pair<size_t, std::string>, std::string> named_colours_;  // of each stream
  ColourTables tables_;
  std::vector<pdf::Rect> coloured_;             // areas and pictures
  std::vector<size_t> covers_below_;            // each of the drawings
  std::vector<std::string> colours_of_covers_;  // empty where something is seen through them
};

}  // namespace pdf_editor::text_edit
