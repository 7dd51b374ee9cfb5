#pragma once

#include <memory>
#include <string>
#include <vector>

#include "positioning/indicator/TxIndicator.h"
#include "positioning/matching/TxTopoTree.h"

namespace CPNL {

// Gathers the alert points on the road ahead. After Clear, set the root and the road's names and
// expand it.
class HazardSpotTree : public TxTopoTree {
 public:
  void Clear() override;
  // The names of the road that counts; an edge belongs to it when it shares one.
  void SetEdgeNames(const TxEdge* edge);

  const std::vector<HazardSpotIndi>& GetSpots() const { return m_vSpots; }

 protected:
  bool SharesName(const TxEdge& edge) const;
  // Adds the edge's points that hold for this direction of travel, from a distance on.
  void Collect(const TxEdgeNode& node, int start, int minimum);

  std::vector<HazardSpotIndi> m_vSpots;

 private:
  std::vector<std::string> m_vNames;
};

// Follows the road of the vehicle's name, and no other, and takes what lies ahead.
class MPP_HS_Tree : public HazardSpotTree {
 public:
  void Expand(double limit) override;

 protected:
  void LeafEdgeNotify(TxEdgeNode* node, double start) override;
};

// Looks at every road within reach and takes what lies on roads of the vehicle's name, nearest
// first.
class EH_HS_Tree : public HazardSpotTree {
 public:
  void Expand(double limit) override;

 protected:
  void LeafEdgeNotify(TxEdgeNode* node, double start) override;
};

struct HazardSpotTreeFactory {
  // Kind 0 is an MPP_HS_Tree, kind 1 an EH_HS_Tree; null for another.
  static std::unique_ptr<HazardSpotTree> Create(int kind);
};

}  // namespace CPNL
