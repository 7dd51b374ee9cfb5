/*
 * Takes packages off the queue in order, adds up the vertices of those delivered, and holds back
 * the ones that are not ready until the loop has ended.
 */
#include "renderer/packages/QzMapRenderPackage.h"

#include <vector>

#include "foundation/log/TopicLog.h"

namespace {
const Qz::Foundation::Topic topic("QzMapCanvas");
}

void QzMapDeliverPackages(QzMapRenderPackageQueue& queue, uint32_t vertexBudget,
                          uint32_t vertexLimit) {
  std::vector<QzMapRenderPackagePtr> waiting;
  // The budget is checked before each package, so the last may exceed it: with a budget of 1000,
  // two packages of 700 both go out.
  for (uint64_t delivered = 0; delivered < vertexBudget;) {
    std::optional<QzMapRenderPackagePtr> package = queue.pop();
    if (!package) break;
    const uint32_t count = (*package)->Count();
    if (count >= vertexLimit) {
      QZ_LOG(topic, Warning) << "VBO size is too big. MaxSize:" << vertexLimit
                             << " ActualSize:" << count << ". Just ignore and drop it!\n";
    } else if ((*package)->Deliver()) {
      delivered += count;
    } else {
      // Pushed back at once, a package that spends no budget could come up again and again within
      // this frame.
      waiting.push_back(std::move(*package));
    }
  }
  for (QzMapRenderPackagePtr& package : waiting) queue.push(std::move(package));
}
