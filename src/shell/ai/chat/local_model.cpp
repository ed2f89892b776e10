/*
 * Keeps a language model loaded and moves it to the processor when the graphics card fails, either
 * while loading or while answering. Loading picks a placement and `load_to` carries it out; an
 * answer takes the current placement and may replace it. `ModelSlot` holds one such model for its
 * callers and loads another when the options change.
 */
#include "shell/ai/chat/local_model.h"

#include <sched.h>

#include <algorithm>
#include <cstdlib>

#include "shell/ai/chat/generation.h"
#include "shell/ai/chat/llama_library.h"
#include "shell/ml/model_files.h"

namespace shell::ai::chat {

using Kind = ml::Error::Kind;

namespace {

/// Threads that have to wait for a core hold up all others: each step of the work needs them all.
uint32_t free_cores() {
  // With 8 allowed cores and a load of 2.7, 6 are free; with a load of 12 the result is still 1.
  // Without a known load all cores count as free.
  double load = 0;
  cpu_set_t allowed;
  const int cores = ::sched_getaffinity(0, sizeof allowed, &allowed) == 0 ? CPU_COUNT(&allowed) : 4;
  if (::getloadavg(&load, 1) != 1) load = 0;
  return static_cast<uint32_t>(std::clamp<int>(cores - static_cast<int>(load), 1, cores));
}

/// One core stays free for the window; a graphics card needs little help.
uint32_t threads_for(const Placement& placement) {
  // On the processor 6 free cores give 5 threads, 16 give 8, and a single one still gives 1.
  const uint32_t cores = free_cores();
  return placement.uses_processor() ? std::clamp(cores, 2u, 9u) - 1 : std::min(cores, 4u);
}

// The loader goes on while this is true, the reverse of the abort callback used for answers.
bool goes_on(float, void* job) {
  return !static_cast<const JobControl*>(job)->is_cancelled();
}

}  // namespace

Result<std::shared_ptr<LocalModel>, ml::Error> LocalModel::load(std::filesystem::path file,
                                                                const ModelOptions& options,
                                                                const JobControl& job) {
  TRY(start_llama());
  std::shared_ptr<LocalModel> model(new LocalModel(std::move(file), options));
  Placement placement;
  if (options.use_graphics_card && start_graphics_cards())
    placement = choose_placement(model->file_, options.context_size);
  auto loaded = model->load_to(placement, job);
  // A cancelled load is not tried again: the user wants it to end, not to move elsewhere.
  if (!loaded && placement.uses_card() && loaded.error() != Kind::Cancelled) {
    log_warn("assistant", "the graphics card could not load the model ({}); the processor runs it",
             loaded.error().message());
    loaded = model->load_to({}, job);
  }
  if (!loaded) return Err(loaded.error());
  // A file that names less than 2048 tokens, or nothing useful, is taken as 2048. Options of 8192
  // with a model trained on 4096 give 4096.
  const int32_t trained = LLAMA_CALL(llama_model_n_ctx_train)(model->model_.get());
  model->context_size_ =
      std::min(options.context_size, static_cast<uint32_t>(std::max(trained, 2048)));
  return model;
}

Result<void, ml::Error> LocalModel::load_to(Placement placement, const JobControl& job) {
  llama_model_params settings = LLAMA_CALL(llama_model_default_params)();
  // The list ends at the first null. An empty list means no card, whereas no list at all would let
  // llama.cpp use every card it finds.
  ggml_backend_dev_t devices[] = {nullptr, nullptr};
  if (placement.uses_card()) devices[0] = LLAMA_CALL(ggml_backend_dev_get)(placement.device);
  settings.devices = devices;
  settings.n_gpu_layers = static_cast<int32_t>(placement.layers);
  settings.progress_callback = goes_on;
  settings.progress_callback_user_data = const_cast<JobControl*>(&job);
  llama_model* loaded = LLAMA_CALL(llama_model_load_from_file)(file_.c_str(), settings);
  // A null model can mean a stop or a failure, and only the job can tell which.
  if (!loaded && job.is_cancelled()) return Err(ml::Error{Kind::Cancelled});
  if (!loaded) return Err(llama_failure("the file could not be loaded"));
  // Replaced after success, so a failed load leaves model and placement as they were.
  model_ = std::shared_ptr<llama_model>(loaded, LLAMA_CALL(llama_model_free));
  placement_ = placement;
  return {};
}

size_t LocalModel::count_tokens(std::string_view text) const {
  return chat::count_tokens(model_.get(), text);
}

Result<std::string, ml::Error> LocalModel::generate(const std::vector<Message>& messages,
                                                    size_t most_tokens, const OnText& on_text,
                                                    const JobControl& job) {
  // A second question waits here until the first is answered.
  std::lock_guard lock(generating_);
  bool has_told = false;
  const OnText tell = [&](std::string_view piece) {
    has_told = true;
    if (on_text) on_text(piece);
  };
  const auto run = [&] {
    // 0 leaves the choice to us. It is made for each run, since load and placement may have
    // changed.
    const uint32_t threads = options_.threads ? options_.threads : threads_for(placement_);
    return chat::generate({model_.get(), context_size_, threads}, messages, most_tokens, tell, job);
  };
  auto answer = run();
  // Input that does not fit or a cancelled job would end the same way on the processor; only a
  // model failure is worth moving for.
  if (answer || !placement_.uses_card() || answer.error() != Kind::Model) return answer;
  log_warn("assistant", "the graphics card failed ({}); the processor takes over",
           answer.error().message());
  // The new placement stays, so later answers start on the processor.
  TRY(load_to({}, job));
  // What was told cannot be taken back.
  return has_told ? answer : run();
}

Result<std::shared_ptr<ChatModel>, ml::Error> ModelSlot::get(const ModelOptions& options,
                                                             const std::function<void()>& on_load,
                                                             const JobControl& job) {
  // Held while loading, so a second caller waits and then gets the same model instead of loading
  // its own.
  std::lock_guard lock(mutex_);
  // Without stored options, as after `put`, the model suits any request.
  if (model_ && options_.value_or(options) == options) return model_;
  model_.reset();  // never two in memory
  on_load();
  // If this or the load fails, the slot stays empty and the next call tries again.
  const auto installed = TRY(ml::model_files("assistant", job));
  model_ = TRY(LocalModel::load(installed.files.front(), options, job));
  options_ = options;
  return model_;
}

void ModelSlot::release() {
  std::lock_guard lock(mutex_);
  // Gives up the slot's share only; a caller that still holds the model can finish with it.
  model_.reset();
}

void ModelSlot::put(std::shared_ptr<ChatModel> model) {
  std::lock_guard lock(mutex_);
  model_ = std::move(model);
  options_.reset();
}

}  // namespace shell::ai::chat
