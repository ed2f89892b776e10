#pragma once

#include <functional>

#include "foundation/texts.h"
#include "pdf_editor/document/password_sheet.h"
#include "pdf_engine/engine/error.h"

namespace pdf_editor::document {

template <class T>
using Outcome = Result<T, engine::EngineError>;

inline bool needs_password(const engine::EngineError& error) {
  using Kind = engine::EngineError::Kind;
  using engine::OpenError;
  return error == Kind::PasswordProtected || error == Kind::WrongPassword ||
         (error == Kind::OpenFailed && (error.open_error == OpenError::PasswordProtected ||
                                        error.open_error == OpenError::WrongPassword ||
                                        error.open_error == OpenError::OwnerPassword));
}

inline bool needs_owner(const engine::EngineError& error) {
  return error == engine::EngineError::Kind::OpenFailed &&
         error.open_error == engine::OpenError::OwnerPassword;
}

/// Reads a file that the user chose, first without a password. When it needs one, the user is asked
/// until it is right, or gives up: `Cancelled`.
template <class T>
Task<Outcome<T>> with_password(SharedString file, framework::WindowHandle window,
                               std::function<Task<Outcome<T>>(std::string password)> read) {
  Outcome<T> outcome = co_await read("");
  if (outcome || !needs_password(outcome.error())) co_return outcome;
  auto sheet = ui::open_sheet<PasswordSheet>(
      window, PasswordSheet::Question{
                  .title = tr("password.open", {{"name", file}}),
                  .detail = tr(needs_owner(outcome.error()) ? "password.unlock_copying"_text
                                                            : "password.open_detail"_text),
                  .button = tr("password.open_button")});
  while (co_await sheet.answered()) {
    outcome = co_await read(sheet->password());
    if (outcome || !needs_password(outcome.error())) co_return outcome;
    sheet.refuse(
        tr(needs_owner(outcome.error()) ? "password.unlock_copying"_text : "password.wrong"_text));
  }
  co_return Err(engine::EngineError(engine::EngineError::Kind::Cancelled));
}

}  // namespace pdf_editor::document
