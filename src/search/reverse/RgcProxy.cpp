/*
 * Finds the streets around a position, and separately the code of the state that contains it. For
 * streets, growing squares are queried until one yields a road; the roads are then sorted by
 * distance, reduced to one per name and cut to the permitted number. Only those left get their
 * admin names and a cross street, which is found by walking along the road both ways to the first
 * junction with another named street. The distance, nearest point and heading measured in the
 * first step steer the later ones.
 */
#include "search/reverse/RgcProxy.h"

#include <algorithm>
#include <cmath>

#include "engine/geometry/CGeoPoint.h"
#include "foundation/util/Earth.h"
#include "mapdb/attributes/AttrMultiName.h"
#include "mapdb/geometry/BinSegment.h"
#include "search/common/AdminNames.h"
#include "search/common/StateCodes.h"
#include "search/records/SearchCode.h"

namespace micro {
namespace {

using Qz::Foundation::Earth::metresPerDegree;
using Qz::Foundation::Earth::radiansPerDegree;
using Symbol::RECORD_TYPE_ROAD;

// The squares reach 50 m, 85 m, 144.5 m and so on from the centre to each side.
constexpr double firstHalfHeight = 50 / metresPerDegree, growth = 1.7;
constexpr double alongDegrees = 15;  // within which a heading follows a road

// The ground around a position as a plane, in degrees of latitude both ways.
class Ground {
 public:
  // A degree of longitude is as long as this many degrees of latitude: 0.5 at 60 degrees north.
  explicit Ground(const BaseDoubleLatLon& centre)
      : centre_(centre), shrink_(std::cos(centre.lat * radiansPerDegree)) {}

  // The half is in degrees of latitude. At 60 degrees north the box spans twice as many degrees of
  // longitude, so that it is square on the ground.
  Db::BinRectangle square(double half) const {
    const double east = std::abs(half / shrink_);
    return {BinPoint::FromLatLon(centre_.lat - half, centre_.lon - east),
            BinPoint::FromLatLon(centre_.lat + half, centre_.lon + east)};
  }

  // Sets the nearest point, its distance and the heading there, of a line of two points or more.
  void measure(const Db::BinPolyline& line, OrvikRevGCData& segment) {
    points_.clear();
    for (const BinPoint& point : std::span(line.points, line.count))
      points_.push_back(
          {(point.GetLongitude() - centre_.lon) * shrink_, point.GetLatitude() - centre_.lat});
    QZ_DOUBLE_POINT foot;
    long piece = 0;
    const long count = static_cast<long>(line.count);
    // The centre is the origin of the plane, so the distance is taken from there.
    segment.metres =
        CGeoPoint::NearestOfPL({}, points_.data(), count, foot, piece) * metresPerDegree;
    // East was shrunk for measuring and has to be stretched back to degrees of longitude.
    segment.nearestPoint = {centre_.lat + foot.y, centre_.lon + foot.x / shrink_};
    // The piece is the index of its first point, so a line needs at least two points for the
    // second one to exist.
    const QZ_DOUBLE_POINT *from = points_.data() + piece, *to = from + 1;
    // With east as the first argument the angle runs clockwise from north. A piece that leads west
    // gives -90, which becomes 270.
    segment.heading =
        std::fmod(std::atan2(to->x - from->x, to->y - from->y) / radiansPerDegree + 360, 360);
  }

 private:
  const BaseDoubleLatLon centre_;
  const double shrink_;
  std::vector<QZ_DOUBLE_POINT> points_;
};

// The remainder takes the short way round the circle: 355 and 5 differ by 10 and count as along.
bool isAlong(double a, double b) { return std::abs(std::remainder(a - b, 360)) < alongDegrees; }

// Keeps the nearest road of each name, and leaves them in the order of their distance.
void FilterDuplicatedName(RgcProxy::Segments& segments) {
  // After sorting, the first road of a name is its nearest, so later ones can be dropped. Roads
  // without a name share the empty one, and at most one of them stays.
  std::ranges::stable_sort(segments, {}, &OrvikRevGCData::metres);
  RgcProxy::Segments nearest;
  for (OrvikRevGCData& segment : segments)
    if (std::ranges::count(nearest, segment.streetName, &OrvikRevGCData::streetName) == 0)
      nearest.push_back(std::move(segment));
  segments = std::move(nearest);
}

}  // namespace

RgcProxy::RgcProxy(OrvikReader& reader, const RgcSettings& settings)
    : reader_(reader),
      settings_(settings),
      address_(reader, RECORD_TYPE_ROAD, Symbol::ATTRNAME_STREET_ADDRESS),
      routeAttrs_(reader, RECORD_TYPE_ROAD, Symbol::ATTRNAME_RA),
      walk_(reader) {}

int RgcProxy::GetAddress(const BaseDoubleLatLon& position, Segments& segments, double heading,
                         bool nameRequired) {
  segments = ExtractRoadSegments(position, nameRequired);
  FilterDuplicatedName(segments);
  // Cutting comes after the duplicates are gone, so that several pieces of one street don't use up
  // the places of others.
  cutTo(segments, static_cast<size_t>(settings_.maxResultRecords));
  for (OrvikRevGCData& segment : segments) {
    ReadAdmin(segment);
    SearchXstreet(position, heading, segment);
  }
  return segments.empty() ? SearchCode::notFound : SearchCode::success;
}

RgcProxy::Segments RgcProxy::ExtractRoadSegments(const BaseDoubleLatLon& position,
                                                 bool nameRequired) const {
  // The radius is in degrees; the cap keeps the loop finite whatever the settings hold.
  const double radius = std::min(settings_.maxSearchRadius, 180.0);
  Ground ground(position);
  Segments segments;
  for (double half = firstHalfHeight; half <= radius && segments.empty(); half *= growth) {
    Db::ResultSet rows;
    // A square is queried only while nothing has been found, so a failure here leaves the list
    // empty and GetAddress answers notFound.
    if (reader_.Query(rows, RECORD_TYPE_ROAD, ground.square(half)) != 0) break;
    while (rows.Next(true)) {
      OrvikRevGCData segment;
      segment.id = rows.GetFeatureId();
      const Db::BinPolyline* line = nullptr;
      if (rows.GetGeometry(line, false) == 0 || line->count < 2) continue;
      ground.measure(*line, segment);
      // The corners of a square lie farther out than its sides, so the measured distance decides.
      if (segment.metres > radius * metresPerDegree) continue;
      segment.streetName = NameOf(segment.id);
      // This comes before ramps get their substitute name; a caller who requires names therefore
      // gets no ramps that lack one.
      if (segment.streetName.empty() && nameRequired) continue;
      if (segment.streetName.empty() && IsRamp(segment.id)) segment.streetName = "RAMP";
      segments.push_back(std::move(segment));
    }
  }
  return segments;
}

std::string RgcProxy::NameOf(const FeatureId& road) const {
  const auto [official, alternate, numbers] = streetsOf(address_(road));
  // The first list that has an entry decides: official names, then numbers, then alternate names.
  for (const auto& streets : {official, numbers, alternate})
    if (!streets.empty()) return streets[0].GetStreetName();
  return {};
}

// Those of motorways are not called so.
bool RgcProxy::IsRamp(const FeatureId& road) const {
  constexpr uint8_t motorwayType = 0, rampSubType = 5;
  const Db::RouteAttrsValue* const record = routeAttrs_(road);
  return record && record->GetRoadType() != motorwayType && record->GetSubRoadType() == rampSubType;
}

void RgcProxy::ReadAdmin(OrvikRevGCData& segment) const {
  RoadAddress* const address = address_(segment.id);
  if (!address) return;
  // The left side counts only when the road has no record for the right one.
  const Db::RoadAdmin* const right = address->GetAdminRight();
  const AdminAreas areas = preferredAreasOf(right ? right : address->GetAdminLeft());
  if (!areas.empty()) setAdminNames(segment, areas[0]);
}

void RgcProxy::SearchXstreet(const BaseDoubleLatLon& position, double heading,
                             OrvikRevGCData& segment) {
  // 0 and 360 count as no heading, and then both directions are tried.
  const bool hasHeading = heading > 0 && heading < 360;
  const BinPoint here = BinPoint::FromLatLon(position.lat, position.lon);
  double nearest = HUGE_VAL;
  for (const auto direction : {AbstractNetwork::Forward, AbstractNetwork::Backward}) {
    // This is the heading of someone leaving the junction behind. On a road measured at 90, a
    // traveller heading 90 skips the backward junction and keeps the one ahead; one heading 0
    // crosses the road, and both stay candidates.
    const double away = segment.heading + (direction == AbstractNetwork::Forward ? 180 : 0);
    if (hasHeading && isAlong(heading, away)) continue;
    auto junction = TraceXstreet(segment, direction);
    const double metres = junction ? Db::BinSegment(here, junction->point).EarthDist() : HUGE_VAL;
    // A missing junction has an infinite distance and always ends here, so the name below is read
    // only from one that exists.
    if (metres >= nearest) continue;
    nearest = metres;
    segment.crossStreet = std::move(junction->name);
  }
}

std::optional<RgcProxy::Junction> RgcProxy::TraceXstreet(const OrvikRevGCData& segment,
                                                         StreetWalk::Direction direction) {
  std::optional<Junction> junction;
  // Each trace starts afresh, without what the walk kept from the previous direction or road.
  walk_.forget();
  walk_.along(segment.id, direction, [&](const StreetWalk::Meeting& met) {
    const auto isOwn = [&](const std::string& name) { return name == segment.streetName; };
    // A road that also bears this street's name continues it, even if it has other names too, so
    // it is tested before any name is accepted as a crossing.
    if (findStreetName(met.address, isOwn)) return StreetWalk::Step::Follow;
    const std::string* const name =
        findStreetName(met.address, [](const std::string& any) { return !any.empty(); });
    const auto point = name ? walk_.junctionOf(met) : std::nullopt;
    // Roads without a name, and meetings whose point can't be determined, don't end the walk.
    if (!point) return StreetWalk::Step::Pass;
    junction = Junction{*name, *point};
    return StreetWalk::Step::Stop;
  });
  return junction;
}

int RgcProxy::getStateName(const BaseIntLatLon& position, std::string& code) const {
  const FeatureAttr<Db::AttrMultiName> namesOf(reader_, Symbol::RECORD_TYPE_STATEBOUNDARY,
                                               Symbol::ATTRNAME_NAME);
  Db::ResultSet rows;
  // A map without the name attribute is answered like a failed query.
  if (!namesOf.exists() ||
      reader_.QueryContain(rows, Symbol::RECORD_TYPE_STATEBOUNDARY, toBinPoint(position)) != 0)
    return SearchCode::queryFailed;
  while (rows.NextContain()) {
    const auto names = listOf(namesOf(rows.GetFeatureId()), &Db::AttrMultiName::GetON);
    // A boundary whose first name has no known abbreviation is passed over, and the next one
    // containing the position is tried.
    if (!names.empty() && GetAbbrOfStateName(names[0].name, code)) return SearchCode::success;
  }
  return SearchCode::notFound;
}

}  // namespace micro
