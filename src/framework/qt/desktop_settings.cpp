#include "framework/qt/desktop_settings.h"

#include <QDBusArgument>
#include <QDBusVariant>
#include <QGuiApplication>
#include <QPalette>
#include <QSettings>
#include <QStandardPaths>

namespace framework::qt {
namespace {

constexpr const char* service = "org.freedesktop.portal.Desktop";
constexpr const char* path = "/org/freedesktop/portal/desktop";
constexpr const char* interface = "org.freedesktop.portal.Settings";
constexpr const char* appearance_group = "org.freedesktop.appearance";
constexpr const char* gnome_group = "org.gnome.desktop.interface";

QDBusMessage read_all() {
  return bus_call(service, path, interface, "ReadAll",
                  {QStringList{appearance_group, gnome_group}});
}

bool is_dark_theme(const QVariant& name) {
  return name.toString().endsWith("-dark", Qt::CaseInsensitive);
}

}  // namespace

DesktopSettings::DesktopSettings(std::function<void()> changed) : changed_(std::move(changed)) {
  QString file = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
                 "/gtk-3.0/settings.ini";
  QSettings gtk(file, QSettings::IniFormat);
  gtk.beginGroup("Settings");
  for (const QString& key : gtk.childKeys()) gtk_[key] = gtk.value(key);

  qApp->installEventFilter(this);
  if (auto bus = session_bus()) {
    constexpr int patience = 200;  // milliseconds
    first_ = bus->asyncCall(read_all(), patience);
    signal_.emplace(service, path, interface, "SettingChanged", [this](const QDBusMessage& m) {
      if (m.arguments().size() != 3) return;
      portal_[m.arguments()[0].toString() + ' ' + m.arguments()[1].toString()] =
          m.arguments()[2].value<QDBusVariant>().variant();
      tell_changes();
    });
  }
  look_at_colors();
  told_ = values();
}

void DesktopSettings::wait_briefly() {
  if (!first_) return;
  first_->waitForFinished();
  bool answered = take_all(first_->reply());
  first_.reset();
  told_ = values();
  if (answered) return;
  // Perhaps the portal is still starting.
  call_later(read_all(), *this, [this](const QDBusMessage& reply) {
    if (take_all(reply)) tell_changes();
  });
}

bool DesktopSettings::take_all(const QDBusMessage& reply) {
  if (reply.type() != QDBusMessage::ReplyMessage || reply.arguments().isEmpty()) return false;
  auto groups = qdbus_cast<QMap<QString, QVariantMap>>(reply.arguments()[0]);
  for (auto group = groups.begin(); group != groups.end(); ++group)
    for (auto value = group->begin(); value != group->end(); ++value)
      portal_[group.key() + ' ' + value.key()] = value.value();
  return true;
}

DesktopSettings::Values DesktopSettings::values() const {
  auto portal = [&](const char* group, const char* key) {
    return portal_.value(QString(group) + ' ' + key);
  };
  auto chosen = [](const QVariant& first, const QVariant& second, bool otherwise) {
    return first.isValid() ? first.toBool() : second.isValid() ? second.toBool() : otherwise;
  };

  Values values;
  uint scheme = portal(appearance_group, "color-scheme").toUInt();
  bool dark = scheme == 1;
  if (scheme == 0) {
    if (QVariant theme = portal(gnome_group, "gtk-theme"); theme.isValid())
      dark = is_dark_theme(theme);
    else
      dark = gtk_.value("gtk-application-prefer-dark-theme").toBool() ||
             is_dark_theme(gtk_.value("gtk-theme-name")) || has_dark_colors_;
  }
  values.appearance = dark ? Appearance::Dark : Appearance::Light;
  values.reduced_motion =
      portal(appearance_group, "reduced-motion").toUInt() == 1 ||
      !chosen(portal(gnome_group, "enable-animations"), gtk_.value("gtk-enable-animations"), true);
  values.hides_scrollbars =
      chosen(portal(gnome_group, "overlay-scrolling"), gtk_.value("gtk-overlay-scrolling"), false);
  return values;
}

Appearance DesktopSettings::appearance() const {
  return told_.appearance;
}
bool DesktopSettings::reduced_motion() const {
  return told_.reduced_motion;
}
bool DesktopSettings::hides_scrollbars() const {
  return told_.hides_scrollbars;
}

void DesktopSettings::tell_changes() {
  Values now = values();
  if (std::exchange(told_, now) != now) changed_();
}

/// Not while the program has given its dialogs other ones.
void DesktopSettings::look_at_colors() {
  if (!QCoreApplication::testAttribute(Qt::AA_SetPalette))
    has_dark_colors_ = QGuiApplication::palette().color(QPalette::Window).lightness() < 128;
}

bool DesktopSettings::eventFilter(QObject*, QEvent* event) {
  if (event->type() == QEvent::ApplicationPaletteChange) look_at_colors(), tell_changes();
  return false;
}

}  // namespace framework::qt
