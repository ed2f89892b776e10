/*
 * Turns the runs of a PDF's /PageLabels into one label for each page, and a list of labels back
 * into runs. In between every page carries its own complete label, so pages can be reordered or
 * mixed with those of other files. Pages without a label get their number only when the text is
 * written.
 */
#include "pdf_engine/joining/page_labels.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

#include "pdf_engine/pdf/leaf_entries.h"

namespace pdf_editor::joining {

using pdf::Dictionary;
using pdf::Object;

std::optional<std::vector<PageLabel>> read_page_labels(const pdf::Reader& reader, size_t pages) {
  const auto catalog = reader.catalog();
  const Object* tree = catalog ? catalog->dictionary()->get("PageLabels") : nullptr;
  if (!tree || !reader.resolve(*tree).dictionary()) return std::nullopt;
  // The run at page 0 makes sure that the search below finds one for every page, even if the
  // file's first run starts later.
  std::map<int64_t, PageLabel> runs = {{0, {.style = "D"}}};
  for (const auto& [first, value] : leaf_entries(reader, *tree, "Nums")) {
    const auto run = reader.resolve_dictionary(value);
    if (!first.integer() || !run) continue;
    const Object style = reader.resolve(*run, "S"), prefix = reader.resolve(*run, "P");
    runs[*first.integer()] = {.style = style.name() ? *style.name() : "",
                              .prefix = prefix.string() ? *prefix.string() : "",
                              .number = reader.resolve(*run, "St").integer().value_or(1)};
  }
  std::vector<PageLabel> labels;
  for (size_t page = 0; page < pages; ++page) {
    // The last run that starts at or before the page applies. With runs at 0 and 4, page 6 belongs
    // to the second; if that starts with 1, the page shows 1 + 6 - 4 = 3.
    const auto run = std::prev(runs.upper_bound(static_cast<int64_t>(page)));
    labels.push_back(run->second);
    labels.back().number += static_cast<int64_t>(page) - run->first;
  }
  return labels;
}

std::string page_labels_text(const std::vector<std::optional<PageLabel>>& labels, Sink& sink,
                             Holder holder) {
  if (std::ranges::none_of(labels, [](const auto& label) { return label.has_value(); })) return "";
  std::string text = "<</Nums [";
  std::optional<PageLabel> before;
  for (size_t page = 0; page < labels.size(); ++page) {
    // A page without a label counts on from a plain decimal one, so 8 follows 7. After "iv" or
    // "A-3" it shows its own position instead, which is 5 for the fifth page.
    PageLabel label{.style = "D", .number = static_cast<int64_t>(page) + 1};
    if (labels[page])
      label = *labels[page];
    else if (before && before->style == "D" && before->prefix.empty())
      label.number = before->number + 1;
    // A new run starts only where the counting breaks: pages 1, 2, 3, 1 give runs at 0 and 3. The
    // first page always starts one, as a number tree for labels needs an entry for page 0.
    if (!before || !label.goes_on_from(*before)) {
      fmt::format_to(std::back_inserter(text), "{} <<", page);
      if (!label.style.empty()) text += "/S /" + label.style;
      if (!label.prefix.empty()) text += "/P " + sink.string(holder, label.prefix);
      // /St may be left out when it is 1, which is what readers assume.
      if (label.number != 1) fmt::format_to(std::back_inserter(text), "/St {}", label.number);
      text += ">> ";
    }
    before = std::move(label);
  }
  return text + "]>>";
}

}  // namespace pdf_editor::joining
