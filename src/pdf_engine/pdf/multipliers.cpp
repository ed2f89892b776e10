#include "pdf_engine/pdf/multipliers.h"

#include <algorithm>

namespace pdf_editor::pdf {

bool Multipliers::is_too_much(const FetchedObject& object) {
  constexpr uint64_t most_parts = 100'000, most_font_data = 512 << 20;
  const Dictionary* entries = object.dictionary();
  if (!entries) return false;
  for (const char* key : {"Functions", "VE"})
    if (const Object* list = entries->get(key); list && parts_of(*list, key) > most_parts)
      return true;
  if (const Object* map = entries->get("ToUnicode"); map && has_endless_meaning(*map)) return true;
  for (const char* key : {"FontFile", "FontFile2", "FontFile3"})
    if (const Object* file = entries->get(key)) fonts_ += size_of_font(*file);
  return fonts_ > most_font_data;
}

/// A function may be made of others, and so may the condition under which a layer is shown. One may
/// name another twice, which names a third twice, and so on.
uint64_t Multipliers::parts_of(const Object& value, const char* key, int depth) {
  constexpr int deepest = 100;
  constexpr uint64_t endless = uint64_t{1} << 60;
  if (depth > deepest) return endless;
  const Reference* id = value.reference();
  if (id)
    if (const auto [known, is_new] = parts_.emplace(*id, endless); !is_new) return known->second;
  const Object part = reader_.resolve(value);
  const Object below = part.dictionary() ? reader_.resolve(*part.dictionary(), key) : part;
  uint64_t count = 1;
  if (below.array())
    for (const Spanned& element : *below.array())
      count = std::min(endless, count + parts_of(element.value, key, depth + 1));
  if (id) parts_[*id] = count;
  return count;
}

/// Some letters stand for several, but for no book.
bool Multipliers::has_endless_meaning(const Object& map) {
  constexpr size_t longest = 4 * 64;  // hexadecimal digits
  const auto stream = map.reference() ? reader_.get_object(*map.reference()) : Err(ReadError());
  if (!stream || !stream->is_stream) return false;
  const auto data = reader_.stream_data(*stream);
  if (!data) return false;
  const std::string_view text = data->view();
  // PDFium reads digits and blanks up to the first other sign. Damaged streams unpack to anything.
  for (size_t start = text.find('<'); start != text.npos; start = text.find('<', start)) {
    const size_t end =
        std::min(text.find_first_not_of("0123456789ABCDEFabcdef \t\r\n\f", start + 1), text.size());
    if (end - start > longest) return true;
    start = end;
  }
  return false;
}

/// Fonts that share a file have it unpacked for each of them. One that stands alone is as large as
/// it has to be.
uint64_t Multipliers::size_of_font(const Object& file) {
  if (!file.reference()) return 0;
  auto& [times, size] = font_files_[*file.reference()];
  if (++times != 2) return size;
  const auto stream = reader_.get_object(*file.reference());
  const auto data = stream && stream->is_stream ? reader_.stream_data(*stream) : Err(ReadError());
  return size = data ? data->size() : 0;
}

bool has_endless_nesting(std::string_view content) {
  constexpr uint64_t most = 40'000'000;
  constexpr ptrdiff_t fewest = 8944;  // the sum of 1, 2, 3 and so on up to here is `most`
  if (std::ranges::count(content, 'W') < fewest && std::ranges::count(content, 'B') < fewest)
    return false;
  uint64_t kept = 0, marks = 0;
  std::vector<uint64_t> clips{0};
  const auto is = [&](size_t at, std::string_view word) {
    const size_t end = at + word.size();
    return content.substr(at).starts_with(word) &&
           (end == content.size() || content[end] <= ' ' || content[end] == '*');
  };
  for (size_t at = 0; at < content.size() && kept <= most; ++at) {
    if (at > 0 && content[at - 1] > ' ') continue;
    if (is(at, "q")) clips.push_back(clips.back());
    if (is(at, "Q") && clips.size() > 1) clips.pop_back();
    if (is(at, "W")) kept += ++clips.back();
    if (is(at, "BMC") || is(at, "BDC")) kept += ++marks;
    if (is(at, "EMC") && marks > 0) --marks;
  }
  return kept > most;
}

}  // namespace pdf_editor::pdf
