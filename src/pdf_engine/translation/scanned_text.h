#pragma once

#include <vector>

#include "pdf_engine/engine/engine.h"
#include "pdf_engine/translation/failure.h"

namespace pdf_editor::translation {

struct ScannedWord;

/// The recognised text of a page that is a picture. Nobody sees it there, so there is nothing to
/// put a translation in its place. This shows it while the page is translated, in the colour of
/// the ink. Afterwards translations lie on patches of paper, and everything else is as it was.
class ScannedText {
 public:
  /// Does nothing to other pages.
  static Result<ScannedText, Failure> show(const engine::Engine& engine,
                                           engine::DocumentId document, uint32_t position);
  Result<void, Failure> settle() const;

  ScannedText(ScannedText&&) noexcept;
  ~ScannedText();

 private:
  ScannedText(const engine::Engine& engine, engine::DocumentId document, uint32_t position);

  engine::Engine engine_;
  engine::DocumentId document_;
  uint32_t position_;
  std::vector<ScannedWord> words_;
};

}  // namespace pdf_editor::translation
