#pragma once

#include <utility>
#include <vector>

#include "positioning/matching/QzStep.h"
#include "positioning/model/TxEdgeNode.h"
#include "positioning/model/TxNavThreshold.h"
#include "positioning/model/TxVehicleLocation.h"

namespace CPNL {

// Whether travel may enter the edge at this node.
bool CheckConnectivityValid(const TxEdgeNode& node);

// Follows the roads from one place as far as a distance reaches. The nodes belong to edges of tiles
// and routes, which must outlive the tree.
class TxTopoTree {
 public:
  struct Place {
    TxEdgeNode* m_pNode = nullptr;
    double m_dOffset = 0;
  };

  TxTopoTree() = default;
  TxTopoTree(TxEdgeNode* root, double offset) : m_Root{root, offset} {}
  virtual ~TxTopoTree() = default;

  void SetRoot(TxEdgeNode* root, double offset) { m_Root = {root, offset}; }
  virtual void Expand(double limit);
  virtual void Clear();

  // Where the distance ends, and the edges that it covers up to their ends, each with its length.
  const std::vector<Place>& GetEndPoints() const { return m_vEndPoints; }
  const std::vector<Place>& GetPassedEdges() const { return m_vPassedEdges; }

 protected:
  // Told of each edge that the tree enters and the distance at which the edge starts, which is
  // negative for the root's.
  virtual void LeafEdgeNotify(TxEdgeNode*, double) {}

  Place m_Root;

 private:
  std::vector<Place> m_vEndPoints;
  std::vector<Place> m_vPassedEdges;
};

// Finds roads that leave a candidate's road a little ahead and fit the fix better.
class QzForwardSearchTree : public TxTopoTree {
 public:
  struct Found {
    QzSnapCandidate m_Place;
    int m_nDistance;
  };

  // Refers to all three.
  QzForwardSearchTree(const QzStepCandidate& source, const TxVehicleLocation& fix,
                      const TxNavThreshold& threshold)
      : TxTopoTree(source.m_pNode, source.m_dOffset),
        m_Source(source),
        m_Fix(fix),
        m_Threshold(threshold) {}

  const std::vector<Found>& GetFound() const { return m_vFound; }

 protected:
  void LeafEdgeNotify(TxEdgeNode* node, double start) override;

 private:
  const QzStepCandidate& m_Source;
  const TxVehicleLocation& m_Fix;
  const TxNavThreshold& m_Threshold;
  std::vector<Found> m_vFound;
};

}  // namespace CPNL
