#include "shell/fatal_file.h"

#include <execinfo.h>
#include <fcntl.h>
#include <fmt/format.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <string>

#include "foundation/fatal.h"
#include "shell/folders.h"
#include "shell/identity.h"

/// The linker's name for where the program lies in memory.
extern "C" char __executable_start;

namespace shell {
namespace {

// Everything below may run inside a signal handler: no memory is allocated, nothing is locked.

char file_path[4096];
char first_line[128];

class Text {
 public:
  void add(const char* text) {
    while (*text && size_ < sizeof text_) text_[size_++] = *text++;
  }
  void add_number(uint64_t number, unsigned base) {
    char digits[24];
    size_t count = 0;
    do digits[count++] = "0123456789abcdef"[number % base];
    while (number /= base);
    while (count && size_ < sizeof text_) text_[size_++] = digits[--count];
  }
  std::span<uint8_t> bytes() { return {reinterpret_cast<uint8_t*>(text_), size_}; }
  void write_to(int file) const { (void)!::write(file, text_, size_); }

 private:
  char text_[4096];
  size_t size_ = 0;
};

void write_file(const char* message) {
  int file = ::open(file_path, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
  if (file < 0) return;

  void* frames[24];
  int count = backtrace(frames, std::size(frames));
  Text location;
  for (int i = 0; i < count; ++i) {
    if (i) location.add(" ");
    location.add_number(
        reinterpret_cast<uintptr_t>(frames[i]) - reinterpret_cast<uintptr_t>(&__executable_start),
        16);
  }
  scramble(location.bytes(), kPanicSeed);

  Text text;
  text.add(first_line);
  for (uint8_t byte : location.bytes()) {
    text.add_number(byte >> 4, 16);
    text.add_number(byte & 15, 16);
  }
  text.add("\n");
  text.add(message);
  text.add("\n");
  text.write_to(file);
  ::close(file);
}

std::atomic_flag written;

void on_signal(int signal) {
  if (!written.test_and_set()) {
    char message[] = "signal 00";
    message[7] += static_cast<char>(signal / 10);
    message[8] += static_cast<char>(signal % 10);
    write_file(message);
  }
  std::signal(signal, SIG_DFL);
  std::raise(signal);
}

void on_terminate() {
  std::string message = "an exception left a thread";
  if (auto exception = std::current_exception()) {
    try {
      std::rethrow_exception(exception);
    } catch (const std::exception& known) {
      message = known.what();
    } catch (...) {
    }
  }
  foundation::fatal_message(message);
}

}  // namespace

void scramble(std::span<uint8_t> bytes, uint64_t seed) {
  uint64_t state = seed;
  for (uint8_t& byte : bytes) {
    state ^= state >> 12;
    state ^= state << 25;
    state ^= state >> 27;
    byte ^= static_cast<uint8_t>((state * 0x2545F4914F6CDD1D) >> 56);
  }
}

void install_fatal_file() {
  std::error_code error;
  std::filesystem::create_directories(app_data_dir(), error);
  std::string path = app_data_dir() / "last-panic.txt";
  if (path.size() >= sizeof file_path) return;
  std::memcpy(file_path, path.c_str(), path.size() + 1);
  std::string line = fmt::format("{} {}\n", app().version, getpid());
  std::strncpy(first_line, line.c_str(), sizeof first_line - 1);

  // The first call loads a library, which a signal handler must not do.
  void* frame;
  backtrace(&frame, 1);

  foundation::set_fatal_hook([](std::string_view message) {
    if (!written.test_and_set()) write_file(std::string(message).c_str());
  });
  std::set_terminate(on_terminate);

  // Overflowing the stack leaves no room for a handler on it.
  static std::array<char, 65536> stack;
  stack_t own{};
  own.ss_sp = stack.data();
  own.ss_size = stack.size();
  sigaltstack(&own, nullptr);
  struct sigaction action {};
  action.sa_handler = on_signal;
  action.sa_flags = SA_ONSTACK | SA_NODEFER;
  for (int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) sigaction(signal, &action, nullptr);
}

}  // namespace shell
