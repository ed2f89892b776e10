/*
 * Takes one inline picture apart, from the bytes that begin with "BI" and end with "EI". The
 * entries go into a dictionary under their long names, and the filters named there are then undone
 * on the data; one for pictures stays on and is told in `packing`. A value that cannot be parsed,
 * a missing "ID" or damaged data gives nothing.
 */
#include "pdf_engine/walk/inline_picture.h"

#include <algorithm>

#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/stream_extent.h"

namespace pdf_editor::content::walk {

std::optional<InlinePicture> read_inline(const pdf::Reader& reader, std::string_view text) {
  constexpr std::pair<std::string_view, std::string_view> long_names[] = {
      {"W", "Width"},  {"H", "Height"},       {"BPC", "BitsPerComponent"},
      {"F", "Filter"}, {"DP", "DecodeParms"}, {"IM", "ImageMask"},
      {"L", "Length"}};
  constexpr std::string_view packing[] = {"Filter", "DecodeParms", "Length"};
  InlinePicture picture;
  pdf::parse::Cursor cursor{text, 2};
  for (pdf::parse::skip_space(cursor); cursor.rest().starts_with('/');
       pdf::parse::skip_space(cursor)) {
    const size_t start = cursor.position++;
    pdf::DictEntry& entry = picture.dictionary.entries.emplace_back();
    entry.key = pdf::parse::read_token(cursor);
    for (const auto& [brief, name] : long_names)
      if (entry.key == brief) entry.key = name;
    auto value = pdf::parse::parse_value(cursor);
    if (!value) return std::nullopt;
    entry.value = std::move(value->value);
    // Copied as written, with its brief name, while the test needs the long one set above.
    if (std::ranges::find(packing, entry.key) == std::end(packing))
      picture.kept.append(text.substr(start, cursor.position - start)).append(" ");
  }
  // The blank behind "ID" and the "EI" take three bytes, so at least one more must stand between
  // them.
  if (pdf::parse::read_token(cursor) != "ID" || cursor.position + 3 >= text.size())
    return std::nullopt;
  std::string_view data = text.substr(cursor.position + 1);
  data.remove_suffix(2);  // "EI"
  if (!data.empty() && pdf::parse::is_space(data.back())) data.remove_suffix(1);
  auto filters = pdf::read_filters(picture.dictionary,
                                   [&](const pdf::Object& value) { return reader.resolve(value); });
  auto plain = filters ? pdf::undo_filters(data, *filters) : Err(std::string());
  if (!plain || plain->damaged) return std::nullopt;
  picture.data = std::move(plain->data);
  picture.packing = std::move(plain->picture_filter);
  return picture;
}

}  // namespace pdf_editor::content::walk
