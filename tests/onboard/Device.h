/*
 * Puts the onboard adapter on a map drawn as text and turns its callbacks into values that a test
 * can compare. A request goes through send, which gathers whatever comes back; ask then lets the
 * quick clock run and copies what has arrived, and resultOf expects a lone result. The adapter and
 * the clock are reached through static getters and held by reference, while the map's folder
 * reaches the adapter through start.
 */
#pragma once

#include <gmock/gmock.h>

#include <memory>
#include <vector>

#include "onboard/LocalAdapter.h"
#include "support/DeviceMap.h"
#include "support/QuickClock.h"

namespace onboard_tests {

using namespace Qz::Onboard;
using namespace Qz::Events::Internal;
using testing::ElementsAre;
using testing::IsEmpty;

template <typename Event>
struct Answers {
  std::vector<ResultOf<Event>> results;
  std::vector<ErrorOf<Event>> errors;

  size_t count() const { return results.size() + errors.size(); }
};

// The adapter on a made map, with the quick clock.
class Device : public support::DeviceMap {
 public:
  using DeviceMap::DeviceMap;

  bool start(bool isAsynchronous = false) {
    return adapter.Init(root.path(), Qz::Foundation::FoundationFactory::GetTaskManagerObj(),
                        isAsynchronous);
  }
  template <typename Event>
  std::shared_ptr<Answers<Event>> send(const Event& event) {
    // The callbacks hold copies of this pointer, so an answer that comes after the caller let go
    // still has a place to land.
    const auto answers = std::make_shared<Answers<Event>>();
    adapter.HandleDataServiceAdapterReq(
        event, [=](auto& result) { answers->results.push_back(*result); },
        [=](auto& error, auto&) { answers->errors.push_back(*error); });
    return answers;
  }
  template <typename Event>
  Answers<Event> ask(const Event& event) {
    const auto answers = send(event);
    clock.pass(1000);
    return *answers;
  }
  // Of a request that must have just one, and no error.
  template <typename Event>
  ResultOf<Event> resultOf(const Event& event) {
    // EXPECT_EQ does not stop the test, so after an error at(0) throws instead of reading past an
    // empty vector.
    const Answers<Event> answers = ask(event);
    EXPECT_EQ(answers.count(), 1u);
    return answers.results.at(0);
  }

  support::QuickClock& clock = support::QuickClock::get();
  LocalAdapter& adapter = *LocalAdapter::GetInstance();
};

}  // namespace onboard_tests
