#pragma once

#include "framework/platform.h"
#include "framework/window.h"

class QWindow;

namespace framework::qt {

// Dialogs over one window. They never block. Dropping the task closes the dialog.

Task<std::optional<size_t>> show_prompt(QWindow& owner, PromptOptions options);
Task<std::optional<std::vector<std::filesystem::path>>> show_open_dialog(QWindow& owner,
                                                                         OpenDialogOptions options);
Task<std::optional<std::filesystem::path>> show_save_dialog(QWindow& owner,
                                                            SaveDialogOptions options);

}  // namespace framework::qt
