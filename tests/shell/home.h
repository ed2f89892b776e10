#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "shell/folders.h"
#include "shell/identity.h"
#include "shell/state_files.h"

/// Data and cache folders of its own for each test.
class HomeTest : public testing::Test {
 protected:
  HomeTest() {
    static const shell::AppIdentity identity{.version = "1.2.3"};
    shell::set_app(identity);
    char name[] = "/tmp/kelvo-home-XXXXXX";
    home_ = mkdtemp(name);
    setenv("XDG_DATA_HOME", home_.c_str(), 1);
    setenv("XDG_CACHE_HOME", (home_ / "cache").c_str(), 1);
    std::filesystem::create_directories(shell::app_data_dir());
  }
  ~HomeTest() override {
    shell::flush_state_files();
    std::error_code error;
    std::filesystem::remove_all(home_, error);
  }
  void write(const std::string& name, const std::string& text) {
    std::ofstream(shell::app_data_dir() / name) << text;
  }
  std::string read(const std::string& name) {
    std::ifstream file(shell::app_data_dir() / name);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  std::filesystem::path home_;
};
