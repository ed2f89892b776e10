/*
 * Runs model downloads for the user interface: asks the user, transfers on a blocking lane and
 * tells everybody who waits how it ended. make_available queues a sender in waiting_ and opens at
 * most one question per id; consent leads through start to download, and finish answers all
 * senders of that id. status_ holds the progress or the last failure, and jobs_ the handle for
 * cancelling while a transfer runs.
 */
#include "shell/ml/downloads.h"

#include <cmath>

#include "foundation/log.h"
#include "foundation/texts.h"
#include "framework/app.h"
#include "framework/global.h"
#include "shell/folders.h"
#include "shell/identity.h"
#include "shell/ml/download.h"
#include "shell/ml/model_texts.h"
#include "shell/ml/tidy.h"
#include "ui/notice.h"
#include "ui/watched_job.h"
#include "ui_component/dialog/dialog.h"

namespace shell::ml {

using namespace framework;
using ui::Notice;
using Button = PromptOptions::Button;

const Downloads::Status* Downloads::status(std::string_view id) const {
  const auto found = status_.find(id);
  return found == status_.end() ? nullptr : &found->second;
}

// Damage has a sentence of its own; other failures are put into a common one as the reason. It is
// translated at each call, so the text can follow a change of language.
SharedString Downloads::Status::failure_text() const {
  if (!failure) return {};
  if (*failure == Error::Kind::Damaged) return tr("models.arrived_damaged");
  const SharedString reason = *failure == Error::Kind::Network    ? tr("update.no_answer_about")
                              : *failure == Error::Kind::Download ? tr("update.later_about")
                                                                  : SharedString(failure->text);
  return tr("models.failed", {{"reason", reason}});
}

// A value means that a download is running; after a failure the status remains, but without
// progress. The other methods use this as their test.
std::optional<float> Downloads::progress(std::string_view id) const {
  const Status* now = status(id);
  return now ? now->progress : std::nullopt;
}

Task<bool> Downloads::make_available(std::string id, WindowHandle window) {
  if (is_downloaded(id)) co_return true;
  const ml::Model* model = manifest().find(id);
  if (!model || !manifest().is_for_this_computer(*model)) co_return false;
  auto [sender, answer] = oneshot<bool>();
  // Queued before the question is opened, so that finish() finds the sender however soon the
  // answer comes.
  waiting_[id].push_back(std::move(sender));
  // While a download runs or the question is open, a further caller just waits for the same
  // result.
  if (!progress(id) && asking_.insert(id).second) spawn(ask(id, window)).detach();
  co_return (co_await answer.receive()).value_or(false);
}

Task<void> Downloads::ask(std::string id, WindowHandle window) {
  // Needs an id that the manifest knows, which make_available has checked.
  const uint64_t size = manifest().download_size(*manifest().find(id));
  PromptOptions question{
      .message = model_question(id).str(),
      .detail = tr("models.question_about", {{"size", foundation::size_text(size)}}).str(),
      .buttons = {{Button::Kind::Default, tr("models.download").str()},
                  {Button::Kind::Cancel, tr("common.cancel").str()}}};
  const auto answer = co_await ui_component::dialog::ask(std::move(question), window);
  asking_.erase(id);
  // 0 is the first button, the download; any other answer, or none, is a refusal. If a download
  // was started elsewhere meanwhile, the waiting ones get its result and not a no.
  if (answer == 0u)
    start(id, window);
  else if (!progress(id))
    finish(id, false);
}

void Downloads::start(const std::string& id, WindowHandle window) {
  const ml::Model* model = manifest().find(id);
  if (!model || progress(id)) return;
  // Replaces an earlier failure, so a new attempt starts with a clean status.
  status_[id] = {.progress = 0.f};
  JobControl job = ui::watched_job(listener([this, id] { show_progress(id); }));
  jobs_[id] = job;
  spawn(download(*model, window, job)).detach();
  notify();
}

void Downloads::show_progress(const std::string& id) {
  const auto job = jobs_.find(id);
  // A report may arrive after the download has ended. As long as the job is listed, its status has
  // a progress, which the next line relies on.
  if (job == jobs_.end()) return;
  float& shown = *status_[id].progress;
  const float done = job->second.progress().done;
  // Steps below one percent are not shown: after 0.250, 0.257 is passed over and 0.262 is drawn.
  // The end is always shown.
  if (std::abs(done - shown) < 0.01f && done < 1) return;
  shown = done;
  notify();
}

Task<void> Downloads::download(const ml::Model& model, WindowHandle window, JobControl job) {
  const DownloadPlace place{.models = models_dir(),
                            .base_url = manifest().base_url,
                            .user_agent = fmt::format("{}/{} models", app().slug, app().version)};
  auto done =
      co_await foundation::lanes.run(Lane::Blocking, job, [&model, place](const JobControl& it) {
        auto done = download_model(manifest(), model, place, it);
        if (done) tidy_models_folder(place.models, app().app_id, manifest());
        return done;
      });
  const std::string& id = model.id;
  // Both entries go before anything is announced, so the model no longer counts as being
  // downloaded.
  jobs_.erase(id);
  status_.erase(id);
  if (!window) window = framework::app().active_window();  // the one that asked was closed
  if (done) {
    Notice::show({.text = tr("models.ready", {{"name", model_name(id)}}),
                  .tone = Notice::Tone::Done,
                  .window = window});
  } else if (done.error() == Error::Kind::Cancelled) {
    // The user does not want it: nothing shall stay behind.
    co_await framework::app().background(
        [&model, place] { remove_partial_files(place.models, model); });
  } else {
    log_warn("shell::ml", "{} was not downloaded: {}", id, done.error().message());
    // Keeps the failure for status(). The notice holds a copy of its own, which a new attempt does
    // not change.
    const Status failed{.progress = std::nullopt, .failure = done.error()};
    status_[id] = failed;
    Notice::show({.text_now = [failed] { return failed.failure_text(); },
                  .kind = Notice::Kind::Lasting,
                  .tone = Notice::Tone::Failure,
                  .window = window});
  }
  finish(id, done.has_value());
}

void Downloads::finish(const std::string& id, bool is_there) {
  // The list is emptied before the first answer goes out, so a waiter that asks again at once
  // lands in a new list.
  for (OneshotSender<bool>& waiter : std::exchange(waiting_[id], {}))
    std::move(waiter).send(is_there);
  notify();
}

// Only asks the job to stop; download() clears up and answers the waiting ones once the transfer
// has returned.
void Downloads::cancel(std::string_view id) {
  if (const auto job = jobs_.find(id); job != jobs_.end()) job->second.cancel();
}

void Downloads::remove(std::string_view id) {
  const ml::Model* model = manifest().find(id);
  if (!model) return;
  if (auto removed = remove_model(models_dir(), *model); !removed)
    log_warn("shell::ml", "a model could not be deleted: {}", removed.error().message());
  notify();
}

const Entity<Downloads>& downloads() {
  struct Kept {
    Entity<Downloads> entity = make_entity<Downloads>();
  };
  return global_or_make<Kept>().entity;
}

void claim_models() {
  const Path models = models_dir();
  std::error_code error;
  // Without a models folder there is nothing to tidy, and none is created for it.
  if (!std::filesystem::is_directory(models, error)) return;
  // The id is copied into a string of its own, because the task runs after this function has
  // returned.
  foundation::lanes.post(Lane::Blocking, [models, id = std::string(app().app_id)] {
    tidy_models_folder(models, id, manifest());
  });
}

}  // namespace shell::ml
