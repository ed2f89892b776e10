/*
 * Collects figures by name, prints them as a table and turns limits into the exit status. The main
 * function runs the registered measurements, or the Google Benchmark ones if none are registered.
 * Both ways end in print_row, which remembers in over_limit whether a row was too high.
 */
#include "figures/figures.h"

#include <fmt/format.h>

#include <map>
#include <string>
#include <vector>

namespace {

bool over_limit = false;

struct Figure {
  double value;
  std::string unit;
  double limit;
};
// Sorted by name, which is also the order of printing. A second figure of the same name replaces
// the first.
std::map<std::string, Figure, std::less<>> figures;

// Created on first use, so a registration during static initialisation finds a finished list
// whatever order the files are initialised in.
std::vector<void (*)()>& measurements() {
  static std::vector<void (*)()> list;
  return list;
}

void print_row(std::string_view name, const Figure& row) {
  // A value equal to its limit still passes.
  bool over = row.value > row.limit;
  over_limit |= over;
  std::string limit = row.limit == no_limit ? "" : fmt::format("{:g}", row.limit);
  fmt::print("{:<44} {:>12.4g} {:<6} {:>8}{}\n", name, row.value, row.unit, limit,
             over ? "  OVER" : "");
}

class Rows : public benchmark::BenchmarkReporter {
 public:
  bool ReportContext(const Context&) override { return true; }
  void ReportRuns(const std::vector<Run>& runs) override {
    for (const Run& run : runs) {
      if (run.error_occurred) {
        fmt::print("{:<44} failed: {}\n", run.benchmark_name(), run.error_message);
        over_limit = true;
        continue;
      }
      auto limit = run.counters.find("limit");
      print_row(run.benchmark_name(),
                {run.GetAdjustedRealTime(), benchmark::GetTimeUnitString(run.time_unit),
                 limit == run.counters.end() ? no_limit : limit->second.value});
    }
    std::fflush(stdout);
  }
};

}  // namespace

void figure(std::string_view name, double value, std::string_view unit, double limit) {
  figures.insert_or_assign(std::string(name), Figure{value, std::string(unit), limit});
}

bool add_measurement(void (*function)()) {
  measurements().push_back(function);
  return true;
}

int main(int argc, char** argv) {
  benchmark::Initialize(&argc, argv);
  if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 2;
  Rows rows;
  if (measurements().empty()) benchmark::RunSpecifiedBenchmarks(&rows);
  for (auto function : measurements()) function();
  for (const auto& [name, row] : figures) print_row(name, row);
  return over_limit ? 1 : 0;
}
