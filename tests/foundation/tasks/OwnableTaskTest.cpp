/*
 * Checks that a wrapped task runs only if its owners still exist, and that it holds them for no
 * longer than the call.
 */
#include <gtest/gtest.h>

#include "foundation/tasks/OwnableTask.h"

namespace {

using Qz::Common::DoubleOwnableTask;
using Qz::Common::OwnableTask;

TEST(OwnableTask, KeepsItsOwnerAliveOnlyWhileItRuns) {
  auto owner = std::make_shared<int>(1);
  const std::weak_ptr<int> watched = owner;
  int calls = 0;
  const std::function<void()> task = OwnableTask(
      [&] {
        ++calls;
        // This drops the last outside reference, so only the running wrapper keeps the owner
        // alive.
        owner.reset();
        EXPECT_FALSE(watched.expired());
      },
      watched);
  task();
  EXPECT_TRUE(watched.expired());
  // The owner is gone, so this call does nothing.
  task();
  EXPECT_EQ(calls, 1);
}

TEST(DoubleOwnableTask, NeedsBothOwners) {
  for (const bool first : {true, false}) {
    for (const bool second : {true, false}) {
      const auto one = first ? std::make_shared<int>() : nullptr;
      const auto two = second ? std::make_shared<int>() : nullptr;
      bool called = false;
      DoubleOwnableTask([&] { called = true; }, one, two)();
      EXPECT_EQ(called, first && second);
    }
  }
}

}  // namespace
