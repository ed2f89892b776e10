#include "shell/instance.h"

#include <poll.h>
#include <sys/inotify.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <fstream>
#include <thread>

#include "foundation/hash.h"
#include "foundation/json.h"
#include "foundation/log.h"
#include "foundation/random.h"
#include "platform/folders.h"
#include "platform/read_file.h"
#include "shell/file_links.h"
#include "shell/folders.h"

namespace shell {
namespace {

namespace fs = std::filesystem;
using foundation::Json;

fs::path inbox_dir() {
  return app_data_dir() / "inbox";
}

fs::path lock_file() {
  return app_data_dir() / "instance.lock";
}

std::string activation_token() {
  for (const char* name : {"XDG_ACTIVATION_TOKEN", "DESKTOP_STARTUP_ID"})
    if (const char* token = std::getenv(name); token && *token) return token;
  return {};
}

/// True when the running program took the files. When it ends instead, `lock` is this one's.
bool hand_over(const std::vector<fs::path>& files, std::optional<platform::FileLock>& lock) {
  std::array<uint8_t, 8> random;
  foundation::fill_random(random);
  std::string name = foundation::to_hex(random);

  Json list = Json::array();
  for (const fs::path& file : files) {
    std::error_code error;
    fs::path absolute = fs::absolute(file, error);
    list.push_back(path_text(error ? file : absolute));
  }

  fs::path part = inbox_dir() / (name + ".part");
  fs::path message = inbox_dir() / (name + ".json");
  fs::path token = inbox_dir() / (name + ".token");
  std::error_code error;
  // The token first: once the message has its name, the other side may read both.
  if (std::string text = activation_token(); !text.empty()) std::ofstream(token) << text;
  if (!(std::ofstream(part) << foundation::write_json(list)).flush()) {
    fs::remove(part, error);
    fs::remove(token, error);
    return false;
  }
  fs::rename(part, message, error);
  if (error) return false;

  auto deadline = foundation::monotonic_now() + 3s;
  while (foundation::monotonic_now() < deadline) {
    if (!fs::exists(message, error)) return true;
    if (auto freed = platform::FileLock::try_take(lock_file()); freed && *freed) {
      lock = std::move(*freed);
      break;
    }
    std::this_thread::sleep_for(20ms);
  }
  // Whoever deletes the message acts on it.
  bool taken = !fs::remove(message, error);
  fs::remove(token, error);
  return taken && !lock;
}

std::optional<HandedOver> take_message(const fs::path& path) {
  std::string text = platform::read_file(path).value_or("");
  fs::path token_path = fs::path(path).replace_extension(".token");
  HandedOver message{.activation_token = platform::read_file(token_path).value_or("")};
  std::error_code error;
  fs::remove(token_path, error);
  if (!fs::remove(path, error)) return std::nullopt;
  auto list = foundation::parse_json(text);
  if (!list || !list->is_array()) return std::nullopt;
  for (const Json& file : *list) {
    if (!file.is_string()) return std::nullopt;
    message.files.push_back(path_of_text(file.get_ref<const std::string&>()));
  }
  return message;
}

void take_messages(const Sender<HandedOver>& sender) {
  std::vector<std::pair<fs::file_time_type, fs::path>> waiting;
  std::error_code error;
  for (const auto& entry : fs::directory_iterator(inbox_dir(), error))
    if (entry.path().extension() == ".json")
      waiting.emplace_back(entry.last_write_time(error), entry.path());
  std::ranges::sort(waiting);
  for (const auto& [time, path] : waiting)
    if (auto message = take_message(path)) sender.send(std::move(*message));
}

void watch_inbox(const Sender<HandedOver>& sender) {
  int watch = inotify_init1(IN_CLOEXEC);
  bool is_told = watch >= 0 && inotify_add_watch(watch, inbox_dir().c_str(), IN_MOVED_TO) >= 0;
  while (!sender.is_closed()) {
    take_messages(sender);
    if (is_told) {
      alignas(inotify_event) char events[4096];
      if (::read(watch, events, sizeof events) > 0) continue;
      is_told = false;
    }
    std::this_thread::sleep_for(300ms);
  }
}

}  // namespace

bool Instance::is_running() {
  const auto lock = platform::FileLock::try_take(lock_file());
  return lock && !*lock;
}

std::optional<Instance> Instance::claim(const std::vector<fs::path>& files) {
  Instance instance;
  std::error_code error;
  if (!platform::make_private_folder(app_data_dir())) return instance;
  fs::create_directories(inbox_dir(), error);
  if (error) return instance;
  auto lock = platform::FileLock::try_take(lock_file());
  if (!lock) {
    log_warn("shell::instance", "{}", lock.error().message());
    return instance;
  }
  if (*lock)
    instance.lock_ = std::move(*lock);
  else if (hand_over(files, instance.lock_))
    return std::nullopt;
  return instance;
}

Receiver<HandedOver> Instance::listen() {
  auto [sender, receiver] = channel<HandedOver>();
  if (lock_) std::thread([sender = std::move(sender)] { watch_inbox(sender); }).detach();
  return receiver;
}

std::vector<fs::path> file_arguments(int argc, char** argv) {
  std::vector<fs::path> paths;
  for (int i = 1; i < argc; ++i) paths.push_back(path_of_text(argv[i]));
  return files_among(std::move(paths));
}

}  // namespace shell
