/*
 * Turns a document into tidy text by page and packs it into parts for a model with limited room.
 * read_document fetches the pages one after another, tidies them and sets aside those with too
 * little text; parts_of then fills parts in page order and cuts the pages that are too long for
 * one part. The engine counts pages from 0, the results count from 1.
 */
#include "pdf_editor/assistant/page_reading.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "foundation/split.h"
#include "foundation/trim.h"
#include "foundation/utf8.h"
#include "pdf_editor/assistant/prompts.h"

namespace pdf_editor::assistant {

using foundation::trimmed;

namespace {

/// A page number, or what a scanner left, is no text.
bool has_text(std::string_view text) {
  constexpr int least_letters = 16;
  int letters = 0;
  // Stops at the 16th letter or digit, so a full page is not read to its end. "Page 12 of 30" has
  // 10 and is no text.
  while (!text.empty() && letters < least_letters)
    letters += u_isalnum(static_cast<UChar32>(take_character(text))) != 0;
  return letters == least_letters;
}

std::string tidy_line(std::string_view line) {
  std::string tidy;
  for (line = trimmed(line); !line.empty();) {
    const std::string_view before = line;
    const char32_t character = take_character(line);
    if (!u_isUWhiteSpace(static_cast<UChar32>(character)))
      tidy += before.substr(0, before.size() - line.size());
    else if (!tidy.ends_with(' '))
      tidy += ' ';
  }
  return tidy;
}

/// How much of the text fits, up to a good place.
size_t cut_of(std::string_view text, size_t room,
              const std::function<size_t(std::string_view)>& count) {
  constexpr size_t heading = 8;  // tokens of "[Page 3]"
  // Shrinks by about a fifth until the text fits, as in 1000, 800, 640, and counts anew at each
  // step.
  size_t length = text.size();
  while (length >= 2 && count(text.substr(0, length)) + heading > room)
    length = foundation::character_start(text, length * 4 / 5);
  if (length == text.size()) return length;
  // At least one character is taken, however small the room, or the loop in parts_of would not
  // end.
  length = std::max(length, foundation::first_characters(text, 1).size());
  for (const std::string_view end : {"\n\n", "\n", ". ", " "}) {
    const size_t at = text.substr(0, length).rfind(end);
    // A good place in the first half is passed over, as it would waste room: with a length of 800,
    // a paragraph end at 300 is ignored, and a line end at 700 gives 701.
    if (at != text.npos && at > length / 2) return at + end.size();
  }
  return length;
}

}  // namespace

std::string tidy_text(std::string_view text) {
  std::string tidy;
  bool was_empty = false;
  while (!text.empty()) {
    const std::string line = tidy_line(foundation::take_until(text, '\n'));
    if (!line.empty()) {
      if (!tidy.empty()) tidy += was_empty ? "\n\n" : "\n";
      tidy += line;
    }
    was_empty = line.empty();
  }
  return tidy;
}

PageNumbers DocumentText::numbers() const {
  PageNumbers all;
  for (const PageText& page : pages) all.push_back(page.number);
  return all;
}

DocumentText read_document(const engine::Engine& engine, engine::DocumentId document,
                           uint32_t page_count, const std::function<void(float)>& on_progress,
                           const JobControl& job) {
  constexpr uint32_t pages_between_reports = 8;
  DocumentText read;
  for (uint32_t page = 0; page < page_count && !job.is_cancelled(); ++page) {
    // A page that the engine can't read gives an empty text and ends up among the skipped ones.
    // After a cancel the result holds just the pages so far, so the caller has to ask the job.
    const auto text = engine.plain_text(document, page).wait();
    std::string tidy = tidy_text(text.value_or(""));
    if (has_text(tidy))
      read.pages.push_back({page + 1, std::move(tidy)});
    else
      read.skipped.push_back(page + 1);
    // 20 pages report 0.4 and 0.8; a document of fewer than 8 pages reports nothing.
    if ((page + 1) % pages_between_reports == 0)
      on_progress(static_cast<float>(page + 1) / static_cast<float>(page_count));
  }
  return read;
}

std::vector<Part> parts_of(const std::vector<PageText>& pages, size_t room,
                           const std::function<size_t(std::string_view)>& count) {
  std::vector<Part> parts;
  size_t used = 0;
  const auto add = [&](uint32_t page, const std::string& text) {
    const size_t size = count(text);
    // With a room of 100, pages of 60, 30 and 50 tokens make two parts: pages 1-2 and page 3.
    if (parts.empty() || used + size > room) {
      parts.push_back({.first = page});
      used = 0;
    }
    parts.back().text += text;
    parts.back().last = page;
    used += size;
  };
  for (const PageText& page : pages) {
    const std::string whole = page_text(page.number, page.text);
    if (count(whole) <= room) {
      add(page.number, whole);
      continue;
    }
    for (std::string_view rest = page.text; !rest.empty();) {
      const size_t length = cut_of(rest, room, count);
      // The page number goes with each piece, so a page may appear in several parts, and its last
      // piece may share a part with the next page.
      add(page.number, page_text(page.number, trimmed(rest.substr(0, length))));
      rest = trimmed(rest.substr(length));
    }
  }
  return parts;
}

}  // namespace pdf_editor::assistant
