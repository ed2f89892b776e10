/*
 * Shows and closes desktop notifications over the session bus, keeping for each tag the desktop's
 * id and the callback for a press. show() records the entry and sends the request; the id arrives
 * later in the reply, and the signals for a press or a close find the entry by it. A dismissal
 * that comes before the id is remembered and carried out by the reply.
 */
#include "framework/qt/notifications.h"

#include <QGuiApplication>
#include <QWindow>
#include <algorithm>

namespace framework::qt {
namespace {

constexpr const char* service = "org.freedesktop.Notifications";
constexpr const char* path = "/org/freedesktop/Notifications";

QDBusMessage call(const char* method, const QVariantList& arguments) {
  return bus_call(service, path, service, method, arguments);
}

}  // namespace

std::map<std::string, Notifications::Shown>::iterator Notifications::find(uint32_t id) {
  return std::find_if(shown_.begin(), shown_.end(),
                      [&](const auto& entry) { return entry.second.id == id; });
}

void Notifications::listen() {
  if (pressed_) return;
  pressed_.emplace(service, path, service, "ActionInvoked", [this](const QDBusMessage& message) {
    auto shown = find(message.arguments().value(0).toUInt());
    if (shown == shown_.end()) return;
    // A copy, because the callback may dismiss its own notification and so destroy the stored
    // function while it runs.
    auto on_press = shown->second.on_press;
    if (on_press) on_press();
  });
  closed_.emplace(service, path, service, "NotificationClosed",
                  [this](const QDBusMessage& message) {
                    auto shown = find(message.arguments().value(0).toUInt());
                    if (shown != shown_.end()) shown_.erase(shown);
                  });
}

void Notifications::show(const std::string& tag, const std::string& title, const std::string& body,
                         std::function<void()> on_press) {
  // The taskbar points at the program, also where nobody shows notifications.
  for (QWindow* window : QGuiApplication::topLevelWindows())
    if (window->isVisible() && !window->transientParent()) window->alert(0);
  if (!session_bus()) return;
  listen();
  // An entry that the tag already has keeps its id, which is sent along below so that the desktop
  // replaces that notification; 0 asks for a new one.
  Shown& shown = shown_[tag];
  shown.on_press = std::move(on_press);
  shown.dismissed = false;

  // Most desktops read the body as markup; names of files must not act as such.
  QString text = QString::fromStdString(body).toHtmlEscaped();
  QVariantList arguments = {QGuiApplication::applicationName(),
                            shown.id,
                            QGuiApplication::desktopFileName(),
                            QString::fromStdString(title),
                            text,
                            QStringList{"default", ""},
                            QVariantMap{{"desktop-entry", QGuiApplication::desktopFileName()}},
                            -1};
  call_later(call("Notify", arguments), *this, [this, tag](const QDBusMessage& reply) {
    // Looked up anew: the entry may have gone while the call was under way.
    auto shown = shown_.find(tag);
    if (shown == shown_.end()) return;
    if (reply.type() != QDBusMessage::ReplyMessage) return void(shown_.erase(shown));
    shown->second.id = reply.arguments().value(0).toUInt();
    if (shown->second.dismissed) dismiss(tag);
  });
}

void Notifications::dismiss(const std::string& tag) {
  auto shown = shown_.find(tag);
  if (shown == shown_.end()) return;
  if (shown->second.id == 0) {
    shown->second.dismissed = true;
    return;
  }
  call_later(call("CloseNotification", {shown->second.id}), *this, [](const QDBusMessage&) {});
  // Gone without waiting for the desktop, whose NotificationClosed then finds no entry.
  shown_.erase(shown);
}

}  // namespace framework::qt
