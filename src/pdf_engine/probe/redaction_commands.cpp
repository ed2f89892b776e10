/*
 * Redacts a word or an area of a page, and lists personal data without changing the file. Both
 * redactions gather marks, each a page id and a box, into one Redact edit and save the result
 * under another name. The listing searches page by page and prints a JSON array once the last page
 * is done.
 */
#include "foundation/json.h"
#include "pdf_engine/content/marks/list.h"
#include "pdf_engine/engine/boxes.h"
#include "pdf_engine/probe/opened.h"
#include "pdf_engine/redaction/personal_data.h"
#include "pdf_engine/redaction/redact.h"

namespace pdf_editor::probe {
namespace {

/// Every place of the word, whatever its case.
int redact_word(const Arguments& arguments) {
  Opened file(arguments);
  redact::Redact edit{.words = {arguments.files[1]}};
  const SearchQuery query{.text = arguments.files[1]};
  // A hit can have several rectangles, and each becomes a mark of its own.
  for (const SearchHit& hit : need(file.engine.find_text(file.id(), query).wait()))
    for (const Rect& box : hit.rects) edit.marks.push_back({hit.page.id, box, query.text});
  file.edit(std::move(edit));
  file.save(arguments.files[2]);
  return 0;
}

/// In points from the top left corner of the page as it is shown.
int redact_area(const Arguments& arguments) {
  Opened file(arguments);
  float at[4];
  // The box stands in files 2 to 5, between PAGE at 1 and OUT at 6.
  for (size_t i = 0; i < 4; ++i) at[i] = std::strtof(arguments.files[2 + i].c_str(), nullptr);
  file.edit(redact::Redact{{{file.page(arguments.files[1]).key.id, {at[0], at[1], at[2], at[3]}}}});
  file.save(arguments.files[6]);
  return 0;
}

int personal_data(const Arguments& arguments) {
  // Indexed by the value of hit.kind, so the names must keep the order of that enum. A new kind
  // without a name here would leave a null pointer at the end.
  constexpr const char* kinds[redact::sensitive_kinds] = {
      "name",         "address",    "date of birth",          "e-mail address", "phone number",
      "bank account", "tax number", "social security number", "id number"};
  Opened file(arguments);
  foundation::Json list = foundation::Json::array();
  const auto form = need(file.engine.form_fields(file.id()).wait());
  for (uint32_t i = 0; i < file.document.pages->size(); ++i) {
    // The page's text, its form fields and its marks are searched together. All three are taken by
    // the same index from 0; only the output counts pages from 1.
    auto hits = redact::find_on_page(
        need(file.engine.page_text(file.id(), i).wait()), form->pages[i].fields,
        need(content::marks::marks_of(file.engine, file.id(), i).wait()));
    if (!hits) stop(fmt::format("page {} could not be searched", i + 1));
    for (const redact::RedactHit& hit : *hits) {
      // The listing has one box for each hit, drawn round all its rectangles. front() needs a hit
      // to have at least one.
      Rect box = hit.rects.front();
      for (const Rect& line : hit.rects) box = united(box, line);
      list.push_back({{"kind", kinds[static_cast<size_t>(hit.kind)]},
                      {"text", hit.text},
                      {"page", i + 1},
                      {"box", {box.x, box.y, box.width, box.height}}});
    }
  }
  fmt::print("{}\n", foundation::write_json(list));
  return 0;
}

constexpr Command commands[] = {
    {"redact", "FILE WORD OUT", 3, redact_word},
    {"redact-area", "FILE PAGE LEFT TOP WIDTH HEIGHT OUT", 7, redact_area},
    {"personal-data", "FILE", 1, personal_data},
};

}  // namespace

std::span<const Command> redaction_commands() {
  return commands;
}

}  // namespace pdf_editor::probe
