/*
 * Writes a smaller copy of a document by giving its streams the work that suits them. shrink()
 * surveys what is used, and its plan hands write_full() a function for each font or picture that
 * it can treat. ReducedFonts collects the fonts that lost letters and then builds a second file,
 * the original with only those fonts exchanged, for a later comparison. make_smaller() decides
 * whether the document must be rewritten first.
 */
#include "pdf_engine/compression/make_smaller.h"

#include <mutex>

#include "pdf_engine/compression/shrink_font.h"
#include "pdf_engine/compression/shrink_picture.h"
#include "pdf_engine/compression/usage.h"
#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/save/short_text.h"
#include "pdf_engine/save/write_full.h"

namespace pdf_editor::compression {

using pdf::FetchedObject;
using pdf::Object;
using pdf::Reader;
using pdf::Reference;
using pdf::SourceBytes;
using pdf::save::NewStream;
using pdf::save::RewriteError;
using pdf::save::StoredStream;
using pdf::save::StreamWork;

namespace {

/// A damaged document is first written as it was understood, a protected one without protection.
bool needs_rewrite(const Reader& reader) {
  if (reader.is_encrypted() || reader.was_repaired()) return true;
  const auto tree = pdf::read_page_tree(reader);
  return tree && tree->guessed;
}

StreamWork picture_work(std::optional<Picture> picture, Level level) {
  // Captured by value, as the work runs after the plan has returned. If the picture could not be
  // read or shrink_picture() gives nothing, the data is only repacked.
  return [=](const StoredStream& stored) -> std::optional<NewStream> {
    if (picture)
      if (auto smaller = shrink_picture(*picture, stored, level)) return smaller;
    return repack_picture(stored);
  };
}

/// Font programs that lost letters, as the workers find them.
class ReducedFonts {
 public:
  ReducedFonts(const Reader& reader, const Usage& usage) : reader_(reader), usage_(usage) {}

  void add(Reference program, const KeptGlyphs& kept, const StoredStream& old,
           const NewStream& smaller) {
    std::vector<pdf::edit::EntryEdit> entries = smaller.entries;
    // Length must fit the new data, or a reader would look for the end of the stream in the wrong
    // place.
    entries.push_back({"Length", std::to_string(smaller.data.size())});
    pdf::ByteChain text(pdf::save::short_text(old.dictionary, entries) + "\nstream\n");
    text.append(smaller.data);
    text.append("\nendstream");
    // The text is built before the lock is taken, so workers wait for each other only briefly.
    std::lock_guard lock(mutex_);
    programs_.emplace_back(program, std::move(text));
    for (Reference font : kept.fonts)
      if (const auto shown = usage_.first_shown.find(font); shown != usage_.first_shown.end())
        pages_.insert(shown->second.begin(), shown->second.end());
  }

  // For use after the workers are done, as it empties programs_ without the lock.
  std::optional<FontCheck> check() && {
    auto update = pdf::update::IncrementalUpdate::open(reader_);
    if (programs_.empty() || !update) return std::nullopt;
    for (auto& [id, text] : programs_) update->write_object(id, std::move(text));
    auto after = std::move(*update).finish();
    if (!after) return std::nullopt;
    return FontCheck{reader_.data(), std::move(after->bytes), {pages_.begin(), pages_.end()}};
  }

 private:
  const Reader& reader_;
  const Usage& usage_;
  std::mutex mutex_;
  std::vector<std::pair<Reference, pdf::ByteChain>> programs_;
  std::set<uint32_t> pages_;
};

Result<SmallerFile, RewriteError> shrink(const Reader& reader, Level level, Fonts fonts,
                                         const JobControl& job) {
  const Usage usage = survey_usage(reader, job);
  const auto glyphs = fonts == Fonts::KeepUsedLetters ? find_glyphs(reader, usage)
                                                      : std::unordered_map<Reference, KeptGlyphs>();
  ReducedFonts reduced(reader, usage);
  const auto plan = [&](const FetchedObject& stream) -> StreamWork {
    // stream may be gone when this runs, so its id is copied. kept refers into glyphs, which
    // outlives write_full().
    if (const auto found = glyphs.find(stream.id); found != glyphs.end())
      return [&, program = stream.id, &kept = found->second](const StoredStream& stored) {
        auto smaller = shrink_font(kept, stored);
        if (smaller) reduced.add(program, kept, stored, *smaller);
        return smaller;
      };
    if (const auto lengths = Type1Lengths::read(reader, stream))
      return [=](const StoredStream& stored) { return trim_font(*lengths, stored); };
    const Object* kind = stream.dictionary()->get("Subtype");
    // Neither a font handled above nor a picture: an empty function means that there is no work
    // for this stream.
    if (!kind || !kind->is_name("Image")) return {};
    return picture_work(read_picture(reader, stream, usage), level);
  };
  auto bytes = TRY(pdf::save::write_full(reader, plan, job));
  // write_full() must have finished by now, since its workers fill reduced.
  return SmallerFile{std::move(bytes), std::move(reduced).check()};
}

}  // namespace

Result<SmallerFile, RewriteError> make_smaller(const Reader& reader, Level level, Fonts fonts,
                                               const JobControl& job) {
  if (!needs_rewrite(reader)) {
    auto smaller = shrink(reader, level, fonts, job);
    // What was read before a repair may be wrong.
    if (!reader.was_repaired()) return smaller;
  }
  auto bytes = SourceBytes::own(TRY(pdf::save::rewrite(reader)).to_string());
  // Opened without a password, as the rewritten file has no protection.
  auto clean = Reader::open(std::move(bytes));
  if (!clean) return Err(pdf::save::unreadable_because(clean.error()));
  return shrink(*clean, level, fonts, job);
}

}  // namespace pdf_editor::compression
