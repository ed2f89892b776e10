#pragma once

#include "foundation/channel.h"
#include "framework/window.h"
#include "shell/ai/tool_host.h"

namespace shell::ai {

/// What the user is asked about a call.
struct Question {
  SharedString client;  ///< the assistant's name
  ToolClass tool_class = ToolClass::Edit;
  ChangeRequest request;
};

enum class Answer : uint8_t { AllowOnce, AllowForSession, Deny, TimedOut };

/// Shows the question in the window until it is answered. Closing the window is a no; dropping the
/// task takes the question back.
Task<Answer> ask_user(Question question, framework::WindowHandle window);

/// At most 200 characters: a long value must not flood the question.
SharedString shorten_for_display(const SharedString& text);

}  // namespace shell::ai
