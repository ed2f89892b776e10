/*
 * Goes through a content stream token by token and blanks comments and undrawn strings that
 * contain the given words. Strings are gathered until their operator comes, since only that tells
 * whether they are drawn. Everything is overwritten at its old length, so the positions of the
 * tokens already read stay right.
 */
#include "pdf_engine/redaction/asides.h"

#include <algorithm>

#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/walk/lexer.h"

namespace pdf_editor::redact {
namespace {

using content::lexer::Token;

class Clearer {
 public:
  Clearer(std::string& content, const Words& words) : content_(content), words_(words) {}

  bool run() {
    Token token;
    size_t position = 0;
    uint64_t behind = 0;  // the last word
    while (position < content_.size()) {
      if (!content::lexer::next_token(content_, position, token)) {
        // The end of the last token stays where it was, so a byte that cannot be read still counts
        // as part of the gap.
        ++position;
        continue;
      }
      comment(behind, token.span.start);
      behind = token.span.end;
      if (token.kind == Token::Kind::String) texts_.push_back(token);
      if (token.kind != Token::Kind::Operator) continue;
      // The strings of "(Miller) Tj" are drawn and left alone here; those before any other
      // operator are checked.
      if (token.text != "Tj" && token.text != "TJ" && token.text != "'" && token.text != "\"")
        for (const Token& text : texts_) clear(text);
      texts_.clear();
    }
    // A comment may follow the last token.
    comment(behind, content_.size());
    return has_changed_;
  }

 private:
  bool has_words(std::string text) const { return words_.take_out_of(text); }

  void comment(uint64_t start, uint64_t end) {
    const std::string_view between = std::string_view(content_).substr(start, end - start);
    if (between.find('%') == between.npos || !has_words(std::string(between))) return;
    // The whole gap goes, with its line ends; blanks still part the tokens around it.
    std::fill(content_.begin() + static_cast<ptrdiff_t>(start),
              content_.begin() + static_cast<ptrdiff_t>(end), ' ');
    has_changed_ = true;
  }
  void clear(const Token& text) {
    if (!has_words(pdf::decode_text_string(text.text))) return;
    // The entire string is emptied, not just the word: "(Miller)" becomes "()" and six blanks.
    // This also works for strings written in hexadecimal.
    content_.replace(text.span.start, text.span.size(), text.span.size(), ' ');
    content_.replace(text.span.start, 2, "()");
    has_changed_ = true;
  }

  std::string& content_;
  const Words& words_;
  std::vector<Token> texts_;  ///< since the last operator
  bool has_changed_ = false;
};

}  // namespace

std::set<size_t> clear_asides(text_edit::PageText& text, const Words& words) {
  std::set<size_t> changed;
  for (size_t i = 0; i < text.streams.size(); ++i)
    if (!words.empty() && Clearer(text.streams[i].content, words).run()) changed.insert(i);
  return changed;
}

}  // namespace pdf_editor::redact
