/*
 * Times the parsing of a JSON array of 1,000 objects and two calls of `tr`, one of them with a
 * value to fill in.
 */
#include "figures/figures.h"
#include "foundation/json.h"
#include "foundation/texts.h"

namespace {

void json_read(benchmark::State& state) {
  std::string text = "[";
  for (int i = 0; i < 1000; ++i)
    text += R"({"name": "Contract", "pages": 12, "tags": ["a", "b"]},)";
  // The last object leaves a comma behind, which becomes the closing bracket.
  text.back() = ']';
  for (auto _ : state) benchmark::DoNotOptimize(foundation::parse_json(text));
}
BENCHMARK(json_read)->Unit(benchmark::kMillisecond);

void text_plain(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(tr("common.close"));
  // The benchmark sets no unit, so this is in nanoseconds, the library's default.
  at_most(state, 50);
}
BENCHMARK(text_plain);

void text_filled(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(tr("document.unsaved", {{"name", "Contract.pdf"}}));
  at_most(state, 500);
}
BENCHMARK(text_filled);

}  // namespace
