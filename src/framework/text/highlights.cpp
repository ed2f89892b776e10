/*
 * Flattens overlapping highlights into consecutive runs that cover the text without gaps. The
 * ranges are clipped to the text and split into edges, and a sweep over the sorted edges keeps the
 * set of highlights in force. Every stretch starts again from the base run, takes on those
 * highlights in list order, and joins the previous run if the two look the same.
 */
#include <algorithm>
#include <set>

#include "framework/text_system.h"

namespace framework {
namespace {

/// What highlights make of a text's own colour.
struct Ink {
  std::optional<Hsla> color;
  std::optional<float> fade_out;

  void lay_over(const Highlight& it) {
    if (it.color) color = color ? blend(*color, *it.color) : *it.color;
    // Fades compound: 0.5 followed by 0.4 gives 0.5 * 1.4 = 0.7.
    if (it.fade_out)
      fade_out = fade_out ? std::clamp(*fade_out * (1 + *it.fade_out), 0.f, 1.f) : *it.fade_out;
  }
  Hsla on(Hsla own) const { return color.value_or(own).faded(1 - fade_out.value_or(0)); }
};

void lay_over(TextRun& run, const Highlight& highlight) {
  if (highlight.weight) run.font.weight = *highlight.weight;
  if (highlight.slant) run.font.slant = *highlight.slant;
  if (highlight.family) run.font.family = *highlight.family;
  if (highlight.scale) run.font.scale = *highlight.scale;
  if (highlight.background) run.background = highlight.background;
  if (highlight.underline) run.underline = highlight.underline;
  if (highlight.strikethrough) run.strikethrough = highlight.strikethrough;
}

}  // namespace

std::vector<TextRun> merge_highlights(size_t length, const TextRun& base,
                                      std::span<const Highlight> highlights) {
  struct Edge {
    size_t at, highlight;
    bool begins;
  };
  std::vector<Edge> edges;
  for (size_t i = 0; i < highlights.size(); ++i) {
    size_t start = std::min(highlights[i].start, length), end = std::min(highlights[i].end, length);
    if (start >= end) continue;
    edges.push_back({start, i, true});
    edges.push_back({end, i, false});
  }
  // The order of edges at one position does not matter: the stretches between them are empty and
  // add drops them.
  std::sort(edges.begin(), edges.end(), [](const Edge& a, const Edge& b) { return a.at < b.at; });

  std::vector<TextRun> runs;
  // Ordered by index, so a later highlight in the list is laid over an earlier one, wherever each
  // of them starts.
  std::set<size_t> active;
  auto add = [&](size_t run_length) {
    if (run_length == 0) return;
    TextRun run = base;
    Ink ink;
    for (size_t i : active) lay_over(run, highlights[i]), ink.lay_over(highlights[i]);
    run.color = ink.on(run.color);
    if (!runs.empty()) {
      // Takes the last run's length so that a difference in length cannot keep equal styles apart.
      run.length = runs.back().length;
      if (run == runs.back()) {
        runs.back().length += run_length;
        return;
      }
    }
    run.length = run_length;
    runs.push_back(std::move(run));
  };
  size_t at = 0;
  for (const Edge& edge : edges) {
    add(edge.at - at);
    at = edge.at;
    if (edge.begins)
      active.insert(edge.highlight);
    else
      active.erase(edge.highlight);
  }
  add(length - at);
  return runs;
}

}  // namespace framework
