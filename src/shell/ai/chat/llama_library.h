#pragma once

#include <gguf.h>
#include <llama.h>

#include "foundation/result.h"
#include "platform/late_library.h"
#include "shell/ml/error.h"

// llama.cpp runs language models. It is loaded with the first question:
//
//   TRY(start_llama());
//   LLAMA_CALL(llama_model_free)(model);

namespace shell::ai::chat {

const platform::LateLibrary& llama_library();
#define LLAMA_CALL(name) llama_library().function<decltype(name)>(#name)

/// Loads the library with what fits this computer's processor. Later calls answer the same.
Result<void, ml::Error> start_llama();

/// Makes graphics cards known, if there are any that can be used.
bool start_graphics_cards();

inline ml::Error llama_failure(std::string reason) {
  return {ml::Error::Kind::Model, "llama.cpp: " + std::move(reason)};
}

}  // namespace shell::ai::chat
