#pragma once

#include <list>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "renderer/culling/QzMapCullFrame.h"
#include "renderer/culling/QzMapCullImmunities.h"
#include "renderer/culling/QzMapCullObjectPresentation.h"
#include "renderer/culling/QzMapDangerCone.h"
#include "renderer/culling/QzMapDisplacedNames.h"
#include "renderer/culling/QzMapGroupIcons.h"

class IQzMapVehicle;
class QzMapConf;

// Decides which labels, icons and models of one view are shown, so that they do not overlap unless
// their immunity groups allow it. It takes the objects of the scene's tiles by itself.
//
// A frame checks only a few of the shown objects again and tests only a few of the waiting ones, at
// the rates of the settings, so the picture settles over several frames. For the drawing thread.
class QzMapCullSystem {
 public:
  using GroupIconRenderData = QzMapGroupIcons::RenderData;

  // Without a vehicle the danger cone stays at the world's corner; without a glyph server group
  // icons have no text.
  QzMapCullSystem(std::shared_ptr<QzMapConf> conf,
                  std::shared_ptr<const QzMapCameraManager> cameraManager,
                  std::shared_ptr<const IQzMapVehicle> vehicle,
                  std::shared_ptr<QzMapGlyphServer> glyphs);
  QzMapCullSystem(const QzMapCullSystem&) = delete;
  QzMapCullSystem& operator=(const QzMapCullSystem&) = delete;

  // Once a frame, after the camera has moved and the tiles are chosen.
  void Update(const QzMapCullFrame& frame);
  // Whether every object has had its turn since the tiles, or their traffic, became the best ones.
  bool SceneComplete() const { return scenePasses_ > 0; }
  bool TrafficComplete() const { return trafficPasses_ > 0; }

  // For annotations. It replaces an earlier presentation of the same object.
  void AddCullObjectPresentation(QzMapPresentationPtr presentation);
  // False for an object that is not known.
  bool RemoveCullObject(const QzMapCullObjectPtr& object);
  // Forgets all but the annotations, which stay as they are, and enables all groups.
  void Reset();

  // The presentation to draw an object with; null while it is not to be drawn.
  QzMapPresentationPtr FindVisible(const QzMapCullObjectPtr& object) const;
  // Also while they fade out.
  bool ShowsNamesOf(const Qz::math::QuadCoord& tile) const;
  template <class Visitor>
  void ForEachPresentation(Visitor visit) const {
    for (const Entry& entry : entries_) visit(entry.presentation);
  }
  // The shown objects within a radius of a pixel, which counts from the top left; nearest first.
  std::vector<AnnotationSearchResult> GetNearest(float x, float y, float radius) const;

  // Texts, in UTF-8, that are not to be admitted.
  void SetRejectionStrings(const std::vector<std::string>& texts);
  void EnableAnnotationByGroup(const std::string& group) { SetGroupEnabled(group, true); }
  void DisableAnnotationByGroup(const std::string& group) { SetGroupEnabled(group, false); }

  // The group icons wanted since the last call. Whoever builds them brings the result back, with
  // the presentation of each; it is kept until none of them stands for several icons any more.
  std::vector<QzMapGroupIcon> GetAndClearGroupIconsBuildData() { return groupIcons_.TakeOrders(); }
  void AddGroupIconRenderData(GroupIconRenderData data, std::vector<QzMapPresentationPtr> icons);
  std::vector<GroupIconRenderData> GetGroupIconRenderData() const {
    return groupIcons_.GetRenderData();
  }

 private:
  enum class Source { Tile, Annotation, GroupIcon };

  struct Entry;
  using Entries = std::list<Entry>;
  using Shown = std::list<Entry*>;

  struct Entry {
    QzMapCullObject& Object() const { return *presentation->CullObjectModel(); }

    QzMapPresentationPtr presentation;
    Source source;
    int group;
    std::optional<Shown::iterator> shownAt{};
    // For a tile's object: its tile, and the last frame in which that offered it.
    Qz::math::QuadCoord offeredBy{};
    uint64_t offeredIn = 0;
    // Under which its text was counted when it was admitted.
    std::pair<uint32_t, eQzMapLayer> label{};
  };

  // Steps at a rate; fractions carry over from frame to frame.
  struct Quota {
    size_t Steps(float seconds);

    QzMapParam<double> perSecond;
    double remainderSeconds = 0;
  };

  const QzMapCamera& Camera() const { return view_.Camera(); }
  int GroupOf(const QzMapCullObject& object);
  void SetGroupEnabled(const std::string& group, bool enabled);
  Entry& Register(QzMapPresentationPtr presentation, Source source);
  Entries::iterator Unregister(Entries::iterator at);
  void Show(Entry& entry);
  void Withdraw(Entry& entry);

  // The steps of a frame.
  void HarvestTiles(const QzMapCullFrame& frame);
  void Harvest(const QzMapCullObjects& objects, const Qz::math::QuadCoord& tile,
               const QzMapCullFrame& frame);
  bool DropOldFlatLabels(IQzMapCullTile& tile);
  void UpdateObjects(const QzMapCullFrame& frame, float seconds);
  void GiveWay(const Entry& entry);
  void CheckFirstShown(const QzMapCullFrame& frame);
  void Admit(const QzMapCullFrame& frame, size_t quota);
  void StartOverAtEnd(const QzMapCullFrame& frame);
  void ApplyDangerCone();

  bool FitsProjection(const QzMapCullObject& object) const;
  bool MayAppear(QzMapCullObjectPresentation& presentation, const QzMapCullFrame& frame) const;
  bool StillVisible(const Entry& entry, const QzMapCullFrame& frame) const;
  bool WinsItsRoom(const Entry& candidate, const QzMapCullFrame& frame);

  const std::shared_ptr<QzMapConf> conf_;
  const QzMapCullView view_;
  const std::shared_ptr<const IQzMapVehicle> vehicle_;
  const QzMapParam<double> tiltedFrom_, flatLabelZoomRange_, roadLabelCount_;
  const QzMapParam<bool> dangerConeEnabled_;
  Quota checks_;
  Quota admissions_;
  QzMapCullImmunities immunities_;
  QzMapDangerCone dangerCone_;

  uint64_t frameNumber_ = 0;
  eQzMapProjectionStyle projection_ = eProjectionStyle_2D;
  Entries entries_;  // in the order of their coming
  std::unordered_map<const QzMapCullObject*, Entries::iterator> byObject_;
  Entries::iterator nextCandidate_ = entries_.end();
  // In the order of their next check. One that is culled stays until then.
  Shown shown_;
  int scenePasses_ = -1;
  int trafficPasses_ = -1;
  std::map<std::pair<uint32_t, eQzMapLayer>, uint32_t> shownLabels_;  // by checksum and layer
  std::set<QzMapCRC> rejectedTexts_;
  QzMapDisplacedNames displacedNames_;
  QzMapGroupIcons groupIcons_;
};
