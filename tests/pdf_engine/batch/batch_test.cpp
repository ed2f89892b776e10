/*
 * Checks how batch jobs turn input files into result files, working on real files in a test
 * folder. The fixture's run hands the inputs one by one to run_file, with one ResultNames for the
 * whole call, and gets back either the written files or a BatchFailure. The tests then compare
 * that answer with what lies on disk. Steps inside a test build on each other: a file written by
 * one run is a taken name for the next, so changing their order changes the expected numbers.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

#include "pdf_engine/batch/collect_files.h"
#include "pdf_engine/batch/run_file.h"
#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/engine/sample.h"
#include "support/test_files.h"

namespace pdf_editor::batch {
namespace {

namespace fs = std::filesystem;
using engine::TestFolder;
using testing::ElementsAre;

// Looks one level deep and lists hidden files too, so a forgotten part file would show. A
// directory iterator promises no order, hence the sorting.
std::vector<std::string> files_in(const fs::path& folder) {
  std::vector<std::string> names;
  for (const auto& entry : fs::directory_iterator(folder)) names.push_back(entry.path().filename());
  std::ranges::sort(names);
  return names;
}

TEST(Batch, ResultsAreNamedByThePattern) {
  struct Case {
    const char *pattern, *input, *stem;
  };
  // Slash and colon become dashes and outer blanks go. Where a pattern leaves nothing usable, as
  // "..." or "" do, the input's own stem is taken. A leading dot is dropped: ".profile" twice
  // gives "profile.profile". A "{name}" that comes from the input is not filled in again.
  for (const Case& it : std::initializer_list<Case>{
           {"{name} signed", "/in/Offer.pdf", "Offer signed"},
           {" a/b:{name} ", "x.pdf", "a-b-x"},
           {"...", "a.b.pdf", "a.b"},
           {"{name}{name}", ".profile", "profile.profile"},
           {"", "{name}.pdf", "{name}"},
       })
    EXPECT_EQ(result_stem(it.pattern, it.input), it.stem) << it.pattern;
  // No more than a file system takes, and no half letters.
  std::string long_name;
  while (long_name.size() < 240) long_name += "ő";
  // The letter takes two bytes, so the loop ends at 240 bytes. The name is cut to 226 bytes, 113
  // whole letters, and the pattern's "-new" survives, which makes 230.
  const std::string stem = result_stem("{name}-new", long_name + ".pdf");
  EXPECT_EQ(stem, long_name.substr(0, 226) + "-new");
}

struct BatchRun : testing::Test {
  TestFolder folder;
  const engine::Engine engine = engine::test_engine();

  // copy_file throws if the target exists, so each name can be added only once per test.
  fs::path add(const std::string& name) {
    fs::copy_file(test_file("one-page.pdf"), folder / name);
    return folder / name;
  }
  auto run(const BatchJob& job, const std::vector<fs::path>& inputs,
           const JobControl& control = {}) {
    // Built from all inputs before the first one runs, so that a result can avoid a file whose
    // turn comes later. A new call to run starts with fresh names and sees earlier results only on
    // disk.
    ResultNames names(inputs);
    std::vector<Result<BatchResult, BatchFailure>> results;
    for (const fs::path& input : inputs)
      results.push_back(run_file(job, input, names, engine, control));
    return results;
  }
};

TEST_F(BatchRun, NothingIsReplacedUnasked) {
  const fs::path letter = add("letter.pdf");
  std::ofstream(folder / "letter.txt") << "A text of its own.";
  const std::string before = engine::read_file(letter);
  BatchJob job{.action = BatchAction::Watermark, .watermark_text = "DRAFT"};

  // Both would be "letter.pdf", which is there already.
  auto results = run(job, {letter, folder / "letter.txt"});
  EXPECT_THAT(results[0].value().files, ElementsAre(folder / "letter (2).pdf"));
  EXPECT_THAT(results[1].value().files, ElementsAre(folder / "letter (3).pdf"));
  EXPECT_EQ(engine::read_file(letter), before);

  job.if_exists = IfExists::Skip;
  EXPECT_EQ(run(job, {letter})[0].error(), BatchFailure::NameTaken);

  // A file may take its own place, but never that of another one of the run.
  job.if_exists = IfExists::Replace;
  // The text file goes first on purpose: its result would be "letter.pdf", an input still waiting.
  // It moves to "letter (2).pdf", which is no input and may be replaced, so the folder still holds
  // four files afterwards.
  results = run(job, {folder / "letter.txt", letter});
  EXPECT_THAT(results[0].value().files, ElementsAre(folder / "letter (2).pdf"));
  EXPECT_THAT(results[1].value().files, ElementsAre(letter));
  EXPECT_NE(engine::read_file(letter), before);
  EXPECT_THAT(files_in(folder.path()),
              ElementsAre("letter (2).pdf", "letter (3).pdf", "letter.pdf", "letter.txt"));

  // Nor by a link that leads there.
  const std::string letter_now = engine::read_file(letter);
  fs::create_directory(folder / "out");
  // The result for memo.pdf would be "out/memo.pdf". Writing through that link would change
  // letter.pdf, which is an input of the same run, so comparing names alone is not enough.
  fs::create_symlink(letter, folder / "out/memo.pdf");
  job.target_folder = folder / "out";
  results = run(job, {add("memo.pdf"), letter});
  EXPECT_THAT(results[0].value().files, ElementsAre(folder / "out/memo (2).pdf"));
  EXPECT_EQ(engine::read_file(letter), letter_now);
  job.target_folder.reset();

  // What a file is converted from stays.
  job.action = BatchAction::Convert, job.convert_to = ConvertTarget::Text;
  // Replace is still set from above, yet the result gets a number, because here the input itself
  // would be overwritten.
  results = run(job, {folder / "letter.txt"});
  EXPECT_THAT(results[0].value().files, ElementsAre(folder / "letter (2).txt"));
}

TEST_F(BatchRun, TellsWhatADamagedFileHasLost) {
  // Its end is missing, and with it a page.
  std::string file = pdf::small_pdf({"<< /Type /Catalog /Pages 2 0 R >>",
                                     "<< /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 >>",
                                     "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 99 99] >>",
                                     "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 99 99] >>"});
  // Finds the object's header, not the "4 0 R" in /Kids. The page tree therefore still promises
  // two pages while only one can be read, which gives the 1 of 2 below.
  file.resize(file.find("4 0 obj"));
  engine::write_file(folder / "cut.pdf", file);
  const auto result = run({.action = BatchAction::PageNumbers}, {folder / "cut.pdf"})[0];
  ASSERT_TRUE(result && result->repair);
  EXPECT_EQ(result->repair->pages, 1u);
  EXPECT_EQ(result->repair->total, 2u);
  EXPECT_EQ(engine.open_document(result->files.front()).wait()->pages->size(), 1u);

  file = pdf::small_pdf({"<< /Type /Catalog /Pages 2 0 R >>",
                         "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
                         "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 99 99] /Contents 4 0 R >>",
                         pdf::stream_object("", "1 1 5 5 re f 2 2 5 5 re f")});
  // Cuts inside the content stream: the first rectangle stays, the second is lost. The page itself
  // survives and is counted as incomplete.
  file.resize(file.find("2 2 5 5"));
  engine::write_file(folder / "half.pdf", file);
  const auto half = run({.action = BatchAction::PageNumbers}, {folder / "half.pdf"})[0];
  ASSERT_TRUE(half && half->repair);
  EXPECT_EQ(half->repair->incomplete, 1u);

  // The same files gave results above, when these went beside the originals. With Replace the
  // repaired version would take the place of the damaged one, so the job refuses.
  for (const char* name : {"cut.pdf", "half.pdf"})
    EXPECT_EQ(run({.action = BatchAction::PageNumbers, .if_exists = IfExists::Replace},
                  {folder / name})[0]
                  .error(),
              BatchFailure::Incomplete);
}

/// A redaction, as far as files are concerned.
struct Blackout {
  engine::EditTraits traits() const {
    return {engine::EditKind::Redact, engine::Right::Change, engine::SaveLevel::Pages};
  }
  // Hands the pages back unchanged. The refusal in the next test thus comes from the edit's
  // traits, not from any difference in content.
  engine::EditResult apply(engine::EngineState&, engine::EngineDocument& document) const {
    return engine::Edited{*document.pages};
  }
};

TEST_F(BatchRun, BringsNothingBackThatWasRedacted) {
  const fs::path letter = add("letter.pdf");
  const auto open = engine.open_document(letter).wait()->document;
  const BatchJob job{.convert_to = ConvertTarget::Text};
  ASSERT_TRUE(run(job, {letter})[0]);
  ASSERT_TRUE(engine.apply_edit(open, Blackout()).wait());
  // The file on disk still holds what was redacted in the open document, and converting it would
  // bring that back. Being open was no obstacle before the edit, and saving to the same path lifts
  // the refusal.
  EXPECT_EQ(run(job, {letter})[0].error(), BatchFailure::RedactionUnsaved);
  ASSERT_TRUE(engine.save(open, letter).wait());
  EXPECT_TRUE(run(job, {letter})[0]);
}

TEST_F(BatchRun, FailuresLeaveNothingBehind) {
  const fs::path letter = add("letter.pdf");
  std::ofstream(folder / "broken.pdf") << "no PDF";
  std::ofstream(folder / "film.mp4") << "x";
  fs::copy_file(letter, folder / "locked.pdf");
  // From a run that was killed; no process has this number.
  engine::write_file(folder / ".batch-99999999-3.part.pdf", "half");
  const BatchJob protect{
      .action = BatchAction::Protect, .password = "secret", .if_exists = IfExists::Replace};
  ASSERT_TRUE(run(protect, {folder / "locked.pdf"})[0]);
  // Taken after the protecting run, so whatever that run does to the old part file is already
  // included. The failing runs below must leave exactly this list.
  const auto files = files_in(folder.path());

  const BatchJob number{.action = BatchAction::PageNumbers};
  const auto results =
      run(number, {folder / "broken.pdf", folder / "film.mp4", folder / "locked.pdf"});
  EXPECT_EQ(results[0].error(), BatchFailure::Damaged);
  EXPECT_EQ(results[1].error(), BatchFailure::UnsupportedKind);
  EXPECT_EQ(results[2].error(), BatchFailure::PasswordProtected);
  EXPECT_EQ(run({.convert_to = ConvertTarget::PdfFromPictures}, {letter})[0].error(),
            BatchFailure::AlreadyPdf);
  BatchJob elsewhere = number;
  elsewhere.target_folder = folder / "none";
  EXPECT_EQ(run(elsewhere, {letter})[0].error(), BatchFailure::WriteFailed);
  // The result is kept in a variable so that the document stays open while the next job tries to
  // replace its file.
  const auto open = engine.open_document(letter).wait();
  EXPECT_EQ(run(protect, {letter})[0].error(), BatchFailure::OpenInTab);
  const JobControl stopped = JobControl::watched();
  stopped.cancel();
  EXPECT_EQ(run(number, {letter}, stopped)[0].error(), BatchFailure::Stopped);
  EXPECT_EQ(files_in(folder.path()), files);
}

TEST_F(BatchRun, PicturesComeTogether) {
  const fs::path letter = add("letter.pdf");
  BatchJob job{.convert_to = ConvertTarget::Png, .if_exists = IfExists::Skip};
  EXPECT_THAT(run(job, {letter})[0].value().files, ElementsAre(folder / "letter-001.png"));
  EXPECT_EQ(run(job, {letter})[0].error(), BatchFailure::NameTaken);
  job.if_exists = IfExists::KeepBoth;
  // The number goes before the page number, so the pages of one run share the stem "letter (2)".
  EXPECT_THAT(run(job, {letter})[0].value().files, ElementsAre(folder / "letter (2)-001.png"));
  EXPECT_EQ(files_in(folder.path()).size(), 3u);
}

TEST(Batch, FoldersAreSearched) {
  const TestFolder folder;
  for (const char* name : {"b", "a/deep", ".hidden"}) fs::create_directories(folder / name);
  for (const char* name : {"b/2.PDF", "b/1.png", "a/deep/x.docx", "a/.secret.pdf", "film.mp4",
                           ".hidden/3.pdf", "z.pdf"})
    std::ofstream(folder / name) << "x";
  // The link leads back to the folder being searched. Following it would go round in circles or
  // list files twice.
  fs::create_directory_symlink(folder.path(), folder / "b/circle");
  // z.pdf is given by itself and found again in the folder, but is listed once, at its first
  // place. The rest comes sorted by path. Hidden entries and the film are left out, and the ending
  // counts in capitals too.
  EXPECT_THAT(collect_files({folder / "z.pdf", folder.path()}),
              ElementsAre(folder / "z.pdf", folder / "a/deep/x.docx", folder / "b/1.png",
                          folder / "b/2.PDF"));
}

}  // namespace
}  // namespace pdf_editor::batch
