#pragma once

#include "foundation/texts.h"
#include "pdf_editor/previews/recent_previews.h"
#include "pdf_editor/workspace/recent_files.h"
#include "shell/home/source.h"

namespace pdf_editor::workspace {

class Workspace;

/// What the start screen knows of documents.
class StartSource final : public shell::home::StartScreenSource {
 public:
  StartSource(framework::Entity<RecentFiles> recent, framework::WeakEntity<Workspace> workspace)
      : recent_(std::move(recent)), workspace_(std::move(workspace)) {}

  std::vector<shell::home::StartEntry> tasks() const override;
  std::vector<shell::home::ToolGroup> tools() const override;
  std::vector<shell::home::Sample> samples() const override;
  std::vector<shell::learn::Guide> guides() const override;  // see guides.cpp
  std::vector<Path> recent_files() const override { return recent_->files(); }
  void prepare_previews(const std::vector<Path>& files) override;
  shell::home::FilePreview preview(const Path& file) const override;
  void remove_recent(const Path& file) override;
  void clear_recent() override;
  void open(const Path& file) override;
  framework::AnyAction choose_files() const override;

 private:
  /// With the words that people add: "split a pdf" means the pages.
  static SharedString keywords(const std::optional<foundation::TextKey>& search_words);

  framework::Entity<RecentFiles> recent_;
  framework::Entity<previews::RecentPreviews> previews_ =
      framework::make_entity<previews::RecentPreviews>();
  framework::WeakEntity<Workspace> workspace_;
};

}  // namespace pdf_editor::workspace
