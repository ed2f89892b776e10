#pragma once

#include <cstdint>
#include <string>

namespace shell::ml {

/// Why a model cannot be had or used.
struct Error {
  enum class Kind : uint8_t {
    Manifest,            ///< text: what is wrong with the list
    NotInstalled,        ///< text: the model's id
    NotForThisComputer,  ///< text: the model's id
    Download,            ///< text: why
    Refused,             ///< text: what the server answered
    Damaged,             ///< text: the file's name
    Io,                  ///< text: what the system says
    Cancelled,
    Model,        ///< text: why it could not run
    Input,        ///< text: what is wrong with what it was given
    Unavailable,  ///< text: why not here
  };

  Kind kind;
  std::string text = {};

  /// A fragment in lower case, without a full stop.
  std::string message() const;
  friend bool operator==(const Error& a, Kind kind) { return a.kind == kind; }
};

}  // namespace shell::ml
