#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "geometry/QuadCoord.h"

class QzMapTileQuadNode;
using QzMapTileQuadTree = std::shared_ptr<QzMapTileQuadNode>;

// A tile coordinate that a view has looked at, with what it found there in the last frame. For the
// drawing thread.
class QzMapTileQuadNode {
 public:
  using QuadCoord = Qz::math::QuadCoord;
  using Branches = std::array<QzMapTileQuadTree, 4>;

  enum eMark : int32_t {
    eNotVisible,
    eVisible,
    eVisibleButTooFar,  // in view, but finer than what is drawn there
  };
  enum eCameraVisibility : int32_t {
    eCameraVisibility_None,
    eCameraVisibility_Master,
    eCameraVisibility_Slave,
  };
  enum eLoading : int32_t { eNotLoading, eLoadingTile, eCancelled };

  explicit QzMapTileQuadNode(const QuadCoord& coord = {}) : m_coord(coord) {}

  // The node of a coordinate below one that lies at the level `depth`; null without one.
  static QzMapTileQuadTree FindNode(const QzMapTileQuadTree& root, const QuadCoord& coord,
                                    uint32_t depth = 0);

  const QuadCoord& Coord() const { return m_coord; }
  // In the order of the quadrants; any may be null.
  const Branches& GetBranches() const { return m_branches; }
  const QzMapTileQuadTree& GetBranch(Qz::math::eQuadrant q) const { return m_branches.at(q - 1); }
  // One that exists stays.
  const QzMapTileQuadTree& CreateBranch(Qz::math::eQuadrant quadrant);
  const Branches& CreateBranches();
  void RemoveBranch(Qz::math::eQuadrant quadrant) { m_branches.at(quadrant - 1).reset(); }
  void RemoveBranches() { m_branches = {}; }

  // In the place of a skipped level, the four children are asked for and drawn.
  void MarkVisible(bool skipLevel, eCameraVisibility camera);
  // These two take the marks off all below it.
  void MarkNotVisible();
  void MarkVisibleButTooFar(eCameraVisibility camera);
  eMark IsMarkedVisible() const { return m_markedVisible; }
  eCameraVisibility InCameraView() const { return m_cameraVisibility; }
  bool SkipsLevel() const { return m_skipLevel; }
  // Whether its level is the one that is drawn where it lies.
  bool IsLeaf() const;

  void MarkLoading() { m_loading = eLoadingTile; }
  void MarkCancelled() { m_loading = eCancelled; }
  eLoading IsLoading() const { return m_loading; }
  void ResetTile();

 private:
  QuadCoord m_coord;
  eMark m_markedVisible = eNotVisible;
  eLoading m_loading = eNotLoading;
  eCameraVisibility m_cameraVisibility = eCameraVisibility_None;
  bool m_skipLevel = false;
  Branches m_branches;
};

// Visits a node, then the trees of its branches.
template <class Visit>
void QzMapMapNodes(const Visit& visit, const QzMapTileQuadTree& node) {
  if (!node) return;
  visit(node);
  for (const QzMapTileQuadTree& branch : node->GetBranches()) QzMapMapNodes(visit, branch);
}
