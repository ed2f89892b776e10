#include "pdf_engine/compression/save_smaller_copy.h"

#include "pdf_engine/engine/sample.h"

namespace pdf_editor::compression {
namespace {

using namespace engine;
using Kind = EngineError::Kind;

TEST(SmallerCopy, KeepsThePasswordAndLeavesTheDocumentAlone) {
  Engine engine = test_engine();
  TestFolder folder;
  const auto file = folder / "letter.pdf", copy = folder / "letter small.pdf";
  write_file(file, sample_pdf() + std::string(4000, '\n'));
  auto document = need(engine.open_document(file).wait());
  document = need(
      engine.protect(document.document, {security::ProtectionRequest{"secret", "owner"}}).wait());
  const std::string before = read_file(file);

  const auto job = JobControl::watched();
  const Sizes sizes = need(save_smaller_copy(engine, document.document, copy, Level::Medium, job));
  EXPECT_EQ(sizes.before, before.size());
  EXPECT_EQ(sizes.after, std::filesystem::file_size(copy));
  EXPECT_EQ(job.progress().done, 1);
  EXPECT_EQ(read_file(file), before);
  EXPECT_EQ(engine.open_document(copy).wait().error(), Kind::PasswordProtected);
  EXPECT_EQ(words(need(engine.open_document(copy, "secret").wait())), "one two three four");
  EXPECT_EQ(
      std::system(
          fmt::format("qpdf --check --password=owner '{}' > /dev/null", copy.string()).c_str()),
      0);
}

TEST(SmallerCopy, IsOnlyWrittenWhenItIsOne) {
  Engine engine = test_engine();
  TestFolder folder;
  const auto file = folder / "letter.pdf", copy = folder / "small.pdf",
             smallest = folder / "smallest.pdf";
  write_file(file, sample_pdf());
  auto document = need(engine.open_document(file).wait());
  EXPECT_EQ(save_smaller_copy(engine, document.document, file, Level::Medium).error(),
            Kind::SameFile);
  const auto job = JobControl::watched();
  job.cancel();
  EXPECT_EQ(save_smaller_copy(engine, document.document, copy, Level::Medium, job).error(),
            Kind::Cancelled);
  EXPECT_FALSE(std::filesystem::exists(copy));
  need(save_smaller_copy(engine, document.document, copy, Level::Medium));
  document = need(engine.open_document(copy).wait());
  EXPECT_EQ(save_smaller_copy(engine, document.document, smallest, Level::Strong).error(),
            Kind::CannotShrink);
  EXPECT_FALSE(std::filesystem::exists(smallest));
}

}  // namespace
}  // namespace pdf_editor::compression
