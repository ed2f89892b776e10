/*
 * Gives a text layer to those pages of a file that have none. The engine says which pages lack
 * text, the recogniser reads them in one language, and the words go into the document as a single
 * edit, saved under the second name. Refusals go through stop, and the code after each of them
 * relies on stop not coming back.
 */
#include <algorithm>

#include "pdf_engine/probe/opened.h"
#include "pdf_engine/recognition/text_layer.h"

namespace pdf_editor::probe {
namespace {

/// Reads the pages that have no text yet.
int recognise_text(const Arguments& arguments) {
  using namespace recognise;
  const std::string code = arguments.option("--language", "eng");
  // With no match the count ends at languages, which must be refused before it is cast to a
  // Language below.
  size_t language = 0;
  while (language < languages && code_of(static_cast<Language>(language)) != code) ++language;
  if (language == languages) stop("the language is eng, deu, fra, spa, hun, slk or ron");
  Opened file(arguments);
  const auto without = need(file.engine.pages_without_text(file.id()).wait());
  std::vector<PageEntry> pages;
  // The engine answers with keys, while the reader wants whole entries. Going through the document
  // also keeps them in page order.
  for (const PageEntry& page : *file.document.pages)
    if (std::ranges::find(without, page.key) != without.end()) pages.push_back(page);
  if (pages.empty()) stop("every page has text already");
  auto read =
      recognise_missing_text(file.engine, file.id(), pages, static_cast<Language>(language));
  if (!read)
    stop(read.error() == Failure::NotInstalled ? "text recognition is not installed"
                                               : "the text could not be recognised");
  if (read->empty()) stop("no text was found");
  file.edit(AddTextLayer{std::move(*read)});
  file.save(arguments.files[1]);
  return 0;
}

constexpr Command commands[] = {
    {"recognise", "FILE OUT [--language eng|deu|fra|spa|hun|slk|ron]", 2, recognise_text},
};

}  // namespace

std::span<const Command> recognition_commands() {
  return commands;
}

}  // namespace pdf_editor::probe
