/*
 * Keeps one signature for the running program and, if wanted, a copy in the application's data
 * folder. A drawn one is written as JSON strokes, a picture as the bytes of its file, each under
 * its own name. The first load reads the disk and later ones answer from memory. Storing and
 * deleting update memory as well as the files, so callers see a change at once. Calls belong on
 * the UI thread, because the shared state has no lock.
 */
#include "pdf_editor/marks/signature/saved_signature.h"

#include <algorithm>

#include "foundation/json.h"
#include "foundation/log.h"
#include "pdf_engine/content/marks/read_image.h"
#include "pdf_engine/content/marks/shown_page.h"
#include "platform/file_replacement.h"
#include "platform/folders.h"
#include "platform/read_file.h"
#include "shell/folders.h"

namespace pdf_editor::marks::signature {

using content::marks::Colour;
using content::marks::DrawnSignature;
using content::marks::Image;
using content::marks::Stroke;
namespace fs = std::filesystem;

namespace {

// Also given to strokes read back from the disk, as the file holds no colour.
constexpr Colour ink{0x10, 0x1A, 0x4A};
// The margin exceeds half the pen, 1.2, so the outermost line keeps 4 units of free space around
// it.
constexpr float pen = 2.4f, margin = 5.2f;

/// The present one, once the disk has been looked at.
struct Present {
  // Tells "not looked yet" from "looked and found none"; without it, having no signature would
  // mean reading the disk on every load.
  bool is_known = false;
  std::optional<SavedSignature> signature;
};

Present& present() {
  static Present present;  // of the UI thread
  return present;
}

fs::path strokes_file() {
  return shell::app_data_dir() / "signature.json";
}
// Holds the file's bytes unchanged, so reading it back takes the same path as a newly chosen
// picture.
fs::path picture_file() {
  return shell::app_data_dir() / "signature.picture";
}

void forget(const fs::path& file) {
  // With an error code, remove() does not throw for a file system error, and a file that is
  // already gone is no error.
  std::error_code ignored;
  fs::remove(file, ignored);
}

// The keys must match read_strokes(); the pen's width is stored as "line". Each stroke is a list
// of [x, y] pairs, in the units of width and height.
std::string write_strokes(const DrawnSignature& drawn) {
  Json strokes = Json::array();
  for (const Stroke& stroke : drawn.strokes) {
    Json points = Json::array();
    for (const auto& point : stroke) points.push_back(Json::array({point.x, point.y}));
    strokes.push_back(std::move(points));
  }
  Json json;
  json["width"] = drawn.width;
  json["height"] = drawn.height;
  json["line"] = drawn.pen;
  json["strokes"] = std::move(strokes);
  return foundation::write_json(json);
}

std::optional<SavedSignature> read_strokes(std::string_view text) {
  const auto json = foundation::parse_json(text);
  if (!json || !json->is_object()) return std::nullopt;
  // A missing or non-numeric value becomes 0, which the check for positive sizes below turns down.
  const auto number = [&](const char* key) {
    const auto found = json->find(key);
    return found != json->end() && found->is_number() ? found->get<float>() : 0;
  };
  DrawnSignature drawn{{}, number("width"), number("height"), number("line"), ink};
  const auto strokes = json->find("strokes");
  if (drawn.width <= 0 || drawn.height <= 0 || drawn.pen <= 0 || strokes == json->end() ||
      !strokes->is_array())
    return std::nullopt;
  // One malformed stroke or point rejects the whole file, rather than giving back a signature with
  // gaps. Empty strokes are merely dropped.
  for (const Json& points : *strokes) {
    if (!points.is_array()) return std::nullopt;
    Stroke stroke;
    for (const Json& point : points) {
      if (!point.is_array() || point.size() != 2 || !point[0].is_number() || !point[1].is_number())
        return std::nullopt;
      stroke.push_back({point[0].get<float>(), point[1].get<float>()});
    }
    if (!stroke.empty()) drawn.strokes.push_back(std::move(stroke));
  }
  if (drawn.strokes.empty()) return std::nullopt;
  return SavedSignature{std::move(drawn), {}};
}

std::optional<SavedSignature> read_saved() {
  // Strokes come first: a file with content decides the result by itself, even if it cannot be
  // parsed. The picture is tried when the strokes file is missing, unreadable or empty.
  if (const std::string strokes = platform::read_file(strokes_file()).value_or("");
      !strokes.empty())
    return read_strokes(strokes);
  return signature_from_picture(platform::read_file(picture_file()).value_or(""));
}

}  // namespace

float SavedSignature::width() const {
  if (const auto* drawn = std::get_if<DrawnSignature>(&look)) return drawn->width;
  return static_cast<float>(std::get<std::shared_ptr<const Image>>(look)->width);
}

float SavedSignature::height() const {
  if (const auto* drawn = std::get_if<DrawnSignature>(&look)) return drawn->height;
  return std::get<std::shared_ptr<const Image>>(look)->shown_height();
}

std::optional<SavedSignature> signature_from_strokes(const std::vector<Stroke>& strokes) {
  Stroke all;
  // The bounds must span the strokes together, or each would be shifted by a different amount.
  for (const Stroke& stroke : strokes) all.insert(all.end(), stroke.begin(), stroke.end());
  if (all.empty()) return std::nullopt;
  const auto bounds = content::marks::bounds_of(all);
  // The margin on both sides also keeps the size above zero for a single dot, as read_strokes()
  // demands. Points from (50, 20) to (150, 60) give 110.4 by 50.4, and (50, 20) moves to (5.2,
  // 5.2).
  DrawnSignature drawn{{}, bounds.width + 2 * margin, bounds.height + 2 * margin, pen, ink};
  for (Stroke stroke : strokes) {
    if (stroke.empty()) continue;
    for (auto& point : stroke) point = {point.x - bounds.x + margin, point.y - bounds.y + margin};
    drawn.strokes.push_back(std::move(stroke));
  }
  return SavedSignature{std::move(drawn), {}};
}

std::optional<SavedSignature> signature_from_picture(std::string file) {
  auto image = content::marks::read_image(file);
  if (!image) return std::nullopt;
  // The bytes are kept beside the decoded image because store_signature() writes them, not the
  // image.
  return SavedSignature{std::make_shared<const Image>(std::move(*image)), std::move(file)};
}

// The reference is to the shared state, so a later store or delete changes what it shows; copy it
// to keep it. The first call may read and decode a file on the calling thread.
const std::optional<SavedSignature>& load_saved_signature() {
  if (!present().is_known) present() = {true, read_saved()};
  return present().signature;
}

bool saved_signature_exists() {
  // Looks for the files without opening them, so a signature held only in memory does not count.
  std::error_code ignored;
  return fs::is_regular_file(strokes_file(), ignored) ||
         fs::is_regular_file(picture_file(), ignored);
}

bool store_signature(SavedSignature signature, bool remember) {
  const bool is_drawn = std::holds_alternative<DrawnSignature>(signature.look);
  // Must be made before the signature is moved away below.
  const std::string bytes =
      is_drawn ? write_strokes(std::get<DrawnSignature>(signature.look)) : signature.picture;
  // Set before the disk is touched, so the signature can be used in this run even if saving fails.
  present() = {true, std::move(signature)};
  if (!remember) {
    forget(strokes_file());
    forget(picture_file());
    return true;
  }
  // The earlier one goes only when the new one is whole on the disk.
  auto saved = platform::make_private_folder(shell::app_data_dir());
  // Tried only once the folder is there; an error from either step ends up in `saved`.
  if (saved) saved = platform::replace_file(is_drawn ? strokes_file() : picture_file(), bytes);
  if (!saved) {
    log_warn("pdf_editor::marks::signature", "the signature could not be saved: {}",
             saved.error().message());
    return false;
  }
  // The other kind has to go: old strokes left behind would win over a new picture in
  // read_saved().
  forget(is_drawn ? picture_file() : strokes_file());
  return true;
}

void delete_saved_signature() {
  forget(strokes_file());
  forget(picture_file());
  // Known to be none, so the next load does not go back to the disk.
  present() = {true, std::nullopt};
}

}  // namespace pdf_editor::marks::signature
