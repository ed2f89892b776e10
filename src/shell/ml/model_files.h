#pragma once

#include <filesystem>
#include <string_view>
#include <variant>
#include <vector>

#include "foundation/hash.h"
#include "foundation/job_control.h"
#include "foundation/sha1.h"
#include "shell/ml/error.h"
#include "shell/ml/manifest.h"

// Downloaded models in the folder that programs of the same maker share. From any thread.

namespace shell::ml {

using Path = std::filesystem::path;

/// Where the file belongs once it is whole.
Path installed_path(const Path& models, const Model& model, const ModelFile& file);
/// It is there with the right length. Its content is not looked at.
bool is_present(const Path& models, const Model& model, const ModelFile& file);

/// All files of the model, and of the one that it needs, are there. Quick: for views.
bool is_downloaded(std::string_view id);

/// The model's files, each with the content that it must have: the only way to the paths of a
/// model that shall run. Each file is read through once a run. A model with a damaged file is
/// removed.
struct InstalledModel {
  std::vector<Path> files;   ///< in the order of the manifest
  std::vector<Path> needed;  ///< those of the model that it needs
};
Result<InstalledModel, Error> model_files(std::string_view id, const JobControl& job = {});

/// Compares a content that comes piece by piece with the one that a file must have.
class ContentCheck {
 public:
  explicit ContentCheck(const ModelFile& wanted);
  void add(std::string_view bytes);
  /// Adds an open file, from where it stands to its end; answers how many bytes that were.
  Result<uint64_t, Error> add_rest(int file, const JobControl& job);
  /// At the end.
  bool is_right();

 private:
  FileDigest wanted_;
  std::variant<foundation::Sha256Stream, foundation::Sha1Stream> digest_;
};

/// A file whose content was compared while it came in.
void remember_verified(const Path& file, const FileDigest& digest);

/// With all its versions. One that was never there counts as removed.
Result<void, Error> remove_model(const Path& models, const Model& model);

/// Whether the model was found damaged and removed since this was last asked.
bool take_damage(std::string_view id);

}  // namespace shell::ml
