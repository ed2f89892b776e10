#pragma once

#include <map>
#include <set>

#include "foundation/channel.h"
#include "framework/entity.h"
#include "framework/window.h"
#include "shell/ml/model_files.h"

namespace shell::ml {

/// The downloads of this run. Views that read it are drawn again when something changes.
class Downloads final : public framework::Model {
 public:
  struct Status {
    std::optional<float> progress;  ///< none: it failed
    std::optional<Error> failure = {};
    SharedString failure_text() const;
  };
  /// Null when nothing goes on and nothing has failed.
  const Status* status(std::string_view id) const;
  /// How far it is; none when it is not on its way.
  std::optional<float> progress(std::string_view id) const;

  /// True once the model is there. If it is missing, the user is asked in this window, once for all
  /// who wait. False: declined, failed, or not to be had here.
  Task<bool> make_available(std::string id, framework::WindowHandle window);
  /// Without a question. One that is on its way goes on.
  void start(const std::string& id, framework::WindowHandle window);
  void cancel(std::string_view id);
  void remove(std::string_view id);

 private:
  Task<void> ask(std::string id, framework::WindowHandle window);
  Task<void> download(const ml::Model& model, framework::WindowHandle window, JobControl job);
  void show_progress(const std::string& id);
  void finish(const std::string& id, bool is_there);

  std::map<std::string, Status, std::less<>> status_;
  std::map<std::string, JobControl, std::less<>> jobs_;
  std::map<std::string, std::vector<OneshotSender<bool>>> waiting_;
  std::set<std::string> asking_;
};

const framework::Entity<Downloads>& downloads();

/// At the start: tells other programs which models this one uses, and removes old ones. Nothing
/// happens on a computer that has none.
void claim_models();

}  // namespace shell::ml
