#pragma once

#include <string>

namespace platform {

/// Lets the desktop open files of a type ("application/pdf") with the program that a desktop file
/// ("app.kelvo.pdf.desktop") stands for. False if the desktop did not take it. It waits for other
/// programs: not on the UI thread.
bool make_default_app(const std::string& desktop_file, const std::string& mime_type);

/// The desktop file of whatever opens a type; "x-scheme-handler/mailto" stands for mail addresses,
/// "inode/directory" for folders. Empty if the desktop names none.
std::string default_app(const std::string& mime_type);

}  // namespace platform
