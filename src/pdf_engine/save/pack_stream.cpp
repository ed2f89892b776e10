/*
 * Packs a stream's data anew and reports a result only where it saves bytes. Stored data is taken
 * through its filters down to plain bytes, and these are deflated in several ways, with and
 * without a predictor. Each candidate carries the dictionary entries that go with it, so that
 * candidates are measured with their entries, not by their data alone. The last comparison sets
 * the whole stream, dictionary included, against what was stored.
 */
#include "pdf_engine/save/pack_stream.h"

#include <fmt/format.h>

#include <algorithm>

#include "pdf_engine/pdf/stream_extent.h"
#include "pdf_engine/save/short_text.h"

namespace pdf_editor::pdf::save {
namespace {

// One colour and eight bits are the defaults of the PDF format and are left out. Predictor 15 with
// 100 columns, 3 colours and 8 bits becomes <</Predictor 15/Columns 100/Colors 3>>.
std::string parameters(int64_t predictor, int64_t columns, int64_t colors, int64_t bits) {
  std::string text = fmt::format("<</Predictor {}/Columns {}", predictor, columns);
  if (colors != 1) text += fmt::format("/Colors {}", colors);
  if (bits != 8) text += fmt::format("/BitsPerComponent {}", bits);
  return text + ">>";
}

NewStream flate(std::string data, std::optional<std::string> parameters = {}) {
  return {{{"Filter", "/FlateDecode"}, {"DecodeParms", std::move(parameters)}},
          SourceBytes::own(std::move(data))};
}

// The 1 is for the slash before the key; /Filter/FlateDecode counts as 6 + 12 + 1 = 19 bytes.
// Entries without a value cost nothing.
size_t size_of(const NewStream& stream) {
  size_t size = stream.data.size();
  for (const edit::EntryEdit& entry : stream.entries)
    if (entry.value) size += entry.key.size() + entry.value->size() + 1;
  return size;
}

// On a tie the first one wins, so callers pass the form they prefer first.
NewStream smaller(NewStream a, NewStream b) {
  return size_of(b) < size_of(a) ? std::move(b) : std::move(a);
}

/// How the samples of a picture with this much data lie.
std::optional<Rows> rows_of(const StoredStream& stream, size_t size) {
  const Dictionary& dictionary = *stream.dictionary.dictionary();
  const auto number = [&](std::string_view key) {
    const Object* value = dictionary.get(key);
    return value ? std::max<int64_t>(value->integer().value_or(0), 0) : 0;
  };
  const int64_t width = number("Width"), height = number("Height"),
                bits = number("BitsPerComponent");
  // Fewer bits are colours of a list or black and white: neighbours have nothing in common.
  if (bits != 8 || width == 0 || height == 0 || width > INT32_MAX || height > INT32_MAX)
    return std::nullopt;
  // Neither side exceeds INT32_MAX, so the product fits into 64 bits.
  const uint64_t samples = static_cast<uint64_t>(width * height);
  // The number of colours follows from the amount of data, not from the colour space. 100 x 50
  // samples in 15000 bytes give 3 colours; 15001 bytes also divide to 3, but the product below no
  // longer matches and there are no rows.
  const Rows rows{static_cast<size_t>(width), size / samples, 8};
  return rows.colors >= 1 && rows.colors <= 4 && samples * rows.colors == size ? std::optional(rows)
                                                                               : std::nullopt;
}

}  // namespace

Result<StoredStream, ReadError> StoredStream::read(const Reader& reader,
                                                   const FetchedObject& stream) {
  SourceBytes data = TRY(reader.raw_stream(stream));
  return StoredStream{stream.value, std::move(data),
                      read_filters(*stream.dictionary(),
                                   [&](const Object& value) { return reader.resolve(value); })};
}

bool StoredStream::is_type(std::string_view key, std::string_view name) const {
  return dictionary.dictionary()->has_name(key, name);
}

NewStream pack(SourceBytes plain, std::optional<Rows> rows, size_t to_beat) {
  NewStream best = flate(deflate(plain, rows ? DeflateEffort::Less : DeflateEffort::Most));
  if (rows) {
    // The distance to the sample on the left is at least one byte, even where a sample has fewer
    // than 8 bits and the division gives 0.
    const std::string predicted = apply_png_predictor(
        plain, rows->bytes(), std::max<size_t>(rows->colors * rows->bits / 8, 1));
    NewStream other =
        flate(deflate(predicted, DeflateEffort::Less),
              parameters(15, static_cast<int64_t>(rows->columns),
                         static_cast<int64_t>(rows->colors), static_cast<int64_t>(rows->bits)));
    const bool is_predicted = size_of(other) < size_of(best);
    if (is_predicted) best = std::move(other);

    // The utmost effort takes twenty times as long: only for the better form, and where it helps.
    constexpr size_t small_picture = 400'000, hardly_anything = 1000;
    const size_t size = best.data.size();
    // Worth it only if the data would beat the old size after losing a third. Against 60000 bytes,
    // 80000 are tried again (53332) and 100000 are not (66666). Dividing first keeps the product
    // from overflowing.
    if (plain.size() < small_picture && size > hardly_anything && size / 3 * 2 < to_beat) {
      std::string again = deflate(is_predicted ? predicted : plain.view(), DeflateEffort::Utmost);
      if (again.size() < size) best.data = SourceBytes::own(std::move(again));
    }
  }
  return smaller({{{"Filter", {}}, {"DecodeParms", {}}}, std::move(plain)}, std::move(best));
}

std::optional<NewStream> pack_anew(const StoredStream& stream) {
  const Dictionary& dictionary = *stream.dictionary.dictionary();
  // Metadata is there for programs that know nothing of PDF; /F says that the data is elsewhere.
  if (!stream.filters || stream.is_type("Type", "Metadata") || dictionary.find("F") ||
      dictionary.find("DP"))
    return std::nullopt;
  std::vector<StreamFilter> filters = *stream.filters;
  // The new entries name no filter but Flate, so a Crypt filter would be lost.
  if (std::ranges::find(filters, "Crypt", &StreamFilter::name) != filters.end())
    return std::nullopt;
  auto plain = undo_filters(stream.data, filters);
  if (!plain || plain->damaged || !plain->picture_filter.empty()) return std::nullopt;

  const bool is_picture = stream.is_type("Subtype", "Image");
  const bool has_predictor = !filters.empty() && filters.back().predictor > 1;
  // Read before the data is moved away in the call below.
  const size_t size = plain->data.size();
  NewStream best =
      pack(SourceBytes::own(std::move(plain->data)),
           is_picture && !has_predictor ? rows_of(stream, size) : std::nullopt, stream.data.size());
  if (has_predictor) {
    StreamFilter& last = filters.back();
    const std::string kept =
        parameters(last.predictor, last.columns, last.colors, last.bits_per_component);
    // With predictor 1 the filters are undone only as far as the predicted bytes. These are
    // deflated again, and `kept`, written down before this change, still describes them.
    last.predictor = 1;
    if (auto predicted = undo_filters(stream.data, filters); predicted && !predicted->damaged)
      best = smaller(std::move(best), flate(deflate(predicted->data, DeflateEffort::Less), kept));
  }

  const size_t old_size = short_text(stream.dictionary).size() + stream.data.size();
  const size_t new_size = short_text(stream.dictionary, best.entries).size() + best.data.size();
  // A stream that merely keeps its size is left alone.
  return new_size < old_size ? std::optional(std::move(best)) : std::nullopt;
}

}  // namespace pdf_editor::pdf::save
