#pragma once

#include <memory>
#include <string>
#include <vector>

namespace pdf_editor::redact {

/// What counts beside the letters.
struct WordRules {
  bool whole_words = false;  ///< no other letter stands beside them
  bool match_case = false;
};

/// Words that have to go from texts that repeat what pages say. Ligatures, and vowels that Arabic
/// and Hebrew may leave out, count for nothing, case neither unless the rules say so, and a blank
/// stands for any white space.
class Words {
 public:
  explicit Words(const std::vector<std::string>& words, WordRules rules = {});

  bool empty() const;
  struct Range {
    size_t start, end;
  };
  /// Where they stand in a text, by characters.
  std::vector<Range> find(const std::u32string& text) const;
  /// True when there was something to take out. Addresses and marked-up texts that write the words
  /// in their own way, "M%C3%BCller" or "M<b>&#252;</b>ller", go as a whole.
  bool take_out_of(std::string& utf8) const;

 private:
  struct Word;
  std::shared_ptr<const std::vector<Word>> words_;  // the longest first
  WordRules rules_;
  bool has_right_to_left_ = false;
};

}  // namespace pdf_editor::redact
