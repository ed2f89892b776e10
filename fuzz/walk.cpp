/*
 * Walks through up to eight pages with a visitor that asks for the box and text of each glyph and
 * the box of each path.
 */
#include "pdf_engine/walk/walk.h"

using namespace pdf_editor;

namespace {

// The sum mixes coordinates and text lengths; its value means nothing and only gives the results a
// use.
struct Everything : content::walk::Visitor {
  double sum = 0;
  bool enter(const content::walk::Stream&) override { return true; }
  void text(const content::walk::ShownText& text) override {
    for (const auto& glyph : text.glyphs) {
      sum += text.box(glyph).left;
      sum += static_cast<double>(text.operation.state.text.font->text(glyph.code.value).size());
    }
  }
  void path(const content::walk::Path& path) override { sum += path.box().top; }
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  auto reader =
      pdf::Reader::open(pdf::SourceBytes::borrow({reinterpret_cast<const char*>(data), size}));
  // A failed opening is passed on as the error of pages, so one test covers both.
  auto pages = reader ? pdf::page_entries(*reader) : Err(reader.error());
  if (!pages) return 0;
  content::walk::Walk walk(*reader);
  Everything everything;
  for (size_t i = 0; i < std::min<size_t>(pages->size(), 8); ++i)
    walk.page((*pages)[i].page, everything);
  return 0;
}
