#pragma once

#include <functional>

#include "pdf_engine/translation/translate_page.h"

namespace pdf_editor::translation {

struct Options {
  std::vector<uint32_t> pages;  ///< their places in the document
  Language to = Language::English;
  /// Finds the files of the models, in the order of use; it may take a while.
  std::function<Result<std::vector<Translator::ModelFiles>, Failure>(const JobControl&)> models;
  std::filesystem::path target;
  std::filesystem::path temporary;  ///< a private folder
};

struct Report : PageReport {
  size_t pages = 0;
};

/// Saves a translated copy of an open document, which stays as it is. The target is written at the
/// end, whole, and only if something was translated. Blocks; progress begins once the models are
/// loaded.
Result<Report, Failure> translate_document(const engine::Engine& engine,
                                           engine::DocumentId document, const Options& options,
                                           const JobControl& job);

}  // namespace pdf_editor::translation
