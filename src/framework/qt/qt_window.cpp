#include "framework/qt/qt_window.h"

#include <QAccessible>
#include <QGuiApplication>

#include "framework/qt/dialogs.h"
#include "framework/qt/x11.h"

namespace framework::qt {
namespace {

Qt::CursorShape shape_of(Cursor cursor) {
  switch (cursor) {
    case Cursor::Arrow:
      return Qt::ArrowCursor;
    case Cursor::Text:
      return Qt::IBeamCursor;
    case Cursor::PointingHand:
      return Qt::PointingHandCursor;
    case Cursor::OpenHand:
      return Qt::OpenHandCursor;
    case Cursor::ClosedHand:
      return Qt::ClosedHandCursor;
    case Cursor::Crosshair:
      return Qt::CrossCursor;
    case Cursor::NotAllowed:
      return Qt::ForbiddenCursor;
    case Cursor::ResizeLeftRight:
      return Qt::SizeHorCursor;
    case Cursor::ResizeUpDown:
      return Qt::SizeVerCursor;
    case Cursor::ResizeUpLeftDownRight:
      return Qt::SizeFDiagCursor;
    case Cursor::ResizeUpRightDownLeft:
      return Qt::SizeBDiagCursor;
    case Cursor::Hidden:
      return Qt::BlankCursor;
  }
  return Qt::ArrowCursor;
}

}  // namespace

QtWindow::QtWindow(const WindowOptions& options, PlatformWindowClient& client,
                   std::shared_ptr<std::string> activation_token)
    : surface_(new Surface(options, client)),
      activation_token_(std::move(activation_token)),
      title_(options.title.str()) {}

QtWindow::~QtWindow() {
  surface_->dismiss();
}

void QtWindow::show_title() {
  surface_->setTitle(QString::fromStdString(edited_ ? "*" + title_ : title_));
}

void QtWindow::stay_above(PlatformWindow& other) {
  // Window managers are told of the other one only for dialogs.
  surface_->setFlags((surface_->flags() & ~Qt::WindowType_Mask) | Qt::Dialog);
  surface_->setTransientParent(static_cast<QtWindow&>(other).surface_);
}

void QtWindow::set_title(const std::string& title) {
  if (title == title_) return;
  title_ = title;
  show_title();
}

void QtWindow::set_edited(bool edited) {
  if (std::exchange(edited_, edited) != edited) show_title();
}

void QtWindow::activate() {
  if (surface_->windowStates() & Qt::WindowMinimized)
    surface_->setWindowStates(surface_->windowStates() & ~Qt::WindowMinimized);
  show();
  surface_->raise();
  std::string token = std::exchange(*activation_token_, {});
  if (!token.empty() && activate_with(*surface_, token)) return;
  // On Wayland, Qt takes the token from the environment and removes it there.
  if (!token.empty()) qputenv("XDG_ACTIVATION_TOKEN", token.c_str());
  surface_->requestActivate();
}

void QtWindow::minimize() {
  surface_->setWindowStates(surface_->windowStates() | Qt::WindowMinimized);
}

void QtWindow::set_cursor(Cursor cursor) {
  if (std::exchange(cursor_, cursor) != cursor) surface_->setCursor(shape_of(cursor));
}

bool QtWindow::is_accessibility_active() const {
  return QAccessible::isActive();
}

Task<std::optional<size_t>> QtWindow::prompt(PromptOptions options) {
  return show_prompt(*surface_, std::move(options));
}
Task<std::optional<std::vector<std::filesystem::path>>> QtWindow::open_dialog(
    OpenDialogOptions options) {
  return show_open_dialog(*surface_, std::move(options));
}
Task<std::optional<std::filesystem::path>> QtWindow::save_dialog(SaveDialogOptions options) {
  return show_save_dialog(*surface_, std::move(options));
}

}  // namespace framework::qt
