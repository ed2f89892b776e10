#pragma once

#include <QString>

namespace framework::qt {

/// Puts the file into `list`, the desktop's list of recent documents (recently-used.xbel), and
/// leaves the other programs' entries as they are. False if the list cannot be read or written.
bool add_recent_document(const QString& list, const QString& file, const QString& application,
                         const QString& command);

}  // namespace framework::qt
