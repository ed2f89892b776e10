#include "pdf_engine/engine/styled_text.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/utf8.h"
#include "pdf_engine/engine/boxes.h"
#include "pdf_engine/engine/jobs.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/engine/text_page.h"

namespace pdf_editor::engine {
namespace {

/// Puts the characters of a page into lines, in the order in which PDFium finds them.
class LineReader {
 public:
  LineReader(FPDF_TEXTPAGE text, StyledText& page) : text_(text), page_(page) {}

  void read() {
    int count = pdfium.FPDFText_CountChars(text_);
    for (int i = 0; i < count; ++i) {
      uint32_t code = pdfium.FPDFText_GetUnicode(text_, i);
      if (!is_scalar(code)) continue;
      bool generated = pdfium.FPDFText_IsGenerated(text_, i) == 1;
      if (code == '\n' || code == '\r')
        end_line();
      else if (generated && code == ' ')
        add_blank();
      else if (!generated)
        add(i, code);
    }
    end_line();
  }

 private:
  void end_line() {
    if (!line_.chars.empty()) page_.lines.push_back(std::move(line_));
    line_ = {};
    right_ = std::numeric_limits<float>::lowest();
  }

  /// PDFium put it between two words: it looks like the character before it.
  void add_blank() {
    if (line_.chars.empty()) return;
    TextChar blank = line_.chars.back();
    blank.code = ' ';
    line_.chars.push_back(blank);
  }

  void add(int index, uint32_t code) {
    TextChar next{.code = code};
    FS_RECTF loose;
    double left, right, bottom, top;
    if (pdfium.FPDFText_GetLooseCharBox(text_, index, &loose))
      next.box = to_display(page_.transform, loose.left, loose.bottom, loose.right, loose.top);
    else if (pdfium.FPDFText_GetCharBox(text_, index, &left, &right, &bottom, &top))
      next.box = to_display(page_.transform, static_cast<float>(left), static_cast<float>(bottom),
                            static_cast<float>(right), static_cast<float>(top));
    else
      return;
    read_style(index, next);

    float middle = next.box.y + next.box.height / 2;
    bool joins = !line_.chars.empty() && middle >= line_.top - 1 && middle <= line_.bottom + 1 &&
                 next.box.x >= right_ - 2 * next.size;
    if (!joins) {
      end_line();
      line_.top = next.box.y;
      line_.bottom = next.box.y + next.box.height;
    }
    line_.top = std::min(line_.top, next.box.y);
    line_.bottom = std::max(line_.bottom, next.box.y + next.box.height);
    right_ = next.box.x + next.box.width;
    line_.chars.push_back(next);
  }

  void read_style(int index, TextChar& next) {
    FS_MATRIX matrix{};
    pdfium.FPDFText_GetMatrix(text_, index, &matrix);
    // The height of its upright axis, however the text is turned.
    float scale = std::hypot(matrix.c, matrix.d);
    next.size =
        std::max(1.f, static_cast<float>(pdfium.FPDFText_GetFontSize(text_, index)) * scale);

    const LetterFont font = font_of(text_, index);
    const auto known = std::ranges::find(page_.fonts, font.name);
    next.font = static_cast<uint32_t>(known - page_.fonts.begin());
    if (known == page_.fonts.end()) page_.fonts.push_back(font.name);
    next.bold = font.bold, next.italic = font.italic;
  }

  FPDF_TEXTPAGE text_;
  StyledText& page_;
  TextLine line_;
  float right_ = std::numeric_limits<float>::lowest();
};

std::vector<Rect> object_boxes(FPDF_PAGE page, const PageTransform& transform) {
  std::vector<Rect> boxes;
  for (int i = 0; i < pdfium.FPDFPage_CountObjects(page); ++i) {
    float left, bottom, right, top;
    FPDF_PAGEOBJECT object = pdfium.FPDFPage_GetObject(page, i);
    if (!object || !pdfium.FPDFPageObj_GetBounds(object, &left, &bottom, &right, &top)) continue;
    if (std::isfinite(left) && std::isfinite(bottom) && std::isfinite(right) && std::isfinite(top))
      boxes.push_back(to_display(transform, left, bottom, right, top));
  }
  return boxes;
}

}  // namespace

std::vector<TextRun> StyledText::runs() const {
  std::vector<TextRun> runs;
  for (const TextLine& line : lines) {
    bool first = true;
    for (const TextChar& next : line.chars) {
      bool same = !first && runs.back().font == next.font && runs.back().size == next.size &&
                  runs.back().bold == next.bold && runs.back().italic == next.italic;
      if (!same) runs.push_back({"", next.box, next.size, next.bold, next.italic, next.font});
      add_character(runs.back().text, next.code);
      runs.back().box = united(runs.back().box, next.box);
      first = false;
    }
  }
  return runs;
}

jobs::Reply<StyledText> jobs::styled_text(EngineState& state, DocumentId id,
                                          const PageSelector& selector) {
  EngineDocument* document = TRY(state.document(id));
  auto found = TRY(resolve_page(document->pages, selector));
  FPDF_PAGE page = TRY(document->page(found.entry.engine_page));
  StyledText result{.position = found.position, .page = found.entry.key};
  result.transform = TRY(page_transform(page));
  PdfiumTextPage text = TRY(load_text(page));
  LineReader(text.get(), result).read();
  result.object_boxes = object_boxes(page, result.transform);
  return result;
}

}  // namespace pdf_editor::engine
