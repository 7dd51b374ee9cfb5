/*
 * Stands in for the foundation's clock and task manager with one number of milliseconds and one
 * queue sorted by due time. Running a task only puts a job into the queue. A call of `pass` then
 * takes the due jobs one by one, sets the clock to the time of each before it runs, and empties
 * the main bus in between, so nothing waits for real time.
 */
#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>

#include "foundation/Factory.h"
#include "foundation/tasks/TaskManager.h"
#include "foundation/util/Time.h"
#include "support/MainBus.h"

namespace support {

// The process's clock and task manager, moved on by the test: a day passes in seconds, and always
// in the same way. Tasks and bus events run inside `pass`, on the calling thread.
class QuickClock : Qz::Foundation::FoundationFactoryDelegate {
 public:
  // The first call must come before anything asks the foundation for an object.
  static QuickClock& get() {
    static QuickClock* const clock = [] {
      auto* made = new QuickClock;
      if (!Qz::Foundation::FoundationFactory::LoadFactoryDelegate(made)) std::abort();
      return made;
    }();
    return *clock;
  }

  int64_t nowMs() const { return nowMs_; }  // since 1970

  // Runs what is due until then, and what comes of it.
  void pass(int64_t milliseconds = 0) {
    const int64_t end = nowMs_ + milliseconds;
    // The bus comes first, as its events may post tasks that are due within the same span. In a
    // pass of 1000 ms, a job at 300 that posts another with a delay of 500 sees it run at 800;
    // with a delay of 800 it waits for a later pass.
    do deliverAll();
    while (tasks_->runNext(end));
    nowMs_ = end;
  }

 private:
  using Task = Qz::Foundation::Task;

  struct Time : Qz::Foundation::TimeStd {
    // Counts from 0 at the start of the clock and wraps after 2^32 ms, about 49 days.
    uint32_t timeInMs() override { return static_cast<uint32_t>(get().nowMs_ - startMs); }
    std::time_t time(std::time_t* seconds) override {
      const auto now = static_cast<std::time_t>(get().nowMs_ / 1000);
      return seconds ? *seconds = now : now;
    }
  };

  class Tasks : public Qz::Foundation::TaskManager {
   public:
    std::shared_ptr<Task> RunTask(std::string, uint32_t, std::function<void()> function,
                                  uint32_t delay, Qz::Foundation::TaskPriority,
                                  bool periodic) override {
      const auto job = std::make_shared<Job>();
      job->function = std::move(function);
      job->delay = delay;
      job->isPeriodic = periodic;
      return post(job);
    }
    std::shared_ptr<Task> RunTask(std::string, uint32_t, const std::shared_ptr<Task>& task,
                                  uint32_t delay) override {
      // Posts a new job with a copy of the function, to run once. Removing the old task doesn't
      // stop the new one. The cast needs a task that this manager made.
      return RunTask({}, 0, static_cast<Job&>(*task).function, delay, {}, false);
    }
    void Remove(const std::shared_ptr<Task>& task) override {
      // The job stays in the queue and is dropped when its time comes.
      if (task) static_cast<Job&>(*task).isRemoved = true;
    }
    void Resize(uint32_t) override {}
    void SetLogger(std::shared_ptr<Qz::Foundation::Logger>) override {}
    void ShutDown() override {}

    bool runNext(int64_t end) {
      std::unique_lock lock(mutex_);
      if (due_.empty() || due_.begin()->first > end) return false;
      const auto next = due_.extract(due_.begin());
      // The function may post tasks, which takes the same mutex, so it must run unlocked.
      lock.unlock();
      get().nowMs_ = std::max<int64_t>(get().nowMs_, next.key());
      const std::shared_ptr<Job>& job = next.mapped();
      if (!job->isRemoved) job->function();
      // Asks again, because the function may have removed its own task. The next turn counts from
      // the clock's present time. A periodic job with a delay of 0 would be due again at once and
      // keep `pass` from returning.
      if (!job->isRemoved && job->isPeriodic) post(job);
      return true;
    }

   private:
    struct Job : Task {
      std::function<void()> function;
      uint32_t delay = 0;
      bool isPeriodic = false;
      std::atomic<bool> isRemoved = false;
    };

    std::shared_ptr<Task> post(const std::shared_ptr<Job>& job) {
      const std::lock_guard lock(mutex_);
      due_.emplace(get().nowMs_ + job->delay, job);
      return job;
    }

    std::mutex mutex_;
    // By due time; jobs with the same time run in the order they were posted.
    std::multimap<int64_t, std::shared_ptr<Job>> due_;
  };

  std::shared_ptr<Qz::Foundation::Logger> GetLoggerObj() override {
    return FoundationFactoryDelegate::GetLoggerObj();
  }
  std::shared_ptr<Qz::Foundation::SimpleFileSystem::Directory> GetDirectoryObj(
      const std::string& path) override {
    return FoundationFactoryDelegate::GetDirectoryObj(path);
  }
  std::shared_ptr<Qz::Foundation::Time> GetTimeObj() override { return time_; }
  std::shared_ptr<Qz::Foundation::TaskManager> GetTaskManagerObj() override { return tasks_; }

  static constexpr int64_t startMs = 1'700'000'000'000;

  std::atomic<int64_t> nowMs_ = startMs;
  const std::shared_ptr<Time> time_ = std::make_shared<Time>();
  const std::shared_ptr<Tasks> tasks_ = std::make_shared<Tasks>();
};

}  // namespace support
