#include <filesystem>
#include <string>

#include "figures/programs.h"
#include "figures/text_document.h"

// Documents for office programs, beside the tool of the field that only takes the text out.

namespace {

void long_documents() {
  const std::string probe = program_beside("pdf-probe");
  const WorkFolder folder;
  const std::string file = folder / "text.pdf", out = folder / "out";
  write_text_document(file);
  compare("2000 pages to Word", {{probe, "export", file, "docx", out}},
          {{"pdftotext", file, folder / "text.txt"}}, 3);
  figure("memory", most_memory({probe, "export", file, "docx", out}), "MB", 500);
  compare("2000 pages to Excel", {{probe, "export", file, "xlsx", out}},
          {{"pdftotext", file, folder / "text.txt"}}, no_limit);
}
MEASURE(long_documents);

}  // namespace
