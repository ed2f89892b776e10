#include "pdf_engine/engine/saving/page_labels.h"

#include <fmt/format.h>

#include <algorithm>
#include <unordered_set>

#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/object_copy.h"
#include "pdf_engine/pdf/page_tree.h"

namespace pdf_editor::save {

using namespace pdf;

namespace {

/// How the pages from `first` on are numbered.
struct Range {
  int64_t first = 0;
  std::string look;  ///< the entries of its dictionary but /St, as they may stand in the catalog
  int64_t start = 1;
};

class LabelReader {
 public:
  LabelReader(const Reader& reader, Reference catalog) : reader_(reader), catalog_(catalog) {}

  std::vector<Range> read(const Object& labels) {
    visit(labels, 0);
    std::ranges::stable_sort(ranges_, {}, &Range::first);
    return std::move(ranges_);
  }

 private:
  void visit(const Object& value, int depth) {
    constexpr int deepest = 32;
    auto node = reader_.resolve_dictionary(value);
    if (!node || depth > deepest) return;
    if (value.reference() && !visited_.insert(*value.reference()).second) return;
    if (Object kids = reader_.resolve(*node, "Kids"); kids.array())
      for (const Spanned& kid : *kids.array()) visit(kid.value, depth + 1);
    Object pairs = reader_.resolve(*node, "Nums");
    if (!pairs.array()) return;
    for (size_t i = 0; i + 1 < pairs.array()->size(); i += 2) {
      const auto first = reader_.resolve((*pairs.array())[i].value).integer();
      const auto label = reader_.resolve_dictionary((*pairs.array())[i + 1].value);
      if (first && label) ranges_.push_back(range_of(*first, *label));
    }
  }

  Range range_of(int64_t first, const Dictionary& label) {
    Range range{.first = first};
    if (Object style = reader_.resolve(label, "S"); style.name())
      range.look = " /S /" + *style.name();
    if (Object prefix = reader_.resolve(label, "P"); prefix.string())
      range.look +=
          " /P " + ObjectText().string(*prefix.string()).render(reader_.security(), catalog_);
    range.start = std::max<int64_t>(1, reader_.resolve(label, "St").integer().value_or(1));
    return range;
  }

  const Reader& reader_;
  Reference catalog_;
  std::vector<Range> ranges_;
  std::unordered_set<Reference> visited_;
};

}  // namespace

void write_page_labels(const Reader& reader,
                       const std::vector<std::optional<uint32_t>>& labelled_as,
                       update::IncrementalUpdate& update) {
  auto catalog = reader.catalog();
  const Object* labels =
      catalog && catalog->dictionary() ? catalog->dictionary()->get("PageLabels") : nullptr;
  if (!labels) return;
  const auto ranges = LabelReader(reader, catalog->id).read(*labels);

  std::string text;
  Range last;
  for (size_t i = 0; i < labelled_as.size(); ++i) {
    Range own;  // an empty label
    if (labelled_as[i]) {
      const int64_t page = *labelled_as[i];
      own = {.look = " /S /D", .start = page + 1};  // what pages before the first range show
      auto range = std::ranges::upper_bound(ranges, page, {}, &Range::first);
      if (range != ranges.begin()) {
        own = *--range;
        own.start += page - range->first;
      }
    }
    if (i == 0 || own.look != last.look || own.start != last.start + 1)
      text += fmt::format(" {} <<{} /St {} >>", i, own.look, own.start);
    last = std::move(own);
  }
  update.set_value(catalog->id, {"PageLabels"}, ObjectText(fmt::format("<< /Nums [{} ] >>", text)));
}

}  // namespace pdf_editor::save
