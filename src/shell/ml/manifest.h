#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/result.h"

// Which models there are: assets/models/manifest.toml, compiled into the program. What is not in
// there with this size and this digest is never used.

namespace shell::ml {

/// What the content must be, in lower-case hexadecimal digits.
struct FileDigest {
  enum class Kind : uint8_t {
    Sha256,
    GitBlob,  ///< the name that git gives the content, for a file of which no other is known
  };
  Kind kind{};
  std::string text;

  auto operator<=>(const FileDigest&) const = default;
};

struct ModelFile {
  std::string name;
  std::optional<std::string> platform;  ///< none: for every computer
  uint64_t size = 0;
  FileDigest digest;
  std::optional<std::string> upstream;  ///< where it was published, and is fetched from
};

struct Model {
  enum class Kind : uint8_t { Speech, Subject, People, Language, Translate, Runtime };

  std::string id;
  std::string name, version;  ///< its folder: <models>/<name>/<version>
  Kind kind{};
  uint8_t quality = 0;
  std::optional<std::string> needs;  ///< the id of a model that must be there too
  std::string licence, weights_licence, project, source;
  std::vector<ModelFile> files;

  std::vector<ModelFile> files_for_this_computer() const;
};

struct Manifest {
  /// Files without an address of their own are at <base_url>/<name>/<version>/<file>.
  std::string base_url;
  std::vector<Model> models;

  static Result<Manifest, std::string> load(std::string_view toml);

  const Model* find(std::string_view id) const;
  /// The model itself, behind the one that it needs.
  std::vector<const Model*> with_needed(const Model& model) const;
  /// The model and the one that it needs have files for this computer.
  bool is_for_this_computer(const Model& model) const;
  /// With the model that it needs, whether or not some of it is here.
  uint64_t download_size(const Model& model) const;
};

/// The program's own; read at the first call, from any thread.
const Manifest& manifest();
/// For tests, before anybody works with models.
void use_manifest(Manifest other);

/// The ids of the models that translate between two languages ("en", "de"): one, or two through
/// English; none for the same language.
std::vector<std::string> translation_models(std::string_view from, std::string_view to);

}  // namespace shell::ml
