#pragma once

#include <deque>

#include "pdf_engine/joining/join_pages.h"

namespace pdf_editor::joining {

/// Some forms leave it to every program to draw their fields. Beside the fields of other forms that
/// does not work: all would be drawn anew, and some would lose what they show. This answers the
/// file with its fields drawn; nothing when it has no such form.
std::optional<InputFile> with_drawn_fields(const InputFile& file);

/// Files as they may stand beside each other.
class MatchedFiles {
 public:
  explicit MatchedFiles(std::span<const InputFile> files);

  const InputFile& operator[](size_t file) const { return *files_[file]; }
  size_t size() const { return files_.size(); }

 private:
  std::vector<const InputFile*> files_;
  std::deque<InputFile> drawn_;
};

}  // namespace pdf_editor::joining
