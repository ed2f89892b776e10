#pragma once

#include <deque>
#include <optional>

#include "pdf_engine/joining/join_pages.h"
#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::joining {

/// All fields of a form that leaves it to every program to draw them, or only those without any
/// look.
enum class UndrawnFields : uint8_t { All, WithoutLook };
/// Draws them. False when it cannot be done.
[[nodiscard]] bool draw_fields(pdf::update::IncrementalUpdate& update,
                               UndrawnFields which = UndrawnFields::All);
/// The same file with all fields drawn; nothing when they are. Single fields without a look count
/// only when asked for.
std::optional<InputFile> with_drawn_fields(const InputFile& file,
                                           UndrawnFields which = UndrawnFields::All);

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
  /// The fields of the existing document must be drawn, too.
  bool document_is_undrawn() const { return document_is_undrawn_; }

 private:
  std::vector<const InputFile*> files_;
  std::deque<InputFile> drawn_;
  bool document_is_undrawn_ = false;
};

}  // namespace pdf_editor::joining
