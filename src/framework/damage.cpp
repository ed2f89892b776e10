/*
 * Reports the whole scaled window as damaged, whatever the scenes hold.
 */
#include "framework/scene.h"

namespace framework {

std::vector<Bounds> DamageFinder::compare(const Scene&, const Scene&, Size window, float scale) {
  return {{{}, window * scale}};
}

}  // namespace framework
