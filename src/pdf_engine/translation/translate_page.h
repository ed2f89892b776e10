#pragma once

#include <map>

#include "pdf_engine/engine/engine.h"
#include "pdf_engine/translation/page_texts.h"
#include "pdf_engine/translation/translator.h"

namespace pdf_editor::translation {

struct PageReport {
  size_t replaced = 0;     ///< texts that now stand there in the other language
  size_t set_smaller = 0;  ///< of these
  size_t left = 0;         ///< for which no room was found
};

/// Translates the texts of pages in their places. What lies around them stays as it is.
class PageTranslation {
 public:
  PageTranslation(const engine::Engine& engine, engine::DocumentId document, Translator& translator)
      : engine_(engine), document_(document), translator_(translator) {}

  Result<PageReport, Failure> run(uint32_t position, const JobControl& job);

 private:
  struct Pending;
  struct Found;
  struct Placed;
  Result<std::vector<Pending>, Failure> read_page(const JobControl& job);
  Result<std::vector<Pending>, Failure> place(std::vector<Pending> texts, const JobControl& job);
  void fit_all(PageTexts& page, std::vector<Found>& texts);
  Result<size_t, Failure> apply(std::span<const Placed> texts, const JobControl& job);
  Result<engine::PageKey, Failure> page_key() const;

  const engine::Engine engine_;
  const engine::DocumentId document_;
  Translator& translator_;
  PageTexts::Known known_;
  std::map<int, double> scales_;  ///< by the size of letters, see `fit_all`
  uint32_t position_ = 0;
  PageReport report_;
};

}  // namespace pdf_editor::translation
