#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "framework/action.h"
#include "framework/image.h"
#include "shell/learn/guide.h"

namespace shell::home {

/// Something to start with, as a card.
struct StartEntry {
  SharedString id;
  SharedString icon;
  SharedString title;
  SharedString description;
  SharedString keywords;  ///< words that the search finds it by too
  framework::AnyAction action;
};

/// Tools of one kind, under a heading.
struct ToolGroup {
  SharedString title;
  std::vector<StartEntry> tools;
};

/// A document to try things on. It is opened as a copy.
struct Sample {
  SharedString id;
  SharedString title;
  SharedString description;
  SharedString details;   ///< "6 pages, A4"
  std::string file_name;  ///< of the copy
  SharedString document;  ///< assets: "samples/report.pdf"
  SharedString picture;
  /// Another document that lies beside the copy, for tools that need two.
  struct Companion {
    std::string file_name;
    SharedString document;
  };
  std::optional<Companion> companion = {};
};

/// The first page of a file that is not open.
struct FilePreview {
  enum class State : uint8_t { Pending, Ready, Protected, Failed } state = State::Pending;
  framework::ImagePtr picture = {};  ///< once it is ready
};

/// What the start screen lists, and what it does with it. It is asked anew in each frame.
class StartScreenSource {
 public:
  using Path = std::filesystem::path;
  virtual ~StartScreenSource() = default;

  virtual std::vector<StartEntry> tasks() const { return {}; }
  virtual std::vector<ToolGroup> tools() const { return {}; }
  virtual std::vector<Sample> samples() const { return {}; }
  virtual std::vector<learn::Guide> guides() const { return {}; }

  virtual std::vector<Path> recent_files() const = 0;  ///< the newest first
  /// Before the previews of these files are asked for, and when some of them have changed.
  virtual void prepare_previews(const std::vector<Path>& files) = 0;
  virtual FilePreview preview(const Path& file) const = 0;
  virtual void remove_recent(const Path& file) = 0;
  virtual void clear_recent() = 0;

  virtual void open(const Path& file) = 0;
  virtual framework::AnyAction choose_files() const = 0;  ///< shows the dialog that opens files
};

}  // namespace shell::home
