#include <fmt/format.h>

#include <charconv>
#include <deque>

#include "pdf_engine/content/page_ranges.h"
#include "pdf_engine/joining/join_pages.h"
#include "pdf_engine/joining/merge_files.h"
#include "pdf_engine/joining/repair_file.h"
#include "pdf_engine/pdf/protection.h"
#include "pdf_engine/probe/command.h"
#include "platform/file_replacement.h"

namespace pdf_editor::probe {

using namespace joining;

namespace {

InputFile open(const std::string& path, const Arguments& arguments) {
  auto bytes = pdf::SourceBytes::read_file(path);
  if (!bytes) stop(bytes.error());
  return need(InputFile::open(path, std::move(*bytes), arguments.option("--password")));
}

void write(const std::filesystem::path& target, const pdf::ByteChain& bytes) {
  auto file = need(platform::FileReplacement::begin(target));
  for (std::string_view piece : bytes.pieces()) need(file.write(piece));
  need(file.commit());
}

int merge(const Arguments& arguments) {
  std::vector<InputFile> files;
  for (size_t i = 1; i < arguments.files.size(); ++i)
    files.push_back(need(read_file({arguments.files[i], arguments.option("--password")})));
  write(arguments.files[0], need(join_files(files)));
  return 0;
}

/// Some pages of one file, protected as it is.
void take(const InputFile& file, const std::vector<uint32_t>& pages,
          const std::filesystem::path& target) {
  const auto protection = need(security::existing_protection(file.reader));
  std::vector<PageChoice> choices;
  for (const uint32_t page : pages) choices.push_back({0, page});
  write(target,
        need(join_pages({&file, 1}, choices, {.primary = 0, .encryptor = protection.get()})));
}

int extract(const Arguments& arguments) {
  const InputFile file = open(arguments.files[0], arguments);
  const auto pages =
      content::parse_page_ranges(arguments.files[1], static_cast<uint32_t>(file.tree.pages.size()));
  if (!pages) stop(fmt::format("there are no pages {}", arguments.files[1]));
  take(file, *pages, arguments.files[2]);
  return 0;
}

/// Files of so many pages each; their names sort in the order of the pages.
int split(const Arguments& arguments) {
  const InputFile file = open(arguments.files[0], arguments);
  uint32_t count = 0;
  std::from_chars(arguments.files[1].data(), arguments.files[1].data() + arguments.files[1].size(),
                  count);
  if (count == 0) stop("at least one page a file");
  const std::filesystem::path folder = arguments.files[2];
  std::filesystem::create_directories(folder);
  const auto total = static_cast<uint32_t>(file.tree.pages.size());
  const size_t digits = std::to_string(total).size();
  for (uint32_t first = 0; first < total; first += count) {
    std::vector<uint32_t> pages;
    for (uint32_t page = first; page < std::min(first + count, total); ++page)
      pages.push_back(page);
    take(file, pages,
         folder / fmt::format("{}-{:0{}}.pdf", std::filesystem::path(file.name).stem().string(),
                              first + 1, digits));
  }
  return 0;
}

int repair(const Arguments& arguments) {
  auto bytes = pdf::SourceBytes::read_file(arguments.files[0]);
  if (!bytes) stop(bytes.error());
  auto repaired =
      need(repair_file(arguments.files[0], std::move(*bytes), arguments.option("--password")));
  write(arguments.files[1], pdf::ByteChain(std::move(repaired.pdf)));
  fmt::print("{} pages, {} incomplete, {} lost\n", repaired.pages, repaired.incomplete,
             repaired.lost);
  return 0;
}

constexpr size_t any_number = 1'000'000;
constexpr Command commands[] = {
    {"merge", "OUT FILE... [--password P]", 2, merge, any_number},
    {"extract", "FILE 2-5,9 OUT [--password P]", 3, extract},
    {"repair", "FILE OUT [--password P]", 2, repair},
    {"split", "FILE PAGES FOLDER [--password P]", 3, split},
};

}  // namespace

std::span<const Command> page_commands() {
  return commands;
}

}  // namespace pdf_editor::probe
