#pragma once

#include <QApplication>

#include "framework/app.h"
#include "framework/qt/desktop_settings.h"
#include "framework/qt/notifications.h"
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

  Appearance appearance() const override { return settings_.appearance(); }
  bool reduced_motion() const override { return settings_.reduced_motion(); }
  bool hides_scrollbars() const override { return settings_.hides_scrollbars(); }
  Duration double_click_time() const override {
    return std::chrono::milliseconds(application_.doubleClickInterval());
  }
  void on_settings_changed(std::function<void()> f) override { settings_changed_ = std::move(f); }

  std::optional<ClipboardItem> read_clipboard() override;
  Task<std::optional<ClipboardItem>> fetch_clipboard() override;
  Task<std::string> fetch_selection() override;
  void write_selection(std::string text) override;
  void write_clipboard(ClipboardItem item) override;
  void open_address(const std::string& address) override;
  void reveal_file(const std::filesystem::path& path) override;
  void on_nothing_opens(std::function<void(const std::string&)> f) override {
    *nothing_opens_ = std::move(f);
  }
  void add_recent_document(const std::filesystem::path& path) override;
  void notify(const std::string& tag, const std::string& title, const std::string& body,
              std::function<void()> on_press) override {
    notifications_.show(tag, title, body, std::move(on_press));
  }
  void dismiss_notification(const std::string& tag) override { notifications_.dismiss(tag); }
  void set_activation_token(const std::string& token) override { *activation_token_ = token; }

 private:
  void open(const QUrl& url) const;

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
  std::shared_ptr<std::string> activation_token_ = std::make_shared<std::string>();
  std::shared_ptr<std::function<void(const std::string&)>> nothing_opens_ =
      std::make_shared<std::function<void(const std::string&)>>();
  std::function<void()> settings_changed_;
  DesktopSettings settings_;
  Notifications notifications_;
};

}  // namespace framework::qt
