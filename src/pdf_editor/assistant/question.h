#pragma once

#include <cstdint>
#include <string>
#include <variant>

#include "foundation/result.h"
#include "pdf_editor/assistant/citations.h"
#include "shell/ml/error.h"

// What is asked about a document, and what comes back while it is being answered.

namespace pdf_editor::assistant {

struct Question {
  enum class Kind : uint8_t { Summary, KeyPoints, Own };
  Kind kind = Kind::Summary;
  std::string text = {};  ///< of the user's own
};

/// How far the work is.
struct Reading {
  float done = 0;  ///< 0 to 1
};
struct LoadingModel {};
struct ReadingPart {
  uint32_t first = 0, last = 0;  ///< pages
  size_t part = 0, parts = 1;    ///< counted from 1
};
struct CombiningNotes {};
struct Writing {};
using Progress = std::variant<Reading, LoadingModel, ReadingPart, CombiningNotes, Writing>;

struct Answer {
  std::string text;
  PageNumbers cited;
};

/// In this order: progress as often as there is some, the pages once, pieces of text, the end.
struct Pages {
  PageNumbers read;     ///< that have text
  PageNumbers skipped;  ///< that have none
};
struct TextPiece {
  std::string text;
};
using Outcome = Result<Answer, shell::ml::Error>;
using Event = std::variant<Progress, Pages, TextPiece, Outcome>;

/// The error of a document without any text.
inline constexpr const char* no_text = "no page has text";

}  // namespace pdf_editor::assistant
