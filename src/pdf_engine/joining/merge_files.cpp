/*
 * Turns files on disk into one PDF, or says beforehand what joining one of them would give. A
 * file's bytes are read and, unless they are a PDF or a picture already, converted to PDF where
 * the kind is known. They are then opened with the file's password and checked for the right to
 * copy pages, and merge_files() hands all opened inputs to join_files() in the order of the list.
 * The first file that fails ends the merge with its error.
 */
#include "pdf_engine/joining/merge_files.h"

#include "pdf_engine/acroform/signed_form.h"
#include "pdf_engine/conversion/convert.h"
#include "pdf_engine/picture/picture.h"

namespace pdf_editor::joining {

using engine::EngineError;
using engine::OpenError;

namespace {

EngineError unusable(const FileToJoin& file, OpenError why) {
  return cannot_join(file.path.filename().string(), why);
}

bool may_be_copied(const pdf::Reader& reader) {
  // Of the permission bits only this one, with the value 16, counts here: permissions of 20 (16 +
  // 4) let pages be taken, 4 alone do not.
  constexpr int32_t copy = 1 << 4;
  const auto& security = reader.security();
  return !security.is_encrypted() || security.opened_as_owner || (security.permissions & copy);
}

OpenError open_error(convert::Failure failure) {
  if (failure == convert::Failure::TooLarge) return OpenError::TooLargeToConvert;
  // No password that a user gives here would open it.
  if (failure == convert::Failure::Protected) return OpenError::Unreadable;
  return OpenError::Damaged;
}

Result<pdf::SourceBytes, EngineError> bytes_of(const FileToJoin& file) {
  auto bytes = pdf::SourceBytes::read_file(file.path);
  if (!bytes) return Err(unusable(file, engine::why_unread(file.path)));
  // What is a PDF file or a picture stays one, whatever its name says.
  const bool is_pdf = bytes->view().substr(0, 1024).find("%PDF-") != std::string_view::npos;
  const auto kind = convert::input_kind(file.path);
  // A file of no known kind also goes on unconverted, so that opening it decides what is wrong
  // with it.
  if (is_pdf || picture::format_of(*bytes) || !kind || kind == convert::InputKind::Picture)
    return std::move(*bytes);
  auto converted = convert::convert_to_pdf(file.path);
  if (!converted) return Err(unusable(file, open_error(converted.error())));
  return std::move(*converted);
}

}  // namespace

Result<InputFile, EngineError> read_file(const FileToJoin& file) {
  auto input =
      TRY(InputFile::open(file.path.filename().string(), TRY(bytes_of(file)), file.password));
  if (!may_be_copied(input.reader)) return Err(unusable(file, OpenError::OwnerPassword));
  return input;
}

Result<FileFacts, EngineError> examine_file(const FileToJoin& file) {
  const auto bytes = TRY(bytes_of(file));
  if (picture::format_of(bytes)) {
    const auto facts = picture::read_facts(bytes);
    if (!facts) return Err(unusable(file, OpenError::Damaged));
    // JPEG files are taken over as they are.
    if (facts->format != picture::Format::Jpeg &&
        uint64_t{facts->width} * facts->height > picture::most_pixels)
      return Err(unusable(file, OpenError::PictureTooLarge));
    // A single picture is described by its pixels and never opened as a document; one with several
    // pages goes on below and is counted in pages.
    if (facts->pages == 1) return FileFacts{.width = facts->width, .height = facts->height};
  }
  const auto input = TRY(read_file(file));
  // Of 10 pages that the file claims, with 8 that can be read, this gives 8 pages and 2 lost ones.
  const size_t readable = input.readable_pages().size();
  return FileFacts{.pages = static_cast<uint32_t>(readable),
                   .lost_pages = static_cast<uint32_t>(input.page_count() - readable),
                   .is_signed = pdf::acroform::holds_signature(input.reader)};
}

Result<std::string, EngineError> merge_files(const std::vector<FileToJoin>& files,
                                             const JobControl& job) {
  std::vector<InputFile> inputs;
  for (const FileToJoin& file : files) {
    // Cancelling takes effect between files; join_files() is not given the job.
    if (job.is_cancelled()) return Err(EngineError(EngineError::Kind::Cancelled));
    // The extra 1 keeps a share for the joining itself: three files report 0, 0.25 and 0.5.
    job.report(static_cast<float>(inputs.size()) / static_cast<float>(files.size() + 1),
               SharedString(file.path.filename().string()));
    inputs.push_back(TRY(read_file(file)));
  }
  return TRY(join_files(inputs)).to_string();
}

}  // namespace pdf_editor::joining
