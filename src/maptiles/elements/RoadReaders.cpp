/*
 * Adds roads with their types, names and traffic ids to the tile. MapRoadReader::ReadElement is
 * the fixed frame for both classes: it stores the lines, lets the virtual ParseRoadItem set types
 * and names, then attaches traffic ids to each line. The two versions of ParseRoadItem differ in
 * the attributes they read and in their order, because only routing roads need the name to find
 * the type.
 */
#include "maptiles/elements/RoadReaders.h"

#include "mapdb/attributes/AttrImgRoad.h"
#include "mapdb/attributes/AttrRoadRelations.h"
#include "mapdb/attributes/AttrStreetAddress.h"
#include "mapdb/attributes/RouteAttrsValue.h"
#include "maptiles/elements/Fields.h"

namespace micro {
namespace {

using namespace Qz::MapDb;

// Codes without an entry in the tables become type 0.
void setTypes(const MapConfig& config, int type, int subType, proto::RoadFeature& road) {
  road.set_roadtype(proto::RoadType(config.ConvertRoadType(type)));
  road.set_roadsubtype(proto::RoadSubType(config.ConvertRoadSubType(subType)));
}

// Each covers the whole line.
void addTrafficIds(const TmcId* ids, uint32_t count, const proto::Polyline& line,
                   google::protobuf::RepeatedPtrField<proto::TfcObj>& list) {
  for (uint32_t i = 0; i < count; ++i) {
    proto::TfcObj& stretch = *list.Add();
    stretch.set_trafficid(ids[i].text);
    stretch.set_startidx(0);
    // The index of the last point, at two numbers a point: 10 numbers are 5 points, so 0 to 4. It
    // can't fall below 1, since addWithLines skips runs of fewer than two points.
    stretch.set_endidx(static_cast<uint32_t>(line.latlon_size() / 2 - 1));
  }
}

}  // namespace

// The derived class passes other attribute names here, so codes_ and names_ hold different
// attributes in each class.
MapRoadReader::MapRoadReader(const MapContext& context, const char* codes, const char* names)
    : MapElementReader(MapConfig::Roads),
      codes_(AttributeId(context, codes)),
      names_(AttributeId(context, names)),
      trafficIds_(AttributeId(context, "TMC ID")) {}

void MapRoadReader::ReadElement(const MapContext& context, ResultSet& features,
                                proto::VectorMapTile& tile) const {
  proto::RoadFeature* const road = addWithLines(features, *tile.mutable_rf());
  if (!road) return;
  ParseRoadItem(context, features, *road);

  const auto* const traffic = valueOf<AttrTmcId>(context, features, trafficIds_);
  if (!traffic) return;
  const TmcId *forward = nullptr, *backward = nullptr;
  const uint32_t forwardCount = traffic->GetFwdTmcIds(&forward);
  const uint32_t backwardCount = traffic->GetBkdTmcIds(&backward);
  for (proto::Polyline& line : *road->mutable_lines()) {
    // Forward ids go to the right side and backward ids to the left, the same ones on every line
    // of the road.
    addTrafficIds(forward, forwardCount, line, *line.mutable_tfcidright());
    addTrafficIds(backward, backwardCount, line, *line.mutable_tfcidleft());
  }
}

void MapRoadReader::ParseRoadItem(const MapContext& context, ResultSet& features,
                                  proto::RoadFeature& road) const {
  const auto* const codes = valueOf<RouteAttrsValue>(context, features, codes_);
  // The name has to be stored before the types are worked out, as PLOMB2MMDE_Road searches it for
  // a marker. That is why a hidden name is first written and then cleared below.
  if (const auto* address = valueOf<AttrMultiLanguageStreetAddress>(context, features, names_)) {
    const StreetAddressEx* street = nullptr;
    if (address->GetAddressOfON(&street) > 0) road.set_roadname(street->GetStreetName());
    if (address->GetAddressOfRN(&street) > 0) road.set_roadalias(street->GetStreetName());
  }
  if (codes) {
    int type = 0, subType = 0;
    MapConfig::PLOMB2MMDE_Road(type, subType, codes->GetRoadType(), codes->GetSubRoadType(),
                               codes->GetFunctionClass(), codes->GetSpeed(), road.roadname());
    setTypes(context.config, type, subType, road);
  }
  // Needs the converted type, so it must follow setTypes.
  if (context.config.HidesNames(road.roadtype(), context.level)) {
    road.clear_roadname();
    road.clear_roadalias();
  }
}

void MapImgRoadReader::ParseRoadItem(const MapContext& context, ResultSet& features,
                                     proto::RoadFeature& road) const {
  if (const auto* codes = valueOf<AttrImgRdAttrs>(context, features, codes_))
    setTypes(context.config, codes->GetRoadType(), codes->GetRoadSubType(), road);
  // The types here don't depend on the name, so names that the level hides need not be read at
  // all.
  if (context.config.HidesNames(road.roadtype(), context.level)) return;
  const auto* const names = valueOf<AttrMultiName>(context, features, names_);
  if (const auto* name = firstName(names, {&AttrMultiName::GetON})) road.set_roadname(*name);
  if (const auto* number = firstName(names, {&AttrMultiName::GetRN})) road.set_roadalias(*number);
}

}  // namespace micro
