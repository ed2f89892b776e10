#include "framework/qt/session_bus.h"

#include <QDBusPendingCallWatcher>
#include <QFileInfo>

namespace framework::qt {

std::optional<QDBusConnection> session_bus() {
  static const bool exists = [] {
    if (!qEnvironmentVariableIsEmpty("DBUS_SESSION_BUS_ADDRESS")) return true;
    QString folder = qEnvironmentVariable("XDG_RUNTIME_DIR");
    return !folder.isEmpty() && QFileInfo::exists(folder + "/bus");
  }();
  if (!exists) return std::nullopt;
  QDBusConnection bus = QDBusConnection::sessionBus();
  return bus.isConnected() ? std::optional(bus) : std::nullopt;
}

QDBusMessage bus_call(const char* service, const char* path, const char* interface,
                      const char* method, const QVariantList& arguments) {
  auto call = QDBusMessage::createMethodCall(service, path, interface, method);
  call.setArguments(arguments);
  return call;
}

void call_later(const QDBusMessage& call, QObject& owner,
                std::function<void(const QDBusMessage&)> done) {
  auto bus = session_bus();
  if (!bus) return;
  auto* watcher = new QDBusPendingCallWatcher(bus->asyncCall(call), &owner);
  QObject::connect(watcher, &QDBusPendingCallWatcher::finished, &owner,
                   [watcher, done = std::move(done)] {
                     done(watcher->reply());
                     watcher->deleteLater();
                   });
}

BusSignal::BusSignal(const char* service, const char* path, const char* interface, const char* name,
                     std::function<void(const QDBusMessage&)> f)
    : f_(std::move(f)) {
  if (auto bus = session_bus())
    bus->connect(service, path, interface, name, this, SLOT(receive(QDBusMessage)));
}

}  // namespace framework::qt
