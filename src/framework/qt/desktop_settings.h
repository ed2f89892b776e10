#pragma once

#include <QDBusPendingCall>
#include <QVariantMap>

#include "framework/qt/session_bus.h"
#include "framework/window_options.h"

namespace framework::qt {

/// What the user chose for all programs. It comes from the settings portal, which GNOME, KDE and
/// others answer; without one, from GTK's settings file and Qt's colours.
class DesktopSettings final : public QObject {
 public:
  explicit DesktopSettings(std::function<void()> changed);
  /// Waits a moment for the portal, so that the first window appears in the right colours.
  void wait_briefly();

  Appearance appearance() const;
  bool reduced_motion() const;
  bool hides_scrollbars() const;

 private:
  struct Values {
    Appearance appearance = Appearance::Light;
    bool reduced_motion = false;
    bool hides_scrollbars = false;
    bool operator==(const Values&) const = default;
  };
  Values values() const;
  bool take_all(const QDBusMessage& reply);
  void tell_changes();
  void look_at_colors();
  bool eventFilter(QObject* object, QEvent* event) override;

  std::function<void()> changed_;
  QVariantMap portal_;            ///< "namespace key" -> value
  QVariantMap gtk_;               ///< of settings.ini
  bool has_dark_colors_ = false;  ///< Qt, as the desktop wants it
  Values told_;
  std::optional<QDBusPendingCall> first_;
  std::optional<BusSignal> signal_;
};

}  // namespace framework::qt
