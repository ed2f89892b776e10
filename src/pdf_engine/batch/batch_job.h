#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/compression/level.h"
#include "pdf_engine/export/workbook.h"
#include "pdf_engine/recognition/recognise.h"

// One action for many files.

namespace pdf_editor::batch {

enum class BatchAction : uint8_t {
  Convert,
  Compress,
  RecogniseText,
  PageNumbers,
  Watermark,
  Protect,
};
enum class ConvertTarget : uint8_t { Docx, Xlsx, Pptx, Text, Png, Jpeg, PdfFromPictures };
enum class IfExists : uint8_t { Skip, Replace, KeepBoth };

/// The settings of a run, the same for all its files.
struct BatchJob {
  BatchAction action = BatchAction::Convert;
  ConvertTarget convert_to = ConvertTarget::Docx;
  exports::SheetOptions sheets = {};
  bool editable_slides = true;
  compression::Level compress_level = compression::Level::Medium;
  recognise::Language ocr_language = recognise::Language::English;
  std::string watermark_text = {};
  std::string date_text = {};  ///< for page marks
  std::string password = {};   ///< that opens the protected files

  std::string name_pattern = "{name}";  ///< "{name}" is the file's own, without its ending
  std::optional<std::filesystem::path> target_folder = {};  ///< none: beside each file
  IfExists if_exists = IfExists::KeepBoth;

  bool operator==(const BatchJob&) const = default;

  /// One picture for each page, not one file.
  bool makes_pictures() const {
    return action == BatchAction::Convert &&
           (convert_to == ConvertTarget::Png || convert_to == ConvertTarget::Jpeg);
  }
};

/// Why a file has no result.
enum class BatchFailure : uint8_t {
  PasswordProtected,
  Damaged,
  Gone,  ///< moved, renamed or deleted since it was added
  NameTaken,
  CannotShrink,
  NoText,
  NoTables,
  AlreadySearchable,
  NothingRecognised,
  UnsupportedKind,
  WriteFailed,
  AlreadyPdf,
  RecognitionFailed,
  ProcessingFailed,
  RedactionUnsaved,  ///< its file still has what was redacted in the open document
  OpenInTab,         ///< what would be written over
  Signed,            ///< likewise
  Incomplete,        ///< likewise, and damaged: what is lost here may be read by other programs
  Stopped,           ///< by the user
};
/// There was nothing to do: nobody has to look at it.
constexpr bool is_skip(BatchFailure failure) {
  using enum BatchFailure;
  return failure == NameTaken || failure == CannotShrink || failure == AlreadySearchable ||
         failure == NothingRecognised || failure == AlreadyPdf;
}

}  // namespace pdf_editor::batch
