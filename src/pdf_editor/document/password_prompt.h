#pragma once

#include "foundation/channel.h"
#include "framework/window.h"
#include "ui_base/input/state.h"

namespace pdf_editor::document {

/// Asks for a password, again after each wrong one:
///
///   auto prompt = PasswordPrompt::open({.title = ...}, window);
///   while (auto password = co_await prompt.update([](auto& it) { return it.next(); }))
///     if (try_it(*password)) break;
///     else prompt.update([](auto& it) { it.refuse(); });
///   prompt.update([](auto& it) { it.close(); });
class PasswordPrompt : public framework::Model {
 public:
  struct Question {
    SharedString title, detail, button;
  };
  static framework::Entity<PasswordPrompt> open(Question question, framework::Window& window);
  /// Use `open`.
  explicit PasswordPrompt(Question question);

  /// The next password that is entered; none when the user gave up.
  Task<std::optional<std::string>> next();
  void refuse();
  void close();

 private:
  void submit();
  framework::Element content() const;

  Question question_;
  framework::Entity<ui_base::input::InputBaseState> field_;
  Sender<std::string> answers_;
  Receiver<std::string> entered_;
  framework::WindowHandle window_;
  uint64_t layer_ = 0;
  bool is_trying_ = false, was_wrong_ = false;
};

}  // namespace pdf_editor::document
