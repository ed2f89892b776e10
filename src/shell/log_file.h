#pragma once

namespace shell {

/// From now on the log also goes to "logs/app.log" in the data folder; a file above 1 MiB becomes
/// "app.1.log" first. The environment variable PDF_EDITOR_LOG sets what is kept: error, warn, info,
/// debug or trace.
void start_log_file();

}  // namespace shell
