#include <filesystem>
#include <string>

#include "figures/programs.h"
#include "figures/text_document.h"

// Joining and taking out pages beside a tool of the field, each as a whole process.

namespace {

void beside_other_tools() {
  const std::string probe = program_beside("pdf-probe");
  const WorkFolder folder;
  const std::string file = folder / "text.pdf", out = folder / "out.pdf";
  write_text_document(file);

  compare("join 2,000 pages with themselves", {{probe, "merge", out, file, file}},
          {{"mutool", "merge", "-o", folder / "mutool.pdf", file, file}}, 0.6);
  compare("take one page out of 2,000", {{probe, "extract", file, "1000", out}},
          {{"mutool", "merge", "-o", folder / "mutool.pdf", file, "1000"}}, 2);
  figure("that page", static_cast<double>(std::filesystem::file_size(out)) / 1000, "KB", 5);
}
MEASURE(beside_other_tools);

}  // namespace
