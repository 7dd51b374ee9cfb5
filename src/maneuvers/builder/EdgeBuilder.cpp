/*
 * Turns a run of directed map edges into route edges, attributes and relations, which are kept in
 * step by index. BuildEdges reads each road in turn and, from the second on, describes the
 * junction with the road before it, for which the data of both must already be stored. Junction
 * views and signs come last, as they are worked out from the relations of the whole run. The
 * methods share one reader, one set of records and a few buffers that later calls overwrite.
 */
#include "maneuvers/builder/EdgeBuilder.h"

#include <charconv>

#include "engine/ServiceManagerProxy.h"
#include "maneuvers/builder/Signs.h"
#include "mapdb/attributes/AttrStreetAddress.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/plomb/PlombSymbol.h"

namespace micro {
namespace {

using namespace ruvadav;
using namespace Qz::MapDb;

template <typename Area>
RUVADAV_ADMIN toAdmin(const Area& area) {
  return {area.GetCountry(), {area.GetCity()}, {area.GetState()}};
}

// In the language of its country.
RUVADAV_ADMIN toAdmin(const RoadAdmin& admin) {
  const AdminArea* area = nullptr;
  if (admin.GetAdminArea(nullptr, &area) == 0) return {};
  LangTag language;
  // The first area was read only to learn the country. If that country has a default language, the
  // area is read again in it; if not, the first answer stands.
  if (ServiceManagerProxy::GetDefaultLangTagByCountry(area->GetCountry(), language) &&
      admin.GetAdminArea(&language, &area) == 0) {
    return {};
  }
  return toAdmin(*area);
}

// A range that does not count leaves it as it is.
void readParity(const HouseNumberRange& range, std::uint8_t& parity) {
  const auto number = [](const std::string& text) {
    std::int64_t value = 0;
    // Reading stops at the first character that is no digit, so 12A gives 12. Text without a
    // leading number leaves 0, and the range then does not count.
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
  };
  const std::int64_t from = number(range.GetFromNumber()), to = number(range.GetToNumber());
  if (from <= 0 || to <= 0) return;
  // From 1 to 99 is odd, 2 to 98 even, 2 to 99 mixed.
  parity = from % 2 != to % 2 ? Edge::Mixed : from % 2 ? Edge::Odd : Edge::Even;
}

void readHouseNumbers(const StreetAddressEx& street, bool forward, Edge& edge) {
  const HouseNumberInfo* first = nullptr;
  const std::size_t count = street.GetHouseNumberList(&first);
  // An edge whose list holds no range that counts ends up with NoNumbers, while one without a list
  // keeps what it had. As this runs once per street, a later street with a list replaces the
  // result of an earlier one.
  if (count > 0) edge.leftAddressParity = edge.rightAddressParity = Edge::NoNumbers;
  for (const HouseNumberInfo& numbers : std::span(first, count)) {
    // The map's left and right belong to the road's own direction, so they change places when it
    // is driven backward.
    readParity(numbers.GetHouseNumberLeft(),
               forward ? edge.leftAddressParity : edge.rightAddressParity);
    readParity(numbers.GetHouseNumberRight(),
               forward ? edge.rightAddressParity : edge.leftAddressParity);
  }
}

template <typename Place>
void readStreets(AttrStreetAddressOf<Place>& address, bool forward, Edge& edge) {
  using Address = AttrStreetAddressOf<Place>;
  // The order matters: matchName in Fans.cpp compares only the first name of an edge, which is
  // thus a street name where there is one.
  for (const auto& [list, kind] :
       {std::pair{&Address::GetAddressOfON, RUVADAV_NAME::Street},
        std::pair{&Address::GetAddressOfRN, RUVADAV_NAME::RouteNumber},
        std::pair{&Address::GetAddressOfAN, RUVADAV_NAME::Alternative}}) {
    const StreetAddressEx* first = nullptr;
    const std::size_t count = (address.*list)(&first);
    for (const StreetAddressEx& street : std::span(first, count)) {
      edge.names.push_back({street.GetStreetName(), kind});
      if (kind != RUVADAV_NAME::RouteNumber) readHouseNumbers(street, forward, edge);
    }
  }
  if (const Place* place = address.GetAdminRight()) edge.admins.push_back(toAdmin(*place));
}

// The length has to follow the shape, because the record's length is that of the whole road. An
// empty shape means that the road is driven in full.
void cutTo(const Shape& driven, Edge& edge) {
  if (driven.empty()) return;
  edge.points = driven;
  edge.length = lengthOf(driven);
}

}  // namespace

RoadClass RoadTypeMapping(int roadType, int subRoadType) {
  // The subtype goes first, so a ramp of road type 0 is a ramp and not a highway.
  if (subRoadType == sub::roundabout) return ROAD_CLASS_ROUNDABOUT;
  if (isOneOf(subRoadType, {sub::turnLink, sub::innerLink})) return ROAD_CLASS_JUNCTION;
  if (subRoadType == sub::ramp) return ROAD_CLASS_RAMP;
  if (isOneOf(roadType, {0, 1})) return ROAD_CLASS_HIGHWAY;
  if (isOneOf(roadType, {2, 3})) return ROAD_CLASS_ARTERIAL;
  return isOneOf(roadType, {10, 11}) ? ROAD_CLASS_FERRY : ROAD_CLASS_LOCAL;
}

bool EdgeBuilder::BuildEdges(std::span<const DirectedEdgeId> ids, const Shape& origin,
                             const Shape& destination, const std::atomic<bool>& abortFlag,
                             NavRoute& route, std::vector<Relations>& relations) {
  // The route's edges and the relations must be empty on entry, as the loop finds the entry of
  // ids[i] at index i.
  route.edges.reserve(ids.size());
  route.attributes.reserve(ids.size());
  relations.reserve(ids.size());
  for (std::size_t i = 0; i < ids.size(); ++i) {
    const FeatType type = reader_->GetFeatType(ids[i].id);
    Edge edge;
    // The flag is looked at before each road. After a false return the route holds only the roads
    // read so far.
    if (abortFlag || !BuildEdge(ids[i], type, edge)) return false;
    // On a route of one road both shapes apply, and the origin's, set last, prevails unless it is
    // empty.
    if (i + 1 == ids.size()) cutTo(destination, edge);
    if (i == 0) cutTo(origin, edge);
    route.edges.push_back(std::move(edge));
    route.attributes.push_back(ReadAttribute(ids[i], type));
    relations.push_back(ReadRelations(ids[i], type));
    if (i == 0) continue;
    // The first i ids end with the road before this junction. For i = 2 they are roads 0 and 1,
    // and road 2 is the one onward.
    Describe(
        {ids.first(i), ids[i], route.edges[i - 1], route.edges[i], relations[i - 1], relations[i]});
  }
  ParseJunctionViewInfo(relations, route);
  ParseSignInfo(relations, route);
  return !ids.empty();
}

bool EdgeBuilder::BuildEdge(const DirectedEdgeId& id, const FeatType& type, Edge& edge) {
  const RouteAttrsItem* record = records_.GetRouteAttrs(id.id);
  // A length that turns negative as a signed number is too large for the edge, and the road counts
  // as unreadable.
  if (!record || static_cast<std::int32_t>(record->GetLength()) < 0) return false;
  edge.length = static_cast<std::int32_t>(record->GetLength());
  edge.roadType = record->GetRoadType() & 63;
  edge.subRoadType = record->GetSubRoadType() & 63;
  edge.roadClass = RoadTypeMapping(record->GetRoadType(), record->GetSubRoadType());
  // The map counts from 1 and the edge from 0, so class 1 becomes 0. The mask turns a class of 0
  // into 15 instead of a negative number.
  edge.functionClass = (record->GetFunctionClass() - 1) & 15;
  edge.speedCategory = std::clamp<int>(record->GetSpeedCategory(), 1, 16) - 1;
  edge.oneWay = isOneOf(record->GetTrafficDirectionFlow(), {1, 2});
  edge.leftHandTraffic = record->GetDriveSideFlag() == 2;
  edge.speedLimit = std::clamp(OrvikHelperEx::GetRoadSpeedLimit(id, reader_), 0, 255);
  // Other roads keep the default lane count.
  if (edge.isRamp() || edge.roadType <= 3) {
    edge.laneCount = std::clamp(OrvikHelperEx::GetLaneNumber(id.id, type, reader_), 0, 63);
  }
  ReadShape(id, type, edge.points);
  // This needs the class and the shape set above: the look-ahead is 1 unit on a roundabout, 10 on
  // a ramp or link and 20 elsewhere. With fewer than two points both headings stay unknown.
  CalcHeading(edge);
  ReadAddress(id, type, edge);
  return true;
}

void EdgeBuilder::ReadShape(const DirectedEdgeId& id, const FeatType& type, Shape& shape) {
  points_.clear();
  OrvikHelperEx::GetDirectedEdgeShapePoints(id, points_, type, reader_);
  // The transform writes into existing elements, so the shape must have its size first. This also
  // drops what a reused shape held before.
  shape.resize(points_.size());
  std::ranges::transform(points_, shape.begin(), [](const BinPoint& point) {
    const BaseIntLatLon position = toLatLon(point);
    return RUVADAV_POINT{position.lat, position.lon};
  });
}

// Names, house numbers and the city are one attribute, which has two versions.
void EdgeBuilder::ReadAddress(const DirectedEdgeId& id, const FeatType& type, Edge& edge) {
  const std::uint32_t attribute = reader_->GetAttrId(type, PlombSymbol::ATTRNAME_STREET_ADDRESS);
  if (auto* address = ReadAttr<AttrMultiLanguageStreetAddress>(reader_, id.id, attribute)) {
    readStreets(*address, id.direction, edge);
  } else if (auto* older = ReadAttr<AttrStreetAddress>(reader_, id.id, attribute)) {
    readStreets(*older, id.direction, edge);
  }
}

QzAttribute EdgeBuilder::ReadAttribute(const DirectedEdgeId& id, const FeatType& type) {
  QzAttribute attribute{id};
  std::vector<SpeedCamera> cameras;
  OrvikHelperEx::GetSpeedCamera(id.id, type, reader_, cameras);
  for (const SpeedCamera& camera : cameras) {
    attribute.cameras.push_back({camera.latitude / 10, camera.longitude / 10, camera.angle,
                                 camera.speedLimit, camera.speedCategory});
  }
  return attribute;
}

Relations EdgeBuilder::ReadRelations(const DirectedEdgeId& id, const FeatType& type) {
  Relations relations;
  relations.backward = id.direction == 0;
  OrvikHelperEx::GetLaneInfo(id.id, type, reader_, relations.lanes);
  // Lanes are stored for the road's own direction. Driven backward, both their order and the flow
  // of each must be turned round, so that LaneRow finds the driver's lanes by the same flow bit
  // either way. The lane connections keep the map's numbers; LaneRow converts those by means of
  // the backward flag.
  if (relations.backward) {
    std::ranges::reverse(relations.lanes);
    for (LaneInformation& lane : relations.lanes) {
      lane.direction = OrvikHelperEx::GetReverseTrafficFlow(lane.direction);
    }
  }
  OrvikHelperEx::GetLaneConnectivity(id.id, type, reader_, relations.laneConnections);
  OrvikHelperEx::GetJunctionView(id.id, type, reader_, relations.views);
  OrvikHelperEx::GetBF(id.id, type, reader_, relations.forks);
  OrvikHelperEx::GetTollBooth(id.id, reader_, relations.tollBooths);
  relations.signs = ReadSigns(id.id, type);
  return relations;
}

std::vector<CVexSignage> EdgeBuilder::ReadSigns(const FeatureId& id, const FeatType& type) {
  const SRInfo* first = nullptr;
  const std::size_t count = OrvikHelperEx::GetSignPostRelationShip(id, type, &first, reader_);
  // Sized in advance for the transform; without signs it stays empty.
  std::vector<CVexSignage> signs(count);
  std::ranges::transform(std::span(first, count), signs.begin(), ConvertSRInfoToCVexSignage);
  return signs;
}

}  // namespace micro
