#pragma once

#include "pdf_editor/ai/fields.h"

// What the tools take. Pages count from 1. `document` is an id from `list_documents`; without it
// the tool works on the document that the user looks at. The descriptions are part of what other
// programs are told.

namespace pdf_editor::ai {

using DocumentNumber = std::optional<uint64_t>;
using PageNumbers = std::vector<uint32_t>;

enum class Direction : uint8_t { Clockwise, Counterclockwise };
Choices choices(Direction);
enum class ExportFormat : uint8_t { Png, Jpeg, Text, Word, Table };
Choices choices(ExportFormat);
enum class Level : uint8_t { Light, Medium, Strong };
Choices choices(Level);
enum class Corner : uint8_t { TopLeft, TopCenter, TopRight, BottomLeft, BottomCenter, BottomRight };
Choices choices(Corner);
enum class NumberStyle : uint8_t { Number, Page, PageOfTotal, Fraction };
Choices choices(NumberStyle);

// --- Reading and pages ---------------------------------------------------------------------------

struct NoArgs {
  static constexpr const char* name = "NoArgs";
  Fields fields() { return {}; }
};

struct DocArgs {
  static constexpr const char* name = "DocArgs";
  DocumentNumber document;
  Fields fields() {
    return {{"document", document,
             "The document's id from list_documents. Leave out to use the document the user is "
             "looking at."}};
  }
};

struct PagesArgs {
  static constexpr const char* name = "PagesArgs";
  DocumentNumber document;
  PageNumbers pages;
  Fields fields() {
    return {{"document", document}, {"pages", pages, "Page numbers, starting at 1."}};
  }
};

struct RotateArgs {
  static constexpr const char* name = "RotateArgs";
  DocumentNumber document;
  PageNumbers pages;
  Direction direction{};
  Fields fields() {
    return {{"document", document},
            {"pages", pages, "Page numbers, starting at 1."},
            {"direction", direction,
             "One quarter turn in this direction. Call twice for a half turn."}};
  }
};

struct MoveArgs {
  static constexpr const char* name = "MoveArgs";
  DocumentNumber document;
  PageNumbers pages;
  uint32_t after_page = 0;
  Fields fields() {
    return {{"document", document},
            {"pages", pages, "Page numbers to move, starting at 1. They keep their order."},
            {"after_page", after_page,
             "Put them after this page (a page that is not moved). 0 puts them at the beginning."}};
  }
};

struct PageTextArgs {
  static constexpr const char* name = "PageTextArgs";
  DocumentNumber document;
  uint32_t from_page = 0;
  std::optional<uint32_t> to_page;
  Fields fields() {
    return {{"document", document},
            {"from_page", from_page, "First page to read, starting at 1."},
            {"to_page", to_page,
             "Last page to read. Leave out to read only `from_page`. At most 50 pages per call."}};
  }
};

struct RenderArgs {
  static constexpr const char* name = "RenderArgs";
  DocumentNumber document;
  uint32_t page = 0;
  std::optional<uint32_t> width;
  Fields fields() {
    return {{"document", document},
            {"page", page, "The page, starting at 1."},
            {"width", width, "Picture width in pixels, 200 to 1024. Default 768."}};
  }
};

struct SearchArgs {
  static constexpr const char* name = "SearchArgs";
  DocumentNumber document;
  std::string query;
  bool match_case = false, whole_word = false;
  Fields fields() {
    return {{"document", document},
            {"query", query, "The text to find."},
            {"match_case", match_case},
            {"whole_word", whole_word}};
  }
};

// --- Files ---------------------------------------------------------------------------------------

struct MergeArgs {
  static constexpr const char* name = "MergeArgs";
  std::vector<uint64_t> documents;
  Fields fields() {
    return {{"documents", documents,
             "Ids from list_documents, in the order their pages should follow each other. At least "
             "two."}};
  }
};

struct OpenArgs {
  static constexpr const char* name = "OpenArgs";
  std::string path;
  Fields fields() {
    return {{"path", path,
             "The full path of a PDF (or a Word, RTF, HTML, text or picture file to convert) on "
             "this computer."}};
  }
};

struct ExportArgs {
  static constexpr const char* name = "ExportArgs";
  DocumentNumber document;
  ExportFormat format{};
  std::optional<PageNumbers> pages;
  std::optional<uint32_t> dpi;
  Fields fields() {
    return {{"document", document},
            {"format", format},
            {"pages", pages, "Page numbers, starting at 1. Leave out for every page."},
            {"dpi", dpi, "Pictures only: dots per inch, 36 to 600. Default 150."}};
  }
};

struct CompressArgs {
  static constexpr const char* name = "CompressArgs";
  DocumentNumber document;
  std::optional<Level> level;
  Fields fields() { return {{"document", document}, {"level", level, "Default medium."}}; }
};

// --- Marks, texts on all pages, forms ------------------------------------------------------------

struct HighlightArgs {
  static constexpr const char* name = "HighlightArgs";
  DocumentNumber document;
  std::string query;
  std::optional<uint32_t> page;
  bool match_case = false;
  std::optional<std::string> color;
  Fields fields() {
    return {{"document", document},
            {"query", query, "The text to highlight wherever it appears."},
            {"page", page,
             "The page, starting at 1. Leave out to highlight it on every page it is on."},
            {"match_case", match_case},
            {"color", color, "A colour as #rrggbb. Default yellow."}};
  }
};

struct TextBoxArgs {
  static constexpr const char* name = "TextBoxArgs";
  DocumentNumber document;
  uint32_t page = 0;
  float x = 0, y = 0;
  std::optional<float> width;
  std::string text;
  std::optional<float> size;
  std::optional<std::string> color;
  Fields fields() {
    return {{"document", document},
            {"page", page, "The page, starting at 1."},
            {"x", x, "Distance from the page's left edge, in points (1/72 inch)."},
            {"y", y, "Distance from the page's top edge, in points."},
            {"width", width, "Box width in points. Default 200."},
            {"text", text},
            {"size", size, "Text size in points, 6 to 72. Default 12."},
            {"color", color, "A colour as #rrggbb. Default black."}};
  }
};

struct NoteArgs {
  static constexpr const char* name = "NoteArgs";
  DocumentNumber document;
  uint32_t page = 0;
  float x = 0, y = 0;
  std::string text;
  std::optional<std::string> color;
  Fields fields() {
    return {{"document", document},
            {"page", page, "The page, starting at 1."},
            {"x", x, "Where the note icon goes: distance from the page's left edge, in points."},
            {"y", y, "Distance from the page's top edge, in points."},
            {"text", text},
            {"color", color, "A colour as #rrggbb. Default yellow."}};
  }
};

struct WatermarkArgs {
  static constexpr const char* name = "WatermarkArgs";
  DocumentNumber document;
  std::string text;
  std::optional<float> opacity;
  std::optional<bool> diagonal;
  std::optional<std::string> color;
  Fields fields() {
    return {{"document", document},
            {"text", text, "The watermark text, such as \"DRAFT\" or \"CONFIDENTIAL\"."},
            {"opacity", opacity, "From 0.02 to 1. Default 0.3."},
            {"diagonal", diagonal, "Across the page from corner to corner (default), or level."},
            {"color", color, "A colour as #rrggbb. Default grey."}};
  }
};

struct PageNumberArgs {
  static constexpr const char* name = "PageNumberArgs";
  DocumentNumber document;
  std::optional<Corner> position;
  std::optional<NumberStyle> style;
  std::optional<uint32_t> first_number;
  bool skip_first = false;
  std::optional<float> size;
  Fields fields() {
    return {{"document", document},
            {"position", position, "Where the number goes. Default bottom_center."},
            {"style", style,
             "Default number. Words are in the language the user has chosen in the app."},
            {"first_number", first_number, "The number the first page gets. Default 1."},
            {"skip_first", skip_first, "Leave the first page (a cover) without a number."},
            {"size", size, "Text size in points, 6 to 36. Default 10."}};
  }
};

struct HeaderFooterArgs {
  static constexpr const char* name = "HeaderFooterArgs";
  DocumentNumber document;
  std::optional<std::string> header_left, header_center, header_right;
  std::optional<std::string> footer_left, footer_center, footer_right;
  std::optional<float> size;
  bool skip_first = false;
  Fields fields() {
    return {{"document", document},
            {"header_left", header_left,
             "Text for each place; any may be left out. Each may hold {n} (page number), {N} "
             "(number of\npages), {d} (today's date) and {f} (file name)."},
            {"header_center", header_center},
            {"header_right", header_right},
            {"footer_left", footer_left},
            {"footer_center", footer_center},
            {"footer_right", footer_right},
            {"size", size, "Text size in points, 6 to 36. Default 10."},
            {"skip_first", skip_first, "Leave the first page (a cover) without them."}};
  }
};

struct FillArgs {
  static constexpr const char* name = "FillArgs";
  DocumentNumber document;
  std::string field;
  FieldInput value;
  Fields fields() {
    return {{"document", document},
            {"name", field, "The field's name from list_form_fields."},
            {"value", value}};
  }
};

}  // namespace pdf_editor::ai
