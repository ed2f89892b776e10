#pragma once

#include <QApplication>

#include "framework/app.h"
#include "framework/qt/ui_executor.h"

namespace framework::qt {

class QtPlatform final : public Platform {
 public:
  explicit QtPlatform(const AppOptions& options);
  ~QtPlatform() override;

  void run(std::function<void()> launch) override;
  void stop() override;
  const std::shared_ptr<foundation::Executor>& executor() const override { return executor_; }

  std::unique_ptr<PlatformWindow> open_window(const WindowOptions& options,
                                              PlatformWindowClient& client) override;
  std::vector<DisplayInfo> displays() const override;

  Appearance appearance() const override;
  bool reduced_motion() const override;
  bool hides_scrollbars() const override;
  void on_settings_changed(std::function<void()> f) override;

  std::optional<ClipboardItem> read_clipboard() override;
  void write_clipboard(ClipboardItem item) override;
  bool open_address(const std::string& address) override;
  void reveal_file(const std::filesystem::path& path) override;
  void add_recent_document(const std::filesystem::path& path) override;
  void notify(const std::string& tag, const std::string& title, const std::string& body,
              std::function<void()> on_press) override;
  void dismiss_notification(const std::string& tag) override;

 private:
  /// Qt keeps pointers to its arguments.
  struct Arguments {
    std::vector<std::string> texts;
    std::vector<char*> pointers;
    int count = 0;
  };
  static Arguments arguments_for(const AppOptions& options);

  Arguments arguments_;
  QApplication application_;
  std::shared_ptr<foundation::Executor> executor_;
};

}  // namespace framework::qt
