/*
 * Checks that an encrypted PDF can be changed, rewritten, given passwords and stripped of them
 * while its contents stay readable. A protection comes either from a reader that has already
 * opened an encrypted file or from a request with new passwords, and its raw pointer goes to the
 * rewrite, which encrypts with it; without one the output is plain. The fixture moves bytes
 * between memory and a temporary folder, so the engine and the command-line tool work on the same
 * named files. The last test needs no files and checks the permission number alone.
 */
#include "pdf_engine/pdf/protection.h"

#include <gmock/gmock.h>

#include <array>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/save/rewrite.h"
#include "pdf_engine/small_pdf.h"

// qpdf makes the files of every revision and judges what we make of them.

namespace pdf_editor::security {
namespace {

using pdf::open_pdf;
using pdf::Reader;

// Objects are numbered by position, so Info is object 4, the metadata stream 6 and the dictionary
// under Open 7. The strings in 4 and 7 show whether decryption worked, since a wrong key would not
// give back Old or Kept.
const std::string document =
    pdf::small_pdf({"<< /Type /Catalog /Pages 2 0 R /Metadata 6 0 R /Open 7 0 R >>",
                    "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
                    "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 99 99] /Contents 5 0 R >>",
                    "<< /Title (Old) >>", "<< /Length 7 >>\nstream\n0 0 m S\nendstream",
                    "<< /Type /Metadata /Subtype /XML /Length 4 >>\nstream\n<x/>\nendstream",
                    "<< /Text (Kept) /Number 1 >>"},
                   "/Info 4 0 R /ID [<01> <02>]");

class Files : public testing::Test {
 protected:
  // mkdtemp overwrites the six X characters in place, so the pattern has to be a mutable string.
  Files() {
    std::string pattern = std::filesystem::temp_directory_path() / "kelvo-protection-XXXXXX";
    folder_ = mkdtemp(pattern.data());
  }
  ~Files() override { std::filesystem::remove_all(folder_); }

  // The log is printed when the command fails, and the closing false keeps the status nonzero
  // after cat succeeds. qpdf also exits nonzero on warnings, so an expected 0 means neither errors
  // nor warnings.
  int qpdf(const std::string& arguments) const {
    return std::system(fmt::format("cd {} && qpdf {} >log 2>&1 || {{ cat log; false; }}",
                                   folder_.string(), arguments)
                           .c_str());
  }
  // The temporary stream closes at the end of the statement, so the bytes are on disk before a
  // later command reads them.
  void write(const std::string& name, std::string_view bytes) const {
    std::ofstream(folder_ / name, std::ios::binary) << bytes;
  }
  Reader read(const std::string& name, std::string password) const {
    auto bytes = pdf::SourceBytes::read_file(folder_ / name);
    return open_pdf(std::string(bytes->view()), std::move(password));
  }

  std::filesystem::path folder_;
};

TEST_F(Files, OfEveryRevisionStayProtected) {
  write("plain.pdf", document);
  for (std::string revision :
       {"40", "128 --use-aes=n", "128 --use-aes=n --force-V4", "128 --use-aes=y",
        "128 --use-aes=y --cleartext-metadata", "256 --force-R5", "256"}) {
    for (std::string objects : {"generate", "disable"}) {
      SCOPED_TRACE(revision + ", object streams: " + objects);
      // qpdf refuses to write the RC4 variants without the weak crypto switch.
      ASSERT_EQ(0, qpdf(fmt::format("--allow-weak-crypto --object-streams={} --encrypt user owner "
                                    "{} -- plain.pdf in.pdf",
                                    objects, revision)));
      const Reader reader = read("in.pdf", "user");
      auto update = pdf::update::IncrementalUpdate::open(reader);
      ASSERT_TRUE(update) << update.error().message();
      const auto info = *reader.trailer().get("Info")->reference();
      update->set_value(info, {"Subject"}, pdf::ObjectText().text("New"));
      const auto action =
          reader.get_object(*reader.catalog()->dictionary()->get("Open")->reference());
      // Number is edited in the object's own bytes, unlike Subject above, so Text beside it must
      // still decrypt after the object is written again.
      std::vector<pdf::edit::ByteEdit> edits;
      pdf::edit::set_entry(*action->dictionary(), "Number", "2", edits);
      ASSERT_TRUE(update->write_edited(*action, edits));
      auto appended = std::move(*update).finish();
      ASSERT_TRUE(appended) << appended.error().message();
      write("appended.pdf", appended->bytes.to_string());

      auto protection = existing_protection(reader);
      ASSERT_TRUE(protection);
      // The protection came from a reader opened with the user password, while the source here is
      // opened with the owner password. Both passwords must still open the result.
      auto again = pdf::save::rewrite(read("appended.pdf", "owner"), protection->get());
      ASSERT_TRUE(again) << again.error().message();
      write("rewritten.pdf", again->to_string());
      EXPECT_EQ(again->to_string().contains("/ObjStm"), objects == "generate");

      for (std::string file : {"appended.pdf", "rewritten.pdf"}) {
        for (std::string password : {"user", "owner"}) {
          EXPECT_EQ(0, qpdf(fmt::format("--password={} --check {}", password, file)));
          const Reader result = read(file, password);
          EXPECT_TRUE(result.is_encrypted());
          const auto changed = result.get_object(info);
          ASSERT_TRUE(changed);
          EXPECT_EQ(*changed->dictionary()->get("Title")->string(), "Old");
          EXPECT_EQ(*changed->dictionary()->get("Subject")->string(), "New");
          const pdf::Object open = result.resolve(*result.catalog()->dictionary(), "Open");
          EXPECT_EQ(*open.dictionary()->get("Text")->string(), "Kept");
          EXPECT_EQ(open.dictionary()->get("Number")->integer(), 2);
        }
      }
      // The metadata can be found in the raw bytes because this variant leaves that stream
      // unencrypted.
      if (revision.ends_with("metadata"))
        EXPECT_THAT(std::string(again->to_string()), testing::HasSubstr("<x/>"));
    }
  }
}

TEST_F(Files, StateTheProtectionThatTheyHave) {
  write("plain.pdf", document);
  // Each wrong text is as long as the right one, with /V2 padded by three spaces to match /AESV3,
  // so the file's cross-reference offsets stay valid. The altered file must still open, and the
  // rewrite must state the right value again.
  const std::array<std::string, 3> cases[] = {{"128 --use-aes=y", "/R 4", "/R 7"},
                                              {"256", "/R 6", "/R 7"},
                                              {"128 --use-aes=n", "/Length 128", "/Length 999"},
                                              {"256", "/CFM /AESV3", "/CFM /V2   "}};
  for (const auto& [kind, right, wrong] : cases) {
    ASSERT_EQ(0, qpdf(fmt::format("--allow-weak-crypto --object-streams=disable --encrypt user "
                                  "owner {} -- plain.pdf in.pdf",
                                  kind)));
    std::string file(read("in.pdf", "user").data().view());
    file.replace(file.find(right), right.size(), wrong);
    const Reader reader = open_pdf(file, "user");
    const auto again = pdf::save::rewrite(reader, existing_protection(reader)->get());
    ASSERT_TRUE(again);
    const Reader result = open_pdf(again->to_string(), "user");
    const auto protection = result.get_object(*result.trailer().reference("Encrypt"));
    EXPECT_THAT(pdf::write::write_value(protection->value), testing::HasSubstr(right));
    write("again.pdf", again->to_string());
    EXPECT_EQ(0, qpdf("--password=user --check again.pdf"));
  }
}

TEST_F(Files, TakeANewPasswordAndLoseIt) {
  // The é takes two bytes in UTF-8, so it fills bytes 127 and 128, while a 256-bit password counts
  // up to 127 bytes. Cutting there would split the letter, so it is dropped whole and 126 letters
  // a open the file.
  const std::string long_password = std::string(126, 'a') + "é" + "never read";
  auto protection = new_protection(build_password_protection(
      {.user_password = "jelszó", .owner_password = long_password, .allow_copy = false}));
  const auto locked = pdf::save::rewrite(open_pdf(document), protection.get());
  ASSERT_TRUE(locked);
  write("locked.pdf", locked->to_string());
  EXPECT_EQ(0, qpdf("--password=jelszó --check locked.pdf"));
  EXPECT_EQ(0, qpdf(fmt::format("--password={} --check locked.pdf", std::string(126, 'a'))));
  EXPECT_FALSE(Reader::open(pdf::SourceBytes::own(locked->to_string()), {.password = "no"}));

  const auto open = pdf::save::rewrite(read("locked.pdf", "jelszó"));
  ASSERT_TRUE(open);
  write("open.pdf", open->to_string());
  EXPECT_EQ(0, qpdf("--check open.pdf"));
  EXPECT_EQ(*read("open.pdf", "").get_object({4, 0})->dictionary()->get("Title")->string(), "Old");
}

// -4 has every bit set but the lowest two. Taking away 8, 16, 32, 256 and 1024, which sum to 1336,
// gives -1340 and leaves the printing bits 4 and 2048 set. Without an owner password the refusal
// to print is ignored and the result stays -4.
TEST(Protection, PermissionsNeedAnOwnerPassword) {
  const ProtectionRequest only_printing = {
      .owner_password = "o", .allow_copy = false, .allow_change = false, .allow_annotate = false};
  EXPECT_EQ(permission_bits(only_printing), -1340);
  EXPECT_EQ(permission_bits({.owner_password = "o"}), -4);
  EXPECT_EQ(permission_bits({.allow_print = false}), -4);
}

}  // namespace
}  // namespace pdf_editor::security
