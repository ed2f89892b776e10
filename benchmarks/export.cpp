#include <filesystem>
#include <string>

#include "figures/programs.h"
#include "figures/text_document.h"

// Documents for office programs, beside the tool of the field that only takes the text out.

namespace {

void long_documents() {
  const std::filesystem::path self = std::filesystem::read_symlink("/proc/self/exe");
  const std::string probe = self.parent_path() / "pdf-probe";
  std::string folder = std::filesystem::temp_directory_path() / "export-XXXXXX";
  if (!mkdtemp(folder.data())) return figure("temporary folder", no_limit, "", 0);
  const std::string file = folder + "/text.pdf", out = folder + "/out";
  write_text_document(file);
  compare("2000 pages to Word", {{probe, "export", file, "docx", out}},
          {{"pdftotext", file, folder + "/text.txt"}}, 3);
  figure("memory", most_memory({probe, "export", file, "docx", out}), "MB", 500);
  compare("2000 pages to Excel", {{probe, "export", file, "xlsx", out}},
          {{"pdftotext", file, folder + "/text.txt"}}, no_limit);
  std::filesystem::remove_all(folder);
}
MEASURE(long_documents);

}  // namespace
