#include <gmock/gmock.h>

#include <thread>

#include "renderer/calls/QzThreadSafeQueue.h"
#include "renderer/calls/Thunk.h"

namespace {

using namespace Qz::Foundation;

struct Diary {
  size_t Note(const std::string& text, const int& number) {
    return (lines += text + std::to_string(number)).size();
  }
  std::string lines;
};

TEST(Thunk, KeepsItsTargetAndCopiesOfItsArguments) {
  auto diary = std::make_shared<Diary>();
  const std::weak_ptr<Diary> watched = diary;
  std::string text = "day ";
  std::shared_ptr<Thunk0<size_t>> call = curry0(curry1(closure2(diary, &Diary::Note), text), 7);
  text = "night ";
  diary.reset();
  EXPECT_EQ(call->force(), 5u);
  EXPECT_EQ(call->force(), 10u);
  EXPECT_EQ(watched.lock()->lines, "day 7day 7");
  call.reset();
  EXPECT_TRUE(watched.expired());
}

TEST(QzThreadSafeQueue, KeepsTheOrderOfEachProducerWhileItemsAreRemoved) {
  constexpr int count = 2000;
  QzThreadSafeQueue<int> queue;
  const auto produce = [&](int sign) {
    for (int i = 1; i <= count; ++i) queue.push(sign * i);
  };
  const std::jthread wanted(produce, 1), unwanted(produce, -1);
  for (int next = 1; next <= count;) {
    queue.removeIf([](int item) { return item < 0; });
    if (const int item = queue.pop().value_or(0); item > 0) {
      ASSERT_EQ(item, next++);
    }
  }
  queue.push(0);
  queue.removeIf([](int item) { return item == 0; });
  EXPECT_THAT(queue.popAll(), testing::Each(testing::Lt(0)));
}

}  // namespace
