#include "pdf_editor/assistant/answering.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/trim.h"
#include "foundation/utf8.h"
#include "pdf_editor/assistant/page_reading.h"
#include "pdf_editor/assistant/prompts.h"

namespace pdf_editor::assistant {

using foundation::trimmed;
using shell::ai::chat::ChatModel;
using shell::ai::chat::Message;
using shell::ml::Error;
using Kind = Error::Kind;

namespace {

constexpr size_t safety = 48;       // tokens between the turns
constexpr size_t least_room = 256;  // less text than this makes no sense

/// One question on its way through the model.
class Answering {
 public:
  Answering(const Work& work, const Sender<Event>& events, const JobControl& job)
      : work_(work),
        question_(work.question),
        events_(events),
        job_(job),
        language_(language_rule(work.language)),
        system_(system_prompt(language_)) {
    question_.text = trimmed(question_.text);
  }

  Outcome run() {
    const DocumentText document = read_document(
        work_.engine, work_.document, work_.page_count, [this](float done) { tell(Reading{done}); },
        job_);
    if (job_.is_cancelled()) return Err(Error{Kind::Cancelled});
    const PageNumbers known = document.numbers();
    events_.send(Pages{known, document.skipped});
    if (known.empty()) return Err(Error{Kind::Input, no_text});
    if (question_.kind == Question::Kind::Own && question_.text.empty())
      return Err(Error{Kind::Input, "no question"});

    model_ = TRY(work_.slot->get(
        work_.model, [this] { tell(LoadingModel{}); }, job_));
    const std::string text = TRY(text_for_answer(document.pages));
    tell(Writing{});
    std::string answer =
        TRY(ask(answer_prompt(question_, text, language_), answer_tokens(),
                [this](std::string_view piece) { events_.send(TextPiece{std::string(piece)}); }));
    answer = trimmed(without_foreign_citations(answer, known));
    return Answer{answer, cited_pages(answer, known)};
  }

 private:
  void tell(Progress progress) const { events_.send(progress); }
  /// Nothing once it is stopped: the next question to the model ends the work then.
  size_t count(std::string_view text) const {
    return job_.is_cancelled() ? 0 : model_->count_tokens(text);
  }

  size_t answer_tokens() const {
    constexpr size_t most[] = {900, 800, 700};
    return most[static_cast<size_t>(question_.kind)];
  }
  size_t notes_tokens() const { return question_.kind == Question::Kind::Own ? 260 : 380; }

  Result<std::string, Error> ask(std::string prompt, size_t most_tokens,
                                 const ChatModel::OnText& on_text = {}) const {
    if (job_.is_cancelled()) return Err(Error{Kind::Cancelled});
    return model_->generate(
        {{Message::Role::System, system_}, {Message::Role::User, std::move(prompt)}}, most_tokens,
        on_text, job_);
  }

  /// For text beside a prompt that is empty otherwise.
  Result<size_t, Error> room_beside(std::string_view prompt, size_t answer) const {
    const size_t taken = count(system_) + count(prompt) + answer + safety;
    if (model_->context_size() < taken + least_room)
      return Err(Error{Kind::Model, "the model's context is too small"});
    return model_->context_size() - taken;
  }

  /// The document, or notes from it if it is too long.
  Result<std::string, Error> text_for_answer(const std::vector<PageText>& pages) const {
    const size_t room = TRY(room_beside(answer_prompt(question_, "", language_), answer_tokens()));
    std::string all;
    size_t size = 0;
    for (const PageText& page : pages) {
      const std::string text = page_text(page.number, page.text);
      size += count(text);
      if (size > room) return shortened(TRY(take_notes(pages)), room);
      all += text;
    }
    return all;
  }

  Result<std::vector<std::string>, Error> take_notes(const std::vector<PageText>& pages) const {
    const size_t room =
        TRY(room_beside(notes_prompt(question_, 1, 1, "", language_), notes_tokens()));
    const std::vector<Part> parts =
        parts_of(pages, room, [this](std::string_view text) { return count(text); });
    std::vector<std::string> notes;
    for (size_t i = 0; i < parts.size(); ++i) {
      const auto& [text, first, last] = parts[i];
      tell(ReadingPart{first, last, i + 1, parts.size()});
      const std::string found =
          TRY(ask(notes_prompt(question_, first, last, text, language_), notes_tokens()));
      const bool is_nothing = found.size() == 4 && ::strcasecmp(found.c_str(), "none") == 0;
      if (!is_nothing)
        notes.push_back(fmt::format("Notes from pages {} to {}:\n{}\n\n", first, last, found));
    }
    if (notes.empty()) notes.push_back("Nothing in the document is about this.\n");
    return notes;
  }

  /// Halves the notes until they fit; what is still too long then is cut.
  Result<std::string, Error> shortened(std::vector<std::string> notes, size_t room) const {
    constexpr int most_passes = 4;
    for (int pass = 0;; ++pass) {
      std::string all;
      for (const std::string& note : notes) all += note;
      if (count(all) <= room) return all;
      if (pass == most_passes || notes.size() == 1) return cut(std::move(all), room);
      tell(CombiningNotes{});
      notes = TRY(combined(notes, room));
    }
  }

  Result<std::vector<std::string>, Error> combined(const std::vector<std::string>& notes,
                                                   size_t room) const {
    std::vector<std::string> batches;
    for (const std::string& note : notes)
      if (batches.empty() || count(batches.back()) + count(note) > room)
        batches.push_back(note);
      else
        batches.back() += note;
    for (std::string& batch : batches)
      batch = TRY(ask(shorten_prompt(batch, language_), 380)) + "\n\n";
    return batches;
  }

  std::string cut(std::string text, size_t room) const {
    while (!text.empty() && count(text) > room)
      text.resize(foundation::character_start(text, text.size() * 9 / 10));
    return text;
  }

  const Work& work_;
  Question question_;
  const Sender<Event>& events_;
  const JobControl& job_;
  const std::string language_, system_;
  std::shared_ptr<ChatModel> model_;
};

}  // namespace

void answer_question(const Work& work, const Sender<Event>& events, const JobControl& job) {
  events.send(Answering(work, events, job).run());
}

}  // namespace pdf_editor::assistant
