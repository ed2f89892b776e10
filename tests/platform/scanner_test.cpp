#include "platform/scanner.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

namespace platform {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

TEST(Scanner, SaysWhatCanBeChosen) {
  const auto choices = read_choices(
      "All options specific to device `escl:x':\n  Scan Mode:\n"
      "    --mode auto|Lineart|Gray|Color [Gray]\n        Selects the scan mode [by name]\n"
      "    --resolution 100|300|75dpi [75]\n"
      "    --source ADF Duplex|Flatbed [Flatbed]\n    --preview[=(yes|no)] [no]\n"
      "  Geometry:\n    -l 0..215.9mm [0]\n    -x 0..215.9mm (in steps of 0.1) [215.9]\n"
      "    -y 0..297.18mm [297.18]\n    --page-width 0..200mm [inactive]\n");
  EXPECT_THAT(choices.sources, ElementsAre("Flatbed", "ADF Duplex"));
  EXPECT_THAT(choices.modes, ElementsAre("Gray", "Lineart", "Color"));
  EXPECT_THAT(choices.resolutions, ElementsAre(75, 100, 300));
  EXPECT_DOUBLE_EQ(choices.width, 215.9);
  EXPECT_DOUBLE_EQ(choices.height, 297.18);
  EXPECT_FALSE(choices.has_page_size);
  EXPECT_EQ(read_choices("    --resolution 50..300dpi (in steps of 1) [50]\n").resolutions,
            (std::vector{75, 100, 150, 200, 300}));
}

/// SANE brings a device for tests.
struct TestDevice : testing::Test {
  TestDevice() {
    std::string name = testing::TempDir() + "kelvo-100%d-XXXXXX";
    folder = mkdtemp(name.data());
    std::ofstream(folder / "dll.conf") << "test\n";
    ::setenv("SANE_CONFIG_DIR", folder.c_str(), 1);
  }
  ~TestDevice() override { fs::remove_all(folder); }
  fs::path folder;
};

TEST_F(TestDevice, FillsAFolder) {
  const auto scanners = find_scanners();
  ASSERT_TRUE(scanners) << scanners.error().message;
  ASSERT_FALSE(scanners->empty());
  const Scanner scanner = scanners->front();
  EXPECT_EQ(scanner.name, "frontend-tester");
  const auto choices = choices_of(scanner);
  ASSERT_TRUE(choices);
  EXPECT_THAT(choices->sources, ElementsAre("Flatbed", "Automatic Document Feeder"));
  EXPECT_EQ(choices->width, 200);

  std::vector<std::string> files;
  const auto take = [&](const fs::path& file) {
    EXPECT_GT(fs::file_size(file), 50'000u);
    files.push_back(file.filename());
  };
  ScanSettings settings{
      .source = "Flatbed", .mode = "Color", .resolution = 75, .width = 100, .height = 100};
  const auto scanned = scan(scanner, settings, folder, 1, take);
  ASSERT_TRUE(scanned) << scanned.error().message;
  EXPECT_THAT(files, ElementsAre("scan-1.pnm"));
  settings.source = "Automatic Document Feeder";
  ASSERT_TRUE(scan(scanner, settings, folder, 2, take));
  EXPECT_EQ(files.size(), 11u);
  EXPECT_EQ(files.back(), "scan-11.pnm");
  EXPECT_EQ(scan({"none:0", "None"}, settings, folder, 1, take).error().kind,
            DeviceError::Kind::Failed);
}

}  // namespace
}  // namespace platform
