#pragma once

#include <map>

#include "framework/action.h"
#include "framework/scroll.h"
#include "pdf_editor/assistant/answering.h"
#include "pdf_editor/assistant/exchange.h"
#include "pdf_editor/document/document.h"
#include "ui_base/input/state.h"

namespace pdf_editor::assistant {

using DocumentPtr = framework::Entity<document::Document>;

/// The window shows or closes the panel.
KELVO_ACTION(assistant, TogglePanel);

// What the panel wishes of its window.
struct GoToPage {
  uint32_t position = 0;  ///< counted from 0
};
struct RecogniseText {};
struct ClosePanel {};

/// Answers questions about the document in view with a model that runs on this computer. It keeps a
/// conversation for each document.
class AssistantPanel : public framework::View {
 public:
  AssistantPanel();
  ~AssistantPanel() override;

  void set_document(DocumentPtr document);
  /// A document that is closed takes its conversation along: nobody could stop its answer.
  void forget(framework::EntityId document);
  void show(framework::Window& window);
  /// Stops the answer that is being written, and frees the model.
  void hide();

  /// If the model is missing, the user is asked, and the question waits for it.
  void ask(Question question);
  framework::Element render(framework::Window& window) override;

  /// For tests.
  const std::shared_ptr<shell::ai::chat::ModelSlot>& slot() const { return slot_; }

 private:
  struct Running {
    JobControl job;
    framework::EntityId document;
    uint64_t number;
    Task<void> following;
  };

  std::string typed_question() const;
  bool is_too_long() const;
  void submit();
  void stop();
  Task<void> get_model_and_ask(Question question, DocumentPtr document);
  void start(Question question);
  Task<void> follow(Receiver<Event> events, framework::EntityId document, uint64_t number);
  void apply(const Event& event, framework::EntityId document, uint64_t number);
  void release_model();
  Task<void> release_later();

  framework::Element header();
  framework::Element questions(framework::Window& window);
  framework::Element answer_language();
  framework::Element model_state() const;
  framework::Element conversation();

  DocumentPtr document_;
  std::map<framework::EntityId, std::vector<Exchange>> conversations_;
  uint64_t next_number_ = 1;
  std::optional<Running> running_;
  Task<void> waiting_;    ///< for the model
  Task<void> releasing_;  ///< a while after the last answer
  std::shared_ptr<shell::ai::chat::ModelSlot> slot_ =
      std::make_shared<shell::ai::chat::ModelSlot>();
  framework::Entity<ui_base::input::InputBaseState> question_;
  bool in_document_language_ = false;
  bool is_hidden_ = true;
  framework::ScrollHandle scroll_;
};

}  // namespace pdf_editor::assistant
