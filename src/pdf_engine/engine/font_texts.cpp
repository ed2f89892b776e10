#include "pdf_engine/engine/font_texts.h"

#include <algorithm>
#include <cmath>

namespace pdf_editor::engine {

namespace walk = content::walk;

walk::Walk* FontSource::walk(const EngineDocument& document) {
  if (!read_.is_same(document.bytes)) {
    read_ = document.bytes;
    walk_.reset(), hidden_layers_.reset(), objects_.reset();
    if (auto objects = DocumentObjects::read(document)) {
      objects_ = std::move(*objects);
      hidden_layers_.emplace(objects_->reader);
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
    Collector(FontTexts& texts, const pdf::HiddenLayers& layers) : texts(texts), layers(layers) {}

    bool is_hidden(std::span<const walk::MarkedContent> marks) const {
      if (layers.empty()) return false;
      return hidden_forms > 0 || std::ranges::any_of(marks, [&](const auto& mark) {
               return mark.tag == "OC" &&
                      (mark.object ? layers.hide(*mark.object) : layers.hide(mark.properties));
             });
    }
    void operation(const walk::Operation& operation) override {
      if (operation.name == "Do") is_form_hidden = is_hidden(operation.marks);
    }
    void begin(const walk::Stream& form) override {
      const pdf::Object* layer = form.dictionary ? form.dictionary->get("OC") : nullptr;
      const bool is_hidden =
          is_form_hidden || (layer && layer->reference() && layers.hide(*layer->reference()));
      hidden_forms += hidden_forms > 0 || is_hidden;
      is_form_hidden = false;
    }
    void end(const walk::Stream&) override { hidden_forms -= hidden_forms > 0; }
    void text(const walk::ShownText& shown) override {
      const walk::ShownFont* font = shown.operation.state.text.font.get();
      if (!font) return;
      const bool hidden = is_hidden(shown.operation.marks);
      for (const walk::Glyph& glyph : shown.glyphs) {
        const content::Place at = shown.origin(glyph);
        if (std::abs(at.x) >= 1e6 || std::abs(at.y) >= 1e6) continue;
        walk::Glyph next = glyph;
        next.at += glyph.advance;
        const content::Place end = shown.origin(next);
        texts.places_.emplace(point_at(at.x, at.y), texts.letters_.size());
        texts.letters_.push_back({at.x, at.y, font->text(glyph.code.value),
                                  font->kind() == walk::ShownFont::Kind::Type3, hidden,
                                  glyph.code.value == ' ', end.x, end.y});
      }
    }

    FontTexts& texts;
    const pdf::HiddenLayers& layers;
    int hidden_forms = 0;         // that the walk is in
    bool is_form_hidden = false;  // the next one
  } collector(texts, fonts.hidden_layers());
  pages->page(fonts.objects().pages()[engine_page].page, collector);
  return texts;
}

FontTexts::Point FontTexts::point_at(double x, double y) {
  return {static_cast<int>(std::floor(x)), static_cast<int>(std::floor(y))};
}

const FontTexts::Letter* FontTexts::at(double x, double y) const {
  constexpr double reach = 0.5;
  if (!(std::abs(x) < 1e6 && std::abs(y) < 1e6)) return nullptr;
  const Letter* nearest = nullptr;
  double distance = reach;
  const auto [left, bottom] = point_at(x - reach, y - reach);
  const auto [right, top] = point_at(x + reach, y + reach);
  for (int column = left; column <= right; ++column) {
    const auto end = places_.upper_bound({column, top});
    for (auto it = places_.lower_bound({column, bottom}); it != end; ++it) {
      const Letter& letter = letters_[it->second];
      // Of two at one place, the one that is shown.
      const double away = std::hypot(letter.x - x, letter.y - y) + (letter.is_hidden ? 0.05 : 0);
      if (away < distance) nearest = &letter, distance = away;
    }
  }
  return nearest;
}

}  // namespace pdf_editor::engine
