#include "pdf_engine/recognition/recognise.h"
#include "platform/camera.h"
#include "platform/scanner.h"

// What other programs tell about scanners, cameras and scanned pages.

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view text(reinterpret_cast<const char*>(data), size);
  (void)platform::read_choices(text);
  (void)platform::read_cameras(text);
  (void)pdf_editor::recognise::read_report(text);
  return 0;
}
