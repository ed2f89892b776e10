#pragma once

#include "shell/ml/model_files.h"

namespace shell::ml {

struct DownloadPlace {
  Path models;           ///< the folder of all models
  std::string base_url;  ///< of a manifest
  std::string user_agent = {};
  bool allow_plain_http = false;  ///< for tests
};

/// Fetches what is missing of a model and of the one that it needs, and puts a file in its place
/// once its size and digest are right. A transfer that broke off goes on where it ended, also
/// another day; `job` stops it and hears how far it is.
Result<void, Error> download_model(const Manifest& manifest, const Model& model,
                                   const DownloadPlace& place, const JobControl& job);

/// What is left of a transfer that nobody wants to go on with.
void remove_partial_files(const Path& models, const Model& model);
/// Unless somebody is writing it, maybe another program.
void remove_partial_file(const Path& file);

/// Where files grow until they are whole.
Path partial_folder(const Path& models);

}  // namespace shell::ml
