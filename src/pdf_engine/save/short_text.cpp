/*
 * Builds the shortest text of a parsed PDF value by walking it recursively and appending tokens to
 * one string. Containers and strings are written here, and the remaining values go through
 * `write::write_value`. The entry changes apply to the outermost dictionary only, since nested
 * ones are written with an empty list. Blanks are put in by `add` alone, which looks at the end of
 * what is already there, so tokens must arrive in their final order.
 */
#include "pdf_engine/save/short_text.h"

#include <algorithm>

#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::pdf::save {
namespace {

/// "(...)" with the escapes that it needs; brackets that match need none. This is never longer than
/// "<...>".
std::string literal_string(std::string_view bytes) {
  int open = 0;
  const bool matches = std::ranges::all_of(bytes,
                                           [&](char byte) {
                                             // The count may not fall below zero: ")(" has as many
                                             // of each but does not match, so both get a
                                             // backslash, while "(a)" stays as it is.
                                             open += (byte == '(') - (byte == ')');
                                             return open >= 0;
                                           }) &&
                       open == 0;
  std::string text = "(";
  for (const char byte : bytes) {
    // A reader takes a bare carriage return inside "(...)" for a line feed, so it has to be
    // escaped.
    if (byte == '\r') {
      text += "\\r";
      continue;
    }
    if (byte == '\\' || (!matches && (byte == '(' || byte == ')'))) text += '\\';
    text += byte;
  }
  return text + ")";
}

class Writer {
 public:
  void write(const Object& value, int depth = 0) {
    if (const std::vector<Spanned>* elements = value.array();
        elements && depth < parse::max_depth) {
      add("[");
      for (const Spanned& element : *elements) write(element.value, depth + 1);
      add("]");
    } else if (const Dictionary* dictionary = value.dictionary();
               dictionary && depth < parse::max_depth) {
      write(*dictionary, {}, depth);
    } else if (const std::string* string = value.string()) {
      add(literal_string(*string));
    } else {
      add(write::write_value(value, depth));
    }
  }

  void write(const Dictionary& dictionary, const std::vector<edit::EntryEdit>& changes, int depth) {
    add("<<");
    for (const DictEntry& entry : dictionary.entries) {
      // Changed entries are left out here and follow behind the others; a change without a value
      // thus removes its entry.
      if (std::ranges::find(changes, entry.key, &edit::EntryEdit::key) != changes.end()) continue;
      add("/" + entry.key);
      write(entry.value, depth + 1);
    }
    for (const edit::EntryEdit& change : changes) {
      if (!change.value) continue;
      add("/" + std::string(change.key));
      add(*change.value);
    }
    add(">>");
  }

  std::string take() && { return std::move(text_); }

 private:
  void add(std::string_view token) {
    // Behind an empty name, a blank shows that it ends.
    const bool open = !text_.empty() && (!parse::is_delimiter(text_.back()) || text_.back() == '/');
    // "/Length" and "12" need a blank between them, "/Type" and "/Page" do not. The token must not
    // be empty.
    if (open && !parse::is_delimiter(token.front())) text_ += ' ';
    text_ += token;
  }

  std::string text_;
};

}  // namespace

std::string short_text(const Object& value, const std::vector<edit::EntryEdit>& changes) {
  Writer writer;
  if (const Dictionary* dictionary = value.dictionary())
    writer.write(*dictionary, changes, 0);
  else
    writer.write(value);
  return std::move(writer).take();
}

}  // namespace pdf_editor::pdf::save
