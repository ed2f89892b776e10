/*
 * Measures on a black and white copy how far the lines of a scan lean, then turns the grey
 * original by that much. What cannot be read, measured or turned, or hardly leans, comes back as
 * it was with an angle of 0.
 */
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

/// By the letters that reach above their line, which are more than those that reach below.
bool is_upright(PIX* black) {
  // An upside down page gives a negative `up`. With `left` at 6, an `up` of 17 is too little,
  // since it has to pass 18.
  l_float32 up = 0, left = 0;
  constexpr float sure = 15, times_the_other = 3;
  return pixOrientDetect(black, &up, &left, 0, 0) == 0 && up > sure &&
         up > times_the_other * std::abs(left);
}

}  // namespace

StraightPicture straighten(std::string pgm) {
  Picture grey(pixReadMem(reinterpret_cast<const l_uint8*>(pgm.data()), pgm.size()));
  Picture black(grey ? pixThresholdToBinary(grey.get(), 150) : nullptr);
  const bool upright = black && is_upright(black.get());
  l_float32 degrees = 0, confidence = 0;
  constexpr float harmless = 0.5f, sure = 3;
  if (!black || pixFindSkew(black.get(), &degrees, &confidence) != 0 || confidence < sure ||
      std::abs(degrees) < harmless)
    return {std::move(pgm), 0, upright};
  // Leptonica measures in degrees and turns by radians, clockwise in both.
  const float angle = degrees * std::numbers::pi_v<float> / 180;
  Picture straight(pixRotate(grey.get(), angle, L_ROTATE_AREA_MAP, L_BRING_IN_WHITE, 0, 0));
  l_uint8* bytes = nullptr;
  size_t size = 0;
  if (!straight || pixWriteMemPnm(&bytes, &size, straight.get()) != 0)
    return {std::move(pgm), 0, upright};
  StraightPicture result{{reinterpret_cast<char*>(bytes), size}, angle, upright};
  std::free(bytes);
  return result;
}

}  // namespace pdf_editor::recognise
