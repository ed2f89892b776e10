/*
 * Writes recognised words as invisible text on top of their pages, in one edit. The text of all
 * pages is put together first, with one built-in font that measures and encodes the words; then
 * the font is written, and the layers are drawn with it page by page. The document is committed
 * after the last layer, so an error on one page ends the whole edit before that, and pages are
 * refreshed once the commit has succeeded.
 */
#include "pdf_engine/recognition/text_layer.h"

#include <fmt/format.h>

#include <cmath>

#include "pdf_engine/content/marks/shown_page.h"
#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/fonts/appearance_font.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/text_edit/write.h"

namespace pdf_editor::recognise {

using namespace engine;
using content::marks::Point;
using content::marks::ShownPage;
using pdf::fonts::AppearanceFont;
using pdf::write::fmt_number;

namespace {

/// On scans that lean, a line ends at the height where the next one begins. Many programs then mix
/// their words, unless something other than a blank stands between them.
bool runs_into(const RecognisedWord& next, const RecognisedWord& last) {
  // With `last` at (100, 200) reading to the right in size 10, a word at (50, 204) runs into it:
  // it lies 50 behind and 4 across, less than 6. At (50, 212) it is an ordinary next line.
  const float x = next.x - last.x, y = next.y - last.y;
  return x * last.dx + y * last.dy < 0 && std::abs(x * last.dy - y * last.dx) < 0.6f * last.size;
}

/// Each word is as long as its picture; the blank behind it separates it from the next.
std::string write_words(const std::vector<RecognisedWord>& words, const ShownPage& page,
                        AppearanceFont& font) {
  std::string text;
  const RecognisedWord* last = nullptr;
  for (const RecognisedWord& word : words) {
    const float measured = font.text_width(word.text, 1);
    // Written so that a width that is not a number is refused as well; `measured` is divided by
    // below.
    if (!(word.width > 0.5f && word.size > 0.5f && measured > 0.01f)) continue;
    // Directions are differences of mapped points, so a turned page needs no case of its own.
    const auto origin = page.to_page(Point{word.x, word.y});
    const auto along = page.to_page(Point{word.x + word.dx, word.y + word.dy});
    const auto up = page.to_page(Point{word.x + word.dy, word.y - word.dx});
    const double stretch = word.width / measured;
    // The dot stands two sizes below the word, and its ActualText makes it a blank when copied.
    if (last && runs_into(word, *last))
      text += fmt::format(" /Span << /ActualText ( ) >> BDC 1 0 0 1 {} {} Tm {} Tj EMC",
                          fmt_number(origin.x - (up.x - origin.x) * 2 * word.size, 1),
                          fmt_number(origin.y - (up.y - origin.y) * 2 * word.size, 1),
                          font.encode("."));
    last = &word;
    // The matrix holds both width and height: a word 30 wide that measures 2.5 is stretched by 12,
    // whatever its size.
    text += fmt::format(
        " {} {} {} {} {} {} Tm {} Tj", fmt_number((along.x - origin.x) * stretch, 2),
        fmt_number((along.y - origin.y) * stretch, 2), fmt_number((up.x - origin.x) * word.size, 1),
        fmt_number((up.y - origin.y) * word.size, 1), fmt_number(origin.x, 1),
        fmt_number(origin.y, 1), font.encode(word.text + " "));
  }
  return text;
}

}  // namespace

EditResult AddTextLayer::apply(EngineState& state, EngineDocument& document) const {
  std::string all;
  for (const RecognisedPage& page : pages)
    for (const RecognisedWord& word : page.words) all += word.text + " ";
  if (all.empty()) return Err(EngineError(EngineError::Kind::NotApplicable));

  auto objects = TRY(ObjectEdits::begin(document));
  content::walk::Walk walk(objects->reader());
  AppearanceFont font = AppearanceFont::choose_built_in({}, all);
  struct Layer {
    uint32_t position;
    text_edit::PageModel model;
    std::string text;
  };
  std::vector<Layer> layers;
  for (const RecognisedPage& page : pages) {
    const FoundPage found = TRY(resolve_page(document.pages, page.page));
    const pdf::PageEntry& entry = objects->pages()[found.entry.engine_page];
    std::string text = write_words(page.words, ShownPage(entry), font);
    if (!text.empty())
      layers.push_back({found.position, {.page = text_edit::read_page_text(walk, entry)}, text});
  }
  if (layers.empty()) return Err(EngineError(EngineError::Kind::NotApplicable));
  // Written once, with the letters of all pages; nobody sees them.
  auto written = font.write(objects->update(), pdf::fonts::Hints::Drop);
  if (!written) return Err(EngineError::failed("the font could not be written"));

  Edited edited{*document.pages};
  for (Layer& layer : layers) {
    const text_edit::PageText& page = layer.model.page;
    if (page.streams.empty()) return Err(EngineError::failed("the page could not be read"));
    text_edit::PageChange change;
    // Mode 3 neither fills nor strokes. The font has size 1 because the matrix of each word brings
    // the size.
    text_edit::draw_on_top(page, change, "BT 3 Tr /% 1 Tf" + layer.text + " ET", *written);
    text_edit::LetterCase letters(objects->reader(), page);
    TRY(text_edit::write_change(*objects, layer.model, change, letters));
  }
  TRY(std::move(*objects).commit(document));
  for (const Layer& layer : layers) state.refresh(document, edited.pages[layer.position]);
  return edited;
}

}  // namespace pdf_editor::recognise
