#pragma once

#include "pdf_editor/viewer/pdf_viewer.h"
#include "pdf_engine/signatures/read_signatures.h"

namespace pdf_editor::sign {

/// The signatures of the document's file, each with its verdict.
class SignatureList : public framework::View {
 public:
  explicit SignatureList(framework::Entity<viewer::PdfViewer> viewer);

  /// Null while they are being checked.
  const document::Document::Signatures& reports() const;
  /// The icon of the worst verdict, in its colour.
  framework::Element worst_icon() const;

  framework::Element render(framework::Window& window) override;

 private:
  framework::Element entry(const SignatureReport& report, size_t index) const;

  framework::Entity<viewer::PdfViewer> viewer_;
};

}  // namespace pdf_editor::sign
