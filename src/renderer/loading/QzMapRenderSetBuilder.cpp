#include "renderer/loading/QzMapRenderSetBuilder.h"

#include "renderer/camera/QzMapCameraManager.h"
#include "renderer/loading/QzMapTileCache.h"
#include "renderer/loading/QzMapTileMarker.h"
#include "renderer/tiles/QzMapTile.h"

const QzMapCamera& GetUsedCamera(const QzMapCameraManager& cameras,
                                 QzMapTileQuadNode::eCameraVisibility visibility) {
  return visibility == QzMapTileQuadNode::eCameraVisibility_Slave ? cameras.GetSlaveCamera()
                                                                  : cameras.GetMasterCamera();
}

const QzMapTilePtr* QzMapRenderSetBuilder::IsLoaded(const Node& node) const {
  const QzMapTilePtr& tile = cache_.Get(node.Coord());
  return tile && tile->IsRenderable(criteria_) ? &tile : nullptr;
}

void QzMapRenderSetBuilder::Add(const QzMapTilePtr& tile, Node::eCameraVisibility camera) {
  auto& [held, instructions] = set_[tile->GetTileId().GetQuadCoord()];
  held = tile;
  instructions.emplace_back(GetUsedCamera(cameras_, camera), tile->GetOrigin());
  if (criteria_ != eCriteriaRoute) tile->SetFrameRendered(frame_);
}

void QzMapRenderSetBuilder::AddUnlessChosen(const Node& node, Node::eCameraVisibility camera) {
  const QzMapTilePtr* tile = IsLoaded(node);
  if (!tile || set_.contains(node.Coord())) return;
  Add(*tile, camera);
  (*tile)->SetFrameRendered(frame_);
}

void QzMapRenderSetBuilder::AddIdeal(const Node& node) {
  if (node.IsMarkedVisible() != Node::eVisible) return;
  const bool isLeaf = node.IsLeaf();
  for (const QzMapTileQuadTree& branch : node.GetBranches()) {
    if (!branch) continue;
    AddIdeal(*branch);
    if (isLeaf && node.SkipsLevel()) AddUnlessChosen(*branch, node.InCameraView());
  }
  if (isLeaf && !node.SkipsLevel()) AddUnlessChosen(node, node.InCameraView());
}

QzMapRenderSetBuilder::Coverage QzMapRenderSetBuilder::Combine(Coverage a, Coverage b) {
  if (a == b) return a;
  const auto [lesser, greater] = std::minmax(a, b);
  return lesser == Coverage::None && greater == Coverage::TooFar ? greater : Coverage::Partial;
}

void QzMapRenderSetBuilder::TakeSurvey(const Node& node, std::vector<Survey>& surveys) const {
  const size_t place = surveys.size();
  surveys.emplace_back();
  Survey survey{&node, IsLoaded(node)};
  if (node.IsMarkedVisible() == Node::eVisibleButTooFar) {
    survey.coverage = survey.tile ? Coverage::TooFar : Coverage::None;
    surveys[place] = survey;
    return;
  }
  for (size_t i = 0; i < survey.branches.size(); ++i) {
    const Node* branch = node.GetBranches()[i].get();
    Coverage coverage = branch ? Coverage::Full : Coverage::None;
    if (branch && branch->IsMarkedVisible() != Node::eNotVisible) {
      survey.branches[i] = surveys.size();
      TakeSurvey(*branch, surveys);
      const Survey& below = surveys[survey.branches[i]];
      coverage = below.coverage;
      survey.hasDrawableChildren |=
          branch->IsMarkedVisible() == Node::eVisible && (below.tile || below.hasDrawableChildren);
    }
    survey.ofBranches = i == 0 ? coverage : Combine(survey.ofBranches, coverage);
  }
  survey.coverage = survey.tile && !node.SkipsLevel() ? Coverage::Full : survey.ofBranches;
  surveys[place] = survey;
}

void QzMapRenderSetBuilder::AddWithSubstitutes(const Node& root, Gap gap) {
  if (root.IsMarkedVisible() == Node::eNotVisible) return;
  std::vector<Survey> surveys;
  TakeSurvey(root, surveys);
  FillIn(surveys, 0, gap);
}

bool QzMapRenderSetBuilder::FillIn(const std::vector<Survey>& surveys, size_t place, Gap gap) {
  const Survey& survey = surveys[place];
  const Node& node = *survey.node;
  const auto addOwn = [&] {
    if (survey.tile) Add(*survey.tile, node.InCameraView());
    return survey.tile != nullptr;
  };
  if (!survey.hasDrawableChildren || survey.ofBranches == Coverage::TooFar)
    return addOwn() || AddFinerTiles(node);
  if (survey.ofBranches == Coverage::Partial && gap == Gap::YieldsToParent && addOwn()) return true;
  bool isCovered = true;
  for (const size_t branch : survey.branches) {
    if (branch != 0) isCovered &= FillIn(surveys, branch, gap);
  }
  return isCovered || (gap == Gap::ShowsParent && addOwn());
}

bool QzMapRenderSetBuilder::AddFinerTiles(const Node& node) {
  if (const QzMapTilePtr* tile = IsLoaded(node)) {
    Add(*tile, Node::eCameraVisibility_Master);
    return true;
  }
  bool isCovered = node.GetBranches().front() != nullptr;
  for (const QzMapTileQuadTree& branch : node.GetBranches()) {
    if (branch) isCovered &= AddFinerTiles(*branch);
  }
  return isCovered;
}

void QzMapRenderSetBuilder::AddOneLevel(const Node& node, uint32_t maxZoom) {
  if (node.IsMarkedVisible() != Node::eVisible) return;
  const float zoom = GetUsedCamera(cameras_, node.InCameraView()).GetBiasedZoom();
  if (node.Coord().level >= std::min(maxZoom, QzMapTileMarker::RawLevel(maxZoom, zoom))) {
    if (const QzMapTilePtr& tile = cache_.Get(node.Coord())) Add(tile, node.InCameraView());
    return;
  }
  for (const QzMapTileQuadTree& branch : node.GetBranches()) {
    if (branch) AddOneLevel(*branch, maxZoom);
  }
}
