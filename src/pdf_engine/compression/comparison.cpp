/*
 * Compares a compressed file with its original, page by page, by looks or by text. Both are opened
 * in the engine as Opened objects; compare_pages() sends the same request to each and hands the
 * two answers to a function that judges them. For text, the cheaper page_texts() goes first and
 * can settle the matter without the engine. A difference gives false, while cancelling or a
 * failure to open gives an error.
 */
#include "pdf_engine/compression/comparison.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <deque>

#include "pdf_engine/compression/page_texts.h"

namespace pdf_editor::compression {

using namespace engine;
using pdf::SourceBytes;

namespace {

/// A document that the engine has open for a look, and nobody sees.
class Opened {
 public:
  static Result<Opened, EngineError> open(const Engine& engine, std::string bytes,
                                          const std::optional<std::string>& password) {
    return Opened(engine, TRY(engine.open_bytes(std::move(bytes), password).wait()));
  }
  ~Opened() {
    if (state_.document) engine_.close_document(state_.document);
  }
  // The other object keeps an empty state, so only one destructor closes the document.
  Opened(Opened&& other) noexcept
      : engine_(other.engine_), state_(std::exchange(other.state_, {})) {}

  const PageTable& pages() const { return state_.pages; }
  Ticket<std::string> text(uint32_t page) const {
    return engine_.plain_text(state_.document, page);
  }
  Ticket<PageBitmap> picture(uint32_t page) const {
    const PageEntry& entry = (*state_.pages)[page];
    // The longer side becomes 700 pixels: a page of 595 by 842 gives 495 by 700. The 1 in max()
    // prevents a division by zero, and pixels() keeps a very thin side at one pixel or more.
    const float scale = 700 / std::max({entry.width, entry.height, 1.f});
    const auto pixels = [&](float side) {
      return static_cast<uint32_t>(std::max(1l, std::lround(side * scale)));
    };
    return engine_.render_page(state_.document, {.page = page,
                                                 .target_width = pixels(entry.width),
                                                 .target_height = pixels(entry.height),
                                                 .priority = Priority::Later});
  }

 private:
  Opened(const Engine& engine, DocumentSnapshot state)
      : engine_(engine), state_(std::move(state)) {}
  Engine engine_;
  DocumentSnapshot state_;
};

/// Calls `same` with the answers of both documents for each page. Some requests are always under
/// way, so that the engine need not wait.
template <class T>
Result<bool, EngineError> compare_pages(const std::vector<uint32_t>& pages, const Opened& before,
                                        const Opened& after,
                                        Ticket<T> (Opened::*ask)(uint32_t) const,
                                        bool (*same)(const T&, const T&), const JobControl& job) {
  constexpr size_t ahead = 8;
  std::deque<std::pair<Ticket<T>, Ticket<T>>> asked;
  for (size_t i = 0; i < pages.size(); ++i) {
    if (job.is_cancelled()) return Err(EngineError(EngineError::Kind::Cancelled));
    // asked holds the pages from i onwards, so i + asked.size() is the next one to ask for. With
    // 10 pages the first round asks for 0 to 7, and the next two rounds for one more each.
    while (asked.size() < ahead && i + asked.size() < pages.size()) {
      const uint32_t page = pages[i + asked.size()];
      asked.emplace_back((before.*ask)(page), (after.*ask)(page));
    }
    const auto old = asked.front().first.wait(), now = asked.front().second.wait();
    asked.pop_front();
    using Kind = EngineError::Kind;
    // With these two kinds the comparison goes on: if the new file has no answer either, the page
    // counts as the same.
    if (!old && old.error() != Kind::EngineFailed && old.error() != Kind::TooComplex)
      return Err(old.error());
    // What a damaged file has lost is in neither.
    if (old.has_value() != now.has_value() || (old && !same(*old, *now))) return false;
    job.report(static_cast<float>(i + 1) / static_cast<float>(pages.size()));
  }
  return true;
}

bool look_alike(const PageBitmap& a, const PageBitmap& b) {
  constexpr int tolerance = 24;
  // Values of 100 and 124 match, 100 and 125 do not. Pictures with different numbers of values are
  // never alike.
  return std::ranges::equal(a.pixels, b.pixels,
                            [](int x, int y) { return std::abs(x - y) <= tolerance; });
}

}  // namespace

Result<bool, EngineError> fonts_are_whole(const Engine& engine, const FontCheck& check,
                                          const JobControl& job) {
  const Opened before = TRY(Opened::open(engine, std::string(check.before.view()), {}));
  const Opened after = TRY(Opened::open(engine, check.after.to_string(), {}));
  std::vector<uint32_t> pages = check.pages;
  // picture() uses the number as an index without a check, so numbers past the end must go.
  std::erase_if(pages, [&](uint32_t page) { return page >= before.pages()->size(); });
  // The counts come first: && then skips the drawing, and each index is valid in both documents.
  return before.pages()->size() == after.pages()->size() &&
         TRY(compare_pages<PageBitmap>(pages, before, after, &Opened::picture, look_alike, job));
}

Result<bool, EngineError> have_same_text(const Engine& engine, const SourceBytes& old_file,
                                         const SourceBytes& new_file,
                                         const std::optional<std::string>& password,
                                         const JobControl& job) {
  const auto old_texts = page_texts(old_file, password.value_or(""));
  const auto new_texts = page_texts(new_file, password.value_or(""));
  // A file that cannot be read here counts as different, not as an error.
  if (!old_texts || !new_texts || *old_texts != *new_texts) return false;
  job.report(0.5f);

  const Opened before = TRY(Opened::open(engine, std::string(old_file.view()), password));
  const Opened after = TRY(Opened::open(engine, std::string(new_file.view()), password));
  constexpr size_t most_pages = 100;
  const size_t count = before.pages()->size(), looked_at = std::min(count, most_pages);
  std::vector<uint32_t> pages(looked_at);
  // Spreads the pages evenly: of 250 it takes 0, 2, 5, 7 and so on up to 247, of 40 every one.
  // Without pages the loop does not run, so nothing is divided by zero.
  for (size_t i = 0; i < looked_at; ++i) pages[i] = static_cast<uint32_t>(i * count / looked_at);
  return count == after.pages()->size() &&
         TRY(compare_pages<std::string>(
             pages, before, after, &Opened::text,
             [](const std::string& a, const std::string& b) { return a == b; }, job.part(0.5f, 1)));
}

}  // namespace pdf_editor::compression
