#pragma once

#include <functional>
#include <map>
#include <string>

#include "framework/qt/session_bus.h"

namespace framework::qt {

/// Notifications of the desktop. Each has a tag of ours; a second one with the tag replaces the
/// first.
class Notifications final : public QObject {
 public:
  void show(const std::string& tag, const std::string& title, const std::string& body,
            std::function<void()> on_press);
  void dismiss(const std::string& tag);

 private:
  struct Shown {
    uint32_t id = 0;  ///< the desktop's; 0 until it has answered
    bool dismissed = false;
    std::function<void()> on_press;
  };
  void listen();
  std::map<std::string, Shown>::iterator find(uint32_t id);

  std::map<std::string, Shown> shown_;
  std::optional<BusSignal> pressed_, closed_;
};

}  // namespace framework::qt
