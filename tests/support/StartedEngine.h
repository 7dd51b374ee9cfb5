#pragma once

#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "engine/ServiceManager.h"
#include "mapdb/codecs/FeatureId.h"
#include "region/Maker.h"
#include "support/TemporaryFolder.h"

// The engine of the process, running on a region that is made from a drawing or a region::Region.
// One at a time; the map is closed at its end, when all readers must be back.
class StartedEngine {
 public:
  template <typename Source>
  explicit StartedEngine(Source source, const region::Options& options = {})
      : map(std::move(source), folder.path(), options) {
    EXPECT_EQ(map.error(), "");
    const std::string path = folder.path();
    if (std::exchange(isFirst_, false))
      EXPECT_EQ(micro::ServiceManager::GetInstance()->Initialize(path.c_str(), path.c_str()), 0);
    else
      EXPECT_EQ(restart(), 0);
  }
  ~StartedEngine() { proxy().Clear(); }

  // Reads the folder again, after a test has changed its files.
  int restart() { return proxy().Initialize(folder.path().c_str(), folder.path().c_str()); }

  static micro::ServiceManagerProxy& proxy() {
    return *micro::ServiceManager::GetInstance()->GetProxy();
  }
  Qz::MapDb::FeatureId id(const std::string& type, uint32_t item) const {
    return toId(map.feature(type, item));
  }
  Qz::MapDb::FeatureId road(const char* ends) const { return toId(map.road(ends)); }

  const support::TemporaryFolder folder;
  const region::MadeRegion map;

 private:
  static inline bool isFirst_ = true;  // the manager starts only once

  static Qz::MapDb::FeatureId toId(const region::Feature& made) { return {made.set, made.index}; }
};
