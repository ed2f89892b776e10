#pragma once

#include <QDialog>
#include <QGuiApplication>
#include <QPointer>
#include <QWindow>
#include <memory>
#include <optional>

#include "foundation/channel.h"
#include "foundation/task.h"

// How a dialog of Qt becomes a task.

namespace framework::qt {

/// Qt's own texts, such as "Cancel", in the language that the program speaks now.
void translate_dialogs();
/// Qt's own dialogs look as the desktop does: this makes them dark or light as the program is.
void dye_dialogs();

/// Ends a dialog. The questions that it asks itself, such as the one before a file is replaced, are
/// its children and stand on the stack: it outlives them.
void dismiss(QDialog* dialog);

/// A double click on "Save" ends in the dialog that has come up, one on "Open" on what the dialog
/// has covered. Neither is meant.
void keep_double_click_out(QDialog* dialog);
bool ends_double_click_in_dialog(QPointF press);

/// The task's side of an open dialog.
template <class T>
struct OpenDialog {
  QPointer<QDialog> dialog;
  Receiver<T> answer;
  ~OpenDialog() {
    if (dialog) dismiss(dialog);
  }
};

template <class T>
Task<std::optional<T>> answer_of(std::shared_ptr<OpenDialog<T>> open) {
  co_return co_await open->answer.receive();
}

/// `create(answer)` makes the dialog and connects it with `answer(T)`.
template <class T, class Create>
Task<std::optional<T>> show(QWindow& owner, Create create) {
  translate_dialogs();
  dye_dialogs();
  auto [sender, receiver] = channel<T>();
  QDialog* dialog = create([sender](T answer) { sender.send(std::move(answer)); });
  // Only the dialog's connections keep a sender from here on: when it goes, the answer is none.
  sender = {};
  auto open = std::make_shared<OpenDialog<T>>();
  open->dialog = dialog;
  open->answer = std::move(receiver);

  QObject::connect(dialog, &QDialog::finished, dialog, [dialog] { dismiss(dialog); });
  dialog->winId();  // makes its QWindow
  dialog->windowHandle()->setTransientParent(&owner);
  dialog->setWindowModality(Qt::WindowModal);
  // A click on the owner may take the keys there, where nobody hears them.
  QObject::connect(qGuiApp, &QGuiApplication::focusWindowChanged, dialog,
                   [dialog, owner = &owner](QWindow* focused) {
                     if (focused == owner && dialog->isVisible()) dialog->activateWindow();
                   });
  // Window managers look for the dialog when its own question has closed, such as the one before a
  // file is replaced. It has gone by then, and the keys would go nowhere.
  QObject::connect(dialog, &QDialog::finished, dialog, [owner = QPointer<QWindow>(&owner)] {
    if (owner) owner->requestActivate();
  });
  dialog->show();
  keep_double_click_out(dialog);
  return answer_of(std::move(open));
}

}  // namespace framework::qt
