#pragma once

#include <memory>
#include <string>
#include <vector>

namespace pdf_editor::redact {

/// Words that have to go from texts that repeat what pages say. Case, ligatures, and vowels that
/// Arabic and Hebrew may leave out, count for nothing, and a blank stands for any white space.
class Words {
 public:
  explicit Words(const std::vector<std::string>& words);

  bool empty() const;
  struct Range {
    size_t start, end;
  };
  /// Where they stand in a text, by characters.
  std::vector<Range> find(const std::u32string& text) const;
  /// True when there was something to take out.
  bool take_out_of(std::string& utf8) const;

 private:
  struct Word;
  std::shared_ptr<const std::vector<Word>> words_;  // the longest first
  bool has_right_to_left_ = false;
};

}  // namespace pdf_editor::redact
