#pragma once

#include <unordered_map>

#include "pdf_engine/translation/language.h"
#include "pdf_engine/translation/marian_model.h"

namespace pdf_editor::translation {

/// Translates texts of any length, through one model or through two with English between them. It
/// remembers what it has translated. Stays on one thread.
class Translator {
 public:
  using ModelFiles = std::vector<std::filesystem::path>;
  /// `models`: the files of each, in the order of use.
  static Result<Translator, Failure> load(const std::vector<ModelFiles>& models, Language to);

  /// One for each text. Line feeds and the blanks between sentences stay.
  Result<std::vector<std::string>, Failure> translate(const std::vector<std::string>& texts,
                                                      const JobControl& job = {});

 private:
  explicit Translator(Language to) : to_(to) {}

  std::vector<MarianModel> models_;
  Language to_;
  std::unordered_map<std::string, std::string> known_;
};

}  // namespace pdf_editor::translation
