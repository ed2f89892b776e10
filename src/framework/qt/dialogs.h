#pragma once

#include <QPointer>
#include <deque>
#include <functional>

#include "framework/platform.h"
#include "framework/window.h"

class QDialog;
class QWindow;

namespace framework::qt {

/// Prompts and file dialogs over one window. They never block; one is open at a time, the next
/// waits for it. When the window goes, or nobody waits any longer, they close without an answer.
class Dialogs {
 public:
  explicit Dialogs(QWindow& owner) : owner_(owner) {}
  ~Dialogs();

  Task<std::optional<size_t>> prompt(PromptOptions options);
  Task<std::optional<std::vector<std::filesystem::path>>> open(OpenDialogOptions options);
  Task<std::optional<std::filesystem::path>> save(SaveDialogOptions options);

 private:
  template <class T>
  struct Request;
  struct Waiting {
    std::weak_ptr<void> wanted;        ///< gone when the task was dropped
    std::function<QDialog*()> create;  ///< with its answer connected
  };

  template <class T, class Create>
  Task<std::optional<T>> ask(Create create);
  void show_next();

  QWindow& owner_;
  std::deque<Waiting> waiting_;
  QPointer<QDialog> shown_;
};

}  // namespace framework::qt
