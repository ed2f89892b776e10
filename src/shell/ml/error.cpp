/*
 * Puts an error into one line of words: the kind picks the phrase and the text fills in the
 * detail.
 */
#include "shell/ml/error.h"

namespace shell::ml {

std::string Error::message() const {
  switch (kind) {
    case Kind::Manifest:
      return "the model list is damaged: " + text;
    case Kind::NotInstalled:
      return "the model " + text + " is not downloaded";
    case Kind::NotForThisComputer:
      return "the model " + text + " is not made for this computer";
    case Kind::Download:
    case Kind::Refused:
      return "download: " + text;
    case Kind::Damaged:
      return "the model file " + text + " does not match its checksum";
    case Kind::Io:
      return "file: " + text;
    case Kind::Cancelled:
      return "cancelled";
    case Kind::Model:
      return "the model could not run: " + text;
    case Kind::Input:
      return "the input is not usable: " + text;
    case Kind::Unavailable:
      return "not available here: " + text;
  }
  // The switch has no default, so a compiler can point out a kind that was left out; only a value
  // outside the enumeration gets here.
  return {};
}

}  // namespace shell::ml
