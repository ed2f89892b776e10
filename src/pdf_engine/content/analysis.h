#pragma once

#include <array>
#include <optional>
#include <variant>

#include "pdf_engine/walk/lexer.h"

// What a page's content paints, object by object, with the places in the content where each can be
// changed.

namespace pdf_editor::content::analysis {

using Matrix = std::array<float, 6>;  ///< a b c d e f

struct Box {
  float left, bottom, right, top;
};

/// The kinds that PDFium tells apart, in this order.
enum class PdfiumObject : uint8_t { Text, Path, Image, Form, Shading };

struct ShownText {
  std::string operation;                                    ///< "Tj", "TJ", "'" or "\""
  std::vector<std::variant<double, std::string>> elements;  ///< adjustments and strings
  std::optional<std::string> font;                          ///< its resource name, as written
  double font_size = 0;
  double horizontal_scale = 1;
  std::optional<std::array<pdf::Span, 2>> spacing;  ///< the numbers that the operator "\"" sets
  std::optional<size_t> successor;  ///< the object that goes on right behind this text
};

struct ContentObject {
  enum class Kind : uint8_t { Text, Path, External, InlineImage, Shading };
  Kind kind;
  pdf::Span span;                  ///< with its operands
  pdf::Span operation;             ///< the painting operator alone
  uint64_t after = 0;              ///< where something can be inserted behind it
  std::optional<uint64_t> save;    ///< the innermost open "q"
  std::optional<pdf::Span> block;  ///< from that "q" to its "Q"
  Matrix matrix;
  std::optional<Box> clip;  ///< in page space
  std::optional<ShownText> text;
};

/// The state behind a "Q".
struct RestorePoint {
  uint64_t position;
  Matrix matrix;
  std::optional<Box> clip;
  bool in_text;
};

struct ContentAnalysis {
  std::vector<ContentObject> objects;
  std::vector<RestorePoint> restore_points;
  int final_depth = 0;  ///< "q" minus "Q"
  int min_depth = 0;    ///< the lowest on the way, never above 0
  bool open_text = false;
};

/// Nothing when an operator lacks the operands that it needs.
std::optional<ContentAnalysis> analyse_objects(const std::vector<lexer::Token>& tokens);

/// For each object that PDFium lists, the index of the one that it stands for; nothing when the two
/// lists do not fit together.
std::optional<std::vector<size_t>> match_objects(const std::vector<ContentObject>& objects,
                                                 const std::vector<PdfiumObject>& listed);

}  // namespace pdf_editor::content::analysis
