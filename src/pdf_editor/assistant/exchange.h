#pragma once

#include "framework/element.h"
#include "pdf_editor/assistant/question.h"
#include "ui_component/handler.h"

namespace pdf_editor::assistant {

/// A question and what became of it.
struct Exchange {
  enum class End : uint8_t { None, Answered, Stopped, NoText, NeedsModel, Failed };
  uint64_t number = 0;
  Question question;
  std::string answer;  ///< grows while it is written
  PageNumbers read;    ///< that the answer may cite
  PageNumbers cited, skipped;
  Progress progress = Reading{};
  End end = End::None;
  std::string reason = {};  ///< of a failure

  void apply(const Event& event);
};

/// How an exchange looks.
struct ExchangeView {
  const Exchange& exchange;
  ui_component::Handler<uint32_t> on_page = {};  ///< its place, counted from 0
  std::function<void()> on_stop = {}, on_recognise = {};

  framework::Element render(framework::Window& window) const;

 private:
  framework::Element heading() const;
  framework::Element answer() const;
  framework::Element line(size_t number, std::string_view text) const;
  framework::Element status() const;
  framework::Element pages() const;
  framework::Element recognise_button() const;
  framework::ElementId id(const char* name) const;
};

}  // namespace pdf_editor::assistant
