#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "foundation/shared_string.h"
#include "framework/geometry.h"

// What a screen reader hears. An element that is given a role becomes a node of the tree; the
// platform asks for the tree only while somebody listens.

namespace framework {

enum class Role : uint8_t {
  None,
  Window,
  Group,
  Label,
  Heading,
  Button,
  Link,
  CheckBox,
  RadioButton,
  Switch,
  Slider,
  ProgressIndicator,
  TextField,
  TextArea,
  Image,
  List,
  ListItem,
  Menu,
  MenuBar,
  MenuItem,
  Tab,
  TabList,
  Toolbar,
  Dialog,
  Alert,
  Tooltip,
  ScrollBar,
  Document,
  TextRun,
};

enum class Toggled : uint8_t { Off, On, Mixed };

enum class AccessAction : uint8_t { Press, Focus, Increment, Decrement, SetValue, SetSelection };
struct AccessRequest {
  AccessAction action = AccessAction::Press;
  std::variant<std::monostate, std::string, double> value;
  size_t selection_start = 0, selection_end = 0;  ///< bytes
};

struct AccessNode {
  uint64_t id = 0;  ///< stays the same while the element does
  uint64_t parent = 0;
  Role role = Role::None;
  SharedString name;
  SharedString description;
  SharedString value;
  SharedString placeholder;
  std::optional<double> number, minimum, maximum, step;
  std::optional<Toggled> toggled;
  std::optional<bool> selected;
  std::optional<bool> expanded;
  std::optional<Axis> orientation;
  uint32_t position_in_set = 0, size_of_set = 0;  ///< from 1; 0 = not told
  bool disabled = false;
  bool modal = false;
  bool focusable = false;
  bool focused = false;  ///< an element may say so of itself: the current entry of a menu
  bool read_only = false;
  bool multiline = false;
  bool is_secret = false;  ///< a password
  Bounds bounds;           ///< in the window

  // Text that can be read character by character
  std::vector<uint8_t> character_lengths;  ///< bytes of each
  std::vector<float> character_positions;
  std::optional<std::pair<size_t, size_t>> selection;  ///< bytes: anchor and head

  std::vector<AccessAction> actions;
};

struct AccessTree {
  std::vector<AccessNode> nodes;  ///< parents before children, siblings in order
  uint64_t focused = 0;
};

}  // namespace framework
