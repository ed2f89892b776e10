#include "framework/qt/qt_platform.h"

#include <xcb/xcb.h>

#include <QClipboard>
#include <QDesktopServices>
#include <QFileInfo>
#include <QIconEngine>
#include <QMimeData>
#include <QPainter>
#include <QScreen>
#include <QUrl>
#include <clocale>
#include <cstdlib>
#include <mutex>

#include "foundation/log.h"
#include "framework/image.h"
#include "framework/qt/placement.h"
#include "framework/qt/qt_window.h"
#include "framework/qt/recent_documents.h"
#include "framework/qt/x11.h"
#include "platform/default_app.h"
#include "platform/folders.h"
#include "platform/start_program.h"

namespace framework {

Result<std::unique_ptr<Platform>, std::string> make_desktop_platform(const AppOptions& options) {
  auto is_set = [](const char* name) {
    const char* value = std::getenv(name);
    return value && *value;
  };
  // Qt ends the program when it finds no display, so look first. The look stays open until Qt has
  // connected: an X server may start anew when its last client goes.
  std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> look(nullptr, &xcb_disconnect);
  if (!is_set("QT_QPA_PLATFORM") && !is_set("WAYLAND_DISPLAY")) {
    if (!is_set("DISPLAY")) return Err(std::string("there is no display: DISPLAY is not set"));
    look.reset(xcb_connect(nullptr, nullptr));
    if (xcb_connection_has_error(look.get()))
      return Err("the display " + std::string(std::getenv("DISPLAY")) + " does not answer");
  }
  return std::make_unique<qt::QtPlatform>(options);
}

}  // namespace framework

namespace framework::qt {
namespace {

/// The icon that the program carries, drawn for desktops that ask windows for theirs. The installed
/// one is the same, but Qt reads all about the desktop's icons before it finds it.
class OwnIcon : public QIconEngine {
 public:
  QPixmap pixmap(const QSize& size, QIcon::Mode, QIcon::State) override {
    const auto image =
        render_svg(load_asset("logo/logo.svg").value_or(""), size.width(), size.height());
    if (!image) return {};
    const QImage pixels((*image)->pixels().data(), size.width(), size.height(), 4 * size.width(),
                        QImage::Format_ARGB32);
    return QPixmap::fromImage(pixels.copy());
  }
  void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override {
    painter->drawPixmap(rect, pixmap(rect.size(), mode, state));
  }
  QList<QSize> availableSizes(QIcon::Mode, QIcon::State) override {
    QList<QSize> sizes;
    for (const int size : {16, 24, 32, 48, 64, 128}) sizes.append({size, size});
    return sizes;
  }
  QIconEngine* clone() const override { return new OwnIcon; }
};

}  // namespace

QtPlatform::Arguments QtPlatform::arguments_for(const AppOptions& options) {
  // The program's own arguments are not Qt's business. The name lets a desktop find our icon.
  Arguments arguments;
  arguments.texts = {options.argc > 0 ? options.argv[0] : "kelvo-pdf", "-name",
                     options.application_id};
  for (auto& text : arguments.texts) arguments.pointers.push_back(text.data());
  arguments.pointers.push_back(nullptr);
  arguments.count = static_cast<int>(arguments.texts.size());
  return arguments;
}

QtPlatform::QtPlatform(const AppOptions& options)
    : arguments_(arguments_for(options)),
      application_(arguments_.count, arguments_.pointers.data()),
      executor_(std::make_shared<UiExecutor>()),
      settings_([this] {
        if (settings_changed_) settings_changed_();
      }) {
  // Qt takes over the user's locale, with which the C library reads "1.5" as 1 in many countries.
  std::setlocale(LC_NUMERIC, "C");
  application_.setApplicationName(QString::fromStdString(options.name));
  application_.setDesktopFileName(QString::fromStdString(options.application_id));
  application_.setWindowIcon(QIcon(new OwnIcon));
  application_.setQuitOnLastWindowClosed(false);
  // Qt drops movements that wait while the program is busy. A stroke that was drawn meanwhile would
  // lose its curves, even all of it when the press waits, too.
  QCoreApplication::setAttribute(Qt::AA_CompressHighFrequencyEvents, false);
  AccessBridge::install();
}

QtPlatform::~QtPlatform() {
  static_cast<UiExecutor&>(*executor_).close();
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

void QtPlatform::run(std::function<void()> launch) {
  settings_.wait_briefly();
  executor_->post([launch = std::move(launch)] { launch(); });
  application_.exec();
}

void QtPlatform::stop() {
  application_.exit();
}

std::unique_ptr<PlatformWindow> QtPlatform::open_window(const WindowOptions& options,
                                                        PlatformWindowClient& client) {
  return std::make_unique<QtWindow>(options, client, activation_token_);
}

std::vector<DisplayInfo> QtPlatform::displays() const {
  std::vector<DisplayInfo> displays;
  for (const QScreen* screen : application_.screens())
    displays.push_back({SharedString(screen->name().toStdString()), to_bounds(screen->geometry()),
                        to_bounds(screen->availableGeometry()),
                        static_cast<float>(screen->devicePixelRatio()),
                        screen == application_.primaryScreen()});
  return displays;
}

std::optional<ClipboardItem> QtPlatform::read_clipboard() {
  const QMimeData* data = QGuiApplication::clipboard()->mimeData();
  if (!data) return std::nullopt;
  ClipboardItem item{data->text().toStdString(), data->html().toStdString(), {}};
  for (const QUrl& url : data->urls())
    if (url.isLocalFile()) item.files.emplace_back(url.toLocalFile().toStdString());
  if (item.text.empty() && item.html.empty() && item.files.empty()) return std::nullopt;
  return item;
}

// Over a slow connection, or from a program that hangs, it comes late or never. Wayland hands over
// a pipe, which can't hang for long.
constexpr Duration clipboard_patience = 30s;

Task<std::optional<ClipboardItem>> QtPlatform::fetch_clipboard() {
  using Item = std::optional<ClipboardItem>;
  if (QGuiApplication::platformName() != "xcb" || QGuiApplication::clipboard()->ownsClipboard())
    return Task<Item>::ready(read_clipboard());
  return lanes.run(Lane::Blocking, [](const JobControl& job) -> Item {
    auto text = qt::text_of_other_program(qt::Copied::Clipboard, clipboard_patience, job);
    if (!text || text->empty()) return std::nullopt;
    return ClipboardItem{.text = std::move(*text), .html = {}, .files = {}};
  });
}

Task<std::string> QtPlatform::fetch_selection() {
  // Without support Qt answers with what this program selected itself.
  const QClipboard* clipboard = QGuiApplication::clipboard();
  if (!clipboard->supportsSelection()) return Task<std::string>::ready(std::string());
  if (QGuiApplication::platformName() != "xcb" || clipboard->ownsSelection())
    return Task<std::string>::ready(clipboard->text(QClipboard::Selection).toStdString());
  return lanes.run(Lane::Blocking, [](const JobControl& job) {
    return qt::text_of_other_program(qt::Copied::Selection, clipboard_patience, job).value_or("");
  });
}

void QtPlatform::write_selection(std::string text) {
  QClipboard* clipboard = QGuiApplication::clipboard();
  if (clipboard->supportsSelection())
    clipboard->setText(QString::fromStdString(text), QClipboard::Selection);
}

void QtPlatform::write_clipboard(ClipboardItem item) {
  auto* data = new QMimeData;
  data->setText(QString::fromStdString(item.as_text()));
  if (!item.html.empty()) data->setHtml(QString::fromStdString(item.html));
  QList<QUrl> urls;
  for (const auto& file : item.files)
    urls += QUrl::fromLocalFile(QString::fromStdString(file.string()));
  if (!urls.isEmpty()) data->setUrls(urls);
  QGuiApplication::clipboard()->setMimeData(data);
}

/// Qt does not learn whether anything opened, so it is asked only where the desktop names a
/// program. Without one, others may still serve, such as $BROWSER.
void QtPlatform::open(const QUrl& url) const {
  lanes.post(Lane::Blocking, [url, executor = executor_, tell = nothing_opens_] {
    const std::string type =
        url.isLocalFile() ? "inode/directory" : "x-scheme-handler/" + url.scheme().toStdString();
    const bool is_known = !platform::default_app(type).empty();
    if (!is_known && platform::start_and_watch({"xdg-open", url.toEncoded().toStdString()}) == 0)
      return;
    executor->post([url, tell, is_known] {
      if (is_known && QDesktopServices::openUrl(url)) return;
      if (*tell) (*tell)((url.isLocalFile() ? url.toLocalFile() : url.toString()).toStdString());
    });
  });
}

void QtPlatform::open_address(const std::string& address) {
  QUrl url(QString::fromStdString(address), QUrl::StrictMode);
  static const QStringList allowed = {"http", "https", "mailto", "file"};
  if (url.isValid() && allowed.contains(url.scheme())) open(url);
}

void QtPlatform::reveal_file(const std::filesystem::path& path) {
  QUrl file = QUrl::fromLocalFile(QString::fromStdString(path.string()));
  auto open_folder = [this, folder = QUrl::fromLocalFile(QString::fromStdString(
                                path.parent_path().string()))] { open(folder); };
  if (!session_bus()) return open_folder();
  call_later(bus_call("org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                      "org.freedesktop.FileManager1", "ShowItems",
                      {QStringList{file.toString(QUrl::FullyEncoded)}, QString()}),
             settings_, [open_folder](const QDBusMessage& reply) {
               if (reply.type() != QDBusMessage::ReplyMessage) open_folder();
             });
}

void QtPlatform::add_recent_document(const std::filesystem::path& path) {
  QString list = QString::fromStdString(platform::data_folder() / "recently-used.xbel");
  lanes.post(
      Lane::Blocking,
      [list, file = QString::fromStdString(path.string()), name = application_.applicationName(),
       command = QFileInfo(QCoreApplication::applicationFilePath()).fileName()] {
        static std::mutex one_at_a_time;
        std::lock_guard lock(one_at_a_time);
        if (!qt::add_recent_document(list, file, name, command))
          log_warn("framework::qt", "could not add to {}", list.toStdString());
      });
}

}  // namespace framework::qt
