#pragma once

#include <array>

#include "pdf_editor/tool/tool_type.h"
#include "pdf_engine/content/stamps/edits.h"
#include "ui_base/input/state.h"

namespace pdf_editor::stamps {

/// The panel for what stands on every page: a watermark, texts in the margins, or page numbers.
/// The pages change when the user adds them, not before.
class StampTool : public tool::Tool {
 public:
  enum class Kind : uint8_t { Watermark, HeaderFooter, PageNumbers };
  StampTool(const tool::ToolContext& context, Kind kind);

  /// Nothing while there is no text.
  std::optional<content::stamps::StampSettings> settings() const;
  /// "7", "Page 7", "7 of 12" or "Page 7 of 12", for these texts in place of the numbers.
  static std::string numbering(size_t style, std::string_view number, std::string_view count);

  bool can_apply() const override { return !is_working_ && settings().has_value(); }
  void apply(framework::Window& window) override;
  bool is_working() const override { return is_working_; }
  framework::Element at_the_end(framework::Window& window) const override;
  framework::Element render(framework::Window& window) override;

 private:
  struct Color {
    foundation::TextKey name;
    content::marks::Colour color;
  };
  static constexpr Color colors[] = {{"stamps.grey"_text, {0x8e, 0x8e, 0x93}},
                                     {"mark.red"_text, {0xff, 0x3b, 0x30}},
                                     {"mark.blue"_text, {0x0a, 0x84, 0xff}}};

  using Field = framework::Entity<ui_base::input::InputBaseState>;
  /// What was added earlier keeps its place until the user writes something else there.
  Task<void> heed_present_texts();
  Task<void> add();
  Task<void> change(engine::DocumentEdit edit, foundation::TextKey done);
  engine::PageIds all_pages() const;
  std::string file_name() const;
  uint32_t first_number() const;

  void show_watermark(framework::Container& panel);
  void show_margins(framework::Container& panel);
  void show_numbers(framework::Container& panel);
  void show_font_size(framework::Container& panel);
  void show_numbering(framework::Container& panel);

  tool::DocumentPtr document_;
  Kind kind_;
  Task<void> looking_;  ///< for what was added earlier
  bool is_working_ = false;

  Field text_;  ///< of the watermark
  size_t color_ = 1;
  double strength_ = 18, size_ = 80;  ///< per cent
  bool is_diagonal_ = true;

  std::array<Field, 6> boxes_;  ///< three of the header, three of the footer, from the left
  size_t target_ = 4;           ///< the box that had the focus last
  size_t position_ = 4, style_ = 3;
  float font_size_ = 9;
  Field first_number_;
  bool skips_first_ = false;
};

}  // namespace pdf_editor::stamps
