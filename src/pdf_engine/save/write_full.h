#pragma once

#include <functional>
#include <optional>

#include "foundation/job_control.h"
#include "pdf_engine/save/pack_stream.h"
#include "pdf_engine/save/rewrite.h"

namespace pdf_editor::pdf::save {

/// Makes a smaller form of a stream, on any thread. Nothing: the stream is packed without loss.
using StreamWork = std::move_only_function<std::optional<NewStream>(const StoredStream&)>;

/// Asked for each stream, on the reader's thread: it reads there what the work needs. An empty
/// function when there is nothing to do but to pack.
using PlanStream = std::function<StreamWork(const FetchedObject& stream)>;

/// The same document in a smaller file: short texts, every stream packed anew, equal streams stored
/// once. Protected documents are refused. A document that had to be repaired may lose pages:
/// `rewrite` it first. The reports of `job` go up to 1.
Result<ByteChain, RewriteError> write_full(const Reader& reader, const PlanStream& plan = {},
                                           const JobControl& job = {});

}  // namespace pdf_editor::pdf::save
