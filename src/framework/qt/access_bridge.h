#pragma once

#include <QAccessible>
#include <QString>
#include <unordered_map>
#include <variant>
#include <vector>

#include "framework/accessibility.h"

namespace framework::qt {

class AccessElement;
class Surface;

/// Shows one window's elements to screen readers, through Qt's AT-SPI bridge. The framework is
/// asked for the tree only while somebody listens.
class AccessBridge {
 public:
  explicit AccessBridge(Surface& surface);
  ~AccessBridge();

  /// Makes Qt ask surfaces for their elements. Once, after the application was made.
  static void install();

  /// Reads the tree again and reports what differs.
  void update();
  /// The window was activated: says where the focus is.
  void tell_focus();

  struct Element {
    AccessNode node;
    uint64_t parent = 0;
    std::vector<uint64_t> children;
    std::vector<uint64_t> runs;  ///< of a text field: the pieces of its text, which are no children
    QString text;                ///< of text elements
    AccessElement* interface = nullptr;
    SharedString said;  ///< of a message: what has been read aloud
  };
  /// None once it is gone. Element 0 is the window.
  const Element* find(uint64_t id) const;
  QAccessibleInterface* interface_of(uint64_t id);
  QAccessibleInterface* focused();
  void request(uint64_t id, AccessAction action,
               std::variant<std::monostate, std::string, double> value = {});
  void select(uint64_t id, size_t start, size_t end);
  Surface& surface() { return surface_; }

 private:
  void report(uint64_t id, const Element& before, const Element& now);
  void forget(Element& element);
  /// Screen readers speak a message when it shows, not when it is created or changes.
  void say_when_it_rests(uint64_t id);

  Surface& surface_;
  std::unordered_map<uint64_t, Element> elements_;
  uint64_t focused_ = 0;
};

}  // namespace framework::qt
