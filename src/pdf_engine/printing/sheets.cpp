#include "pdf_engine/printing/sheets.h"

#include <algorithm>

#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/save/rewrite.h"
#include "pdf_engine/walk/walk.h"

namespace pdf_editor::printing {

using content::Matrix;
using engine::EngineError;
using namespace pdf;

Matrix place_on_paper(const Rect& page, int quarter_turns, const Paper& paper, Fit fit,
                      double unit) {
  const Rect& area = paper.printable;
  auto shown_size = [&](int turns) {
    return turns % 2 ? std::pair(page.height(), page.width())
                     : std::pair(page.width(), page.height());
  };
  auto [width, height] = shown_size(quarter_turns);
  // A page that is nearly square stays as it is.
  const bool lies_across = area.width() < area.height()   ? width > height * 1.01
                           : area.width() > area.height() ? height > width * 1.01
                                                          : false;
  if (lies_across) std::swap(width, height);
  const int turns = (quarter_turns + lies_across) & 3;

  const Matrix upright[] = {{1, 0, 0, 1, -page.left, -page.bottom},
                            {0, -1, 1, 0, -page.bottom, page.right},
                            {-1, 0, 0, -1, page.right, page.top},
                            {0, 1, -1, 0, page.top, -page.left}};
  double scale = std::min(area.width() / width, area.height() / height);
  if (fit == Fit::Shrink) scale = std::min(scale, unit);
  return upright[turns].then({scale, 0, 0, scale, area.left + (area.width() - width * scale) / 2,
                              area.bottom + (area.height() - height * scale) / 2});
}

namespace {

std::string numbers(std::initializer_list<double> values) {
  std::string text = "[";
  for (double value : values) text += write::fmt_number(value, 6) + " ";
  return text + "]";
}

/// A page that inherits its resources was given some of its own when it was flattened: they have
/// nothing but what was added then, and hide the others.
void add_hidden_resources(const Reader& reader, Reference page, Dictionary& own) {
  const Object* forms = own.entries.size() == 1 ? own.get("XObject") : nullptr;
  auto added = forms ? reader.resolve_dictionary(*forms) : std::nullopt;
  if (!added || std::ranges::any_of(added->entries, [](const DictEntry& entry) {
        return !entry.key.starts_with("FFT");
      }))
    return;
  const auto node = reader.get_object(page);
  const Object* parent = node && node->dictionary() ? node->dictionary()->get("Parent") : nullptr;
  if (!parent || !parent->reference()) return;
  Dictionary all = content::walk::page_content(reader, *parent->reference()).resources;
  if (const Object* others = all.get("XObject"))
    if (auto inherited = reader.resolve_dictionary(*others))
      std::ranges::move(inherited->entries, std::back_inserter(added->entries));
  std::erase_if(all.entries, [](const DictEntry& entry) { return entry.key == "XObject"; });
  own.entries.front().value = Object(std::move(*added));
  std::ranges::move(all.entries, std::back_inserter(own.entries));
}

/// The page as one picture that a sheet can show. What it is drawn with, patterns too, counts from
/// its own space then.
Reference add_form(update::IncrementalUpdate& update, const PageEntry& page, const Paper& paper,
                   Fit fit) {
  const Reader& reader = update.reader();
  const Rect box = visible_box(page);
  const int turns = static_cast<int>(page.rotate.value_or(0) / 90 & 3);
  const auto node = reader.get_object(page.page);
  const auto unit = node && node->dictionary()
                        ? reader.resolve(*node->dictionary(), "UserUnit").number()
                        : std::nullopt;
  const Matrix m = place_on_paper(box, turns, paper, fit, unit && *unit > 0 ? *unit : 1);
  auto content = content::walk::page_content(reader, page.page);
  add_hidden_resources(reader, page.page, content.resources);
  std::string entries = "/Type /XObject /Subtype /Form /BBox " +
                        numbers({box.left, box.bottom, box.right, box.top}) + " /Matrix " +
                        numbers({m.a, m.b, m.c, m.d, m.e, m.f}) + " /Resources " +
                        write::write_value(Object(std::move(content.resources)));
  if (auto group = update.raw_entry_text(page.page, "Group")) entries += " /Group " + *group;
  return update.add_stream(entries, SourceBytes::own(std::move(content.bytes)));
}

}  // namespace

Result<ByteChain, EngineError> lay_on_paper(const SourceBytes& document,
                                            const std::vector<uint32_t>& pages, const Paper& paper,
                                            Fit fit) {
  const auto failed = [](const auto& error) { return Err(EngineError::failed(error.message())); };
  const auto reader = Reader::open(document);
  if (!reader) return failed(reader.error());
  const auto tree = read_page_tree(*reader);
  if (!tree) return failed(tree.error());
  const auto catalog = reader->catalog();
  if (!catalog) return failed(catalog.error());
  auto update = update::IncrementalUpdate::open(*reader);
  if (!update) return failed(update.error());

  const Reference show = update->add_stream("", SourceBytes::own("/Page Do"));
  const Reference root = update->new_object();
  std::string kids;
  for (uint32_t number : pages) {
    if (number >= tree->pages.size()) return Err(EngineError::no_such_page(number));
    const PageEntry& page = tree->pages[number];
    const Rect box = visible_box(page);
    std::string sheet = "<< /Type /Page /Parent " + write::write_reference(root) + " /MediaBox " +
                        numbers({0, 0, paper.width, paper.height});
    if (box.width() > 0 && box.height() > 0)
      sheet += " /Resources << /XObject << /Page " +
               write::write_reference(add_form(*update, page, paper, fit)) + " >> >> /Contents " +
               write::write_reference(show);
    else
      sheet += " /Resources << >>";
    kids += write::write_reference(update->add_object(sheet + " >>")) + " ";
  }
  update->add_object(root,
                     fmt::format("<< /Type /Pages /Kids [{}] /Count {} >>", kids, pages.size()));
  // Layers decide what is seen; nothing else of the document matters on paper.
  std::string rest = "<< /Type /Catalog /Pages " + write::write_reference(root);
  if (auto layers = update->raw_entry_text(catalog->id, "OCProperties"))
    rest += " /OCProperties " + *layers;
  update->write_object(catalog->id, rest + " >>");

  auto changed = std::move(*update).append();
  if (!changed) return failed(changed.error());
  const auto sheets = Reader::open(*changed);
  if (!sheets) return failed(sheets.error());
  auto written = save::rewrite(*sheets);
  if (!written) return failed(written.error());
  return std::move(*written);
}

}  // namespace pdf_editor::printing
