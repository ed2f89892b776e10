#pragma once

#include "pdf_editor/viewer/sample.h"

namespace pdf_editor::viewer {

/// The shown document as one whose owner forbids something. Nobody gives the password.
inline framework::Entity<document::Document> locked_copy(const OpenViewer& open,
                                                         security::ProtectionRequest protection) {
  const auto file = std::filesystem::path(testing::TempDir()) /
                    fmt::format("locked-{}.pdf", open.document->engine_id());
  protection.owner_password = "owner";
  EXPECT_TRUE(
      open.engine.protect(open.document->engine_id(), {.protection = protection, .target = file})
          .wait());
  auto locked = framework::make_entity<document::Document>(
      open.engine, *open.engine.open_document(file).wait(), "");
  std::filesystem::remove(file);
  return locked;
}

}  // namespace pdf_editor::viewer
