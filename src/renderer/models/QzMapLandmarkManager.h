#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>

class QzMapLandmarks;

// Lets tiles share a set of building models for as long as any of them holds it. Any thread may
// call it.
class QzMapLandmarkManager {
 public:
  // A set that still lives under the id stays.
  void AddLandmarks(int64_t id, const std::shared_ptr<QzMapLandmarks>& landmarks);
  // Null for an unknown id and for a set that has died.
  std::shared_ptr<QzMapLandmarks> GetLandmarks(int64_t id) const;

 private:
  mutable std::mutex mutex_;
  std::map<int64_t, std::weak_ptr<QzMapLandmarks>> sets_;
};
