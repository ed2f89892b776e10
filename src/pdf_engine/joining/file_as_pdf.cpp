/*
 * Makes a PDF of a file, pictures by picture_pages and all else by convert_to_pdf, with errors
 * given as convert::Failure.
 */
#include "pdf_engine/joining/file_as_pdf.h"

#include "pdf_engine/joining/picture_page.h"

namespace pdf_editor::joining {

using convert::Failure;

Result<pdf::SourceBytes, Failure> file_as_pdf(const std::filesystem::path& path) {
  if (convert::input_kind(path) != convert::InputKind::Picture)
    return convert::convert_to_pdf(path);
  auto bytes = pdf::SourceBytes::read_file(path);
  // The reason is asked for only after reading has failed; whatever is not Gone is reported as
  // Damaged.
  if (!bytes)
    return Err(engine::why_unread(path) == engine::OpenError::Gone ? Failure::Gone
                                                                   : Failure::Damaged);
  auto pages = picture_pages(*bytes);
  if (!pages)
    return Err(pages.error() == engine::OpenError::PictureTooLarge ? Failure::TooLarge
                                                                   : Failure::Damaged);
  return std::move(*pages);
}

}  // namespace pdf_editor::joining
