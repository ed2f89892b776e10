/*
 * Loads llama.cpp while the program runs and prepares it once, on first use. Results live in
 * function-local statics, so concurrent first callers wait for one attempt and a failure is
 * remembered, not retried. `start_llama` comes before other calls into the library, graphics cards
 * included.
 */
#include "shell/ai/chat/llama_library.h"

#include <cstdlib>
#include <filesystem>

#include "foundation/trim.h"

namespace shell::ai::chat {

namespace {

/// The library's parts lie beside it.
std::filesystem::path library_folder() {
  Dl_info info;
  // The address of any function in the library leads to the file it was loaded from.
  const auto known = reinterpret_cast<void*>(LLAMA_CALL(llama_backend_init));
  if (!::dladdr(known, &info) || !info.dli_fname) return {};
  return std::filesystem::path(info.dli_fname).parent_path();
}

void write_log(ggml_log_level from, const char* text, void*) {
  using foundation::LogLevel;
  const LogLevel level = from == GGML_LOG_LEVEL_ERROR  ? LogLevel::Error
                         : from == GGML_LOG_LEVEL_WARN ? LogLevel::Warn
                         : from == GGML_LOG_LEVEL_INFO ? LogLevel::Debug
                                                       : LogLevel::Trace;
  const std::string_view line = foundation::trimmed(text);
  if (!line.empty() && foundation::log_enabled(level, "llama"))
    foundation::log_write(level, "llama", line);
}

Result<void, ml::Error> start() {
  if (!llama_library().is_there()) return Err(llama_failure("the library could not be loaded"));
  // Set first, so that messages from loading the parts reach our log too.
  LLAMA_CALL(llama_log_set)(write_log, nullptr);
  LLAMA_CALL(ggml_backend_load_all_from_path)(library_folder().c_str());
  LLAMA_CALL(llama_backend_init)();
  if (LLAMA_CALL(ggml_backend_dev_count)() == 0)
    return Err(llama_failure("nothing here can run it"));
  return {};
}

}  // namespace

const platform::LateLibrary& llama_library() {
  static const platform::LateLibrary llama("libllama.v0.9.0.so");
  return llama;
}

Result<void, ml::Error> start_llama() {
  static const auto started = start();
  return started;
}

bool start_graphics_cards() {
  static const bool started = [] {
    // Being set is enough; the value does not matter.
    if (std::getenv("GGML_DISABLE_VULKAN")) return false;
    // Without the system's library ours would not load.
    if (!platform::LateLibrary("libvulkan.so.1").is_there()) return false;
    // Kept in a folder of its own, which `start` does not pass to the loader.
    const auto library = library_folder() / "graphics" / "libggml-vulkan.so";
    return LLAMA_CALL(ggml_backend_load)(library.c_str()) != nullptr;
  }();
  return started;
}

}  // namespace shell::ai::chat
