/*
 * Builds PDF files with form fields as strings, opens them in the engine and times edits of the
 * fields. One pair of files differs in size alone, the other figures come from a form with 5,000
 * fields. `form` and `time_to_fill` both count on field i being object i + 5.
 */
#include <fmt/format.h>

#include <chrono>

#include "figures/figures.h"
#include "figures/programs.h"
#include "foundation/fatal.h"
#include "pdf_engine/engine/engine.h"
#include "pdf_engine/forms/fill.h"

// Forms that are much larger than what changes in them.

namespace {

using namespace pdf_editor;
using namespace pdf_editor::engine;

// Hands out the value by moving it from the result; an error goes to `fatal` with its message.
template <class T>
T need(Result<T, EngineError> result) {
  if (!result) fatal("{}", result.error().message());
  return std::move(*result);
}

/// One field with all widgets but the first, which is a field of its own, and a heavy stream.
std::string form(int fields, size_t megabytes) {
  // Each entry of the table must have exactly 20 bytes, line end included, and the first one
  // stands for object 0, which is free.
  std::string file = "%PDF-1.7\n", table = "0000000000 65535 f\r\n", list;
  int count = 0;
  auto add = [&](const std::string& object) {
    // The entry comes before the object is added, as the size of the file up to here is the
    // object's offset.
    table += fmt::format("{:010} 00000 n\r\n", file.size());
    file += fmt::format("{} 0 obj\n{}\nendobj\n", ++count, object);
  };
  // Four objects come before the fields: catalog, page tree, page and stream. So the first field
  // is 5.
  for (int i = 0; i < fields; ++i) list += fmt::format("{} 0 R ", i + 5);
  add(fmt::format(
      "<< /Type /Catalog /Pages 2 0 R /Heavy 4 0 R /AcroForm << /Fields [{}] /DA (/Helv "
      "9 Tf 0 g) >> >>",
      list));
  add("<< /Type /Pages /Count 1 /Kids [3 0 R] /MediaBox [0 0 400 600] >>");
  add(fmt::format("<< /Type /Page /Parent 2 0 R /Annots [{}] >>", list));
  add(fmt::format("<< /Length {} >>\nstream\n{}\nendstream", megabytes << 20,
                  std::string(megabytes << 20, 'x')));
  // The remainder keeps each box on the page of 600: field 499 reaches from 499 to 519, field 500
  // starts at 0 again.
  for (int i = 0; i < fields; ++i)
    add(
        fmt::format("<< /Type /Annot /Subtype /Widget /FT /Tx /T (field {}) /Rect [10 {} 200 {}] "
                    ">>",
                    i, i % 500, i % 500 + 20));
  // The size counts object 0 too, hence one more than was added. The table follows the objects
  // directly, so its offset is the length of `file`.
  return fmt::format(
      "{0}xref\n0 {1}\n{2}trailer\n<< /Size {1} /Root 1 0 R >>\nstartxref\n{3}\n%%EOF\n", file,
      count + 1, table, file.size());
}

/// The median time of some edits, in milliseconds.
double time_to_fill(const std::string& file, size_t fields) {
  const Engine engine = need(Engine::global());
  const DocumentId document = need(engine.open_bytes(file).wait()).document;
  std::vector<double> times;
  // Each round writes another value, "value 0" to "value 6", so no edit repeats the one before.
  for (int i = 0; i < 7; ++i) {
    forms::FillFields edit;
    for (uint32_t field = 0; field < fields; ++field)
      edit.values.push_back({{field + 5, 0}, fmt::format("value {}", i)});
    // The list of values is built outside the timer, which covers the edit from the call to the
    // end of the wait.
    times.push_back(
        milliseconds([&] { need(engine.apply_edit(document, std::move(edit)).wait()); }));
  }
  engine.close_document(document);
  return median(std::move(times));
}

void fill_large_forms() {
  // The small file is the yardstick: if it takes 2 ms, the one of 100 MB may take 6.
  const double light = time_to_fill(form(1, 1), 1);
  figure("fill in a field of 1 MB", light, "ms");
  figure("of 100 MB, times that", time_to_fill(form(1, 100), 1) / light, "x", 3);

  const std::string many = form(5000, 0);
  figure("one of 5,000 fields", time_to_fill(many, 1), "ms", 300);
  figure("all 5,000 at once", time_to_fill(many, 5000), "ms", 1500);
  const Engine engine = need(Engine::global());
  const DocumentId document = need(engine.open_bytes(many).wait()).document;
  const auto start = std::chrono::steady_clock::now();
  need(engine.form_fields(document).wait());
  figure(
      "list 5,000 fields",
      std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count(),
      "ms", 500);
  engine.close_document(document);
}
MEASURE(fill_large_forms);

}  // namespace
