#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "pdf_engine/pdf/source_bytes.h"

// The words of a content stream, each with the bytes that it was written with, so that a change can
// leave all others as they are.

namespace pdf_editor::content::lexer {

struct Token {
  enum class Kind : uint8_t {
    Number,
    Name,    ///< `text` has its bytes as written, without the slash; see pdf::decode_name
    String,  ///< `text` has the decoded bytes
    ArrayStart,
    ArrayEnd,
    DictStart,
    DictEnd,
    Operator,     ///< also true, false and null
    InlineImage,  ///< all of it, from "BI" to "EI"
  };
  Kind kind;
  pdf::Span span;
  double number = 0;
  std::string text = {};

  bool is_operator(std::string_view name) const { return kind == Kind::Operator && text == name; }
};

/// Reads the next word behind `position`, into the same token again and again. False at the end of
/// the content, and in front of what cannot be understood: a string without an end, a stray
/// bracket.
bool next_token(std::string_view content, size_t& position, Token& token);

/// A string that is not well-formed, as readers take it: what is no digit counts for nothing, and
/// without an end it goes on to that of the content.
bool next_broken_string(std::string_view content, size_t& position, Token& token);

/// All words; nothing when something cannot be understood.
std::optional<std::vector<Token>> tokenize(std::string_view content);

/// Some readers stop at an operator without its operands, or take all behind an array or a
/// dictionary without an end for a part of it.
bool stops_readers(std::string_view operation, std::span<const Token> operands);

}  // namespace pdf_editor::content::lexer
