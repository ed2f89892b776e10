#include <filesystem>
#include <string>

#include "figures/programs.h"
#include "figures/text_document.h"

// The engine beside PDFium with nothing around it and beside the tools of the field, each as a
// whole process, on 2,000 pages of text.

namespace {

void beside_bare_pdfium() {
  const std::filesystem::path folder =
      std::filesystem::read_symlink("/proc/self/exe").parent_path();
  const std::string probe = folder / "pdf-probe", bare = folder / "bare-pdfium";
  std::string files = std::filesystem::temp_directory_path() / "engine-XXXXXX";
  if (!mkdtemp(files.data())) return figure("temporary folder", no_limit, "", 0);
  const std::string file = files + "/text.pdf", out = files + "/out.pdf", other = files + "/2.pdf";
  write_text_document(file);

  compare("first page", {{probe, "draw", file, "1"}}, {{bare, "draw", file, "1"}}, 1.2);
  compare("50 pages", {{probe, "draw", file, "50"}}, {{bare, "draw", file, "50"}}, 1.2);
  compare("all text", {{probe, "text", file}}, {{bare, "text", file}}, 1.2);
  compare("save one turned page", {{probe, "rotate", file, "1", out}},
          {{bare, "save", file, other}}, 1.3);
  compare("50 pages", {{probe, "draw", file, "50"}},
          {{"mutool", "draw", "-q", "-r", "72", "-o", files + "/%d.ppm", file, "1-50"}}, no_limit);
  compare("all text", {{probe, "text", file}}, {{"pdftotext", file, files + "/text.txt"}},
          no_limit);
  std::filesystem::remove_all(files);
}
MEASURE(beside_bare_pdfium);

}  // namespace
