#include "framework/app.h"
#include "pdf_editor/document/document.h"
#include "pdf_engine/signatures/read_signatures.h"

namespace pdf_editor::document {

bool Document::is_signed() const {
  return state_.signed_file && !(signatures_ && signatures_->empty());
}

void Document::check_signatures() {
  checking_ = {};
  signatures_ = {};
  if (state_.signed_file && state_.path)
    checking_ = spawn(read_signatures(*state_.path));
  else
    signatures_ = std::make_shared<std::vector<sign::SignatureReport>>();
}

Task<void> Document::read_signatures(std::filesystem::path file) {
  const auto password = co_await engine_.password(engine_id());
  // Large files take a while.
  signatures_ = co_await framework::app().background(
      [file, password = password ? password->value_or("") : ""]() -> Signatures {
        const auto bytes = pdf::SourceBytes::read_file(file);
        return std::make_shared<std::vector<sign::SignatureReport>>(
            bytes ? sign::read_signatures(*bytes, password) : std::vector<sign::SignatureReport>());
      });
  notify();
}

}  // namespace pdf_editor::document
