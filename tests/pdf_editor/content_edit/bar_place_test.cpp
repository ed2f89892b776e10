#include "pdf_editor/content_edit/bar_place.h"

#include <gtest/gtest.h>

namespace pdf_editor::content_edit {
namespace {

using namespace framework;

TEST(BarPlace, HidesNoTextWhereThereIsRoom) {
  const Bounds view{{0, 0}, {600, 800}};
  const Bounds frame{{50, 300}, {500, 60}};
  const Size bar{400, 40};
  const Bounds beside{{50, 250}, bar};
  const auto lines = [](float from, float to, float right) {
    std::vector<Bounds> all;
    for (float y = from; y < to; y += 20) all.push_back({{50, y}, {right - 50, 12}});
    return all;
  };
  struct Case {
    const char* name;
    std::vector<Bounds> texts;
    Point place;
  };
  std::vector<Bounds> short_lines = lines(10, 300, 180);
  std::ranges::copy(lines(370, 790, 550), std::back_inserter(short_lines));
  std::vector<Bounds> one_gap = lines(10, 300, 550);
  std::ranges::copy(lines(450, 790, 550), std::back_inserter(one_gap));
  std::vector<Bounds> full = lines(10, 300, 550);
  std::ranges::copy(lines(370, 790, 550), std::back_inserter(full));
  for (const Case& it : {Case{"nothing around", {}, {50, 250}},
                         {"beside short lines above", short_lines, {182, 250}},
                         {"below", one_gap, {50, 368}},
                         {"far away on a full page", full, {50, 760}}})
    EXPECT_EQ(clear_place(beside, {frame, view, it.texts}), it.place) << it.name;
}

}  // namespace
}  // namespace pdf_editor::content_edit
