#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/index/SpatialKeyGenerator.h"
#include "region/Region.h"

namespace region {

// How the features of a set are filed by place. Readers find the same in all of them.
enum class Index {
  Flat,      // all under one key
  Quarters,  // one quarter of the region each, or none
  Deep,      // a quadtree of 13 levels
  Blocks,    // the same, in packed blocks
};

// The area that the keys of a region divide: square on the ground, so that its cells are too. It
// reaches far beyond the content, since no search begins outside it.
struct KeyBox : Box {
  explicit KeyBox(const Box& content);

  // The keys of features with these boxes.
  std::vector<uint32_t> keys(Index kind, const std::vector<Box>& boxes) const;
  Qz::MapDb::SpatialKeyGenerator deepKeys() const;

  Point middle;  // where its quarters meet
};

// The order and the keys of a set's features.
class Filing {
 public:
  Filing() = default;
  // For each feature in the order of the model: its key and, where there are two sets, whether it
  // lies in the second. Each set numbers its own features.
  Filing(Index kind, const std::vector<uint32_t>& keys, std::vector<bool> isInSecond = {});

  bool isInSecond(uint32_t item) const { return !isInSecond_.empty() && isInSecond_[item]; }
  // One of two sets. Only there can features be asked for by their index.
  Filing only(bool second) const;

  Index kind() const { return kind_; }
  uint32_t size() const { return static_cast<uint32_t>(items_.size()); }
  uint32_t item(uint32_t index) const { return items_[index]; }   // of the model
  uint32_t index(uint32_t item) const { return indexes_[item]; }  // of the feature
  uint32_t key(uint32_t index) const { return keys_[index]; }

  // The settings that a reader needs to find the keys again.
  int32_t deepestLevel() const;
  float marginFactor() const;

 private:
  Index kind_ = Index::Flat;
  std::vector<uint32_t> items_, indexes_, keys_;
  std::vector<bool> isInSecond_;
};

}  // namespace region
