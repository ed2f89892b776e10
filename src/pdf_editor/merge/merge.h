#pragma once

#include "foundation/texts.h"
#include "pdf_editor/tool/open_documents.h"
#include "pdf_engine/joining/merge_files.h"

namespace pdf_editor::merge {

struct Names {
  SharedString work = tr("merge.title");  ///< while it goes on
  SharedString document = tr("merge.name");
};

/// A new document with all pages of the files, one after another; nothing is saved. There must be a
/// file.
Task<Result<tool::DocumentPtr, engine::EngineError>> merged(std::vector<joining::FileToJoin> files,
                                                            framework::WindowHandle window,
                                                            Names names = {});

}  // namespace pdf_editor::merge
