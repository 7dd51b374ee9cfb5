#pragma once

#include <cstdint>
#include <queue>
#include <string>
#include <unordered_set>
#include <vector>

#include "mapdb/attributes/AttrBrandName.h"
#include "mapdb/attributes/AttrCast.h"
#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/query/AttrSearcher.h"
#include "mapdb/query/QueryParam.h"

namespace Qz::MapDb {

// Hands out the features whose attribute matches a text pattern, nearest to a point first, up to a
// distance. It explores the cells of the spatial index from the nearest one on, each once, and
// gives a feature out as soon as no unexplored cell can hold a nearer one. Only types with a point
// can be measured: "PF" and "CC".
class AttrNNSearcher : public AttrSearcher {
 public:
  AttrNNSearcher(const AttributeIndex& index, OrvikReaderImpl* reader, uint16_t featSetId);

  void Init(uint32_t attrId, const FeatType& type, const std::string& pattern,
            const NNSearchParam& param);

  void Reset() override;
  uint32_t Next() override;  // the search result then tells distance and relevance

 private:
  // A measured feature; the nearest one is the greatest.
  struct PQNode {
    uint64_t distance;
    uint32_t index;

    bool operator<(const PQNode& other) const {
      return distance != other.distance ? distance > other.distance : index > other.index;
    }
  };

  // A place in the lists of one attribute key, from which the walk goes on upwards or downwards in
  // spatial keys; the one nearest to the explored cell is the greatest.
  struct SearchPQNode {
    uint32_t firstLevelIndex = 0, secondLevelIndex = 0, element = 0;
    bool forward = true;
    uint32_t feature = 0;   // the one there
    uint64_t key = 0;       // its spatial key
    uint64_t priority = 0;  // that key's distance from the cell's

    bool operator<(const SearchPQNode& other) const { return priority > other.priority; }
  };
  using SearchQueue = std::priority_queue<SearchPQNode>;

  void Explore(uint64_t cellKey);
  void Seed(uint32_t firstLevelIndex, const SpatialKeyRange& gap, uint64_t cellKey,
            SearchQueue& queue) const;
  static void Push(SearchPQNode node, const SpatialKeyRange& gap, uint64_t cellKey,
                   SearchQueue& queue);
  // Look the node's feature up, there and one element on; false when there is none.
  bool Load(SearchPQNode& node) const;
  bool Step(SearchPQNode& node) const;

  enum class Measured { Added, Known, TooFar };
  Measured Measure(uint32_t featureIndex);
  uint64_t DistanceTo(const FeatureId& id);
  bool IsRelevant(const FeatureId& id, Relevance& relevance);
  SpatialKeyRange GapAround(uint64_t key) const;

  uint32_t attrId_ = noAttrId;
  uint32_t pointAttrId_ = noAttrId;  // none: the type has no distance
  NNSearchParam param_;
  CalcRelevance relevance_;
  AttrCast<AttrPoint> asPoint_;
  AttrCast<AttrBrandName> asName_;

  uint64_t bound_ = 0;  // metres; no unexplored cell is nearer
  std::priority_queue<PQNode> results_;
  std::vector<SpatialKeyRange> explored_;
  std::unordered_set<uint32_t> measured_;
};

}  // namespace Qz::MapDb
