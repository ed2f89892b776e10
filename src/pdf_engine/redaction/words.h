#pragma once

#include <string>
#include <vector>

namespace pdf_editor::redact {

/// Words that have to go from texts that repeat what pages say. Case and ligatures count for
/// nothing, and a blank stands for any white space.
class Words {
 public:
  explicit Words(const std::vector<std::string>& words);

  bool empty() const { return words_.empty(); }
  struct Range {
    size_t start, end;
  };
  /// Where they stand in a text, by characters.
  std::vector<Range> find(const std::u32string& text) const;
  /// True when there was something to take out.
  bool take_out_of(std::string& utf8) const;

 private:
  std::vector<std::u32string> words_;  // folded, the longest first
  bool has_right_to_left_ = false;
};

}  // namespace pdf_editor::redact
