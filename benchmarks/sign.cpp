/*
 * Times how long `pdf-probe` takes to sign a text document of 2,000 pages, beside `pdfsig` with
 * the same key.
 */
#include <filesystem>
#include <string>

#include "figures/programs.h"
#include "figures/text_document.h"
#include "support/test_files.h"

// Signing a long document beside the tool of the field, each as a whole process.

namespace {

void sign_2000_pages() {
  const std::string probe = program_beside("pdf-probe");
  const WorkFolder folder;
  const std::string file = folder / "text.pdf", out = folder / "out.pdf";
  write_text_document(file);
  const std::string key = test_file("keys/rsa.p12"), store = "sql:" + folder.path;
  // `pdfsig` takes its key from an NSS store, so one is made in the work folder and the key is put
  // into it. This happens before the comparison and is not in its times.
  run({{"certutil", "-N", "-d", store, "--empty-password"},
       {"pk12util", "-i", key, "-d", store, "-W", "secret"}});

  compare("sign 2000 pages", {{probe, "sign", file, key, out, "--secret", "secret"}},
          {{"pdfsig", file, folder / "other.pdf", "-add-signature", "-nssdir", store, "-nick",
            "Ana Nowák - Example"}},
          1);
}
MEASURE(sign_2000_pages);

}  // namespace
