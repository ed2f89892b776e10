#include "pdf_editor/assistant/prompts.h"

#include <fmt/format.h>

namespace pdf_editor::assistant {

using Kind = Question::Kind;

std::string language_rule(const std::string& language) {
  if (language.empty()) return "Write in the language the document is written in.";
  return fmt::format("Write in {}.", language);
}

std::string system_prompt(const std::string& language_rule) {
  return "You are a careful assistant inside a PDF reader. You answer only from the document text "
         "you are given, which marks the start of every page with a line like [Page 3]. After each "
         "sentence or point that uses the document, write the numbers of the pages it comes from "
         "in square brackets, like [3] or [3, 7]. Use only page numbers that appear in the text "
         "you were given. Never invent facts. Write plain text without headings or bold. " +
         language_rule;
}

std::string answer_prompt(const Question& question, std::string_view text,
                          const std::string& language_rule) {
  const std::string_view intro =
      text.starts_with("[Page ")
          ? "Below is the text of the document."
          : "Below are notes taken from the whole document, in page order; the page numbers in "
            "square brackets say where each fact is.";
  std::string task;
  switch (question.kind) {
    case Kind::Summary:
      task = "Summarise the document in one to three short paragraphs.";
      break;
    case Kind::KeyPoints:
      task =
          "List the key points of the document: five to ten short points, one per line, each "
          "starting with \"- \".";
      break;
    case Kind::Own:
      task =
          "Answer this question using only the document. If the document does not answer it, "
          "say so in one sentence.\n\nQuestion: " +
          question.text;
  }
  return fmt::format(
      "{}\n\n<document>\n{}</document>\n\n{}\nEnd every statement with its page numbers in square "
      "brackets. {}",
      intro, text, task, language_rule);
}

std::string notes_prompt(const Question& question, uint32_t first, uint32_t last,
                         std::string_view text, const std::string& language_rule) {
  const std::string form =
      "as short notes, one per line starting with \"- \", each ending with its page numbers in "
      "square brackets.";
  const std::string task =
      question.kind == Kind::Own
          ? fmt::format(
                "Write down only what in this part helps to answer the question below, {} "
                "If nothing in this part helps, write only NONE.\n\nQuestion: {}",
                form, question.text)
          : "Write the important facts of this part " + form;
  return fmt::format(
      "Below is one part of a longer document: pages {} to {}.\n\n<document>\n{}</document>\n\n{} "
      "{}",
      first, last, text, task, language_rule);
}

std::string shorten_prompt(std::string_view notes, const std::string& language_rule) {
  return fmt::format(
      "Shorten these notes to about half, keeping the most important facts. Keep each fact's page "
      "numbers in square brackets exactly as written. One note per line, starting with \"- \". "
      "{}\n\n{}",
      language_rule, notes);
}

std::string page_text(uint32_t page, std::string_view text) {
  return fmt::format("[Page {}]\n{}\n\n", page, text);
}

}  // namespace pdf_editor::assistant
