#pragma once

#include <memory>

#include "pdf_engine/engine/pdfium.h"

// PDFium's objects, closed when they go out of scope. Engine thread only.

namespace pdf_editor::engine {

template <auto close>
struct PdfiumClose {
  template <class T>
  void operator()(T* handle) const {
    (pdfium.*close)(handle);
  }
};
template <class Handle, auto close>
using PdfiumHandle = std::unique_ptr<std::remove_pointer_t<Handle>, PdfiumClose<close>>;

using PdfiumDocument = PdfiumHandle<FPDF_DOCUMENT, &Pdfium::FPDF_CloseDocument>;
using PdfiumForm = PdfiumHandle<FPDF_FORMHANDLE, &Pdfium::FPDFDOC_ExitFormFillEnvironment>;
using PdfiumPage = PdfiumHandle<FPDF_PAGE, &Pdfium::FPDF_ClosePage>;
using PdfiumTextPage = PdfiumHandle<FPDF_TEXTPAGE, &Pdfium::FPDFText_ClosePage>;
using PdfiumBitmap = PdfiumHandle<FPDF_BITMAP, &Pdfium::FPDFBitmap_Destroy>;
using PdfiumSearch = PdfiumHandle<FPDF_SCHHANDLE, &Pdfium::FPDFText_FindClose>;
using PdfiumAnnotation = PdfiumHandle<FPDF_ANNOTATION, &Pdfium::FPDFPage_CloseAnnot>;

}  // namespace pdf_editor::engine
