/*
 * Boils the text of each page down to one number, so that two files can be compared without
 * drawing them. page_texts() shares the pages out in parts that run in parallel, and a TextHash
 * gathers the letters that a walk finds on one page.
 */
#include "pdf_engine/compression/page_texts.h"

#include <algorithm>

#include "foundation/hash.h"
#include "foundation/parallel.h"
#include "pdf_engine/walk/walk.h"

namespace pdf_editor::compression {

using pdf::Reader;
namespace walk = content::walk;

namespace {

struct TextHash : walk::Visitor {
  uint64_t hash = 0;
  void text(const walk::ShownText& shown) override {
    std::u32string letters;
    for (const walk::Glyph& glyph : shown.glyphs)
      letters += shown.operation.state.text.font->text(glyph.code.value);
    // The hash so far is the seed, so the order of the texts counts. A page without text stays at
    // 0.
    hash = foundation::quick_hash(
        {reinterpret_cast<const char*>(letters.data()), letters.size() * sizeof(char32_t)}, hash);
  }
};

}  // namespace

Result<std::vector<uint64_t>, pdf::ReadError> page_texts(const pdf::SourceBytes& file,
                                                         const std::string& password) {
  const Reader reader = TRY(Reader::open(file, {.password = password}));
  const pdf::PageTree tree = TRY(pdf::read_page_tree(reader));
  std::vector<uint64_t> texts(tree.pages.size());
  constexpr size_t together = 100;
  // Rounded up: 250 pages make 3 parts, the last with 50, and no pages make none.
  for_each_parallel((texts.size() + together - 1) / together, [&](size_t part) {
    // A reader belongs to one thread.
    const auto own = Reader::open(file, {.password = password});
    if (!own) return;
    walk::Walk walk(*own);
    const size_t end = std::min(texts.size(), (part + 1) * together);
    for (size_t i = part * together; i < end; ++i) {
      TextHash text;
      walk.page(tree.pages[i].page, text);
      // Needs no lock, as each part writes only its own entries.
      texts[i] = text.hash;
    }
  });
  return texts;
}

}  // namespace pdf_editor::compression
