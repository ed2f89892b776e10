#include "pdf_engine/engine/engine.h"

#include <pthread.h>

#include <algorithm>
#include <condition_variable>
#include <cstring>
#include <mutex>

#include "foundation/lanes.h"
#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/jobs.h"
#include "pdf_engine/engine/pdfium.h"

namespace pdf_editor::engine {

struct Engine::Queue {
  std::mutex mutex;
  std::condition_variable arrived;
  std::vector<std::unique_ptr<EngineRequest>> heap;  // the next one in front
  uint64_t next_id = 0;

  static bool later(const std::unique_ptr<EngineRequest>& a,
                    const std::unique_ptr<EngineRequest>& b) {
    return std::pair(a->priority, a->id) > std::pair(b->priority, b->id);
  }
  void push(std::unique_ptr<EngineRequest> request) {
    {
      std::lock_guard lock(mutex);
      request->id = next_id++;
      heap.push_back(std::move(request));
      std::push_heap(heap.begin(), heap.end(), later);
    }
    arrived.notify_one();
  }
  std::unique_ptr<EngineRequest> pop() {
    std::unique_lock lock(mutex);
    arrived.wait(lock, [&] { return !heap.empty(); });
    std::pop_heap(heap.begin(), heap.end(), later);
    auto request = std::move(heap.back());
    heap.pop_back();
    return request;
  }
};

void* Engine::thread_main(void* argument) {
  pthread_setname_np(pthread_self(), "pdf-engine");
  auto* queue = static_cast<Queue*>(argument);
  auto loaded = load_library();
  // Left alone at exit, like PDFium itself: the process may end in the middle of a job.
  auto* state = new EngineState;
  while (true) {
    auto request = queue->pop();
    if (request->is_cancelled()) continue;
    if (loaded)
      request->run(*state);
    else
      request->refuse(loaded.error());
  }
}

Result<Engine, EngineError> Engine::start() {
  auto* queue = new Queue;  // the thread uses it until the process ends
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  pthread_attr_setstacksize(&attributes, 16 << 20);  // PDFium recurses deeply on some pages
  pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
  pthread_t thread;
  int failure = pthread_create(&thread, &attributes, &Engine::thread_main, queue);
  pthread_attr_destroy(&attributes);
  if (failure != 0) return Err(EngineError(EngineError::Kind::Unavailable, std::strerror(failure)));
  return Engine(queue);
}

Result<Engine, EngineError> Engine::global() {
  static const auto* engine = new Result<Engine, EngineError>(start());
  return *engine;
}

void Engine::post(std::unique_ptr<EngineRequest> request) const {
  queue_->push(std::move(request));
}

template <class T>
Ticket<T> Engine::submit_with_file(
    Priority priority, std::filesystem::path path, std::optional<std::string> password,
    std::move_only_function<Result<T, EngineError>(EngineState&, FileContents)> job) const {
  using Reply = Result<T, EngineError>;
  auto contents = std::make_shared<Result<FileContents, EngineError>>();
  auto [sender, receiver] = oneshot<Reply>();
  auto request = std::make_unique<detail::JobRequest<T>>(
      priority, WhenDropped::Cancel,
      [contents, job = std::move(job)](EngineState& state, const EngineRequest&) mutable -> Reply {
        return job(state, TRY(std::move(*contents)));
      },
      std::move(sender));
  lanes.post(Lane::Blocking, [=, *this, request = std::move(request)]() mutable {
    if (!request->is_cancelled()) *contents = FileContents::read(path, password.value_or(""));
    post(std::move(request));
  });
  return Ticket<T>(std::move(receiver));
}

Ticket<DocumentSnapshot> Engine::open_document(std::filesystem::path path,
                                               std::optional<std::string> password) const {
  return submit_with_file<DocumentSnapshot>(
      Priority::Now, path, password, [=](EngineState& state, FileContents contents) {
        return jobs::open_document(state, std::move(contents), path, password);
      });
}

Ticket<DocumentSnapshot> Engine::open_as_new(std::filesystem::path path,
                                             std::optional<std::string> password) const {
  return submit_with_file<DocumentSnapshot>(
      Priority::Now, path, password, [=](EngineState& state, FileContents contents) {
        return jobs::open_as_new(state, std::move(contents), path, password);
      });
}

Ticket<PageBitmap> Engine::render_first_page(std::filesystem::path path, uint32_t width) const {
  return submit_with_file<PageBitmap>(
      Priority::Idle, path, {}, [=](EngineState& state, FileContents contents) {
        return jobs::render_first_page(state, std::move(contents), path, width);
      });
}

Ticket<DocumentSnapshot> Engine::open_bytes(std::string pdf,
                                            std::optional<std::string> password) const {
  return submit<DocumentSnapshot>(
      Priority::Now, [pdf = std::move(pdf), password = std::move(password)](
                         EngineState& state, const EngineRequest&) mutable {
        return jobs::open_bytes(state, std::move(pdf), std::move(password));
      });
}

void Engine::close_document(DocumentId document) const {
  (void)submit<void>(
      Priority::Now,
      [=](EngineState& state, const EngineRequest&) -> Result<void, EngineError> {
        state.remove(document);
        return {};
      },
      WhenDropped::RunAnyway);
}

Ticket<DocumentSnapshot> Engine::unlock(DocumentId document, std::string password) const {
  return submit<DocumentSnapshot>(Priority::Now,
                                  [=](EngineState& state, const EngineRequest&) mutable {
                                    return jobs::unlock(state, document, std::move(password));
                                  });
}

Ticket<std::optional<std::string>> Engine::password(DocumentId document) const {
  using Reply = Result<std::optional<std::string>, EngineError>;
  return submit<std::optional<std::string>>(Priority::Now,
                                            [=](EngineState& state, const EngineRequest&) -> Reply {
                                              return TRY(state.document(document))->password;
                                            });
}

Ticket<DocumentSnapshot> Engine::snapshot(DocumentId document) const {
  using Reply = Result<DocumentSnapshot, EngineError>;
  return submit<DocumentSnapshot>(Priority::Now,
                                  [=](EngineState& state, const EngineRequest&) -> Reply {
                                    TRY(state.document(document));
                                    return state.snapshot(document);
                                  });
}

Ticket<PageBitmap> Engine::render_page(DocumentId document, RenderRequest request) const {
  return submit<PageBitmap>(request.priority, [=](EngineState& state, const EngineRequest&) {
    return jobs::render_page(state, document, request);
  });
}

Ticket<PageText> Engine::page_text(DocumentId document, PageSelector page) const {
  return submit<PageText>(Priority::Now, [=](EngineState& state, const EngineRequest&) {
    return jobs::page_text(state, document, page);
  });
}

Ticket<std::string> Engine::plain_text(DocumentId document, PageSelector page) const {
  return submit<std::string>(Priority::Now, [=](EngineState& state, const EngineRequest&) {
    return jobs::plain_text(state, document, page);
  });
}

Ticket<StyledText> Engine::styled_text(DocumentId document, PageSelector page) const {
  return submit<StyledText>(Priority::Now, [=](EngineState& state, const EngineRequest&) {
    return jobs::styled_text(state, document, page);
  });
}

Ticket<std::vector<PageLink>> Engine::page_links(DocumentId document, PageSelector page) const {
  return submit<std::vector<PageLink>>(Priority::Now,
                                       [=](EngineState& state, const EngineRequest&) {
                                         return jobs::page_links(state, document, page);
                                       });
}

Ticket<SharedForm> Engine::form_fields(DocumentId document) const {
  return submit<SharedForm>(Priority::Now, [=](EngineState& state, const EngineRequest&) {
    return jobs::form_fields(state, document);
  });
}

Ticket<std::vector<OutlineItem>> Engine::outline(DocumentId document) const {
  return submit<std::vector<OutlineItem>>(
      Priority::Now,
      [=](EngineState& state, const EngineRequest&) { return jobs::outline(state, document); });
}

Ticket<std::vector<SearchHit>> Engine::find_text(DocumentId document, SearchQuery query) const {
  return submit<std::vector<SearchHit>>(Priority::Later,
                                        [=](EngineState& state, const EngineRequest& request) {
                                          return jobs::find_text(state, request, document, query);
                                        });
}

Ticket<std::vector<PageKey>> Engine::pages_without_text(DocumentId document) const {
  return submit<std::vector<PageKey>>(Priority::Later,
                                      [=](EngineState& state, const EngineRequest& request) {
                                        return jobs::pages_without_text(state, request, document);
                                      });
}

Ticket<std::vector<PagePair>> Engine::compare_text(DocumentId document, std::filesystem::path other,
                                                   std::optional<std::string> password) const {
  return submit<std::vector<PagePair>>(
      Priority::Now, [=](EngineState& state, const EngineRequest& request) mutable {
        return jobs::compare_text(state, request, document, other, std::move(password));
      });
}

Ticket<DocumentSnapshot> Engine::apply_edit(DocumentId document, DocumentEdit edit) const {
  return submit<DocumentSnapshot>(Priority::Now, [=](EngineState& state, const EngineRequest&) {
    return jobs::apply_edit(state, document, edit);
  });
}

Ticket<DocumentSnapshot> Engine::undo(DocumentId document) const {
  return submit<DocumentSnapshot>(
      Priority::Now,
      [=](EngineState& state, const EngineRequest&) { return jobs::undo(state, document); },
      WhenDropped::RunAnyway);
}

Ticket<DocumentSnapshot> Engine::redo(DocumentId document) const {
  return submit<DocumentSnapshot>(
      Priority::Now,
      [=](EngineState& state, const EngineRequest&) { return jobs::redo(state, document); },
      WhenDropped::RunAnyway);
}

Ticket<DocumentSnapshot> Engine::save(DocumentId document,
                                      std::optional<std::filesystem::path> target,
                                      KeepBackup backup, ChangedFile changed) const {
  return submit<DocumentSnapshot>(
      Priority::Now,
      [=](EngineState& state, const EngineRequest&) {
        return jobs::save(state, document, target, backup, changed);
      },
      WhenDropped::RunAnyway);
}

Ticket<DocumentSnapshot> Engine::protect(DocumentId document, ProtectionChange change) const {
  return submit<DocumentSnapshot>(
      Priority::Now,
      [=](EngineState& state, const EngineRequest&) {
        return jobs::protect(state, document, change);
      },
      WhenDropped::RunAnyway);
}

Ticket<void> Engine::write_copy(DocumentId document, std::filesystem::path target) const {
  return submit<void>(Priority::Idle, [=](EngineState& state, const EngineRequest&) {
    return jobs::write_copy(state, document, target);
  });
}

Ticket<std::string> Engine::chosen_pages(DocumentId document, PageIds pages) const {
  return submit<std::string>(Priority::Now, [=](EngineState& state, const EngineRequest&) {
    return jobs::chosen_pages(state, document, pages);
  });
}

Ticket<uint32_t> Engine::save_pages(DocumentId document, std::vector<PagesFile> files) const {
  return submit<uint32_t>(Priority::Now, [=](EngineState& state, const EngineRequest&) {
    return jobs::save_pages(state, document, files);
  });
}

Ticket<uint32_t> Engine::export_pictures(DocumentId document, std::vector<uint32_t> positions,
                                         std::vector<std::filesystem::path> targets,
                                         uint32_t dpi) const {
  return submit<uint32_t>(Priority::Later, [=](EngineState& state, const EngineRequest& request) {
    return jobs::export_pictures(state, request, document, positions, targets, dpi);
  });
}

}  // namespace pdf_editor::engine
