#pragma once

#include "pdf_editor/assistant/question.h"

// What the model is told. It understands English best, whatever language it answers in.

namespace pdf_editor::assistant {

/// "Write in German."
std::string language_rule(const std::string& language);
std::string system_prompt(const std::string& language_rule);

/// `text`: pages, or notes taken from them.
std::string answer_prompt(const Question& question, std::string_view text,
                          const std::string& language_rule);
std::string notes_prompt(const Question& question, uint32_t first, uint32_t last,
                         std::string_view text, const std::string& language_rule);
std::string shorten_prompt(std::string_view notes, const std::string& language_rule);

/// A page, or a piece of one, as prompts have it.
std::string page_text(uint32_t page, std::string_view text);

}  // namespace pdf_editor::assistant
