#include "figures/figures.h"
#include "foundation/json.h"

namespace {

void json_read(benchmark::State& state) {
  std::string text = "[";
  for (int i = 0; i < 1000; ++i)
    text += R"({"name": "Contract", "pages": 12, "tags": ["a", "b"]},)";
  text.back() = ']';
  for (auto _ : state) benchmark::DoNotOptimize(foundation::parse_json(text));
}
BENCHMARK(json_read)->Unit(benchmark::kMillisecond);

}  // namespace
