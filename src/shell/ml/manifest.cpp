/*
 * Reads the list of models from TOML and refuses all of it at the first thing that is wrong, so
 * that other code works with checked names, sizes and digests. Manifest::load reads the top table,
 * then each model and its files, with one TableReader for each table; finish() comes after the
 * reads and before the values are used. What a model needs is checked once all models are in,
 * because it may stand further down the list. manifest() hands out the built-in list unless
 * use_manifest() has put another in its place.
 */
#include "shell/ml/manifest.h"

// Both must stand before toml++ is included. With exceptions off, toml::parse returns a result
// that load() can test.
#define TOML_HEADER_ONLY 1
#define TOML_EXCEPTIONS 0
#include <fmt/format.h>
#include <toml++/toml.h>

#include <algorithm>
#include <limits>
#include <memory>
#include <span>

#include "foundation/fatal.h"
#include "foundation/hash.h"
#include "framework/image.h"

namespace shell::ml {

namespace {

constexpr size_t longest_text = 262'144, most_models = 64, most_files = 16;
// 4 GiB, that is 4,294,967,296 bytes; the shift needs a 64-bit operand, as an int would overflow.
constexpr uint64_t largest_file = uint64_t{4} << 30;
constexpr std::string_view this_platform = "linux-x86_64";
// In the order of Model::Kind: read_model casts the index found here to the enum, so "people" at
// index 2 becomes Kind::People. A new kind goes to the same place in both.
constexpr const char* kinds[] = {"speech", "subject", "people", "language", "translate", "runtime"};

/// Takes known values out of a table and remembers the first thing that is wrong with it.
class TableReader {
 public:
  explicit TableReader(const toml::table& table) : table_(table) {}

  void text(const char* key, std::string& value) {
    if (auto found = optional_text(key))
      value = std::move(*found);
    else
      fail("missing field", key);
  }
  std::optional<std::string> optional_text(const char* key) {
    const toml::node* node = take(key);
    if (!node) return std::nullopt;
    if (const auto* text = node->as_string()) return text->get();
    fail("invalid type", key);
    // A value of the wrong type counts as found, with an empty text; the failure is already noted
    // and finish() reports it.
    return std::string();
  }
  /// 0 stands for one that is missing.
  uint64_t number(const char* key, uint64_t most) {
    const toml::node* node = take(key);
    if (!node) return 0;
    const auto* number = node->as_integer();
    // A wrong value gives 0 like a missing one, but also makes finish() fail. Where a number is
    // required the caller has to refuse 0 itself, as read_file does for the size; a missing
    // quality simply stays 0.
    if (!number || number->get() < 0 || static_cast<uint64_t>(number->get()) > most) {
      fail("invalid value", key);
      return 0;
    }
    return static_cast<uint64_t>(number->get());
  }
  std::vector<const toml::table*> tables(const char* key) {
    std::vector<const toml::table*> all;
    const toml::node* node = take(key);
    if (!node) return fail("missing field", key), all;
    const auto* list = node->as_array();
    if (!list) return fail("invalid type", key), all;
    for (const toml::node& entry : *list) {
      // The list may already hold the entries before the bad one, so it must not be used until
      // finish() has succeeded.
      if (!entry.is_table()) return fail("invalid type", key), all;
      all.push_back(entry.as_table());
    }
    return all;
  }
  void fail(std::string_view what, std::string_view key) {
    if (error_.empty()) error_ = fmt::format("{} `{}`", what, key);
  }

  Result<void, std::string> finish() {
    // Each key that was asked for is in known_, whether it was there or not, and a key outside it
    // is an error. A misspelt `platfrom` is therefore reported instead of making the file one for
    // every computer. To allow a field without using it, read it and drop the value, as read_file
    // does with `archive`.
    for (const auto& [key, value] : table_)
      if (std::ranges::find(known_, key.str()) == known_.end()) fail("unknown field", key.str());
    if (!error_.empty()) return Err(error_);
    return {};
  }

 private:
  const toml::node* take(const char* key) {
    known_.emplace_back(key);
    return table_.get(key);
  }

  const toml::table& table_;
  // Views of the keys passed to take(), which must live as long as the reader; string literals do.
  std::vector<std::string_view> known_;
  std::string error_;
};

// True for an empty text as well, so callers check the length themselves.
bool consists_of(std::string_view text, std::string_view characters) {
  return text.find_first_not_of(characters) == std::string_view::npos;
}

/// Becomes part of a path.
bool is_file_name(std::string_view name) {
  // A slash is not among the characters and a dot may not come first, so the name is a single step
  // in a path and cannot be "..".
  return !name.empty() && name.size() <= 96 && name[0] != '.' &&
         consists_of(name, "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789._-");
}

bool is_id(std::string_view id) {
  return !id.empty() && id.size() <= 48 && consists_of(id, "abcdefghijklmnopqrstuvwxyz0123456789-");
}

bool read_digest(TableReader& reader, FileDigest& digest) {
  // A file has exactly one digest: a `sha256` beside a `git_blob` makes the answer false. The
  // caller looks at the answer after finish(), so that a missing field or a wrong type is reported
  // by its name first.
  if (auto blob = reader.optional_text("git_blob")) {
    digest = {FileDigest::Kind::GitBlob, std::move(*blob)};
    return digest.text.size() == 40 && consists_of(digest.text, "0123456789abcdef") &&
           !reader.optional_text("sha256");
  }
  reader.text("sha256", digest.text);
  return foundation::is_sha256_text(digest.text);
}

Result<ModelFile, std::string> read_file(const toml::table& table, const std::string& model) {
  ModelFile file;
  TableReader reader(table);
  reader.text("name", file.name);
  file.platform = reader.optional_text("platform");
  file.size = reader.number("size", std::numeric_limits<int64_t>::max());
  const bool is_sound_digest = read_digest(reader, file.digest);
  file.upstream = reader.optional_text("upstream");
  // Where it came from, for whoever serves the files.
  for (const char* key : {"archive", "member"}) reader.optional_text(key);
  const auto archive = reader.optional_text("archive_sha256");
  TRY(reader.finish());

  if (file.size < 1 || file.size > largest_file || !is_sound_digest ||
      (file.upstream && !file.upstream->starts_with("https://")) ||
      (archive && !foundation::is_sha256_text(*archive)))
    return Err(fmt::format("{} in {}", file.name, model));
  return file;
}

Result<Model, std::string> read_model(const toml::table& table) {
  Model model;
  TableReader reader(table);
  reader.text("id", model.id);
  reader.text("name", model.name);
  reader.text("version", model.version);
  std::string kind;
  reader.text("kind", kind);
  if (const auto found = std::ranges::find(kinds, kind); found != std::end(kinds))
    model.kind = static_cast<Model::Kind>(found - std::begin(kinds));
  else
    reader.fail("invalid value", "kind");
  model.quality = static_cast<uint8_t>(reader.number("quality", 255));
  model.needs = reader.optional_text("needs");
  reader.text("licence", model.licence);
  reader.text("weights_licence", model.weights_licence);
  reader.text("project", model.project);
  reader.text("source", model.source);
  const auto files = reader.tables("file");
  TRY(reader.finish());

  if (!is_id(model.id) || !is_file_name(model.name) || !is_file_name(model.version))
    return Err("names of " + model.id);
  if (files.empty() || files.size() > most_files) return Err("files of " + model.id);
  for (const toml::table* entry : files) {
    ModelFile file = TRY(read_file(*entry, model.id));
    // The same name may come again for another platform. Two entries without a platform compare
    // equal, so the second is refused.
    const bool is_twice = std::ranges::any_of(model.files, [&](const ModelFile& other) {
      return other.name == file.name && other.platform == file.platform;
    });
    if (!is_file_name(file.name) || is_twice)
      return Err(fmt::format("{} in {}", file.name, model.id));
    model.files.push_back(std::move(file));
  }
  return model;
}

// Null until use_manifest() is called. No lock guards it, so it has to be set before other threads
// call manifest().
std::unique_ptr<const Manifest>& other_manifest() {
  static std::unique_ptr<const Manifest> other;
  return other;
}

}  // namespace

// Copies in the order of the manifest, which verify() keeps for its paths. An empty answer means
// that the model is not made for this computer.
std::vector<ModelFile> Model::files_for_this_computer() const {
  std::vector<ModelFile> ours;
  for (const ModelFile& file : files)
    if (!file.platform || file.platform == this_platform) ours.push_back(file);
  return ours;
}

Result<Manifest, std::string> Manifest::load(std::string_view text) {
  if (text.size() > longest_text) return Err(std::string("too large"));
  const toml::parse_result parsed = toml::parse(text);
  if (!parsed) return Err(std::string(parsed.error().description()));

  Manifest manifest;
  TableReader reader(parsed.table());
  const uint64_t format = reader.number("format", std::numeric_limits<uint32_t>::max());
  reader.text("base_url", manifest.base_url);
  // These point into `parsed`, which must live until the last model is read.
  const auto models = reader.tables("model");
  TRY(reader.finish());
  // A missing format was read as 0 and is refused here as "format 0".
  if (format != 1) return Err(fmt::format("format {}", format));
  if (!manifest.base_url.starts_with("https://") || manifest.base_url.ends_with("/"))
    return Err("base url " + manifest.base_url);
  if (models.empty() || models.size() > most_models) return Err(std::string("model count"));

  for (const toml::table* table : models) {
    Model model = TRY(read_model(*table));
    // The name must be unique too, because it is the folder: remove_model() would delete both
    // models that shared one.
    for (const Model& other : manifest.models)
      if (other.id == model.id || other.name == model.name) return Err(model.id + " twice");
    manifest.models.push_back(std::move(model));
  }
  // Needs go one level deep: if A needs B, then B must exist, be another model and need nothing
  // itself. This rules out circles and lets with_needed() stop after one step.
  for (const Model& model : manifest.models) {
    if (!model.needs) continue;
    const Model* needed = manifest.find(*model.needs);
    if (!needed || needed == &model || needed->needs)
      return Err(fmt::format("{} needs {}", model.id, *model.needs));
  }
  return manifest;
}

const Model* Manifest::find(std::string_view id) const {
  const auto found = std::ranges::find(models, id, &Model::id);
  return found == models.end() ? nullptr : &*found;
}

std::vector<const Model*> Manifest::with_needed(const Model& model) const {
  std::vector<const Model*> all;
  if (const Model* needed = model.needs ? find(*model.needs) : nullptr) all.push_back(needed);
  all.push_back(&model);
  return all;
}

bool Manifest::is_for_this_computer(const Model& model) const {
  // Tested separately because with_needed() leaves out a needed model that it cannot find, and the
  // rest would then pass.
  return (!model.needs || find(*model.needs)) &&
         std::ranges::all_of(with_needed(model), [](const Model* it) {
           return !it->files_for_this_computer().empty();
         });
}

uint64_t Manifest::download_size(const Model& model) const {
  uint64_t size = 0;
  for (const Model* it : with_needed(model))
    for (const ModelFile& file : it->files_for_this_computer()) size += file.size;
  return size;
}

const Manifest& manifest() {
  // Looked at on every call, so a list set by use_manifest() wins even after the built-in one was
  // read.
  if (const auto& other = other_manifest()) return *other;
  static const Manifest own = [] {
    // Without the asset the text is empty. It parses as an empty table, fails with "missing field
    // `base_url`" and ends the program.
    auto loaded = Manifest::load(framework::load_asset("models/manifest.toml").value_or(""));
    if (!loaded) fatal("models/manifest.toml is checked by a test: {}", loaded.error());
    return std::move(*loaded);
  }();
  return own;
}

void use_manifest(Manifest other) {
  // A second call destroys the list set before, and with it the models that pointers from find()
  // lead to.
  other_manifest() = std::make_unique<const Manifest>(std::move(other));
}

std::vector<std::string> translation_models(std::string_view from, std::string_view to) {
  if (from == to) return {};
  // From "en" to "de" gives "translate-en-de"; from "hu" to "de" gives "translate-hu-en", then
  // "translate-en-de", in the order in which they are applied. Whether the manifest has these ids
  // is left to the caller.
  if (from == "en" || to == "en") return {fmt::format("translate-{}-{}", from, to)};
  return {fmt::format("translate-{}-en", from), fmt::format("translate-en-{}", to)};
}

}  // namespace shell::ml
