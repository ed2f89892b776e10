/*
 * Turns a text, a web page or an office file into a PDF in three steps: input_kind picks a kind by
 * the name's ending, read_converted loads the file and hands it to the reader of that kind, and
 * write_converted makes the PDF from the Document. The file's contents play no part in the choice
 * of the reader. A failure in one step ends the chain and goes to the caller.
 */
#include "pdf_engine/conversion/convert.h"

#include <algorithm>
#include <system_error>

#include "foundation/lower_case.h"
#include "pdf_engine/conversion/readers.h"

namespace pdf_editor::convert {
namespace {

struct Endings {
  InputKind kind;
  std::string_view names;  ///< each between blanks
};
constexpr Endings endings[] = {
    {InputKind::PlainText, " md txt log csv tsv nfo rst asc text markdown "},
    {InputKind::SourceCode,
     " rs py js mjs cjs ts tsx jsx json jsonc xml yaml yml toml ini cfg conf c h cpp cc cxx hpp hh "
     "cs "
     "java kt kts swift go rb php pl pm sh bash zsh fish ps1 psm1 bat cmd sql css scss sass less "
     "lua r "
     "m mm vb vbs dart scala gradle properties tex vue svelte graphql proto dockerfile makefile "
     "cmake "
     "ex exs erl hs clj fs zig nim "},
    {InputKind::Word, " docx docm dotx dotm "},
    {InputKind::Html, " htm xht html xhtml "},
    {InputKind::Rtf, " rtf "},
    {InputKind::Picture, " png jpg jpeg jpe jfif gif bmp dib tif tiff webp "},
};

}  // namespace

std::optional<InputKind> input_kind(const std::filesystem::path& path) {
  const std::string name = path.string();
  const size_t dot = name.rfind('.');
  // A dot before the last slash belongs to a folder, as in "v1.2/readme", and a name that ends
  // with its dot has no ending.
  if (dot == name.npos || dot + 1 == name.size() || name.find('/', dot) != name.npos)
    return std::nullopt;
  const std::string ending = foundation::lower_case(" " + name.substr(dot + 1) + " ");
  // The blanks at both ends keep "c" from matching inside "cs". A blank within the ending would
  // let "a.md txt" match two neighbours in the list at once.
  if (ending.find(' ', 1) + 1 != ending.size()) return std::nullopt;
  for (const Endings& group : endings)
    if (group.names.find(ending) != group.names.npos) return group.kind;
  return std::nullopt;
}

Result<Document, Failure> read_converted(const std::filesystem::path& path, InputKind kind) {
  std::error_code error;
  const uintmax_t size = std::filesystem::file_size(path, error);
  if (error)
    return Err(error == std::errc::no_such_file_or_directory ? Failure::Gone : Failure::Damaged);
  // Checked before the file is read into memory. The shift makes mebibytes: 200 for Word files, 64
  // for the others.
  if (size > (kind == InputKind::Word ? uintmax_t{200} : uintmax_t{64}) << 20)
    return Err(Failure::TooLarge);
  auto bytes = pdf::SourceBytes::read_file(path);
  if (!bytes) return Err(Failure::Damaged);
  switch (kind) {
    case InputKind::PlainText:
      return read_text(decode_text(*bytes), ParagraphKind::PlainLine);
    case InputKind::SourceCode:
      return read_text(decode_text(*bytes), ParagraphKind::SourceLine);
    case InputKind::Word:
      return read_word(*bytes);
    case InputKind::Html:
      // A bare file name has no parent path; its folder is the current one.
      return read_html(*bytes, path.parent_path().empty() ? "." : path.parent_path());
    case InputKind::Rtf:
      return read_rtf(*bytes);
    // Pictures have a kind but no reader here, so they end as Unsupported.
    case InputKind::Picture:
      break;
  }
  return Err(Failure::Unsupported);
}

Result<pdf::SourceBytes, Failure> convert_to_pdf(const std::filesystem::path& path) {
  auto kind = input_kind(path);
  if (!kind) return Err(Failure::Unsupported);
  return write_converted(TRY(read_converted(path, *kind)));
}

}  // namespace pdf_editor::convert
