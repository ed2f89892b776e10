#include <gtest/gtest.h>

#include <fstream>

#include "foundation/hash.h"
#include "home.h"
#include "platform/file_lock.h"
#include "shell/ml/download.h"
#include "shell/ml/tidy.h"
#include "support/http_server.h"

namespace shell::ml {
namespace {

namespace fs = std::filesystem;
using Kind = Error::Kind;

std::string file_entry(const std::string& name, const std::string& content,
                       const std::string& more = "") {
  return fmt::format("[[model.file]]\nname = \"{}\"\nsize = {}\nsha256 = \"{}\"\n{}\n", name,
                     content.size(), foundation::to_hex(foundation::sha256(content)), more);
}
std::string model_entry(const std::string& id, const std::string& more) {
  return fmt::format(
      "[[model]]\nid = \"{0}\"\nname = \"{0}\"\nversion = \"2\"\nkind = \"language\"\n"
      "licence = \"MIT\"\nweights_licence = \"MIT\"\nproject = \"https://example.org/a/b\"\n"
      "source = \"here\"\n{1}\n",
      id, more);
}
const std::string head = "format = 1\nbase_url = \"https://example.org/models\"\n";

std::string content_of(const Path& file) {
  std::ifstream stream(file);
  return std::string(std::istreambuf_iterator<char>(stream), {});
}

TEST(Models, TheProgramsOwnListIsSound) {
  // Read from the file that is compiled in; a broken one would end the program.
  EXPECT_TRUE(manifest().find("assistant"));
  for (const char* from : {"en", "hu", "ro", "de", "fr", "es"})
    for (const char* to : {"en", "hu", "ro", "de", "fr", "es"})
      for (const std::string& id : translation_models(from, to))
        EXPECT_TRUE(manifest().find(id)) << id;
  EXPECT_EQ(translation_models("hu", "de"),
            (std::vector<std::string>{"translate-hu-en", "translate-en-de"}));
  EXPECT_TRUE(translation_models("en", "en").empty());
}

TEST(Models, ListsThatCouldDoHarmAreRefused) {
  const std::string good = file_entry("w.bin", "x");
  EXPECT_TRUE(Manifest::load(head + model_entry("a", good)));
  const std::pair<std::string, std::string> cases[] = {
      {head, "missing field `model`"},
      {"format = 2\nbase_url = \"https://a.org\"\n" + model_entry("a", good), "format 2"},
      {"format = 1\nbase_url = \"http://a.org\"\n" + model_entry("a", good),
       "base url http://a.org"},
      {head + model_entry("a", good) + model_entry("a", good), "a twice"},
      {head + model_entry("a", "needs = \"b\"\n" + good), "a needs b"},
      {head + model_entry("a", "run = \"it\"\n" + good), "unknown field `run`"},
      {head + model_entry("a", file_entry("../w.bin", "x")), "../w.bin in a"},
      {head + model_entry("a", file_entry(".hidden", "x")), ".hidden in a"},
      {head + model_entry("a", good + good), "w.bin in a"},
      {head + model_entry("a", file_entry("w.bin", "")), "w.bin in a"},
      {head + model_entry("a", file_entry("w.bin", "x", "upstream = \"http://a.org/w\"")),
       "w.bin in a"},
      {head + model_entry("a",
                          file_entry("w.bin", "x", "git_blob = \"" + std::string(40, 'a') + "\"")),
       "w.bin in a"},
  };
  for (const auto& [text, reason] : cases) {
    const auto loaded = Manifest::load(text);
    EXPECT_EQ(loaded ? "loaded" : loaded.error(), reason);
  }
}

/// A server with one model of two files, which can be told to misbehave.
class Download : public HomeTest {
 protected:
  Download()
      : first_(300'000, 'a'),
        second_("second"),
        list_(*Manifest::load(
            head + model_entry("a", file_entry("1.bin", first_) + file_entry("2.bin", second_) +
                                        file_entry("3.dll", "x", "platform = \"other\"")))),
        server_([this](const std::string& request) { return answer(request); }) {}

  std::string answer(const std::string& request) {
    requests_.push_back(request.substr(0, request.find(" HTTP")));
    if (request.starts_with("GET /m/a/2/2.bin ") || request.starts_with("GET /published/"))
      return http_reply(second_status_, second_);
    if (breaks_off_) {
      std::string reply = http_reply(200, first_);
      return reply.substr(0, reply.size() - 100'000);
    }
    const size_t range = request.find("Range: bytes=");
    if (range == request.npos || !knows_ranges_) return http_reply(200, first_);
    const size_t from = std::stoul(request.substr(range + 13));
    resumed_at_ = from;
    return http_reply(206, first_.substr(from));
  }

  Result<void, Error> run(const JobControl& job = {}) {
    return download_model(
        list_, list_.models[0],
        {.models = folder_, .base_url = server_.address() + "/m", .allow_plain_http = true}, job);
  }
  Path installed(const char* name) const { return folder_ / "a" / "2" / name; }
  size_t partial_files() const {
    return static_cast<size_t>(std::distance(fs::directory_iterator(partial_folder(folder_)), {}));
  }

  const Path folder_ = models_dir();
  std::string first_, second_;
  int second_status_ = 200;
  bool breaks_off_ = false, knows_ranges_ = true;
  size_t resumed_at_ = 0;
  std::vector<std::string> requests_;
  Manifest list_;
  HttpServer server_;
};

TEST_F(Download, InstallsWhatIsWhole) {
  const JobControl job = JobControl::watched();
  ASSERT_TRUE(run(job));
  EXPECT_EQ(job.progress().done, 1);
  EXPECT_EQ(content_of(installed("1.bin")), first_);
  EXPECT_EQ(content_of(installed("2.bin")), second_);
  EXPECT_FALSE(fs::exists(installed("3.dll")));
  EXPECT_EQ(partial_files(), 0u);

  // Only what is missing is asked for again.
  fs::remove(installed("2.bin"));
  requests_.clear();
  ASSERT_TRUE(run());
  EXPECT_EQ(requests_, std::vector<std::string>{"GET /m/a/2/2.bin"});
}

TEST_F(Download, GoesOnWhereItBrokeOff) {
  for (const bool knows_ranges : {true, false}) {
    knows_ranges_ = knows_ranges;
    breaks_off_ = true;
    const auto broken = run();
    ASSERT_FALSE(broken);
    EXPECT_EQ(broken.error(), Kind::Network);
    EXPECT_FALSE(fs::exists(installed("1.bin")));
    breaks_off_ = false;
    ASSERT_TRUE(run());
    EXPECT_EQ(content_of(installed("1.bin")), first_);
    fs::remove_all(folder_ / "a");
  }
  EXPECT_EQ(resumed_at_, 200'000u);
}

TEST_F(Download, NeverInstallsWhatIsNotAsListed) {
  const std::string good = second_;
  for (const char* bad : {"sec0nd", "secon", "seconds"}) {
    second_ = bad;
    const auto done = run();
    ASSERT_FALSE(done) << bad;
    EXPECT_TRUE(done.error() == Kind::Damaged || done.error() == Kind::Download);
    EXPECT_FALSE(fs::exists(installed("2.bin")));
  }
  second_ = good;
  second_status_ = 404;
  EXPECT_EQ(run().error().message(), "download: the server answered 404");
  second_status_ = 200;
  EXPECT_TRUE(run());
}

TEST_F(Download, FetchesFilesFromWhereTheyWerePublished) {
  ModelFile& file = list_.models[0].files[1];
  file.upstream = server_.address() + "/published/second";
  // What git hash-object says of it.
  file.digest = {FileDigest::Kind::GitBlob, "2147e418895119ab132ef3a44c8b16a4a6ce1b77"};
  ASSERT_TRUE(run());
  EXPECT_EQ(requests_.back(), "GET /published/second");
  EXPECT_EQ(content_of(installed("2.bin")), second_);
  fs::remove(installed("2.bin"));
  second_ = "sec0nd";
  EXPECT_EQ(run().error(), Kind::Damaged);
}

TEST_F(Download, StopsAndLeavesNothingToSomebodyElse) {
  const JobControl job = JobControl::watched();
  job.cancel();
  EXPECT_EQ(run(job).error(), Kind::Cancelled);

  // Another program is at the same file.
  breaks_off_ = true;
  EXPECT_FALSE(run());
  breaks_off_ = false;
  const Path part = partial_folder(folder_) / "a-2-1.bin.part";
  auto other = platform::FileLock::try_take(part);
  ASSERT_TRUE(other && *other);
  EXPECT_TRUE(run());
  EXPECT_EQ(content_of(installed("1.bin")), first_);
  remove_partial_files(folder_, list_.models[0]);
  EXPECT_TRUE(fs::exists(part));
  other->reset();
  remove_partial_files(folder_, list_.models[0]);
  EXPECT_FALSE(fs::exists(part));
}

TEST_F(Download, TidyingKeepsWhatSomebodyUses) {
  const Path& models = folder_;
  const auto add = [&](const Path& file, std::chrono::hours age, std::string text = "x") {
    fs::create_directories((models / file).parent_path());
    std::ofstream(models / file) << text;
    fs::last_write_time(models / file, fs::file_time_type::clock::now() - age);
  };
  using std::chrono::hours;
  add("a/1/w", hours(0));
  add("a/2/w", hours(0));
  add("a/3/w", hours(0));
  add("b/1/w", hours(0));
  add(".catalogues/app.other.txt", hours(24 * 119), "a/3\r\n");
  add(".catalogues/app.old.txt", hours(24 * 121), "a/1\n");
  add(".partial/a-2-old.part", hours(48));
  add(".partial/a-2-new.part", hours(1));
  tidy_models_folder(models, "app.kelvo.pdf", list_);
  const std::pair<const char*, bool> expected[] = {
      {"a/1", false},
      {"a/2", true},
      {"a/3", true},
      {"b/1", true},
      {".catalogues/app.old.txt", false},
      {".partial/a-2-old.part", false},
      {".partial/a-2-new.part", true},
  };
  for (const auto& [path, stays] : expected) EXPECT_EQ(fs::exists(models / path), stays) << path;
  EXPECT_EQ(content_of(models / ".catalogues/app.kelvo.pdf.txt"), "a/2\n");
}

}  // namespace
}  // namespace shell::ml
