#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <limits>
#include <string_view>
#include <vector>

// Every benchmark program is one file, benchmarks/<name>.cpp, with benchmarks of Google Benchmark
// and no main of its own:
//
//   void scroll(benchmark::State& state) {
//     for (auto _ : state) draw_next_frame();
//     at_most(state, 8);  // milliseconds
//   }
//   BENCHMARK(scroll)->Unit(benchmark::kMillisecond);
//
// Each prints one row: its name, the real time of one pass, the unit, and the limit if it has one.
// The program ends with 1 when a figure is above its limit.

/// Sets the limit for the time of one pass, in the unit of the benchmark.
inline void at_most(benchmark::State& state, double limit) {
  state.counters["limit"] = limit;
}

inline double median(std::vector<double> values) {
  const auto middle = values.begin() + static_cast<ptrdiff_t>(values.size() / 2);
  std::ranges::nth_element(values, middle);
  return *middle;
}
/// What `f` takes.
inline double milliseconds(auto f) {
  const auto start = std::chrono::steady_clock::now();
  f();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start)
      .count();
}

inline constexpr double no_limit = std::numeric_limits<double>::infinity();

/// Adds a row for something else than a time: memory, a file's size. The last value counts.
void figure(std::string_view name, double value, std::string_view unit, double limit = no_limit);

/// For a program without benchmarks: runs `function`, which measures in its own way and calls
/// `figure`.
#define MEASURE(function) \
  [[maybe_unused]] const bool function##_is_known = add_measurement(function)
bool add_measurement(void (*function)());
