// kelvo-pdf [FILE...]
// kelvo-pdf --mcp                    serves an assistant that started it, without a window
// kelvo-pdf --quit-after-open FILE   opens the file, draws its first page and ends: a quick check
// kelvo-pdf --quit-after-start       ends after its first frame: measures the start

#include <fmt/format.h>
#include <malloc.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "framework/framework.h"
#include "pdf_editor/mcp/stdio.h"
#include "pdf_editor/workspace/app_hooks.h"
#include "pdf_engine/picture/picture.h"
#include "platform/temporary_folders.h"
#include "shell/identity.h"
#include "shell/run.h"

namespace {

using namespace framework;
using pdf_editor::workspace::AppHooks;
using pdf_editor::workspace::Workspace;
namespace engine = pdf_editor::engine;

Task<void> next_frame(WindowHandle window) {
  auto [sender, receiver] = oneshot<bool>();
  auto shared = std::make_shared<OneshotSender<bool>>(std::move(sender));
  window.update([&](Window& it) {
    it.on_next_frame([shared](Window&) { std::move(*shared).send(true); });
    it.refresh();
  });
  co_await receiver.receive();
}

/// Nothing if the first page was drawn, or what went wrong.
Task<std::string> open_and_draw(Entity<Workspace> workspace, WindowHandle window,
                                std::filesystem::path file) {
  auto opened = co_await workspace.update(
      [&](Workspace& it) { return it.open_file(file, Workspace::Protected::Refuse); });
  if (!opened) co_return opened.error().str();
  co_await next_frame(window);
  // The view has asked for its pictures by now; the engine gets to this one after them.
  engine::RenderRequest first{
      .page = 0u, .target_width = 100, .target_height = 100, .priority = engine::Priority::Idle};
  const auto& document = *opened;
  auto drawn = co_await document->engine().render_page(document->engine_id(), first);
  if (!drawn) co_return drawn.error().message();
  co_await next_frame(window);
  co_return std::string();
}

class QuickCheck final : public AppHooks {
 public:
  explicit QuickCheck(std::filesystem::path file) : file_(std::move(file)) {}
  bool has_failed() const { return has_failed_; }

  void open_main_window(shell::startup::StartState state,
                        std::vector<std::filesystem::path>) override {
    state.recent.clear();
    AppHooks::open_main_window(std::move(state), {});
    app().spawn(run(this, open_and_draw(workspace_.upgrade(), main_window(), file_))).detach();
  }

 private:
  static Task<void> run(QuickCheck* self, Task<std::string> check) {
    std::string failure = co_await std::move(check);
    self->has_failed_ = !failure.empty();
    if (self->has_failed_) fmt::print(stderr, "{}\n", failure);
    app().quit();
  }

  std::filesystem::path file_;
  bool has_failed_ = false;
};

class StartCheck final : public AppHooks {
 public:
  void open_main_window(shell::startup::StartState state,
                        std::vector<std::filesystem::path>) override {
    AppHooks::open_main_window(std::move(state), {});
    main_window().update([](Window& it) { it.on_next_frame([](Window&) { app().quit(); }); });
  }
};

/// What the window shows is read like what documents take in.
Result<ImagePtr, std::string> decode_picture(std::span<const uint8_t> file) {
  auto bitmap =
      pdf_editor::picture::decode({reinterpret_cast<const char*>(file.data()), file.size()});
  if (!bitmap) return Err(std::string("the picture cannot be read"));
  auto image = Image::create(static_cast<int>(bitmap->width), static_cast<int>(bitmap->height),
                             std::move(bitmap->bgra), bitmap->opaque);
  return image ? Result<ImagePtr, std::string>(image) : Err(std::string("the picture is empty"));
}

int start(int argc, char** argv) {
  // Memory comes from the system in steps of this size: a start needs some megabytes, and each step
  // holds up the threads that take part in it.
  mallopt(M_TOP_PAD, 1 << 20);
  set_image_decoder(decode_picture);
  static constexpr shell::AppIdentity identity{.version = KELVO_VERSION};
  shell::set_app(identity);
  if (argc > 1 && std::strcmp(argv[1], "--mcp") == 0)
    return pdf_editor::mcp::run_stdio(shell::server_identity());
  if (argc == 2 && std::strcmp(argv[1], "--quit-after-start") == 0)
    return shell::run(1, argv, std::make_shared<StartCheck>());  // the option names no file
  if (argc < 2 || std::strcmp(argv[1], "--quit-after-open") != 0) {
    lanes.post(Lane::Blocking, [] { platform::sweep_temporary_folders(shell::app().app_id); });
    return shell::run(argc, argv, std::make_shared<AppHooks>());
  }

  if (argc != 3) {
    fmt::print(stderr, "usage: kelvo-pdf --quit-after-open FILE\n");
    return 2;
  }
  auto check = std::make_shared<QuickCheck>(std::filesystem::absolute(argv[2]));
  int code = shell::run(argc, argv, check);
  return code == 0 && check->has_failed() ? 1 : code;
}

}  // namespace

int main(int argc, char** argv) {
  int code = start(argc, argv);
  // The engine and jobs that can't look whether they were stopped may still work: they must neither
  // keep the program nor lose their ground.
  std::fflush(nullptr);
  std::_Exit(code);
}
