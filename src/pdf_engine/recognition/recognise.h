#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/job_control.h"
#include "foundation/result.h"
#include "pdf_engine/engine/engine.h"

// Reading the text of scanned pages. Another program does it, one for each page: it may take long,
// hang or crash, and stopping it takes no time.

namespace pdf_editor::recognise {

/// In the order of the interface's languages.
enum class Language : uint8_t {
  English,
  German,
  French,
  Spanish,
  Hungarian,
  Slovak,
  Romanian,
};
inline constexpr size_t languages = 7;
/// "deu"
std::string_view code_of(Language language);
/// Those that can be read on this computer.
std::vector<Language> available_languages();
/// What Debian calls that which is missing for a language when only those are `available`.
std::string missing_packages(Language language, const std::vector<Language>& available);

/// A word as it stands on the page as shown, in points.
struct RecognisedWord {
  std::string text;
  float x = 0, y = 0;    ///< where its base line begins
  float dx = 1, dy = 0;  ///< the direction of reading, of length 1; y grows downwards
  float width = 0;       ///< in that direction
  float size = 0;        ///< of a font that would look like it
};

struct RecognisedPage {
  engine::PageKey page;
  std::vector<RecognisedWord> words;
};

enum class Failure : uint8_t { NotInstalled, Cancelled, Failed };

/// Reads a page; blocks. One without text has no words.
Result<RecognisedPage, Failure> recognise_page(const engine::Engine& engine,
                                               engine::DocumentId document,
                                               const engine::PageEntry& page, Language language,
                                               const JobControl& job = {});
/// The same for several, on all cores. Pages that cannot be drawn or read are left out: one of them
/// must not cost the text of a whole book.
Result<std::vector<RecognisedPage>, Failure> recognise_pages(
    const engine::Engine& engine, engine::DocumentId document,
    const std::vector<engine::PageEntry>& pages, Language language, const JobControl& job = {});

/// The same without the words that the page's text has already, in the same place: they would be
/// found and copied twice.
Result<std::vector<RecognisedPage>, Failure> recognise_missing_text(
    const engine::Engine& engine, engine::DocumentId document,
    const std::vector<engine::PageEntry>& pages, Language language, const JobControl& job = {});

/// The words in the report of the reading program, in pixels of its picture. None when it is not
/// sure of a single line.
std::vector<RecognisedWord> read_report(std::string_view report);

}  // namespace pdf_editor::recognise
