/*
 * Grows a tree of tile coordinates on demand and marks in it what a view sees. Marks are set node
 * by node, but clearing one runs down through its marked branches. IsLeaf combines a node's own
 * mark with those of its direct children, so it holds only once both levels are marked.
 */
#include "renderer/tiles/QzMapTileQuadNode.h"

#include <algorithm>

#include "renderer/tiles/QzMapQuadrants.h"

using namespace Qz::math;

QzMapTileQuadTree QzMapTileQuadNode::FindNode(const QzMapTileQuadTree& root, const QuadCoord& coord,
                                              uint32_t depth) {
  const QzMapTileQuadTree* node = &root;
  // Takes one branch per level: from a root at depth 3, a coordinate of level 5 needs two steps.
  // It stops at the first missing branch and then returns null.
  for (; *node && depth < coord.level; ++depth) node = &(*node)->GetBranch(towards(coord, depth));
  return *node;
}

const QzMapTileQuadTree& QzMapTileQuadNode::CreateBranch(eQuadrant quadrant) {
  // Quadrants count from 1, so quadrant 1 lies at index 0.
  QzMapTileQuadTree& branch = m_branches.at(quadrant - 1);
  if (!branch) branch = std::make_shared<QzMapTileQuadNode>(QuadCoord(m_coord, quadrant));
  return branch;
}

const QzMapTileQuadNode::Branches& QzMapTileQuadNode::CreateBranches() {
  for (const eQuadrant quadrant : allQuadrants) CreateBranch(quadrant);
  return m_branches;
}

void QzMapTileQuadNode::MarkVisible(bool skipLevel, eCameraVisibility camera) {
  m_markedVisible = eVisible;
  m_cameraVisibility = camera;
  m_skipLevel = skipLevel;
}

void QzMapTileQuadNode::MarkVisibleButTooFar(eCameraVisibility camera) {
  // A node already marked too far had everything below it cleared when it got that mark, so the
  // walk is skipped.
  if (m_markedVisible != eVisibleButTooFar) MarkNotVisible();
  m_markedVisible = eVisibleButTooFar;
  m_cameraVisibility = camera;
}

void QzMapTileQuadNode::MarkNotVisible() {
  m_markedVisible = eNotVisible;
  m_cameraVisibility = eCameraVisibility_None;
  for (const QzMapTileQuadTree& branch : m_branches) {
    // Stops at an unmarked branch, so a marked node is reached only if all nodes between are
    // marked too.
    if (branch && branch->m_markedVisible != eNotVisible) branch->MarkNotVisible();
  }
}

bool QzMapTileQuadNode::IsLeaf() const {
  return m_markedVisible == eVisible && std::ranges::any_of(m_branches, [](const auto& branch) {
           return branch && branch->m_markedVisible == eVisibleButTooFar;
         });
}

void QzMapTileQuadNode::ResetTile() {
  m_cameraVisibility = eCameraVisibility_None;
  m_loading = eNotLoading;
}
