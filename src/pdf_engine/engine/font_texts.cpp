#include "pdf_engine/engine/font_texts.h"

#include <cmath>

namespace pdf_editor::engine {

namespace walk = content::walk;

walk::Walk* FontSource::walk(const EngineDocument& document) {
  if (!read_.is_same(document.bytes)) {
    read_ = document.bytes;
    walk_.reset(), objects_.reset();
    if (auto objects = DocumentObjects::read(document)) {
      objects_ = std::move(*objects);
      walk_.emplace(objects_->reader);
    }
  }
  return walk_ ? &*walk_ : nullptr;
}

FontTexts FontTexts::read(EngineDocument& document, uint32_t engine_page) {
  FontTexts texts;
  FontSource& fonts = document.fonts();
  walk::Walk* pages = fonts.walk(document);
  if (!pages || engine_page >= fonts.objects().pages().size()) return texts;

  struct Collector : walk::Visitor {
    explicit Collector(FontTexts& texts) : texts(texts) {}
    void text(const walk::ShownText& shown) override {
      const walk::ShownFont* font = shown.operation.state.text.font.get();
      if (!font) return;
      for (const walk::Glyph& glyph : shown.glyphs) {
        const content::Place at = shown.origin(glyph);
        if (std::abs(at.x) < 1e6)
          texts.letters_.emplace(static_cast<int>(std::floor(at.x)),
                                 Letter{at.x, at.y, font->text(glyph.code.value),
                                        font->kind() == walk::ShownFont::Kind::Type3});
      }
    }
    FontTexts& texts;
  } collector(texts);
  pages->page(fonts.objects().pages()[engine_page].page, collector);
  return texts;
}

const FontTexts::Letter* FontTexts::at(double x, double y) const {
  constexpr double reach = 0.5;
  if (!(std::abs(x) < 1e6)) return nullptr;
  const Letter* nearest = nullptr;
  double distance = reach;
  const auto end = letters_.upper_bound(static_cast<int>(std::floor(x + reach)));
  for (auto it = letters_.lower_bound(static_cast<int>(std::floor(x - reach))); it != end; ++it)
    if (const double away = std::hypot(it->second.x - x, it->second.y - y); away < distance)
      nearest = &it->second, distance = away;
  return nearest;
}

}  // namespace pdf_editor::engine
