/*
 * Translates the texts of one page where they stand, in rounds. `run` has `read_page` translate
 * everything first and then calls `place` until no text waits. Each round reads the page anew,
 * finds the waiting texts on it, fits them and gives those that don't overlap to `apply` as one
 * edit. Only `Pending` lasts from round to round; `Found` and `Placed` point into the data of a
 * single one. Phrases and scales are kept from page to page, while the position and the report
 * start anew.
 */
#include "pdf_engine/translation/translate_page.h"

#include <algorithm>

#include "foundation/log.h"

namespace pdf_editor::translation {

using engine::EngineError;

/// A text that waits for its place.
struct PageTranslation::Pending {
  PageTexts::Text text;
  // One for each of `text.pieces`, in the same order.
  std::vector<std::string> translations;
};

/// Its place on the page as it is now.
struct PageTranslation::Found {
  // Points into the `PageTexts` of this round, which must outlive it.
  const PageTexts::Text* text;
  const Pending* pending;
  std::optional<PageTexts::Fit> fit = {};
};

// A text that fits and goes into this round's edit. `text` leads back to the waiting one, which is
// needed again if the edit doesn't get as far as this.
struct PageTranslation::Placed {
  const Pending* text;
  text_edit::ChangeTexts::Text change;
  pdf::Rect area;
  bool is_smaller;
};

namespace {

// Areas may reach into each other by half a unit: a right edge at 100.4 and a left edge at 100
// don't overlap, since 100.5 is not below 100.4.
bool overlap(const pdf::Rect& a, const pdf::Rect& b) {
  constexpr double touch = 0.5;
  return a.left + touch < b.right && b.left + touch < a.right && a.bottom + touch < b.top &&
         b.bottom + touch < a.top;
}

// Finds a text again after an edit, which may have moved it slightly. The position keeps equal
// texts in different places apart.
bool is_same(const PageTexts::Text& a, const PageTexts::Text& b) {
  return a.content == b.content && std::abs(a.box.x - b.box.x) < 3 &&
         std::abs(a.box.y - b.box.y) < 3;
}

}  // namespace

// Asked again before each reading and each edit, so that the key belongs to the document as it is
// at that moment. `position_` must be a page that exists.
Result<engine::PageKey, Failure> PageTranslation::page_key() const {
  const auto now = engine_.snapshot(document_).wait();
  if (!now) return Err(Failure::of(now.error()));
  return (*now->pages)[position_].key;
}

Result<std::vector<PageTranslation::Pending>, Failure> PageTranslation::read_page(
    const JobControl& job) {
  auto page = text_edit::editable_page(engine_, document_, TRY(page_key())).wait();
  if (!page) return Err(Failure::of(page.error()));
  const PageTexts found(std::move(*page), known_);
  // The pieces of all texts in one flat list, so that one call translates them; their order is all
  // that later links them to their texts.
  std::vector<std::string> sources;
  for (const PageTexts::Text& text : found.texts())
    for (const auto& piece : text.pieces) sources.push_back(piece.content);
  std::vector<std::string> phrases;
  for (const PageTexts::Text& text : found.texts())
    for (const auto& piece : text.pieces)
      std::ranges::move(PageTexts::phrases_of(piece), std::back_inserter(phrases));
  const std::vector<std::string> translated =
      TRY(translator_.translate(sources, job.part(0, 0.8f)));
  const std::vector<std::string> meanings = TRY(translator_.translate(phrases, job.part(0.8f, 1)));
  // `place` hands these on to `PageTexts` through `known_`, so they must be there before the first
  // round.
  for (size_t i = 0; i < phrases.size(); ++i) known_.phrases[phrases[i]] = meanings[i];

  std::vector<Pending> pending;
  // Deals the flat list out again: texts with two pieces and one piece take the translations 0 and
  // 1, then 2.
  auto next = translated.begin();
  for (const PageTexts::Text& text : found.texts()) {
    const auto end = next + static_cast<ptrdiff_t>(text.pieces.size());
    pending.push_back({text, {next, end}});
    next = end;
    // A text that stays the same needs no edit and counts neither as replaced nor as left. `next`
    // has already moved on, so the following texts still get their own translations.
    const bool is_same_text = std::ranges::equal(text.pieces, pending.back().translations, {},
                                                 &PageTexts::Text::Piece::content);
    if (is_same_text) pending.pop_back();
  }
  return pending;
}

/// Paragraphs that looked alike go on doing so: where one must be a little smaller, all are, from
/// there to the document's end.
void PageTranslation::fit_all(PageTexts& page, std::vector<Found>& texts) {
  // A text that must shrink below this does so alone, without pulling the others down.
  constexpr double least_common = 0.85;
  for (const Found& it : texts) page.note_poor_fonts(*it.text, it.pending->translations);
  // A size not seen before starts at 1. The answer refers into `scales_`, so what is written to it
  // also holds for later pages.
  const auto common_scale = [&](const Found& it) -> double& {
    return scales_.try_emplace(page.letter_size(*it.text), 1).first->second;
  };
  // The first pass fits each text at the scale known so far; running text that needs less lowers
  // it for those that follow.
  for (Found& it : texts) {
    double& common = common_scale(it);
    it.fit = page.fit(*it.text, it.pending->translations, common);
    const bool is_running_text = page.letter_size(*it.text) > 0 && page.has_several_lines(*it.text);
    if (it.fit && it.fit->scale >= least_common && is_running_text)
      common = std::min(common, it.fit->scale);
  }
  // The second pass sees to those that came too early: if the first text got 1 and the second
  // brought the scale to 0.9, the first is fitted again at 0.9. The margin keeps rounding from
  // causing needless work.
  for (Found& it : texts)
    if (const double common = common_scale(it); it.fit && it.fit->scale > common + 0.001)
      it.fit = page.fit(*it.text, it.pending->translations, common);
}

/// Sets texts in one step as long as they don't get in each other's way. Answers the others.
Result<std::vector<PageTranslation::Pending>, Failure> PageTranslation::place(
    std::vector<Pending> texts, const JobControl& job) {
  auto read = text_edit::editable_page(engine_, document_, TRY(page_key())).wait();
  if (!read) return Err(Failure::of(read.error()));
  PageTexts page(std::move(*read), known_);
  std::vector<Found> found;
  for (const Pending& it : texts) {
    const auto text = std::ranges::find_if(
        page.texts(), [&](const PageTexts::Text& other) { return is_same(it.text, other); });
    // A text that can't be found again is given up, not put off, or it would wait forever.
    if (text == page.texts().end())
      ++report_.left;
    else
      found.push_back({&*text, &it});
  }
  fit_all(page, found);

  std::vector<Placed> placed;
  std::vector<Pending> postponed;
  // The first come, first served: a text waits for the next round if its area overlaps one already
  // chosen. Areas of waiting texts don't count.
  for (const auto& [text, it, fit] : found) {
    if (!fit) {
      ++report_.left;
    } else if (std::ranges::any_of(
                   placed, [&](const Placed& other) { return overlap(other.area, fit->area); })) {
      postponed.push_back(*it);
    } else {
      placed.push_back({it, {text->content, fit->edit}, fit->area, fit->scale < 0.999});
    }
  }
  // `apply` settles texts from the front, so those from `done` on wait for another round.
  const size_t done = TRY(apply(placed, job));
  for (size_t i = done; i < placed.size(); ++i) postponed.push_back(*placed[i].text);
  return postponed;
}

/// How many are settled. When a step is refused, smaller ones find out which text is to blame.
Result<size_t, Failure> PageTranslation::apply(std::span<const Placed> texts,
                                               const JobControl& job) {
  // Of eight refused texts it tries the first four, then two, then one. The others are not touched
  // and come back through `place`.
  for (; !texts.empty(); texts = texts.first(texts.size() / 2)) {
    if (job.is_cancelled()) return Err(Failure::cancelled());
    text_edit::ChangeTexts step{.page = TRY(page_key())};
    for (const Placed& it : texts) step.texts.push_back(it.change);
    const auto done = engine_.apply_edit(document_, std::move(step)).wait();
    if (done) {
      report_.replaced += texts.size();
      report_.set_smaller +=
          static_cast<size_t>(std::ranges::count(texts, true, &Placed::is_smaller));
      return texts.size();
    }
    // A smaller step would not help against these, so they end the whole run.
    if (done.error() == EngineError::Kind::Cancelled ||
        done.error() == EngineError::Kind::DocumentNotOpen)
      return Err(Failure::of(done.error()));
    if (texts.size() > 1) continue;
    log_info("pdf_editor::translation", "a text of page {} was left untranslated: {}",
             position_ + 1, done.error().message());
    ++report_.left;
    // A single text that is refused counts as settled, since trying it again would never end.
    return 1;
  }
  // Nothing was placed, and so nothing can have been put off for an overlap: `run` comes to its
  // end.
  return 0;
}

Result<PageReport, Failure> PageTranslation::run(uint32_t position, const JobControl& job) {
  position_ = position;
  report_ = {};
  std::vector<Pending> texts = TRY(read_page(job.part(0, 0.8f)));
  // Each round settles at least one.
  while (!texts.empty()) texts = TRY(place(std::move(texts), job));
  job.report(1);
  return report_;
}

}  // namespace pdf_editor::translation
