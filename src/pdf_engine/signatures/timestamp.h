#pragma once

#include <string>
#include <string_view>

#include "certstore/sign_error.h"
#include "foundation/job_control.h"
#include "foundation/result.h"
#include "platform/secret.h"

namespace pdf_editor::sign {

using certstore::SignError;

/// An authority that proves when a signature was made (RFC 3161). It gets a hash, never a document.
struct TimestampServer {
  std::string address;
  /// Sent only when the server asks for a login, and only over https. Without a password, the one
  /// that was saved for this user and server serves.
  std::string user;
  Secret password;

  bool login_accepted = false;  ///< set once the server took it
};

/// The token for a signature's value, checked. Blocks while the server answers.
Result<std::string, SignError> timestamp_signature(std::string_view signature,
                                                   TimestampServer& server, const JobControl& job);

/// Keeps a password that was typed and accepted. False when nothing was saved.
bool save_timestamp_password(const TimestampServer& server);
bool forget_timestamp_password(const std::string& user, const std::string& address);

}  // namespace pdf_editor::sign
