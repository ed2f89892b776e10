#pragma once

#include <array>
#include <map>
#include <memory>
#include <pugixml.hpp>

#include "pdf_engine/conversion/document.h"

// Styles and lists of Word documents. Elements are known by their local names: prefixes differ.

namespace pdf_editor::convert::word {

std::string_view local_name(const char* name);
pugi::xml_node child(pugi::xml_node node, std::string_view name);
/// The attribute "val" of a child; null when there is none.
const char* child_value(pugi::xml_node node, std::string_view name);
const char* attribute(pugi::xml_node node, std::string_view name);
/// Every element below, in the order of the document.
void each_element(pugi::xml_node node, const std::function<void(pugi::xml_node)>& use);

/// What nobody has set stays open.
struct RunProps {
  std::optional<float> size;
  std::optional<bool> bold, italic, underline, strike, mono, hidden, capitals;
  std::optional<Height> height;
  /// What is open here comes from there.
  RunProps over(const RunProps& base) const;
};
std::optional<bool> on_off(pugi::xml_node element);
RunProps read_run_properties(pugi::xml_node properties);
std::optional<Align> alignment_of(const char* text);
std::optional<uint8_t> small_number(const char* text);

struct Style {
  std::string name, based_on;
  std::optional<std::string> list;
  uint8_t list_level = 0;
  RunProps run;
  std::optional<uint8_t> outline_level;
  std::optional<Align> align;
  std::optional<bool> begins_page;
};

class Styles {
 public:
  void read(pugi::xml_node part);
  /// The style and those that it is based on, the nearest first.
  std::vector<const Style*> chain(const char* id) const;
  RunProps run_properties(const char* id, const RunProps& base) const;
  const RunProps& defaults() const { return defaults_; }

 private:
  std::map<std::string, Style, std::less<>> styles_;
  RunProps defaults_;
};

class Numbering {
 public:
  void read(pugi::xml_node part);
  /// The marker of the next item; it counts.
  std::string marker(const std::string& list, uint8_t level);

 private:
  struct Level {
    std::string format = "bullet", text;
    uint32_t start = 1;
  };
  using Definition = std::array<Level, 9>;
  std::map<std::string, std::shared_ptr<const Definition>> lists_;
  std::map<std::string, std::array<uint32_t, 9>> counters_;
};

}  // namespace pdf_editor::convert::word
