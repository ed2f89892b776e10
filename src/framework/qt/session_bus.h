#pragma once

#include <QDBusConnection>
#include <QDBusMessage>
#include <QObject>
#include <functional>
#include <optional>

namespace framework::qt {

/// The desktop's message bus. None where there is none: Qt would start one of its own.
std::optional<QDBusConnection> session_bus();

QDBusMessage bus_call(const char* service, const char* path, const char* interface,
                      const char* method, const QVariantList& arguments);

/// `done(reply)` later, on this thread; an error is a reply too. Nothing happens without a bus, or
/// when `owner` is gone.
void call_later(const QDBusMessage& call, QObject& owner,
                std::function<void(const QDBusMessage&)> done);

/// Hears one signal of another program.
class BusSignal : public QObject {
  Q_OBJECT

 public:
  BusSignal(const char* service, const char* path, const char* interface, const char* name,
            std::function<void(const QDBusMessage&)> f);

 private Q_SLOTS:
  void receive(const QDBusMessage& message) { f_(message); }

 private:
  std::function<void(const QDBusMessage&)> f_;
};

}  // namespace framework::qt
