#pragma once

#include "shell/ml/model_files.h"

namespace shell::ml {

/// Removes what no program uses any more: versions of our models that no list names, lists that
/// were not renewed for 120 days, transfers that nobody went on with for a day. Each program keeps
/// its list in ".catalogues". Blocks; problems are passed over.
void tidy_models_folder(const Path& models, std::string_view app_id, const Manifest& manifest);

}  // namespace shell::ml
