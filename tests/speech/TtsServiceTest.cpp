/*
 * Checks how a speech service queues texts, answers them, and changes voices in response to events
 * on the main bus. Requests and announcements are published there, HeldTasks keeps the resulting
 * work, and answers() runs it, delivers the responses and returns their texts in order. Nearly all
 * tests thus decide themselves when work happens; the last one uses real worker threads.
 */
#include <gmock/gmock.h>

#include <deque>
#include <thread>

#include "foundation/Factory.h"
#include "foundation/tasks/TaskManager.h"
#include "speech/SmallVoice.h"
#include "speech/TtsService.h"
#include "support/MainBus.h"

namespace {

using namespace Qz::Events::Internal;
using namespace Qz::Foundation;
using support::publish;
using testing::ElementsAre;

// Runs what was posted when the test says so, and in any order.
struct HeldTasks : TaskManager {
  std::shared_ptr<Task> RunTask(std::string, uint32_t, std::function<void()> function, uint32_t,
                                TaskPriority, bool) override {
    held.push_back(std::move(function));
    return nullptr;
  }
  std::shared_ptr<Task> RunTask(std::string, uint32_t, const std::shared_ptr<Task>&,
                                uint32_t) override {
    return nullptr;
  }
  void Remove(const std::shared_ptr<Task>&) override {}
  void Resize(uint32_t) override {}
  void SetLogger(std::shared_ptr<Logger>) override {}
  void ShutDown() override {}

  std::deque<std::function<void()>> held;
};

class Service : public testing::Test {
 protected:
  Service() {
    support::SmallVoice().write(folder_.path("good"));
    // An empty file makes this voice unusable although its folder exists.
    support::writeFile(folder_.path("bad/voice/dur.pdf"), "");
    service_->Init(tasks_);
  }

  void announce(const std::string& name) {
    publish(TtsDataReady().setDataPath(folder_.path(name)));
  }
  static void ask(std::initializer_list<const char*> texts) {
    for (const char* text : texts) publish(GetTts().setText(text));
  }

  // The texts, with "!" behind each that failed.
  std::vector<std::string> answers() {
    // Each function runs while still in the queue, because it may post more work; push_back on a
    // deque leaves the reference to the front valid. The loop ends only when nothing new has been
    // posted.
    for (; !tasks_->held.empty(); tasks_->held.pop_front()) tasks_->held.front()();
    support::deliverAll();
    std::vector<std::string> texts;
    for (const TtsResponse& answer : responses_.take()) {
      // Success and wave data must go together: a failed answer may not carry a RIFF header.
      EXPECT_EQ(answer.getStatus(), answer.getData().starts_with("RIFF"));
      texts.push_back(answer.getText() + (answer.getStatus() ? "" : "!"));
    }
    return texts;
  }

  const support::TemporaryFolder folder_;
  const std::shared_ptr<HeldTasks> tasks_ = std::make_shared<HeldTasks>();
  std::shared_ptr<Qz::Tts::TtsService> service_ = Qz::Tts::TtsService::CreateInstance();
  support::Recorder<TtsResponse> responses_;
};

TEST_F(Service, TextsWaitForAVoiceThatIsAnnounced) {
  // Asked before the announcement, but nothing has run yet, so the text still finds the voice.
  ask({"a"});
  announce("good");
  ask({"b", "b"});
  EXPECT_THAT(answers(), ElementsAre("a", "b", "b"));
}

TEST_F(Service, NobodyWaitsForAVoiceThatIsNotThere) {
  ask({"a"});
  EXPECT_THAT(answers(), ElementsAre("a!"));
  publish(TtsDataReady());
  announce("missing");
  announce("bad");
  ask({"b"});
  EXPECT_THAT(answers(), ElementsAre("b!"));
  announce("good");
  // A voice that cannot be loaded does not displace the good one, so "c" is still spoken.
  announce("bad");
  ask({"c"});
  EXPECT_THAT(answers(), ElementsAre("c"));
}

TEST_F(Service, CancelledTextsGetNoAnswer) {
  announce("good");
  answers();
  ask({"a", "b", "c", "b"});
  // One cancellation removes one text, the earliest that matches: of a, b, c, b there remain c and
  // b. An unknown text changes nothing.
  for (const char* text : {"a", "b", "unknown"}) publish(CancelTts().setText(text));
  EXPECT_THAT(answers(), ElementsAre("c", "b"));
}

TEST_F(Service, ReleaseDropsTextsAndVoice) {
  announce("good");
  answers();
  ask({"a"});
  service_->ReleaseEngine(false);
  EXPECT_THAT(answers(), ElementsAre());
  ask({"b"});
  EXPECT_THAT(answers(), ElementsAre("b!"));
  ask({"c"});
  // The work for "c" is still held and runs after the service is gone, where it must do nothing.
  service_.reset();
  EXPECT_THAT(answers(), ElementsAre());
}

TEST_F(Service, KeepsTheOrderOnRealThreadsWhileVoicesChange) {
  const auto workers = FoundationFactory::GetTaskManagerObj();
  workers->Resize(4);
  // From here on work goes to the four threads instead of HeldTasks, which would run it only in
  // answers().
  service_->Init(workers);
  for (int i = 0; i < 20; ++i) {
    if (i % 5 == 0) announce("good");
    publish(GetTts().setText(std::to_string(i)));
  }
  for (; responses_.seen.size() < 20; std::this_thread::yield()) support::deliverAll();
  workers->ShutDown();
  const auto texts = answers();
  for (int i = 0; i < 20; ++i) EXPECT_EQ(texts[i], std::to_string(i));
}

}  // namespace
