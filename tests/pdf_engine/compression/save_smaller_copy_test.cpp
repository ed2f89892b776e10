#include "pdf_engine/compression/save_smaller_copy.h"

#include <gmock/gmock.h>

#include "pdf_engine/compression/make_smaller.h"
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

TEST(SmallerCopy, ShowsEveryPixelOfAScan) {
  constexpr int width = 64, height = 2000;
  // A line with rough edges as it is, and, in the words of a fax, a dashed one.
  std::string words, rows(width / 8 * height, '\xff');
  for (int i = 0; i < height / 2; ++i)
    words +=
        "001"
        "0001000"
        "0000100"
        "1"
        "0001"
        "1";
  uint32_t noise = 1;
  for (int y = 0; y < height; ++y) {
    noise = noise * 1664525 + 1013904223;
    const int first = 20 + static_cast<int>(noise >> 30),
              last = 30 + static_cast<int>(noise >> 28 & 3);
    for (int x = first; x <= last; ++x)
      rows[static_cast<size_t>(y * width + x) / 8] &= static_cast<char>(~(0x80 >> x % 8));
  }
  words += "000000000001000000000001";
  std::string fax;
  for (size_t at = 0; at < words.size(); at += 8)
    fax += static_cast<char>(std::stoi((words.substr(at, 8) + "0000000").substr(0, 8), nullptr, 2));

  Engine engine = test_engine();
  const auto look = [&](std::string pdf) {
    const auto document = need(engine.open_bytes(std::move(pdf)).wait());
    return need(engine
                    .render_page(document.document,
                                 {.page = 0u, .target_width = width, .target_height = height})
                    .wait())
        .pixels;
  };
  const std::string shape = fmt::format(
      "/Subtype /Image /Width {} /Height {} /BitsPerComponent 1 /ColorSpace /DeviceGray ", width,
      height);
  for (const std::string& scan :
       {pdf::stream_object(shape, rows),
        pdf::stream_object(shape + "/Filter /CCITTFaxDecode /DecodeParms << /K -1 /Columns 64 >>",
                           fax),
        pdf::stream_object(
            shape +
                "/Filter [/CCITTFaxDecode] /DecodeParms [<< /K -1 /Columns 64 /BlackIs1 true >>]",
            fax)}) {
    const std::string file = pdf::small_pdf(
        {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
         "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 64 2000] /Contents 4 0 R /Resources << "
         "/XObject << /P 5 0 R >> >> >>",
         pdf::stream_object("", "64 0 0 2000 0 0 cm /P Do"), scan});
    const std::string smaller = make_smaller(pdf::open_pdf(file), Level::Medium)->bytes.to_string();
    EXPECT_THAT(smaller, testing::HasSubstr("/JBIG2Decode"));
    const auto before = look(file);
    EXPECT_EQ(look(smaller), before);
    EXPECT_THAT(before, testing::Contains(0)) << "the page is blank";
  }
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
