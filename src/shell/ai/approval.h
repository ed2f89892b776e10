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

/// Shows the question in the window until it is answered, there or through `answers`; the first
/// answer counts. Closing the window is a no.
Task<Answer> ask_user(Question question, framework::WindowHandle window, Sender<Answer> sender,
                      Receiver<Answer> answers);

/// At most 200 characters: a long value must not flood the question.
SharedString shorten_for_display(const SharedString& text);

}  // namespace shell::ai
