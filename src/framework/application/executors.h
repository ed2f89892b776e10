#pragma once

#include <memory>

#include "framework/entity.h"

namespace framework::detail {

/// The platform's queue, with every job run as an update of the application. After `close` it
/// drops what it is given.
class UiExecutor : public foundation::Executor {
 public:
  explicit UiExecutor(std::shared_ptr<foundation::Executor> platform);
  void post(foundation::Job job) override;
  void post_at(Instant due, foundation::Job job) override;
  bool is_current_thread() const override;
  Instant now() const override;
  void close();

 private:
  foundation::Job as_update(foundation::Job job);
  std::shared_ptr<foundation::Executor> platform_;
  std::shared_ptr<std::atomic<bool>> open_ = std::make_shared<std::atomic<bool>>(true);
};

/// Runs the tasks of one entity: each step is an update of it.
std::shared_ptr<foundation::Executor> make_entity_executor(const CellPtr& cell);

}  // namespace framework::detail
