#pragma once

#include <cstdint>
#include <memory>

#include "renderer/calls/QzThreadSafeQueue.h"

// Geometry on its way to the drawing thread. Any thread makes one and queues it; from then on it
// belongs to the drawing thread, which counts and delivers it.
class QzMapRenderPackage {
 public:
  virtual ~QzMapRenderPackage() = default;

  // Hands the result to its owner. False asks to be called again in a later frame; true ends the
  // package, also when the owner is gone.
  virtual bool Deliver() = 0;
  // The vertices that it will upload, as far as they are known.
  virtual uint32_t Count() = 0;
};

using QzMapRenderPackagePtr = std::shared_ptr<QzMapRenderPackage>;
using QzMapRenderPackageQueue = QzThreadSafeQueue<QzMapRenderPackagePtr>;
using QzMapRenderPackageQueuePtr = std::shared_ptr<QzMapRenderPackageQueue>;

// One frame's deliveries: until the budget of vertices is spent or every queued package has had its
// turn. Those that must wait go to the back; one of as many vertices as the limit is dropped.
void QzMapDeliverPackages(QzMapRenderPackageQueue& queue, uint32_t vertexBudget,
                          uint32_t vertexLimit);
