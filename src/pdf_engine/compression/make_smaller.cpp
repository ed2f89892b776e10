#include "pdf_engine/compression/make_smaller.h"

#include <mutex>

#include "pdf_engine/compression/shrink_font.h"
#include "pdf_engine/compression/shrink_picture.h"
#include "pdf_engine/compression/usage.h"
#include "pdf_engine/pdf/page_tree.h"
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
  return [=](const StoredStream& stored) -> std::optional<NewStream> {
    if (picture)
      if (auto smaller = shrink_picture(*picture, stored, level)) return smaller;
    return repack_picture(stored);
  };
}

Result<SmallerFile, RewriteError> shrink(const Reader& reader, Level level, Fonts fonts,
                                         const JobControl& job) {
  const Usage usage = survey_usage(reader, job);
  const auto glyphs = fonts == Fonts::KeepUsedLetters ? find_glyphs(reader, usage)
                                                      : std::unordered_map<Reference, KeptGlyphs>();
  std::mutex mutex;
  std::set<uint32_t> pages;
  const auto plan = [&](const FetchedObject& stream) -> StreamWork {
    if (const auto found = glyphs.find(stream.id); found != glyphs.end())
      return [&, &kept = found->second](const StoredStream& stored) {
        auto smaller = shrink_font(kept, stored);
        std::lock_guard lock(mutex);
        for (Reference font : smaller ? kept.fonts : std::vector<Reference>())
          if (const auto shown = usage.first_shown.find(font); shown != usage.first_shown.end())
            pages.insert(shown->second.begin(), shown->second.end());
        return smaller;
      };
    const Object* kind = stream.dictionary()->get("Subtype");
    if (!kind || !kind->is_name("Image")) return {};
    return picture_work(read_picture(reader, stream, usage), level);
  };
  auto bytes = TRY(pdf::save::write_full(reader, plan, job));
  return SmallerFile{std::move(bytes), {pages.begin(), pages.end()}};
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
  auto clean = Reader::open(std::move(bytes));
  if (!clean) return Err(pdf::save::unreadable_because(clean.error()));
  return shrink(*clean, level, fonts, job);
}

}  // namespace pdf_editor::compression
