#include "pdf_engine/recognition/straighten.h"

#include <allheaders.h>

#include <cmath>
#include <cstdlib>
#include <memory>
#include <numbers>

namespace pdf_editor::recognise {
namespace {

struct DestroyPicture {
  void operator()(PIX* picture) const { pixDestroy(&picture); }
};
using Picture = std::unique_ptr<PIX, DestroyPicture>;

}  // namespace

StraightPicture straighten(std::string pgm) {
  Picture grey(pixReadMem(reinterpret_cast<const l_uint8*>(pgm.data()), pgm.size()));
  Picture black(grey ? pixThresholdToBinary(grey.get(), 150) : nullptr);
  l_float32 degrees = 0, confidence = 0;
  constexpr float harmless = 0.5f, sure = 3;
  if (!black || pixFindSkew(black.get(), &degrees, &confidence) != 0 || confidence < sure ||
      std::abs(degrees) < harmless)
    return {std::move(pgm)};
  const float angle = degrees * std::numbers::pi_v<float> / 180;
  Picture straight(pixRotate(grey.get(), angle, L_ROTATE_AREA_MAP, L_BRING_IN_WHITE, 0, 0));
  l_uint8* bytes = nullptr;
  size_t size = 0;
  if (!straight || pixWriteMemPnm(&bytes, &size, straight.get()) != 0) return {std::move(pgm)};
  StraightPicture result{{reinterpret_cast<char*>(bytes), size}, angle};
  std::free(bytes);
  return result;
}

}  // namespace pdf_editor::recognise
