#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "framework/text/font_catalog.h"
#include "framework/text/shaped_line_data.h"

namespace framework {

/// Keeps what was used in this frame or the last one.
template <class V>
class FrameCache {
 public:
  V* find(uint64_t key) {
    auto found = current_.find(key);
    if (found != current_.end()) return &found->second;
    auto older = previous_.extract(key);
    return older ? &current_.insert(std::move(older)).position->second : nullptr;
  }
  V& put(uint64_t key, V value) {
    return current_.insert_or_assign(key, std::move(value)).first->second;
  }
  void end_frame() {
    std::swap(previous_, current_);
    current_.clear();
  }

 private:
  std::unordered_map<uint64_t, V> current_, previous_;
};

/// Shapes with HarfBuzz in font units, so widths are exact at any size and length.
class HarfBuzzTextSystem : public TextSystem {
 public:
  explicit HarfBuzzTextSystem(FontSource source);

  FontId resolve(const Font& font) override;
  std::vector<SharedString> families() const override { return catalog_.families(); }
  bool add_font(std::vector<uint8_t> file) override;
  ShapedLine shape_line(SharedString text, float size, std::span<const TextRun> runs,
                        float tab_width = 0) override {
    return shape_row(std::move(text), size, runs, tab_width, {});
  }
  TextLayoutPtr layout(SharedString text, float size, std::span<const TextRun> runs,
                       const WrapOptions& options) override;
  float advance(FontId font, float size, char32_t character) override;
  float ascent(FontId font, float size) override;
  float descent(FontId font, float size) override;
  void end_frame() override;

 private:
  struct CachedLine {
    SharedString text;
    float size, tab_width;
    std::optional<bool> leftwards;
    std::vector<std::pair<size_t, FontId>> fonts;  ///< length and font
    std::shared_ptr<const Shape> shape;
    std::shared_ptr<const ShapedLine::Data> last;  ///< as it was coloured last
  };
  struct CachedLayout {
    std::vector<TextRun> runs;
    float size;
    WrapOptions options;
    TextLayoutPtr layout;
  };
  const ResolvedFont& font(FontId id) const { return *fonts_[id < fonts_.size() ? id : 0]; }
  /// `leftwards`: see `shape_text`.
  ShapedLine shape_row(SharedString text, float size, std::span<const TextRun> runs,
                       float tab_width, std::optional<bool> leftwards);
  std::shared_ptr<const TextLayout> make_layout(const SharedString& text, float size,
                                                std::span<const TextRun> runs,
                                                const WrapOptions& options);
  /// The start of the line that fits into `width` with "…" behind it; `length` bytes of it stay.
  ShapedLine shorten(const ShapedLine& line, std::optional<float> width, size_t& length);

  FontCatalog catalog_;
  std::vector<std::unique_ptr<ResolvedFont>> fonts_;
  std::unordered_multimap<uint64_t, FontId> font_ids_;
  FrameCache<CachedLine> lines_;
  FrameCache<CachedLayout> layouts_;
};

}  // namespace framework
