#include "pdf_engine/engine/error.h"

#include <fmt/format.h>

#include "foundation/fatal.h"

namespace pdf_editor::engine {

const char* message(OpenError error) {
  switch (error) {
    case OpenError::PasswordProtected:
      return "it is password protected";
    case OpenError::WrongPassword:
      return "the password is not correct";
    case OpenError::OwnerPassword:
      return "it needs its owner's password";
    case OpenError::Unreadable:
      return "it could not be read";
    case OpenError::Gone:
      return "it is no longer there";
    case OpenError::NotPdfOrPicture:
      return "it is neither a PDF nor a supported picture";
    case OpenError::Damaged:
      return "it is damaged";
    case OpenError::PictureTooLarge:
      return "the picture is too large";
    case OpenError::TooLargeToConvert:
      return "the document is too large to convert";
    case OpenError::HiddenLayersWouldShow:
      return "its hidden layers would show";
  }
  fatal("an open error without a text");
}

OpenError why_unread(const std::filesystem::path& file) {
  std::error_code error;
  const bool is_gone = !std::filesystem::exists(file, error) && !error;
  return is_gone ? OpenError::Gone : OpenError::Unreadable;
}

const char* message(ConvertError error) {
  switch (error) {
    case ConvertError::Unsupported:
      return "this kind of file cannot be converted";
    case ConvertError::Damaged:
      return "the file is damaged or not what its name says";
    case ConvertError::TooLarge:
      return "the file is too large to convert";
  }
  fatal("a convert error without a text");
}

EngineError EngineError::no_such_page(uint64_t number) {
  EngineError error(Kind::NoSuchPage);
  error.number = number;
  return error;
}

EngineError EngineError::file_exists(std::filesystem::path file) {
  EngineError error(Kind::FileExists);
  error.path = std::move(file);
  return error;
}

EngineError EngineError::partly_written(uint64_t files, std::filesystem::path failed,
                                        EngineError why) {
  EngineError error(Kind::PartlyWritten);
  error.number = files;
  error.path = std::move(failed);
  error.inner = std::make_shared<const EngineError>(std::move(why));
  return error;
}

std::string EngineError::message() const {
  using enum Kind;
  switch (kind) {
    case PasswordProtected:
      return "the document is password protected";
    case WrongPassword:
      return "the password is not correct";
    case ReadFailed:
      return "the file could not be read: " + text;
    case FileGone:
      return "the file is no longer there";
    case NotPdf:
      return "the file is not a valid PDF document";
    case UnsupportedSecurity:
      return "the document uses an unsupported security handler";
    case NoPages:
      return "the document has no pages";
    case NoSuchPage:
      return fmt::format("page {} does not exist", number);
    case DocumentNotOpen:
      return "the document is not open";
    case BitmapSizeNotAllowed:
      return "the requested bitmap size is not allowed";
    case Cancelled:
      return "the request was cancelled";
    case Unavailable:
      return "the PDF engine is not available: " + text;
    case EngineFailed:
      return "the PDF engine failed: " + text;
    case PageChanged:
      return "the page changed or no longer exists";
    case Forbidden:
      return "the document's owner does not allow this";
    case SignaturesWouldBreak:
      return "the document's signatures would become invalid";
    case TooComplex:
      return "the page is too complex to show";
    case LastPage:
      return "a document needs at least one page";
    case NotApplicable:
      return "the change does not apply to these pages";
    case CropTooSmall:
      return "the crop area is too small";
    case TextNotEditable:
      return "this text cannot be edited here";
    case NoFontForText:
      return "no font here can write this text";
    case JoinedLetters:
      return "letters that join or change places in words cannot be written here yet";
    case NoLikeFont:
      return "the font of this text has no \"" + text + "\", and no other font looks like it";
    case TextWouldMoveOthers:
      return "changing this text would also move other text on the page";
    case TextOffPage:
      return "the text would run off the page";
    case TextCovered:
      return "something lies over the text, so the change would not be seen";
    case RedactionWouldFlatten:
      return "redacting there would turn text outside the marks into a picture";
    case RedactionUnsure:
      return "the page's content cannot be read well enough to remove what is under the marks";
    case PictureUnusable:
      return "the picture could not be used";
    case NoOwnMarks:
      return "the document holds no watermark, header or footer from this app";
    case NoFile:
      return "the document has no file yet";
    case ReadOnly:
      return "the file is read-only";
    case ChangedOutside:
      return "the file was changed by another program";
    case WriteFailed:
      return "the file could not be written: " + text;
    case WrittenFileDiffers:
      return "the written file does not hold the pages shown";
    case SaveAsLosesPassword:
      return "the document can only be saved as a new file, which would lose its password";
    case SaveAsShowsHiddenLayers:
      return "the document can only be saved as a new file, which would show its hidden layers";
    case ReplaceFailed:
      return "the saved file could not take the old one's place; it is at " + path.string();
    case SameFile:
      return "the file is the open document itself";
    case FileExists:
      return "there is a file already: " + path.string();
    case CannotShrink:
      return "the document cannot be made smaller";
    case PartlyWritten:
      return fmt::format("{} files were written, then {} failed: {}", number, path.string(),
                         inner ? inner->message() : "");
    case OpenFailed:
      return text + ": " + engine::message(open_error);
    case ConvertFailed:
      return std::string("the file could not be converted: ") + engine::message(convert_error);
    case NoText:
      return "the document has no readable text";
    case NoTables:
      return "no tables were found";
  }
  fatal("an engine error without a text");
}

}  // namespace pdf_editor::engine
