#pragma once

#include <vector>

#include "foundation/job_control.h"
#include "ui/notice.h"
#include "ui/running_work.h"

namespace ui {

/// All messages and all running work of the program. NotificationList shows those of its window.
class MessageStore : public framework::Model {
 public:
  struct Message {
    uint64_t number = 0;      ///< no other has it
    bool is_outcome = false;  ///< of work: other notices don't replace it
    Notice notice;
    Duration remaining{};
    bool is_leaving = false;
  };
  struct Work {
    uint64_t number = 0;
    RunningWork::Options options;
    JobControl job;
    bool is_shown = false;  ///< not yet, if it may be over in a moment
  };

  static framework::Entity<MessageStore> global();
  /// Empty if there was nothing to show yet, or if the program is ending.
  static framework::Entity<MessageStore> find();

  const std::vector<Message>& messages() const { return messages_; }
  const std::vector<Work>& works() const { return works_; }

  enum class Replaces : bool { Nothing, NoticeOfItsPlace };
  void show(Notice notice, Replaces replaces);
  void dismiss(uint64_t number);
  /// While a list is looked at, no time runs out.
  void hold(framework::WindowId window, bool held);

  void add(Work work);
  void remove_work(uint64_t number);
  void let_go(uint64_t number);

 private:
  Task<void> run_out(uint64_t number);
  Task<void> leave(uint64_t number);
  Task<void> show_later(uint64_t number);
  bool is_held() const;
  Message* message(uint64_t number);

  std::vector<Message> messages_;
  std::vector<Work> works_;
  std::vector<framework::WindowId> held_;
  uint64_t last_number_ = 0;
};

}  // namespace ui
