#pragma once

#include "foundation/channel.h"
#include "pdf_editor/assistant/question.h"
#include "pdf_engine/engine/engine.h"
#include "shell/ai/chat/local_model.h"

namespace pdf_editor::assistant {

struct Work {
  engine::Engine engine;
  engine::DocumentId document;
  uint32_t page_count = 0;
  Question question;
  std::string language;  ///< "German"; empty: that of the document
  shell::ai::chat::ModelOptions model;
  std::shared_ptr<shell::ai::chat::ModelSlot> slot;
};

/// Reads the document and asks the model: once with all of it, or, when it is too long, part by
/// part for notes and then with these. Blocks. The last event is the outcome.
void answer_question(const Work& work, const Sender<Event>& events, const JobControl& job);

}  // namespace pdf_editor::assistant
