#pragma once

#include <optional>
#include <vector>

#include "pdf_editor/viewer/pdf_viewer.h"
#include "pdf_engine/signatures/read_signatures.h"

namespace pdf_editor::sign {

/// The signatures of the document's file, each with its verdict. It looks again after each save.
class SignatureList : public framework::View {
 public:
  explicit SignatureList(framework::Entity<viewer::PdfViewer> viewer);

  /// Nothing while they are checked for the first time.
  const std::optional<std::vector<SignatureReport>>& reports() const { return reports_; }
  /// The icon of the worst verdict, in its colour.
  framework::Element worst_icon() const;

  framework::Element render(framework::Window& window) override;

 private:
  Task<void> check();
  framework::Element entry(const SignatureReport& report, size_t index) const;

  framework::Entity<viewer::PdfViewer> viewer_;
  std::optional<std::vector<SignatureReport>> reports_;
  Task<void> checking_;
};

}  // namespace pdf_editor::sign
