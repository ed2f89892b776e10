#include "framework/application/executors.h"

#include "framework/app.h"

namespace framework::detail {

UiExecutor::UiExecutor(std::shared_ptr<foundation::Executor> platform)
    : platform_(std::move(platform)) {}

foundation::Job UiExecutor::as_update(foundation::Job job) {
  return [open = open_, job = std::move(job)]() mutable {
    if (!*open) return;
    UpdateScope scope;
    job();
    job = nullptr;
  };
}

void UiExecutor::post(foundation::Job job) {
  if (*open_) platform_->post(as_update(std::move(job)));
}

void UiExecutor::post_at(Instant due, foundation::Job job) {
  if (*open_) platform_->post_at(due, as_update(std::move(job)));
}

bool UiExecutor::is_current_thread() const {
  return platform_->is_current_thread();
}

Instant UiExecutor::now() const {
  return platform_->now();
}

void UiExecutor::close() {
  *open_ = false;
}

namespace {

class EntityExecutor : public foundation::Executor {
 public:
  EntityExecutor(const CellPtr& cell, std::shared_ptr<foundation::Executor> ui)
      : cell_(cell), ui_(std::move(ui)) {}

  void post(foundation::Job job) override { ui_->post(as_update(std::move(job))); }
  void post_at(Instant due, foundation::Job job) override {
    ui_->post_at(due, as_update(std::move(job)));
  }
  bool is_current_thread() const override { return ui_->is_current_thread(); }
  Instant now() const override { return ui_->now(); }

 private:
  foundation::Job as_update(foundation::Job job) {
    return [cell = cell_, job = std::move(job)]() mutable {
      CellPtr alive = cell.lock();
      if (!alive || !alive->value || alive->strong == 0) return;
      Lease lease(std::move(alive));
      job();
      job = nullptr;
    };
  }

  std::weak_ptr<EntityCell> cell_;
  std::shared_ptr<foundation::Executor> ui_;
};

}  // namespace

std::shared_ptr<foundation::Executor> make_entity_executor(const CellPtr& cell) {
  return std::make_shared<EntityExecutor>(cell, app().executor());
}

}  // namespace framework::detail
