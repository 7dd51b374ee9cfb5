#include "renderer/culling/QzMapCullSystem.h"

#include <algorithm>
#include <cmath>

#include "foundation/log/TopicLog.h"
#include "renderer/camera/IQzMapVehicle.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/text/QzUnicode.h"

using namespace Qz::math;

namespace {

using Presentation = QzMapCullObjectPresentation;

const Qz::Foundation::Topic topic("CullObjectVisibityList");

constexpr char dangerConeKey[] = "view.danger_cone";
constexpr float longestFrameSeconds = 1;

bool holds(const std::optional<QzMapCullFrame::Tiles>& tiles, const QuadCoord& coord) {
  return tiles && tiles->contains(coord);
}

// Whether the scene has a finer tile there. The coarser one then stands in for others that are
// missing.
bool isUnderFiner(const Point3d& place, uint32_t level, const QzMapCullFrame::Tiles& scene) {
  return std::ranges::any_of(scene, [&](const auto& tile) {
    const QuadCoord& coord = tile.first;
    const double side = double(MaxGlobalCoordinate()) / coord.span;
    return coord.level > level && std::floor(place.x() / side) == coord.x &&
           std::floor(place.y() / side) == coord.y;
  });
}

bool isNameOfTile(const QzMapCullObject& object) {
  return object.IsTileSpecific() && !QzMapCRC::null(object.GetCheckSum()) &&
         !object.GetSuperGroupParams();
}

bool isShown(const std::map<eQzMapLayer, bool>& switches, const QzMapCullObject& object) {
  const auto layer = switches.find(object.GetAnnotationLayer());
  return layer == switches.end() || layer->second;
}

bool inScene(const QzMapCullObject& object, const QzMapCullFrame& frame) {
  if (!isShown(frame.layerShown, object) || !object.IsEnabled()) return false;
  const auto& tile = object.IsTileSpecific();
  if (!tile) return true;
  if (!isShown(frame.tileLayerShown, object)) return false;
  if (!frame.sceneTiles && !frame.textTiles)
    return frame.isTileVisible && frame.isTileVisible(*tile);
  return holds(frame.sceneTiles, *tile) || (isNameOfTile(object) && holds(frame.textTiles, *tile));
}

bool gathers(const QzMapCullObject& object, const QzMapCullObject& other) {
  return QzMapCullObject::SameSuperGroup(object, other) ||
         QzMapCullObject::SameIsGroupOf(object, other) || object.IsGroupOf(other);
}

bool onVehicleLayer(const QzMapCullObject& object) {
  return object.GetAnnotationLayer() == eAnnotationLayer_Vehicle;
}

bool isInTheWay(const Presentation& presentation, const QzMapCullFrame& frame) {
  return isNameOfTile(*presentation.CullObjectModel()) &&
         std::ranges::any_of(frame.keptClear,
                             [&](const auto& part) { return presentation.Overlaps(part); });
}

bool turnedAway(Presentation& presentation) {
  return presentation.CullObjectModel()->CullOnRange() &&
         presentation.OutsideValidCullRange(Vec2f(0, 1));
}

}  // namespace

size_t QzMapCullSystem::Quota::Steps(float seconds) {
  const double rate = QzMapTruncate<int32_t>(*perSecond);
  const double time = remainderSeconds + seconds;
  const double steps = rate >= 1 ? std::max(std::floor(rate * time), 0.0) : 0;
  remainderSeconds = rate >= 1 ? time - steps / rate : 0;
  return size_t(steps);
}

QzMapCullSystem::QzMapCullSystem(std::shared_ptr<QzMapConf> conf,
                                 std::shared_ptr<const QzMapCameraManager> cameraManager,
                                 std::shared_ptr<const IQzMapVehicle> vehicle,
                                 std::shared_ptr<QzMapGlyphServer> glyphs)
    : conf_(std::move(conf)),
      view_(*conf_, std::move(cameraManager)),
      vehicle_(std::move(vehicle)),
      tiltedFrom_(conf_->GetParam<double>("text.switch_2d_3d_declination")),
      flatLabelZoomRange_(conf_->GetParam<double>("text.flat_label_persistence_zoom_range")),
      roadLabelCount_(conf_->GetParam<double>("cull.road_label_count")),
      dangerConeEnabled_(conf_->GetParam<bool>("view.danger_cone.enabled")),
      checks_{conf_->GetParam<double>("cull.culls_per_second")},
      admissions_{conf_->GetParam<double>("cull.adds_per_second")},
      dangerCone_(dangerConeKey, *conf_, immunities_),
      displacedNames_(view_),
      groupIcons_(view_, std::move(glyphs), [this](const QzMapCullObject& object) {
        const auto found = byObject_.find(&object);
        return found == byObject_.end() ? nullptr : found->second->presentation.get();
      }) {}

// Keeping the lists

int QzMapCullSystem::GroupOf(const QzMapCullObject& object) {
  const std::string& name = object.ImmunityGroupName();
  return name.empty() ? QzMapCullImmunities::noGroup : immunities_.GetGroupId(name, *conf_);
}

QzMapCullSystem::Entry& QzMapCullSystem::Register(QzMapPresentationPtr presentation,
                                                  Source source) {
  const QzMapCullObjectPtr object = presentation->CullObjectModel();
  RemoveCullObject(object);
  entries_.push_back({std::move(presentation), source, GroupOf(*object)});
  byObject_[object.get()] = std::prev(entries_.end());
  return entries_.back();
}

// Nobody draws it from now on, so it gives up its room and its text at once.
QzMapCullSystem::Entries::iterator QzMapCullSystem::Unregister(Entries::iterator at) {
  if (at->shownAt) Withdraw(*at);
  byObject_.erase(&at->Object());
  if (nextCandidate_ == at) ++nextCandidate_;
  return entries_.erase(at);
}

void QzMapCullSystem::Show(Entry& entry) {
  entry.presentation->SetCulled(false);
  entry.shownAt = shown_.insert(shown_.end(), &entry);
  entry.label = entry.Object().GetLabel();
  ++shownLabels_[entry.label];
  QZ_LOG(topic, Info) << "visible object count: " << shown_.size() << " of " << entries_.size();
}

void QzMapCullSystem::Withdraw(Entry& entry) {
  entry.presentation->SetCulled(true);
  shown_.erase(*std::exchange(entry.shownAt, std::nullopt));
  if (--shownLabels_[entry.label] == 0) shownLabels_.erase(entry.label);
}

void QzMapCullSystem::AddCullObjectPresentation(QzMapPresentationPtr presentation) {
  Register(std::move(presentation), Source::Annotation);
}

bool QzMapCullSystem::RemoveCullObject(const QzMapCullObjectPtr& object) {
  const auto found = byObject_.find(object.get());
  if (found == byObject_.end()) return false;
  Unregister(found->second);
  return true;
}

void QzMapCullSystem::Reset() {
  rejectedTexts_.clear();
  displacedNames_.Clear();
  groupIcons_.Clear();
  immunities_ = {};
  dangerCone_ = QzMapDangerCone(dangerConeKey, *conf_, immunities_);
  nextCandidate_ = entries_.end();
  for (auto at = entries_.begin(); at != entries_.end();) {
    at->group = GroupOf(at->Object());
    at = at->source == Source::Annotation ? std::next(at) : Unregister(at);
  }
}

void QzMapCullSystem::SetRejectionStrings(const std::vector<std::string>& texts) {
  rejectedTexts_.clear();
  for (const std::string& text : texts) rejectedTexts_.emplace(QzUTF8StringToUnicodeString(text));
}

void QzMapCullSystem::SetGroupEnabled(const std::string& group, bool enabled) {
  immunities_.SetEnabled(immunities_.GetGroupId(group, *conf_), enabled);
}

// A frame

void QzMapCullSystem::Update(const QzMapCullFrame& frame) {
  const float seconds = frame.seconds > 0 ? std::min(frame.seconds, longestFrameSeconds) : 0;
  ++frameNumber_;
  if (!frame.sceneOptimal) scenePasses_ = -1;
  if (!frame.trafficOptimal) trafficPasses_ = -1;
  projection_ =
      Camera().GetDeclination() >= float(*tiltedFrom_) ? eProjectionStyle_3D : eProjectionStyle_2D;

  displacedNames_.Update(seconds);
  if (frame.sceneTiles) HarvestTiles(frame);
  UpdateObjects(frame, seconds);
  for (const QzMapCullObjectPtr& ended : groupIcons_.Prune()) RemoveCullObject(ended);
  const size_t checks = checks_.Steps(seconds);
  for (size_t done = 0; done < std::min(checks, shown_.size()); ++done) CheckFirstShown(frame);
  Admit(frame, admissions_.Steps(seconds));
  if (*dangerConeEnabled_) ApplyDangerCone();
}

void QzMapCullSystem::HarvestTiles(const QzMapCullFrame& frame) {
  for (const auto& [coord, tile] : *frame.sceneTiles) {
    Harvest(tile->GetBillboardLabelCullObjects(), coord, frame);
    Harvest(tile->GetBillboardIconCullObjects(), coord, frame);
    if (DropOldFlatLabels(*tile)) Harvest(tile->GetFlatLabelCullObjects(), coord, frame);
  }
  if (!frame.textTiles) return;
  for (const auto& [coord, tile] : *frame.textTiles) {
    const auto drawn = frame.sceneTiles->find(coord);
    if (drawn == frame.sceneTiles->end() || drawn->second != tile) DropOldFlatLabels(*tile);
  }
}

void QzMapCullSystem::Harvest(const QzMapCullObjects& objects, const QuadCoord& tile,
                              const QzMapCullFrame& frame) {
  for (const QzMapCullObjectPtr& object : objects) {
    if (!object) continue;
    // A finer tile has the same icon, which must not gather with this one.
    if (object->GetSuperGroupParams() &&
        isUnderFiner(object->GetPositionDM5(), tile.level, *frame.sceneTiles))
      continue;
    const auto known = byObject_.find(object.get());
    if (known == byObject_.end() &&
        !(FitsProjection(*object) && isShown(frame.tileLayerShown, *object)))
      continue;
    Entry& entry = known != byObject_.end()
                       ? *known->second
                       : Register(std::make_shared<Presentation>(object), Source::Tile);
    entry.offeredBy = tile;
    entry.offeredIn = frameNumber_;
  }
}

// Answers whether the tile has flat labels that suit the zoom.
bool QzMapCullSystem::DropOldFlatLabels(IQzMapCullTile& tile) {
  for (const auto& object : tile.GetAndReleaseExpiredFlatLabelCullObjects())
    RemoveCullObject(object);
  const float textZoom = tile.GetTextZoomLevel();
  if (textZoom == IQzMapCullTile::noTextZoom) return false;
  if (std::abs(textZoom - Camera().GetBiasedZoom()) < *flatLabelZoomRange_) return true;
  for (const auto& object : tile.GetFlatLabelCullObjects()) RemoveCullObject(object);
  return false;
}

void QzMapCullSystem::UpdateObjects(const QzMapCullFrame& frame, float seconds) {
  const QzMapCamera& camera = Camera();
  for (auto at = entries_.begin(); at != entries_.end();) {
    const Entry& entry = *at;
    // What a tile no longer offers is no longer drawn, and must not keep its successor away.
    if (entry.source == Source::Tile && entry.offeredIn != frameNumber_ &&
        holds(frame.sceneTiles, entry.offeredBy)) {
      at = Unregister(at);
      continue;
    }
    ++at;
    Presentation& presentation = *entry.presentation;
    QzMapCullObject& object = entry.Object();
    object.SetImmunityEnabled(immunities_.IsEnabled(entry.group));
    if (presentation.IsCulled() && presentation.Transition() == 0) continue;
    if (object.IsEnabled()) {
      const auto elevation = frame.elevationOf ? frame.elevationOf(object) : 0.0;
      if (elevation) object.SetElevationDM5(*elevation);
      presentation.Rebuild(camera);
    }
    // Out of view it is gone at once, or a map that turns back would show how it fades.
    const bool isOut = presentation.IsCulled() && !view_.InView(presentation);
    presentation.UpdateTransition(camera, isOut ? object.GetTransitionDuration() : seconds);
  }
}

// A loser that is not checked itself stays among the shown ones until its next check.
void QzMapCullSystem::GiveWay(const Entry& entry) {
  entry.presentation->SetCulled(true);
  if (isNameOfTile(entry.Object())) displacedNames_.Add(entry.presentation);
}

// The first either leaves the list or goes to its end.
void QzMapCullSystem::CheckFirstShown(const QzMapCullFrame& frame) {
  const auto first = shown_.begin();
  Entry& entry = **first;
  Presentation& presentation = *entry.presentation;
  if (!StillVisible(entry, frame)) return Withdraw(entry);
  if (isInTheWay(presentation, frame)) {
    GiveWay(entry);
    return Withdraw(entry);
  }
  presentation.SetUsesAlphaEffect(false);
  for (auto at = std::next(first); at != shown_.end(); ++at) {
    Entry& other = **at;
    if (other.presentation->IsCulled()) continue;
    if (immunities_.CanCoexist(entry.group, other.group)) {
      if (!onVehicleLayer(entry.Object()) && onVehicleLayer(other.Object()) &&
          Presentation::collide2D(presentation, *other.presentation))
        presentation.SetUsesAlphaEffect(true);
    } else if (const auto* loser =
                   Presentation::CullTouching2D(presentation, *other.presentation)) {
      const bool isFirst = loser == &presentation;
      GiveWay(isFirst ? entry : other);
      if (isFirst) return Withdraw(entry);
    }
  }
  shown_.splice(shown_.end(), shown_, first);
}

// Goes on where the last frame stopped, and meets each object once at most.
void QzMapCullSystem::Admit(const QzMapCullFrame& frame, size_t quota) {
  StartOverAtEnd(frame);  // also without objects: an empty scene becomes complete too
  for (size_t toGo = entries_.size(); quota > 0 && toGo > 0; --toGo) {
    const auto at = nextCandidate_++;
    Entry& entry = *at;
    if (!entry.presentation->IsVisible()) {
      // Of a tile that others have replaced, only what is shown already may stay.
      const bool isOffered = entry.source != Source::Tile || entry.offeredIn == frameNumber_;
      if (isOffered && inScene(entry.Object(), frame)) {
        --quota;
        if (!entry.shownAt && MayAppear(*entry.presentation, frame) && WinsItsRoom(entry, frame))
          Show(entry);
      } else if (entry.Object().IsTileSpecific()) {
        Unregister(at);
      }
    }
    StartOverAtEnd(frame);
  }
}

void QzMapCullSystem::StartOverAtEnd(const QzMapCullFrame& frame) {
  if (nextCandidate_ != entries_.end()) return;
  nextCandidate_ = entries_.begin();
  if (frame.sceneOptimal && !SceneComplete()) ++scenePasses_;
  if (frame.trafficOptimal && !TrafficComplete()) ++trafficPasses_;
}

void QzMapCullSystem::ApplyDangerCone() {
  if (vehicle_) dangerCone_.Update(vehicle_->GetPositionDM5(), vehicle_->GetHeading());
  for (auto at = shown_.begin(); at != shown_.end();) {
    Entry& entry = **at++;
    if (!entry.Object().AlwaysShow() && dangerCone_.OperatesOn(entry.group) &&
        !dangerCone_.Inside(entry.Object().GetPositionDM5()))
      Withdraw(entry);
  }
}

// The tests

bool QzMapCullSystem::FitsProjection(const QzMapCullObject& object) const {
  return object.GetProjectionStyle() == eProjectionStyle_Both ||
         object.GetProjectionStyle() == projection_;
}

bool QzMapCullSystem::StillVisible(const Entry& entry, const QzMapCullFrame& frame) const {
  const QzMapCullObject& object = entry.Object();
  return !entry.presentation->IsCulled() && inScene(object, frame) && FitsProjection(object) &&
         (onVehicleLayer(object) || view_.OnScreen(*entry.presentation)) &&
         !turnedAway(*entry.presentation);
}

// Whether it could be shown if it were alone.
bool QzMapCullSystem::MayAppear(Presentation& presentation, const QzMapCullFrame& frame) const {
  const QzMapCullObject& object = *presentation.CullObjectModel();
  if (!FitsProjection(object)) return false;
  if (!QzMapCRC::null(object.GetCheckSum())) {
    if (!object.AlwaysShow() && rejectedTexts_.contains(object.GetCheckSum())) return false;
    const auto counted = shownLabels_.find(object.GetLabel());
    const uint32_t alike = counted != shownLabels_.end() ? counted->second : 0;
    // Group icons all have their family's text.
    if (!object.IsGroupOf() && alike >= QzMapTruncate<uint32_t>(*roadLabelCount_)) return false;
  }
  if (object.GetCullDistance() > 0 &&
      magnitude(object.GetPositionDM5() - Camera().GetOrigin().Raw()) > object.GetCullDistance())
    return false;
  presentation.Rebuild(Camera());
  return view_.OnScreen(presentation) && !turnedAway(presentation) &&
         !isInTheWay(presentation, frame) && !displacedNames_.Include(presentation);
}

// A shown object that loses stays until its next check. Icons of one family gather instead.
bool QzMapCullSystem::WinsItsRoom(const Entry& candidate, const QzMapCullFrame& frame) {
  const QzMapCullObjectPtr& object = candidate.presentation->CullObjectModel();
  if (groupIcons_.Keep(*candidate.presentation)) return false;
  std::vector<Presentation*> kin;  // gathered only if no other keeps the candidate away
  for (const Entry* shown : shown_) {
    if (immunities_.CanCoexist(candidate.group, shown->group)) continue;
    Presentation& rival = *shown->presentation;
    const Presentation* loser = Presentation::cull2D(*candidate.presentation, rival);
    if (!loser || !inScene(shown->Object(), frame)) continue;

    const QzMapCullObjectPtr& other = rival.CullObjectModel();
    if (other->IsGroupOf(*object)) {
      other->AddMember(object);
      return false;
    }
    if (gathers(*object, *other)) {
      kin.push_back(&rival);
    } else if (loser != &rival) {
      return false;
    }
  }
  return std::ranges::all_of(
      kin, [&](Presentation* rival) { return groupIcons_.Gather(object, *rival); });
}

void QzMapCullSystem::AddGroupIconRenderData(GroupIconRenderData data,
                                             std::vector<QzMapPresentationPtr> icons) {
  for (const QzMapPresentationPtr& icon : icons) Register(icon, Source::GroupIcon);
  groupIcons_.Add(std::move(data), std::move(icons));
}

// Questions

bool QzMapCullSystem::ShowsNamesOf(const QuadCoord& tile) const {
  return std::ranges::any_of(entries_, [&](const Entry& entry) {
    return entry.source == Source::Tile && entry.offeredBy == tile &&
           (entry.shownAt || entry.presentation->IsVisible()) && isNameOfTile(entry.Object());
  });
}

QzMapPresentationPtr QzMapCullSystem::FindVisible(const QzMapCullObjectPtr& object) const {
  const auto found = byObject_.find(object.get());
  if (found == byObject_.end()) return nullptr;
  const QzMapPresentationPtr& presentation = found->second->presentation;
  return presentation->IsVisible() ? presentation : nullptr;
}

std::vector<AnnotationSearchResult> QzMapCullSystem::GetNearest(float x, float y,
                                                                float radius) const {
  const Vec2f screen = Camera().GetScreenSize();
  std::vector<AnnotationSearchResult> hits;
  for (const Entry* entry : shown_) {
    auto hit = entry->presentation->Hit(x, screen.y() - y, screen.x(), screen.y());
    if (!(hit.distance <= radius)) continue;
    if (const auto* group = dynamic_cast<const QzMapPickableGroupIcon*>(hit.pickable.get())) {
      std::vector<QzMapPickablePtr> members;
      for (const auto& member : groupIcons_.MembersOf(entry->Object()))
        if (member->GetPickable()) members.push_back(member->GetPickable());
      group->SetMembers(std::move(members));
    }
    hits.push_back(std::move(hit));
  }
  std::ranges::stable_sort(hits, {}, &AnnotationSearchResult::distance);
  return hits;
}
