/*
 * Fills a tile by running the element readers of its level over the tile's rectangle, then orders
 * its areas and judges the result. Initialize must come first, as it makes the readers for each
 * level and kind. GetTile allocates the tile and turns a lack of memory into a result,
 * GetMapByTileID borrows the database reader and sets up the context, and GetVectorMap does the
 * reading. BoundaryCheck can still refuse a tile that has been filled.
 */
#include "maptiles/MapReader.h"

#include <google/protobuf/arena.h>

#include <algorithm>
#include <new>
#include <utility>
#include <vector>

#include "engine/ReaderGuard.h"
#include "maptiles/elements/Fields.h"

namespace micro {
namespace {

using namespace Qz::MapDb;

constexpr int lastCheckedLevel = 4;

// A tile is thousands of small messages that come and go together.
std::shared_ptr<proto::VectorMapTile> newTile() {
  using google::protobuf::Arena;
  const auto arena = std::make_shared<Arena>();
  // The pointer to the tile shares ownership of the arena, so the arena and all messages in it go
  // when the last holder of the tile lets go.
  return {arena, Arena::CreateMessage<proto::VectorMapTile>(arena.get())};
}

void sortForDrawing(google::protobuf::RepeatedPtrField<proto::AreaFeature>& areas) {
  using Weighed = std::pair<int, proto::AreaFeature*>;
  std::vector<Weighed> order;
  for (proto::AreaFeature& area : areas) order.emplace_back(MapConfig::GetAfWeight(&area), &area);
  // Stable, so areas of equal weight keep the order in which they were read.
  std::ranges::stable_sort(order, {}, &Weighed::first);
  // Only the pointers in the field are rearranged, no message is copied. Each must be written back
  // exactly once, since the field owns what they point to.
  std::transform(order.begin(), order.end(), areas.pointer_begin(),
                 [](const Weighed& area) { return area.second; });
}

}  // namespace

int MapReader::Initialize() {
  const ReaderGuard reader(ServiceId::vectorMap);
  if (!reader) return 0;
  MapContext context{*reader, config_, isAborted_};
  for (context.level = 0; context.level < MapConfig::levelCount; ++context.level)
    for (int kind = 0; kind < MapConfig::KindCount; ++kind)
      levels_[context.level][kind] = MapElementReader::Make(MapConfig::Kind(kind), context);
  return 1;
}

int MapReader::GetTile(const TileID& id, ServiceMapTileResp& response) const {
  // The result is set beforehand, so an allocation that fails at any point below leaves noMemory.
  // The return value is 1 regardless.
  response = {id, TileResult::noMemory, nullptr};
  try {
    const std::shared_ptr<proto::VectorMapTile> tile = newTile();
    // Handed over before reading, so that a tile that was cut short is still in the response.
    response.tile = tile;
    response.result = GetMapByTileID(id, *tile);
  } catch (const std::bad_alloc&) {  // the cache may make room and ask again
  }
  return 1;
}

int MapReader::GetMapByTileID(const TileID& id, proto::VectorMapTile& tile) const {
  const ReaderGuard reader(ServiceId::vectorMap);
  if (!reader) return TileResult::noReader;
  // A negative level is raised to 0 only to find the box; the camera gets the level as it was
  // asked for.
  const TileID inGrid(id.x, id.y, std::max(id.level, 0));
  if (!inGrid.IsValid()) return TileResult::empty;
  BaseIntLatLon southWest, northEast;
  inGrid.GetBox(southWest, northEast);
  MapContext context{*reader, config_, isAborted_};
  context.SetCamera(id.level, southWest, northEast);
  return GetVectorMap(context, tile);
}

int MapReader::GetVectorMap(const MapContext& context, proto::VectorMapTile& tile) const {
  // Guards the index into levels_ below.
  if (context.level < 0 || context.level >= MapConfig::levelCount) return TileResult::noSuchLevel;
  for (const auto& elements : levels_[context.level])
    if (elements && !elements->GetElements(context, tile)) return TileResult::aborted;
  sortForDrawing(*tile.mutable_af());
  // The level is compared first, which spares the closer levels the queries of BoundaryCheck.
  if (context.level <= lastCheckedLevel && config_.ChecksBoundary() && !BoundaryCheck(context))
    return TileResult::outsideRegion;
  const bool isEmpty =
      tile.rf().empty() && tile.af().empty() && tile.lf().empty() && tile.pf().empty();
  return isEmpty ? TileResult::empty : TileResult::success;
}

// Where the level names its states, all in the rectangle count, and unknown ones are foreign. Else
// only known ones around its centre do.
bool MapReader::BoundaryCheck(const MapContext& context) {
  const bool isStrict = context.FeatureType(MapConfig::States) != "";
  const FeatType type = isStrict ? context.FeatureType(MapConfig::States) : "SB";
  const uint32_t nameId = context.reader.GetAttrId(type, "Name");
  // Without a name attribute there is nothing to judge by, and the tile passes.
  if (nameId == noAttrId) return true;

  const BinRectangle& box = context.rectangle;
  const BinPoint centre((box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2);
  ResultSet states;
  // A query that returns nonzero also lets the tile pass.
  if (isStrict ? context.reader.Query(states, type, box)
               : context.reader.QueryContain(states, type, centre))
    return true;
  while (isStrict ? states.Next(true) : states.NextContain()) {
    const std::string* const name =
        firstName(valueOf<AttrMultiName>(context, states, nameId), {&AttrMultiName::GetON});
    // A state without a name is passed over even in the strict case.
    if (!name) continue;
    std::string code;
    const bool isKnown = MapConfig::GetAbbrOfStateName(*name, code);
    if (isKnown ? !context.config.IsStateInCurRegion(code) : isStrict) return false;
  }
  return true;
}

}  // namespace micro
