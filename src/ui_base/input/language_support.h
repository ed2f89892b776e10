#pragma once

#include <any>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "foundation/shared_string.h"
#include "foundation/task.h"
#include "foundation/time.h"
#include "framework/color.h"
#include "framework/text_system.h"
#include "ui_base/input/text.h"

// What a code editor can learn about its text from others. They answer whenever they can; an answer
// that comes too late for the text is dropped.

namespace ui_base::input {

/// A place as language tools count: lines from 0, and code points in the line.
struct CodePosition {
  uint32_t line = 0, character = 0;
};
struct CodeRange {
  CodePosition start, end;
};

struct DefinitionLink {
  std::string target_uri;  ///< empty: in the same text
  CodeRange target_range;
  std::optional<CodeRange> origin_range = {};  ///< what the link is under; else the word
};

struct HoverResult {
  SharedString contents;  ///< Markdown
  std::optional<CodeRange> range = {};
};

struct CompletionItem {
  SharedString label;
  SharedString detail = {};
  SharedString documentation = {};  ///< Markdown
  /// In place of the label, behind what was typed
  std::optional<std::string> insert_text = {};
  struct TextEdit {
    CodeRange range;
    std::string new_text;
  };
  std::optional<TextEdit> text_edit = {};  ///< in place of both
  bool is_deprecated = false;
};

struct CodeAction {
  SharedString title;
  std::any data = {};  ///< for whoever offers it
};
struct CodeActionProvider {
  SharedString id;
  std::function<Task<std::vector<CodeAction>>(std::string text, TextRange selection)> code_actions;
  /// Changes the text through the editor's own functions.
  std::function<void(const CodeAction&)> perform;
};

/// In the encoding of language servers: five numbers a token.
struct SemanticTokens {
  std::vector<SharedString> legend;
  std::vector<uint32_t> data;
};

struct DocumentColor {
  CodeRange range;
  framework::Hsla color;
};

/// What is missing is not offered.
struct LanguageSupport {
  std::function<Task<std::vector<DefinitionLink>>(std::string text, size_t offset)> definitions;
  /// Opens what lies outside of the text; false leaves it to the editor.
  std::function<bool(const DefinitionLink&)> open_definition;
  std::function<Task<std::optional<HoverResult>>(std::string text, size_t offset)> hover;

  std::function<Task<std::vector<CompletionItem>>(std::string text, size_t offset,
                                                  std::string query)>
      completions;
  std::function<bool(std::string_view typed)> is_completion_trigger;  ///< else letters are
  std::function<Task<std::string>(std::string text, size_t offset)> inline_suggestion;
  Duration inline_suggestion_delay = 400ms;

  std::vector<CodeActionProvider> code_actions;
  std::function<Task<SemanticTokens>(std::string text)> semantic_tokens;
  /// How tokens of a kind look; else as the theme says for a word of this class.
  std::function<std::optional<framework::Highlight>(const SharedString& kind)> token_style;
  std::function<Task<std::vector<DocumentColor>>(std::string text)> document_colors;
};

}  // namespace ui_base::input
