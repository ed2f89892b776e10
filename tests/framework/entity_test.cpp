#include "framework/entity.h"

#include <gtest/gtest.h>

#include <thread>

#include "framework/testing.h"

namespace framework {
namespace {

struct Changed {
  int by;
};

class Counter : public Model {
 public:
  void add(int n) {
    count_ += n;
    emit(Changed{n});
    notify();
  }
  int count() const { return count_; }

  Task<void> count_up() { return spawn(count_slowly(this)); }

 private:
  static Task<void> count_slowly(Counter* self) {
    while (true) {
      co_await sleep_for(1s);
      self->add(1);
    }
  }
  int count_ = 0;
};

class Log : public Model {
 public:
  explicit Log(const Entity<Counter>& counter) {
    subscribe<Changed>(counter, [this](const Changed& event) { add(event.by); });
    observe(counter, [this] { add(0); });
  }
  std::vector<int> entries;

 private:
  void add(int entry) { entries.push_back(entry); }
};

TEST(Entity, TellsItsListenersInOrderWhenTheUpdateEnds) {
  auto counter = make_entity<Counter>();
  auto log = make_entity<Log>(counter);
  counter.update([&](Counter& it) {
    it.add(1);
    it.add(2);
    EXPECT_TRUE(log->entries.empty());
  });
  // Several notifies are one, which came after the first event.
  EXPECT_EQ(log->entries, (std::vector{1, 0, 2}));
}

TEST(Entity, HearsOnlyWhatComesAfterItSubscribed) {
  auto counter = make_entity<Counter>();
  Entity<Log> log;
  counter.update([&](Counter& it) {
    it.add(1);
    log = make_entity<Log>(WeakEntity<Counter>(counter.cell()).upgrade());
    it.add(2);
  });
  EXPECT_EQ(log->entries, (std::vector{2}));
}

TEST(Entity, LivesAsLongAsAHandle) {
  auto counter = make_entity<Counter>();
  auto weak = counter.weak();
  {
    detail::UpdateScope update;
    counter = {};
    EXPECT_FALSE(weak.upgrade());
    EXPECT_FALSE(weak.update([](Counter& it) { it.add(1); }));
  }
}

TEST(Entity, DropsASubscriptionInsideItsOwnCallback) {
  auto counter = make_entity<Counter>();
  int calls = 0;
  auto watch = std::make_shared<Subscription>();
  *watch = observe(counter, [&calls, watch] {
    ++calls;
    *watch = {};
  });
  counter.update([](Counter& it) { it.add(1); });
  counter.update([](Counter& it) { it.add(1); });
  EXPECT_EQ(calls, 1);
}

TEST(Entity, CanBeReservedAndFilledLater) {
  struct Plain {
    int value;
  };
  auto reserved = reserve_entity<Plain>();
  auto early = reserved.entity().weak();
  auto entity = std::move(reserved).fill(7);
  EXPECT_EQ(early.upgrade()->value, 7);
}

TEST(EntityDeathTest, MisuseStopsTheProgramAndNamesTheType) {
  auto counter = make_entity<Counter>();
  EXPECT_DEATH(counter.update([&](Counter&) { return counter->count(); }),
               "cannot read .*Counter while it is being updated");
  EXPECT_DEATH(counter.update([&](Counter&) { counter.update([](Counter& it) { it.add(1); }); }),
               "cannot update .*Counter while it is being updated");
  EXPECT_DEATH((void)global<Changed>(), "there is no application");
}

TEST(Entity, EndsItsTasksWithItself) {
  TestApp desktop;
  auto counter = make_entity<Counter>();
  counter.update([](Counter& it) { it.count_up().detach(); });
  desktop.advance(3s);
  EXPECT_EQ(counter->count(), 3);
  counter = {};
  desktop.advance(3s);
}

TEST(Entity, IsReleasedOnTheUiThreadWhereverItsHandleGoes) {
  struct Fragile {
    std::thread::id* destroyed_on;
    ~Fragile() { *destroyed_on = std::this_thread::get_id(); }
  };
  TestApp desktop;
  std::thread::id destroyed_on;
  app().background([handle = make_entity<Fragile>(&destroyed_on)] {}).detach();
  desktop.wait_until([&] { return destroyed_on != std::thread::id(); });
  EXPECT_EQ(destroyed_on, std::this_thread::get_id());
}

TEST(App, RunsEffectsInOneQueue) {
  TestApp desktop;
  std::vector<std::string> order;
  auto counter = make_entity<Counter>();
  auto events = subscribe<Changed>(counter, [&](const Changed&) {
    order.push_back("event");
    app().defer([&] { order.push_back("deferred by the event"); });
  });
  auto globals = observe_global<int>([&] { order.push_back("global"); });
  {
    detail::UpdateScope update;
    counter.update([](Counter& it) { it.add(1); });
    set_global(5);
    app().defer([&] { order.push_back("deferred"); });
    EXPECT_TRUE(order.empty());
  }
  EXPECT_EQ(order,
            (std::vector<std::string>{"event", "global", "deferred", "deferred by the event"}));
  EXPECT_EQ(global<int>(), 5);
}

TEST(App, RunsQuitHooksOnceAndInOrder) {
  TestApp desktop;
  std::vector<int> order;
  auto first = app().on_quit([&] { order.push_back(1); });
  auto second = app().on_quit([&] { order.push_back(2); });
  app().quit();
  app().quit();
  EXPECT_EQ(order, (std::vector{1, 2}));
}

}  // namespace
}  // namespace framework
