#include "pdf_engine/signatures/read_signatures.h"

#include "framework/app.h"
#include "pdf_editor/document/document.h"

namespace pdf_editor::document {

void Document::check_signatures() {
  signatures_ = {};
  checking_ = {};
  if (state_.signed_file && state_.path) checking_ = spawn(read_signatures(*state_.path));
}

Task<void> Document::read_signatures(std::filesystem::path file) {
  auto password = co_await engine_.password(engine_id());
  if (!password) co_return;
  // Large files take a while.
  signatures_ = co_await framework::app().background([file, password]() -> Signatures {
    auto bytes = pdf::SourceBytes::read_file(file);
    if (!bytes) return {};
    return std::make_shared<std::vector<sign::SignatureReport>>(
        sign::read_signatures(*bytes, password->value_or("")));
  });
  notify();
}

}  // namespace pdf_editor::document
