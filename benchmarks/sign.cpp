#include <filesystem>
#include <string>

#include "figures/programs.h"
#include "figures/text_document.h"
#include "support/test_files.h"

// Signing a long document beside the tool of the field, each as a whole process.

namespace {

void sign_2000_pages() {
  const std::filesystem::path self = std::filesystem::read_symlink("/proc/self/exe");
  const std::string probe = self.parent_path() / "pdf-probe";
  std::string folder = std::filesystem::temp_directory_path() / "sign-XXXXXX";
  if (!mkdtemp(folder.data())) return figure("temporary folder", no_limit, "", 0);
  const std::string file = folder + "/text.pdf", out = folder + "/out.pdf";
  write_text_document(file);
  const std::string key = test_file("keys/rsa.p12"), store = "sql:" + folder;
  run({{"certutil", "-N", "-d", store, "--empty-password"},
       {"pk12util", "-i", key, "-d", store, "-W", "secret"}});

  compare("sign 2000 pages", {{probe, "sign", file, key, out, "--secret", "secret"}},
          {{"pdfsig", file, folder + "/other.pdf", "-add-signature", "-nssdir", store, "-nick",
            "Ana Nowák - Example"}},
          1);
  std::filesystem::remove_all(folder);
}
MEASURE(sign_2000_pages);

}  // namespace
