/*
 * Checks how the task manager admits, queues, delays, repeats, removes and ends tasks. Most tests
 * fill workers with block(), post more tasks while the number of running ones is known, and let
 * everything go with open(). Results are read from the manager's traces or from variables the
 * tasks change. Many waits have no time limit, so a broken rule can show as a hang instead of a
 * failed check.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>
#include <latch>
#include <mutex>
#include <stdexcept>
#include <thread>

#include "foundation/Factory.h"
#include "foundation/tasks/TaskManagerImpl.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::Foundation;
using testing::Contains;
using testing::ElementsAre;
using testing::MatchesRegex;

constexpr uint32_t hour = 3600 * 1000;

// Keeps the traces. Those of a posting are there when the call returns.
class TraceLog : public Logger {
 public:
  void SetPath(std::string) override {}
  void SetFilterLevel(Logger_FilterLevel) override {}
  void SetLogFileName(std::string) override {}
  int LogToBuffer(Logger_Priority, const std::string&) override { return 0; }
  int Log(Logger_Priority priority, const std::string& message, int outputs) override {
    EXPECT_EQ(priority, Logger_Priority::Info);
    EXPECT_EQ(outputs, Logger_File);
    // Workers trace from their own threads while the test reads.
    const std::lock_guard lock(m_lock);
    m_lines.push_back(message);
    return 1;
  }
  // Empties the list as well, so the next check sees only later traces.
  std::vector<std::string> take() {
    const std::lock_guard lock(m_lock);
    return std::exchange(m_lines, {});
  }

 private:
  std::mutex m_lock;
  std::vector<std::string> m_lines;
};

class TaskManagerTest : public testing::Test {
 protected:
  TaskManagerTest() { SimpleFileSystem::SetDataCachePath(m_folder.path()); }

  std::shared_ptr<Task> post(TaskManager& manager, std::function<void()> function,
                             TaskPriority priority = TaskPriority::High, uint32_t delay = 0,
                             bool periodic = false) {
    return manager.RunTask("Caller.cpp", 54, std::move(function), delay, priority, periodic);
  }

  // Occupies workers until open() is called.
  void block(TaskManager& manager, int workers, TaskPriority priority = TaskPriority::High) {
    // Returning only after all tasks have started makes the running count exact for the next
    // posting. It would wait forever if the manager admitted fewer tasks than asked for.
    const auto started = std::make_shared<std::latch>(workers);
    const auto wait = [started, gate = m_gate] {
      started->count_down();
      gate.wait();
    };
    for (int i = 0; i < workers; ++i) post(manager, wait, priority);
    started->wait();
  }
  // Works once per test, since a promise takes its value only once.
  void open() { m_opener.set_value(); }

  const std::shared_ptr<TraceLog> m_log = std::make_shared<TraceLog>();

 private:
  support::TemporaryFolder m_folder;
  std::promise<void> m_opener;
  // Made from m_opener, so it must be declared after it. Each blocked task holds its own copy.
  std::shared_future<void> m_gate = m_opener.get_future().share();
};

TEST_F(TaskManagerTest, AdmitsByTheLimitOfThePriority) {
  // The blocking tasks have high priority, so they can fill any number of workers. With 12
  // workers, low tasks are admitted while fewer than 6 run, medium ones below 9 and high ones
  // below 12. With 20 workers the medium limit is 16, which fits four fifths rounded down: 9.6
  // gives 9 and 16 stays 16.
  constexpr struct {
    uint32_t workers;
    int running;
    TaskPriority priority;
    bool admitted;
  } Cases[] = {
      {12, 5, TaskPriority::Low, true},     {12, 6, TaskPriority::Low, false},
      {12, 8, TaskPriority::Medium, true},  {12, 9, TaskPriority::Medium, false},
      {12, 11, TaskPriority::High, true},   {12, 12, TaskPriority::High, false},
      {20, 15, TaskPriority::Medium, true}, {20, 16, TaskPriority::Medium, false},
  };
  // Keeps the managers until open() has been called, since their blocked tasks cannot end before
  // that.
  std::vector<std::unique_ptr<TaskManagerImpl>> managers;
  for (const auto& [workers, running, priority, admitted] : Cases) {
    auto& manager = *managers.emplace_back(std::make_unique<TaskManagerImpl>(12));
    manager.Resize(workers);
    block(manager, running);
    manager.SetLogger(m_log);
    m_log->take();
    post(
        manager, [] {}, priority);
    EXPECT_THAT(m_log->take(),
                Contains(admitted ? "[ TaskManager ] push task into thread pool success"
                                  : "[ TaskManager ] push task into wait queue"))
        << running << " running, priority " << static_cast<int>(priority);
    // Keeps later traces of this manager out of the next case.
    manager.SetLogger(nullptr);
  }
  open();
}

TEST_F(TaskManagerTest, TransfersAndTheRestNeverWaitForEachOther) {
  std::promise<void> ran;
  TaskManagerImpl manager(2);
  // Nine transfers run at once in a manager of two, and the low task below still starts, so
  // transfers do not count towards its limit.
  block(manager, 9, TaskPriority::Transfer);
  post(
      manager, [&] { ran.set_value(); }, TaskPriority::Low);
  ran.get_future().wait();
  block(manager, 2);
  // The reverse: both ordinary workers are taken, yet a tenth transfer starts.
  block(manager, 1, TaskPriority::Transfer);
  open();
}

TEST_F(TaskManagerTest, RunsWaitingTasksByPriorityThenInOrder) {
  std::string order;
  std::promise<void> done;
  TaskManagerImpl manager(2);  // limits 2, 1 and 1
  // With both workers taken, everything posted below has to wait. The tasks are posted roughly
  // from last to first, so the final order must come from their priorities.
  block(manager, 2);
  post(
      manager, [&] { order += "d", done.set_value(); }, TaskPriority::Low);
  post(
      manager, [&] { order += "b"; }, TaskPriority::Medium);
  post(
      manager, [&] { order += "c"; }, TaskPriority::Medium);
  const auto removed = post(
      manager, [&] { order += "x"; }, TaskPriority::Medium);
  post(
      manager, [&] { order += "a"; }, TaskPriority::High);
  // Set only now, so that the postings leave no traces in the list.
  manager.SetLogger(m_log);
  manager.Remove(removed);
  EXPECT_THAT(m_log->take(), ElementsAre("[ TaskManager ] Remove task success"));
  open();
  // Medium and low tasks start only when nothing else runs, so "d" comes last and the string needs
  // no lock.
  done.get_future().wait();
  EXPECT_EQ(order, "abcd");
}

TEST_F(TaskManagerTest, GoesOnAfterTasksThatThrow) {
  std::promise<void> ran;
  TaskManagerImpl manager(2);
  // Twice as many as there are workers: if a throw cost a worker or a place in the running count,
  // the last task would never run.
  for (int i = 0; i < 4; ++i) post(manager, [] { throw std::runtime_error("task"); });
  post(manager, [] { throw 1; });
  // Calling an empty std::function throws std::bad_function_call.
  post(manager, {});
  post(manager, [&] { ran.set_value(); });
  ran.get_future().wait();
}

TEST_F(TaskManagerTest, TracesATasksWay) {
  TaskManagerImpl manager(12);
  manager.SetLogger(m_log);
  post(manager, [] {});
  // Waits for the task, so its closing trace is there too.
  manager.ShutDown();
  const auto lines = m_log->take();
  ASSERT_GE(lines.size(), 4u);
  EXPECT_EQ(lines[0],
            "[ TaskManager ] RunTask at <Caller.cpp> line: 54 prio: 0 IsPeriodical: 0 delay = 0");
  EXPECT_EQ(lines[1], "[ TaskManager ] RunTask delay0");
  EXPECT_EQ(
      lines[2],
      "[ TaskManager ] ExecuteTask taskPrio=0, TaskPriorityCount=3, m_activeCount=0, limit=12");
  // These carry varying numbers and may come from a worker, so neither their place nor their exact
  // text is fixed.
  for (const char* line : {
           "\\[[0-9]+\\]\\[ TaskManager \\]task schedule in Caller.cpp line: 54",
           "\\[[0-9]+\\]\\[ TaskManager \\]task begin in Caller.cpp line: 54 wait [0-9]+ time in "
           "Ms",
           "\\[[0-9]+\\]\\[ TaskManager \\]task end in Caller.cpp line: 54 cost [0-9]+ time in Ms",
       })
    EXPECT_THAT(lines, Contains(MatchesRegex(line)));
}

TEST_F(TaskManagerTest, RemovesADelayedTaskButNotARunningOne) {
  TaskManagerImpl manager(2);
  manager.SetLogger(m_log);
  // True only if the removal left the success trace and nothing else.
  const auto removes = [&](const std::shared_ptr<Task>& task) {
    m_log->take();
    manager.Remove(task);
    return m_log->take() == std::vector<std::string>{"[ TaskManager ] Remove task success"};
  };
  const auto captured = std::make_shared<int>();
  auto delayed = post(
      manager, [captured] {}, TaskPriority::High, hour);
  EXPECT_TRUE(removes(delayed));
  delayed.reset();
  // A count of one shows that neither the timer nor the manager still holds the removed function.
  EXPECT_EQ(captured.use_count(), 1);
  EXPECT_FALSE(removes(nullptr));

  std::promise<void> started;
  std::promise<void> go;
  bool finished = false;
  const auto running = post(manager, [&] {
    started.set_value();
    // Holds the task in its run, so that Remove surely meets a running one.
    go.get_future().wait();
    finished = true;
  });
  started.get_future().wait();
  EXPECT_FALSE(removes(running));
  go.set_value();
  manager.ShutDown();
  // ShutDown waited for the task, so the plain bool can be read here.
  EXPECT_TRUE(finished);
}

TEST_F(TaskManagerTest, RepeatsAPeriodicTaskUntilItIsRemoved) {
  int runs = 0;
  std::shared_ptr<Task> task;
  std::latch posted(1);
  std::latch removed(1);
  std::latch copyRan(1);
  // Declared after all that the tasks refer to, so it ends before those objects do.
  TaskManagerImpl manager(2);
  const auto function = [&] {
    if (++runs == 3) {
      // With a period of 1 ms the third run may come before post() has returned and task is
      // assigned.
      posted.wait();
      manager.Remove(task);
      removed.count_down();
    }
    if (runs == 4) copyRan.count_down();
  };
  task = post(manager, function, TaskPriority::Low, 1, true);
  posted.count_down();
  removed.wait();

  // Posted again, the function has a task of its own: active, and not periodic.
  const auto copy = manager.RunTask("Caller.cpp", 60, task, 1);
  EXPECT_NE(copy, task);
  copyRan.wait();
  manager.ShutDown();
  // Three periodic runs and one of the copy; a periodic run after the removal would make it more.
  EXPECT_EQ(runs, 4);
}

TEST_F(TaskManagerTest, RunsNothingAfterItsShutDown) {
  TaskManagerImpl manager(2);
  int ran = 0;
  post(manager, [&] { ++ran; });
  manager.ShutDown();
  EXPECT_EQ(ran, 1);
  manager.SetLogger(m_log);
  // Refused with a trace, and the function is never called.
  post(manager, [&] { ++ran; });
  EXPECT_THAT(m_log->take(), Contains("[ TaskManager ] push task into thread pool fail"));
  EXPECT_EQ(ran, 1);
}

TEST_F(TaskManagerTest, SurvivesItsEndWithWorkInEveryPlace) {
  for (int round = 0; round < 20; ++round) {
    TaskManagerImpl manager(4);
    for (int i = 0; i < 20; ++i) {
      // Mixes all four priorities, delays of 0 and 1 ms, and periodic tasks at every fifth step.
      post(
          manager, [] {}, static_cast<TaskPriority>(i % 4), i % 2, i % 5 == 0);
      // Posts from a worker, possibly while the manager is already being destroyed.
      post(manager, [&] {
        post(
            manager, [] {}, TaskPriority::Low, 1);
      });
    }
  }
}

}  // namespace
