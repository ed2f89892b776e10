#pragma once

#include "cardhelper/protocol.h"
#include "platform/secret.h"

namespace cardhelper {

Result<Tokens, Failure> list_tokens(const std::string& module);

/// Logs in, signs and logs out again.
Result<Signature, Failure> sign(const Sign& request, const Secret& pin);

}  // namespace cardhelper
