/*
 * Makes a region in a temporary folder, opens the resulting group file and hands out its reader,
 * all in the constructor. A failure there marks the test as failed but doesn't stop it. The
 * lookups turn the maker's features into ids for that reader.
 */
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "mapdb/plugins/Registry.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/OrvikReader.h"
#include "region/Maker.h"
#include "support/TemporaryFolder.h"

// A region that was made and opened again, with all attribute plugins of the library.
class OpenRegion {
 public:
  template <typename Source>
  explicit OpenRegion(Source source, const region::Options& options = {})
      : map(std::move(source), folder_.path(), options) {
    EXPECT_EQ(map.error(), "");
    EXPECT_EQ(dataset_.OpenGrpFile(map.groupPath(), Qz::MapDb::ORVIK_OPEN_MODE::File), 0u)
        << dataset_.GetLastErrorInfo().GetLastErrorDetail();
    reader = dataset_.GetOrvikReader();
  }

  Qz::MapDb::FeatureId id(const std::string& type, uint32_t item) const {
    const region::Feature feature = map.feature(type, item);
    return {feature.set, feature.index};
  }
  Qz::MapDb::FeatureId road(const char* ends) const {
    const region::Feature feature = map.road(ends);
    return {feature.set, feature.index};
  }
  Qz::MapDb::OrvikEnv& environment() const { return *environment_.env; }

 private:
  struct Environment {
    Qz::MapDb::OrvikEnv* const env = Qz::MapDb::CreateEnvWithStaticPlugins();
    ~Environment() { env->Release(); }
  };

  // The order of the members matters, though it mixes public and private: the map is written into
  // the folder, and the dataset uses the environment, which is released only after the dataset is
  // gone.
  support::TemporaryFolder folder_;
  Environment environment_;

 public:
  region::MadeRegion map;

 private:
  Qz::MapDb::OrvikDataset dataset_{environment_.env};

 public:
  Qz::MapDb::OrvikReader* reader = nullptr;
};
