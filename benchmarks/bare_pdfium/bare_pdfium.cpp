/*
 * Loads the PDFium library at run time, fills a table of function pointers from it and runs one
 * command straight through that table. Control goes from load to read and open, then to draw, text
 * or save. These share the table, so load must come before the first PDFium call. A library that
 * can't be loaded or a document that can't be opened ends the process with status 1, too few
 * arguments with status 2.
 */
#include <dlfcn.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

#include "pdf_engine/engine/pdfium.h"

// PDFium with nothing around it, to measure what the engine adds:
//   bare-pdfium draw FILE PAGES | text FILE | save FILE OUT

using namespace pdf_editor::engine;

namespace {

Pdfium api;

void load() {
  auto program = std::filesystem::read_symlink("/proc/self/exe");
  // Found relative to the program, not to the working folder: /opt/a/bin/program leads to
  // /opt/a/lib/kelvo-pdf/libpdfium.so.
  auto path = program.parent_path().parent_path() / "lib/kelvo-pdf/libpdfium.so";
  // RTLD_DEEPBIND makes the library prefer its own symbols to equal names already loaded in the
  // process.
  void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_DEEPBIND);
  if (!library) std::exit(1);
#define BIND(result, name, parameters) \
  api.name = reinterpret_cast<result(*) parameters>(dlsym(library, #name));
  KELVO_PDFIUM_FUNCTIONS(BIND)
#undef BIND
  FPDF_LIBRARY_CONFIG config{};
  config.version = 2;
  api.FPDF_InitLibraryWithConfig(&config);
}

std::string read(const char* path) {
  std::string bytes(std::filesystem::file_size(path), '\0');
  std::ifstream(path, std::ios::binary).read(bytes.data(), bytes.size());
  return bytes;
}

FPDF_DOCUMENT open(const std::string& bytes) {
  // PDFium reads from this buffer while the document is open, so the string must outlive the
  // document.
  FPDF_DOCUMENT document = api.FPDF_LoadMemDocument64(bytes.data(), bytes.size(), nullptr);
  if (!document) std::exit(1);
  return document;
}

void draw(FPDF_DOCUMENT document, int pages) {
  for (int i = 0; i < std::min(pages, api.FPDF_GetPageCount(document)); ++i) {
    FPDF_PAGE page = api.FPDF_LoadPage(document, i);
    // One pixel per point, with fractions cut off: 595.3 by 841.9 points become 595 by 841 pixels.
    int width = static_cast<int>(api.FPDF_GetPageWidthF(page));
    int height = static_cast<int>(api.FPDF_GetPageHeightF(page));
    FPDF_BITMAP bitmap = api.FPDFBitmap_CreateEx(width, height, FPDFBitmap_BGRA, nullptr, 0);
    api.FPDFBitmap_FillRect(bitmap, 0, 0, width, height, 0xffffffff);
    api.FPDF_RenderPageBitmap(bitmap, page, 0, 0, width, height, 0, FPDF_ANNOT);
    api.FPDFBitmap_Destroy(bitmap);
    api.FPDF_ClosePage(page);
  }
}

void text(FPDF_DOCUMENT document) {
  std::u16string buffer;
  for (int i = 0; i < api.FPDF_GetPageCount(document); ++i) {
    FPDF_PAGE page = api.FPDF_LoadPage(document, i);
    FPDF_TEXTPAGE characters = api.FPDFText_LoadPage(page);
    int count = api.FPDFText_CountChars(characters);
    // FPDFText_GetText adds a terminating zero, so 5 characters need 6 units; the zero is written
    // to the output too.
    buffer.resize(count + 1);
    api.FPDFText_GetText(characters, 0, count, reinterpret_cast<FPDF_WCHAR*>(buffer.data()));
    std::fwrite(buffer.data(), 2, buffer.size(), stdout);
    api.FPDFText_ClosePage(characters);
    api.FPDF_ClosePage(page);
  }
}

/// Turns the first page, writes the document and reads all text of both renditions.
void save(FPDF_DOCUMENT document, const char* target) {
  FPDF_PAGE page = api.FPDF_LoadPage(document, 0);
  api.FPDFPage_SetRotation(page, 1);
  api.FPDF_ClosePage(page);
  struct Writer : FPDF_FILEWRITE {
    std::string bytes;
  } writer;
  writer.version = 1;
  // PDFium hands back the base pointer it was given, and the cast leads from there to the bytes of
  // the Writer. Returning 1 lets the saving go on.
  writer.WriteBlock = [](FPDF_FILEWRITE* self, const void* data, unsigned long size) {
    static_cast<Writer*>(self)->bytes.append(static_cast<const char*>(data), size);
    return 1;
  };
  api.FPDF_SaveAsCopy(document, &writer, 0);
  std::ofstream(target, std::ios::binary) << writer.bytes;
  text(document);
  text(open(writer.bytes));
}

}  // namespace

int main(int count, char** values) {
  if (count < 3) return 2;
  load();
  std::string bytes = read(values[2]);
  FPDF_DOCUMENT document = open(bytes);
  std::string_view command = values[1];
  if (command == "draw") draw(document, count > 3 ? std::atoi(values[3]) : 1);
  if (command == "text") text(document);
  if (command == "save" && count > 3) save(document, values[3]);
}
