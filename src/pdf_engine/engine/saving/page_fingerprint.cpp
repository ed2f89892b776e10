#include "pdf_engine/engine/saving/page_fingerprint.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "foundation/hash.h"
#include "pdf_engine/engine/text_page.h"

namespace pdf_editor::save {

using namespace engine;

namespace {

class Digest {
 public:
  void add(uint64_t value) { state_ = foundation::mix_hash(state_, value); }
  void add(std::string_view bytes) { state_ = foundation::quick_hash(bytes, state_); }
  /// Hundredths of a point: what is written as text loses the rest.
  void add_points(float value) {
    add(std::isfinite(value) ? static_cast<uint64_t>(std::llround(double{value} * 100)) : 1);
  }
  template <class... Points>
  void add_box(bool present, Points... points) {
    add(present);
    if (present) (add_points(points), ...);
  }
  uint64_t value() const { return state_; }

 private:
  uint64_t state_ = 0;
};

void add_annotations(FPDF_PAGE page, Digest& digest) {
  int count = std::max(0, pdfium.FPDFPage_GetAnnotCount(page));
  digest.add(count);
  for (int i = 0; i < count; ++i) {
    PdfiumAnnotation annotation(pdfium.FPDFPage_GetAnnot(page, i));
    if (!annotation) continue;
    digest.add(pdfium.FPDFAnnot_GetSubtype(annotation.get()));
    FS_RECTF box{};
    bool has_box = pdfium.FPDFAnnot_GetRect(annotation.get(), &box);
    digest.add_box(has_box, box.left, box.bottom, box.right, box.top);
    for (const char* key : {"Contents", "V", "NM"}) {
      unsigned long size = pdfium.FPDFAnnot_GetStringValue(annotation.get(), key, nullptr, 0);
      std::string value(size, '\0');
      pdfium.FPDFAnnot_GetStringValue(annotation.get(), key,
                                      reinterpret_cast<FPDF_WCHAR*>(value.data()), size);
      digest.add(value);
    }
  }
}

void add_objects(FPDF_PAGE page, Digest& digest) {
  int count = std::max(0, pdfium.FPDFPage_CountObjects(page));
  digest.add(count);
  std::string data;
  for (int i = 0; i < count; ++i) {
    FPDF_PAGEOBJECT object = pdfium.FPDFPage_GetObject(page, i);
    int type = pdfium.FPDFPageObj_GetType(object);
    digest.add(type);
    float left = 0, bottom = 0, right = 0, top = 0;
    bool has_box = pdfium.FPDFPageObj_GetBounds(object, &left, &bottom, &right, &top);
    digest.add_box(has_box, left, bottom, right, top);
    if (type == FPDF_PAGEOBJ_PATH) digest.add(pdfium.FPDFPath_CountSegments(object));
    if (type == FPDF_PAGEOBJ_IMAGE) {
      data.resize(pdfium.FPDFImageObj_GetImageDataRaw(object, nullptr, 0));
      pdfium.FPDFImageObj_GetImageDataRaw(object, data.data(), data.size());
      digest.add(data);
    }
  }
}

Result<uint64_t, EngineError> fingerprint(const LoadedPdf& pdf, uint32_t number) {
  PdfiumPage loaded(pdfium.FPDF_LoadPage(pdf.document.get(), static_cast<int>(number)));
  if (!loaded) return Err(EngineError::failed("a page could not be read"));
  FPDF_PAGE page = loaded.get();
  Digest digest;
  // What the page shows, not whether it says so itself or has it from the page tree.
  FS_RECTF box{};
  bool has_box = pdfium.FPDF_GetPageBoundingBox(page, &box);
  digest.add_box(has_box, box.left, box.bottom, box.right, box.top);
  digest.add_points(pdfium.FPDF_GetPageWidthF(page));
  digest.add_points(pdfium.FPDF_GetPageHeightF(page));
  digest.add(pdfium.FPDFPage_GetRotation(page));
  add_annotations(page, digest);
  add_objects(page, digest);

  PdfiumTextPage text(pdfium.FPDFText_LoadPage(page));
  int count = text ? pdfium.FPDFText_CountChars(text.get()) : -1;
  digest.add(count);
  for (int i = 0; i < count; ++i) digest.add(pdfium.FPDFText_GetUnicode(text.get(), i));
  return digest.value();
}

}  // namespace

Result<Fingerprints, EngineError> page_fingerprints(const LoadedPdf& pdf,
                                                    const std::vector<uint32_t>* order) {
  std::vector<uint32_t> all(order ? 0 : pdf.page_count());
  std::iota(all.begin(), all.end(), 0);
  Fingerprints result;
  for (uint32_t number : order ? *order : all) result.push_back(TRY(fingerprint(pdf, number)));
  return result;
}

}  // namespace pdf_editor::save
