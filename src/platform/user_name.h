#pragma once

#include <string>

namespace platform {

/// How the person at this computer is called: the full name of the account, else its short one.
/// Empty when the system does not know the account.
std::string user_name();

}  // namespace platform
