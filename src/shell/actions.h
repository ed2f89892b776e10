#pragma once

#include "framework/action.h"
#include "shell/preferences.h"

// The commands of the program as a whole. Documents have theirs in `pdf`.

namespace shell {

KELVO_ACTION(shell, Quit);
KELVO_ACTION(shell, CloseDocument);  ///< what Ctrl+W closes: a document, or the window it is in
KELVO_ACTION(shell, Hide);
KELVO_ACTION(shell, Minimize);
KELVO_ACTION(shell, ZoomWindow);
KELVO_ACTION(shell, OpenSettings);
KELVO_ACTION(shell, Search);  ///< on the start screen
KELVO_ACTION(shell, CheckForUpdates);
KELVO_ACTION(shell, ToggleAiConnect);
KELVO_ACTION(shell, AiConnectSettings);
KELVO_ACTION(shell, AnswerAssistant);  ///< the focus goes to an assistant's question
KELVO_ACTION(shell, ContactSupport);
KELVO_ACTION(shell, About);

struct SetAppearance {
  static constexpr std::string_view action_name = "shell::SetAppearance";
  preferences::Appearance appearance = preferences::Appearance::FollowSystem;
  bool operator==(const SetAppearance&) const = default;
};
KELVO_REGISTER(SetAppearance);

/// Key bindings and handlers that hold in all windows. Once, after the kit has started.
void install_actions();

}  // namespace shell
