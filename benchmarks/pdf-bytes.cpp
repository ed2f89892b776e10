#include <filesystem>
#include <string>

#include "figures/programs.h"
#include "figures/text_document.h"

// The program's own PDF layer beside the tools of the field, each as a whole process.

namespace {

void beside_other_tools() {
  const std::string probe = program_beside("pdf-probe");
  const WorkFolder folder;
  const std::string file = folder / "text.pdf", out = folder / "out.pdf";
  write_text_document(file);

  compare("page list", {{probe, "info", file}},
          {{"mutool", "show", file, "trailer/Root/Pages/Count"}}, 2);
  compare("append a change", {{probe, "append", file, out}},
          {{"cp", file, folder / "copy.pdf"}, {"sync", folder / "copy.pdf"}}, 4);
  compare("rewrite", {{probe, "rewrite", file, out}},
          {{"qpdf", "--stream-data=preserve", file, folder / "qpdf.pdf"}}, 1);
}
MEASURE(beside_other_tools);

}  // namespace
