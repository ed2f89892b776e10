/*
 * Translates all pages of a file with models from the folders given on the command line, and
 * prints how many texts were replaced, set smaller or left. The options carry a callback that
 * lists the model files, so the folders are walked when the translation asks for them. The
 * translation writes to the target itself; nothing is saved here.
 */
#include "pdf_engine/content/page_ranges.h"
#include "pdf_engine/probe/opened.h"
#include "pdf_engine/translation/translate_document.h"

namespace pdf_editor::probe {
namespace {

/// With the models in these folders, in the order of use.
int translate(const Arguments& arguments) {
  using namespace translation;
  Opened file(arguments);
  Options options{
      .models =
          [&](const JobControl&) {
            // One entry for each folder, in the order of the command line. Within a folder the
            // library promises no order of the files.
            std::vector<Translator::ModelFiles> models;
            for (size_t i = 2; i < arguments.files.size(); ++i) {
              // The reference holds only until the next emplace_back, which may move the entries.
              auto& files = models.emplace_back();
              for (const auto& it : std::filesystem::directory_iterator(arguments.files[i]))
                files.push_back(it.path());
            }
            return models;
          },
      .target = arguments.files[1],
      .temporary = std::filesystem::temp_directory_path()};
  for (size_t i = 0; i < language_count; ++i)
    if (code_of(static_cast<Language>(i)) == arguments.option("--to", "de"))
      options.to = static_cast<Language>(i);
  // The page count comes from the opened document, so the file has to be opened before the options
  // are complete.
  options.pages = content::every_page(file.document.pages->size());
  const auto report = translate_document(file.engine, file.id(), options, {});
  if (!report) stop(report.error().reason);
  fmt::print("{} pages, {} texts, {} of them smaller, {} left\n", report->pages, report->replaced,
             report->set_smaller, report->left);
  return 0;
}

constexpr Command commands[] = {
    {"translate", "FILE OUT MODEL_FOLDER... [--to de]", 3, translate, 1},
};

}  // namespace

std::span<const Command> translation_commands() {
  return commands;
}

}  // namespace pdf_editor::probe
