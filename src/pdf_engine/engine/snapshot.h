#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

// What the program knows about an open document without asking the engine.

namespace pdf_editor::engine {

/// Names an open document; never used again in this process.
using DocumentId = uint64_t;

/// Names a page at one moment: the id stays with the page, the revision grows whenever it may look
/// different. A request with an old revision is answered by `PageChanged`.
struct PageKey {
  uint64_t id = 0;
  uint64_t revision = 0;
  bool operator==(const PageKey&) const = default;
};

struct PageEntry {
  PageKey key;
  float width = 612, height = 792;  ///< points, as shown: a turned page is already turned
  uint32_t engine_page = 0;         ///< the engine's own number for it
  // What turning and cropping have done to it since it was opened; see `moved_with_page`.
  int turns = 0;            ///< quarters, clockwise
  float left = 0, top = 0;  ///< of what is shown, on the page as it was opened
};

/// The pages in the order shown. Never changed in place, so it can be kept and compared.
using PageTable = std::shared_ptr<const std::vector<PageEntry>>;

/// What the last step did, for the names of Undo and Redo. Adding a mark counts from 0 by the
/// mark's kind.
enum class EditKind : uint8_t {
  AddMark = 0,
  Rotate = 15,
  Delete,
  Move,
  Duplicate,
  InsertBlank,
  Insert,
  Crop,
  RemoveCrop,
  DeleteMark = 24,
  MoveMark,
  EditMark,
  RecolorMark,
  RestyleMark,
  ResizeMark,
  ArrangeMark,
  FillField,
  AddField,
  RemoveField,
  MoveField,
  ChangeField,
  AddLink,
  RemoveLink,
  MoveLink,
  ChangeLink,
  EditText,
  MoveImage,
  ReplaceImage,
  RemoveImage,
  Redact,
  Watermark,
  MarginText,
  PageNumbers,
  RemoveStamps,
  Bookmarks,
  RecogniseText,
};

/// A step that can be taken back or made again.
struct Step {
  EditKind kind;
  bool by_assistant = false;  ///< asked for by an AI assistant
  bool operator==(const Step&) const = default;
  bool operator==(EditKind it) const { return kind == it; }
};

/// What a document's owner may have kept for himself.
enum class Right : uint8_t {
  Comment,   ///< add and change marks
  Fill,      ///< fill in form fields
  Assemble,  ///< turn, move, add and delete pages, and their bookmarks
  Change,    ///< anything else
  Copy,      ///< take text and pictures out
  Print,
};

enum class PrintRight : uint8_t { Allowed, LowQuality, Forbidden };

/// What the document's owner lets the opener do.
struct Access {
  /// False: the owner's password gives the right, see Engine::unlock.
  bool allows(Right right) const { return !(withheld & 1 << static_cast<int>(right)); }

  uint8_t withheld = 0;  ///< a bit for each Right
  PrintRight print = PrintRight::Allowed;
  bool unrestricted = true;
};

/// What a document has beside its pages.
enum class LostPart : uint8_t {
  FormFields,
  Bookmarks,
  TitleAndAuthor,
  PageLabels,
  AttachedFiles,
  AccessibilityTags,
  OpeningPage,
  OtherData,
};

/// What a save has to tell the user.
struct SaveReport {
  /// The page structure was so damaged that only the pages could be saved, without these parts.
  std::optional<std::vector<LostPart>> rebuilt = {};
  bool no_backup_kept = false;  ///< though one was wanted: the old file has what was redacted
};

/// A document that was opened while its answer is on its way: nobody else would close it.
struct Unheard {
  std::function<void()> close;
  ~Unheard() {
    if (close) close();
  }
};

/// How far a change reaches into the file: up to `Marks` signatures survive it.
enum class SaveLevel : uint8_t { None = 0, Field = 2, Marks = 3, Pages = 4 };

struct DocumentSnapshot {
  DocumentId document = 0;
  /// Grows with every snapshot the engine makes: drop one that is older than what you hold.
  uint64_t number = 0;
  PageTable pages;
  std::optional<std::filesystem::path> path;  ///< none: made here and not saved yet
  bool modified = false;                      ///< differs from the file
  std::optional<Step> undo, redo;             ///< what the next undo and redo would be
  Access access;
  Access access_of_others;  ///< who open the file without the owner's password
  bool encrypted = false;
  bool signed_file = false;  ///< the file holds at least one signature
  /// Saving adds the changes after the signed bytes; otherwise it makes the signatures invalid.
  bool signatures_stay_valid = true;
  SaveLevel signatures_allow = SaveLevel::Marks;  ///< the furthest change that they survive
  bool was_repaired = false;                      ///< the file was too damaged to be shown as it is
  /// How many pages a damaged file only names; none for a file whose structure is whole.
  std::optional<uint32_t> lost_pages;
  std::optional<SaveReport> report;  ///< in the answer to a save

  std::shared_ptr<Unheard> unheard;  ///< until somebody has the answer
  /// Whoever has it closes the document from now on.
  void receive() {
    if (auto answer = std::exchange(unheard, nullptr)) answer->close = nullptr;
  }
};

}  // namespace pdf_editor::engine

template <>
struct std::hash<pdf_editor::engine::PageKey> {
  size_t operator()(const pdf_editor::engine::PageKey& key) const {
    return std::hash<uint64_t>()(key.id * 0x9e3779b97f4a7c15ULL ^ key.revision);
  }
};
