#include "pdf_editor/document/messages.h"

#include "foundation/texts.h"

namespace pdf_editor::document {

using engine::EditKind;
using engine::EngineError;
using Kind = EngineError::Kind;

SharedString open_failure(const EngineError& error, const SharedString& name) {
  switch (error.kind) {
    case Kind::NotPdf:
      return tr("open.not_pdf", {{"name", name}});
    case Kind::ReadFailed:
      return tr("open.unreadable", {{"name", name}});
    case Kind::PasswordProtected:
    case Kind::WrongPassword:
      return tr("open.password", {{"name", name}});
    case Kind::UnsupportedSecurity:
      return tr("open.protection", {{"name", name}});
    case Kind::NoPages:
      return tr("open.no_pages", {{"name", name}});
    case Kind::Unavailable:
      return tr("open.no_engine");
    case Kind::Cancelled:
      return {};
    default:
      return tr("open.failed", {{"name", name}});
  }
}

SharedString save_failure(const EngineError& error, const SharedString& name) {
  switch (error.kind) {
    case Kind::ReadOnly:
      return tr("save.read_only");
    case Kind::SaveAsLosesPassword:
      return tr("save.loses_password", {{"name", name}});
    case Kind::SignaturesWouldBreak:
      return tr("save.breaks_signatures", {{"name", name}});
    case Kind::SaveAsShowsHiddenLayers:
      return tr("save.shows_layers", {{"name", name}});
    case Kind::ReplaceFailed:
      return tr("save.not_replaced", {{"name", name}, {"path", error.path.string()}});
    default:
      return tr("save.failed");
  }
}

SharedString change_failure(const EngineError& error) {
  switch (error.kind) {
    case Kind::PageChanged:
      return tr("change.pages_changed");
    case Kind::LastPage:
      return tr("change.last_page");
    case Kind::CropTooSmall:
      return tr("change.crop_too_small");
    case Kind::NotApplicable:
      return {};
    case Kind::TextNotEditable:
      return tr("change.text_not_editable");
    case Kind::TextWouldMoveOthers:
      return tr("change.text_moves_others");
    case Kind::TextOffPage:
      return tr("change.text_off_page");
    case Kind::NoOwnMarks:
      return tr("change.no_own_stamps");
    case Kind::PictureUnusable:
      return tr("edit.bad_picture");
    default:
      return tr("change.failed");
  }
}

SharedString step_name(std::optional<EditKind> kind) {
  if (!kind) return {};
  switch (*kind) {
    case EditKind::Rotate:
      return tr("step.rotate");
    case EditKind::Delete:
      return tr("step.delete_pages");
    case EditKind::Move:
      return tr("step.move_pages");
    case EditKind::Duplicate:
      return tr("step.duplicate");
    case EditKind::InsertBlank:
      return tr("step.insert_blank");
    case EditKind::Insert:
      return tr("step.insert_pages");
    case EditKind::Crop:
      return tr("step.crop");
    case EditKind::RemoveCrop:
      return tr("step.remove_crop");
    case EditKind::EditText:
      return tr("step.edit_text");
    case EditKind::MoveImage:
      return tr("step.move_image");
    case EditKind::ReplaceImage:
      return tr("step.replace_image");
    case EditKind::RemoveImage:
      return tr("step.remove_image");
    default:
      return {};
  }
}

}  // namespace pdf_editor::document
