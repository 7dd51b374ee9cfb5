#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "renderer/tiles/QzMapRenderSet.h"
#include "renderer/tiles/QzMapTileQuadNode.h"

class QzMapCameraManager;
class QzMapTileCache;

// Chooses from a marked tree the cached tiles that one frame draws for one criterion.
class QzMapRenderSetBuilder {
 public:
  using Node = QzMapTileQuadNode;

  QzMapRenderSetBuilder(const QzMapTileCache& cache, const QzMapCameraManager& cameras,
                        eQzMapLoadedCriteria criteria, uint64_t frame)
      : cache_(cache), cameras_(cameras), criteria_(criteria), frame_(frame) {}

  // What becomes of a gap among finer tiles that can be drawn.
  enum class Gap {
    StaysOpen,
    ShowsParent,    // the next coarser tile is chosen too, to be drawn where nothing finer stands
    YieldsToParent  // that tile takes the place of all in it
  };

  // The tiles of the leaves, as far as they can be drawn and are not chosen yet.
  void AddIdeal(const Node& node);
  // The same with coarser or finer tiles in the place of those that cannot.
  void AddWithSubstitutes(const Node& root, Gap gap);
  // The tiles of the level nearest to the zoom, whether they can be drawn or not.
  void AddOneLevel(const Node& node, uint32_t maxZoom);

  QzMapRenderSet Release() { return std::move(set_); }

 private:
  using TilePtr = std::shared_ptr<QzMapTile>;

  // How the part of a tree that is in view is covered by tiles that can be drawn.
  enum class Coverage {
    None,
    Partial,
    TooFar,  // by tiles finer than the leaves alone, perhaps with gaps
    Full,
  };

  // What is known of a node in view and of all below it.
  struct Survey {
    const Node* node = nullptr;
    const TilePtr* tile = nullptr;  // if it can be drawn
    bool hasDrawableChildren = false;
    Coverage ofBranches = Coverage::None;
    Coverage coverage = Coverage::None;
    std::array<size_t, 4> branches{};  // their places among the surveys; 0 when out of view
  };

  static Coverage Combine(Coverage a, Coverage b);
  // Appends the surveys of a node in view and its tree.
  void TakeSurvey(const Node& node, std::vector<Survey>& surveys) const;
  // These two answer whether all of the node that is in view is covered now.
  bool FillIn(const std::vector<Survey>& surveys, size_t place, Gap gap);
  bool AddFinerTiles(const Node& node);
  void AddUnlessChosen(const Node& node, Node::eCameraVisibility camera);
  void Add(const TilePtr& tile, Node::eCameraVisibility camera);
  // Null unless its tile can be drawn.
  const TilePtr* IsLoaded(const Node& node) const;

  const QzMapTileCache& cache_;
  const QzMapCameraManager& cameras_;
  const eQzMapLoadedCriteria criteria_;
  const uint64_t frame_;
  QzMapRenderSet set_;
};

const QzMapCamera& GetUsedCamera(const QzMapCameraManager& cameras,
                                 QzMapTileQuadNode::eCameraVisibility visibility);
