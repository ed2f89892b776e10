#pragma once

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "foundation/hash.h"
#include "shell/folders.h"
#include "shell/ml/model_files.h"

/// A list of models with a single one, whose files lie in this folder.
inline shell::ml::Manifest list_with(const std::string& id, const std::filesystem::path& folder) {
  shell::ml::Model model{.id = id, .name = id, .version = "1", .licence = "MIT"};
  for (const auto& file : std::filesystem::directory_iterator(folder)) {
    std::ifstream stream(file.path(), std::ios::binary);
    const std::string bytes(std::istreambuf_iterator<char>(stream), {});
    model.files.push_back({.name = file.path().filename(),
                           .size = bytes.size(),
                           .digest = {.text = foundation::to_hex(foundation::sha256(bytes))}});
  }
  return {.base_url = "https://127.0.0.1:1/models", .models = {std::move(model)}};
}

/// As if it had been downloaded.
inline void install_model(const shell::ml::Model& model, const std::filesystem::path& folder) {
  for (const auto& file : model.files) {
    const auto target = shell::ml::installed_path(shell::models_dir(), model, file);
    std::filesystem::create_directories(target.parent_path());
    std::filesystem::copy_file(folder / file.name, target,
                               std::filesystem::copy_options::overwrite_existing);
  }
}
