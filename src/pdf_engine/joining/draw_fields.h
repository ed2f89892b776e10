#pragma once

#include <deque>
#include <optional>

#include "pdf_engine/joining/join_pages.h"

namespace pdf_editor::joining {

/// The same file with all fields drawn; nothing when they are.
std::optional<InputFile> with_drawn_fields(const InputFile& file);

/// Files as they may stand beside each other, or in an existing document.
///
/// Some forms leave it to every program to draw their fields. Beside the fields of other forms that
/// does not work: all would be drawn anew, and some would lose what they show. So they are drawn
/// here.
class MatchedFiles {
 public:
  explicit MatchedFiles(std::span<const InputFile> files, const pdf::Reader* document = nullptr);

  const InputFile& operator[](size_t file) const { return *files_[file]; }
  size_t size() const { return files_.size(); }

 private:
  std::vector<const InputFile*> files_;
  std::deque<InputFile> drawn_;
};

}  // namespace pdf_editor::joining
