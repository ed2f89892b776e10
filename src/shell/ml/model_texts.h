#pragma once

#include <string_view>

#include "foundation/shared_string.h"

// What models are called, in the present language.

namespace shell::ml {

SharedString model_name(std::string_view id);      ///< "Document assistant"
SharedString model_about(std::string_view id);     ///< a sentence on what it does
SharedString model_question(std::string_view id);  ///< "Download the document assistant?"

/// "Hungarian", as in the middle of a sentence; the language of "hu".
SharedString language_name(std::string_view code);
/// The same standing alone: "Anglais" for "anglais".
SharedString language_title(std::string_view code);

}  // namespace shell::ml
