/*
 * Builds small road networks for tests: add() creates and owns an edge, and join() then links the
 * ends that meet.
 */
#pragma once

#include <memory>
#include <vector>

#include "positioning/support/RoadMap.h"

namespace CPNL::Test {

// Roads that are linked by hand, each with driver-assistance data.
class Network {
 public:
  static constexpr int64_t tileId = 77;

  TxEdge& add(int id, const std::vector<Place>& places, int direction = 2) {
    auto edge = road(id, places, direction);
    edge->m_nTileID = tileId;
    edge->m_FeatureID = TxIndex(0, 0, id, 0, FID::TYPE_TILE_FEATURE);
    edge->InitLink();
    edge->m_pAdas.reset(new TxEdgeAdas());
    // Edges live behind unique_ptr, so returned references stay valid as the vector grows.
    m_vEdges.push_back(std::move(edge));
    return *m_vEdges.back();
  }

  static TxEdgeNode& head(TxEdge& edge) { return edge.m_pLink->m_Node[0]; }
  static TxEdgeNode& tail(TxEdge& edge) { return edge.m_pLink->m_Node[1]; }

  // All of these ends lie at one junction.
  static void join(const std::vector<TxEdgeNode*>& ends) {
    // Links run both ways between different ends: four ends give 12 ordered pairs.
    for (TxEdgeNode* from : ends)
      for (TxEdgeNode* to : ends)
        if (from != to) {
          from->AddSuccessors(to);
          to->AddPredecessors(from);
        }
  }

 private:
  std::vector<std::unique_ptr<TxEdge>> m_vEdges;
};

}  // namespace CPNL::Test
