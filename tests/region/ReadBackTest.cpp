/*
 * Turns what the database reader gives and what the source region holds into short texts of the
 * same form and compares them. The printable overloads, text and list build both sides. ReadBack
 * keeps the expected side, which is the region with the sets and the road network derived from it.
 * Its check method reads one attribute for all features of a type and records the name, and the
 * other check methods hand it a pair of functions, one per side. checkAll runs the groups and last
 * compares the recorded names with the written columns, so the groups must come first.
 */
#include <gmock/gmock.h>

#include <functional>
#include <set>
#include <sstream>
#include <type_traits>

#include "mapdb/attributes/AttrAT4.h"
#include "mapdb/attributes/AttrAdminArea.h"
#include "mapdb/attributes/AttrAirport.h"
#include "mapdb/attributes/AttrBrandName.h"
#include "mapdb/attributes/AttrCameraInfoComp.h"
#include "mapdb/attributes/AttrCategories.h"
#include "mapdb/attributes/AttrFeatureId.h"
#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/attributes/AttrImgPoi.h"
#include "mapdb/attributes/AttrImgRoad.h"
#include "mapdb/attributes/AttrMultiName.h"
#include "mapdb/attributes/AttrPhoneNumber.h"
#include "mapdb/attributes/AttrPoiAddress.h"
#include "mapdb/attributes/AttrPointAddress.h"
#include "mapdb/attributes/AttrRoad.h"
#include "mapdb/attributes/AttrRoadRelations.h"
#include "mapdb/attributes/AttrShortcutLinks.h"
#include "mapdb/attributes/AttrSingleName.h"
#include "mapdb/attributes/AttrStreetAddress.h"
#include "mapdb/attributes/AttrThemeCode.h"
#include "mapdb/attributes/AttrZipCode.h"
#include "mapdb/attributes/RouteAttrsValue.h"
#include "mapdb/query/ReadAttr.h"
#include "region/AllSorts.h"
#include "region/Network.h"
#include "region/Sets.h"
#include "region/Town.h"
#include "support/OpenRegion.h"

// Every attribute of every feature gives back what went into the region. Both are compared as
// texts.
namespace {

using namespace Qz::MapDb;

// This operator and the printable overloads must stay above text. Argument-dependent lookup for a
// Point searches namespace region and not this one, so the template finds the operator only
// through ordinary lookup where text is defined.
std::ostream& operator<<(std::ostream& out, const region::Point& p) {
  return out << p.x << ',' << p.y;
}

// The fallback passes a value through unchanged. The overloads below win for their own types,
// because a plain function is preferred to a template when both match equally well.
template <typename T>
const T& printable(const T& value) {
  return value;
}
int printable(bool value) { return value; }
// A stream would print a uint8_t as a character, so 65 would come out as A. A plain char is
// another type and keeps its character form, which checkGuidance needs for '1'.
int printable(uint8_t value) { return value; }
// A null text prints as "-", which is what checkStreets expects for the language tag of a street
// name. Streaming a null pointer as text would be undefined.
const char* printable(const char* text) { return text ? text : "-"; }
// Converted to region::Point so that a point read back and a point of the region print alike, as
// x,y.
region::Point printable(const BinPoint& point) { return {point.x, point.y}; }
std::string printable(const SingleName& name) { return name.ToString(); }
std::string printable(const FeatureId& id) {
  return std::to_string(id.featSet) + '/' + std::to_string(id.index);
}
// Feature 3 of set 0 gives "0/3+" when driven forwards and "0/3-" when driven backwards.
std::string printable(const DirectedEdgeId& edge) {
  return printable(edge.id) + (edge.direction != 0 ? '+' : '-');
}

// A space follows each value, also an empty one, so neighbours can't run together: 1 and 23 give
// "1 23 ", while 12 and 3 give "12 3 ". Texts written by hand on either side need the same
// trailing space.
template <typename... Values>
std::string text(const Values&... values) {
  std::ostringstream out;
  ((out << printable(values) << ' '), ...);
  return out.str();
}

// Adds no separators of its own and relies on the space that text leaves: the items 1 and 2 give
// "[1 2 ]". No items give "[]", which differs from the "" of an absent attribute.
template <typename Items, typename ToText>
std::string list(const Items& items, ToText toText) {
  std::string result = "[";
  for (const auto& item : items) result += toText(item);
  return result + "]";
}
template <typename Items>
std::string list(const Items& items) {
  return list(items, [](const auto& item) { return text(item); });
}

// What a getter of many items gives.
template <typename Item, typename Family>
std::vector<Item> all(const std::type_identity_t<Family>& value,
                      uint32_t (Family::*get)(const Item**) const) {
  // Family is deduced from the getter alone, so a getter inherited from a base class also works
  // and value converts to that base. With a count of 0 the pointer may stay null, and the range is
  // still a valid empty one. The items are copied, so the result doesn't depend on the getter's
  // array.
  const Item* first = nullptr;
  const uint32_t count = (value.*get)(&first);
  return {first, first + count};
}

// Degrees become whole millionths, the unit of region::Point. Rounding is needed because the
// product may land a hair below the whole number, and a plain cast would then lose one.
region::Point at(AttrPoint& value) {
  return {static_cast<int32_t>(std::lround(value.GetLongitude() * 1e6)),
          static_cast<int32_t>(std::lround(value.GetLatitude() * 1e6))};
}

// Refers to the open region without owning it, so the OpenRegion must live longer. One object
// serves for one run of checkAll, as the names it records are not cleared.
class ReadBack {
 public:
  // The sets and the network are built from region_, so the members must stay declared in this
  // order. The sets use the flat index whatever index the open region was written with, as just
  // columns and items are needed here. hasShortcuts must agree with how the region was written,
  // because it decides which columns and up links are expected.
  ReadBack(const OpenRegion& open, bool hasShortcuts)
      : open_(open),
        region_(open.map.region()),
        sets_(region_, region::Index::Flat, hasShortcuts),
        network_(region::edgesOf(region_), region_.nodes.size()) {}

  void checkAll() {
    checkRoads();
    checkGuidance();
    checkStreets();
    checkAdmins();
    checkPlaces();
    checkMap();
    checkMainRoads();
    if (sets_.shortcuts()) checkShortcuts();
    // Compared in both directions: a written column that nothing checks fails here, and so does a
    // checked attribute that no set holds. Someone who adds a column must therefore add a check
    // for it.
    std::set<std::string> written;
    for (const auto& [type, set] : sets_.all())
      for (const region::Column& column : set.columns) written.insert(type + '.' + column.name);
    EXPECT_EQ(checked_, written);
  }

 private:
  // Compares an attribute of all features of a type. A feature that should have none gives "".
  template <typename Family>
  void check(const std::string& type, const char* attribute,
             const std::function<std::string(Family&)>& found,
             const std::function<std::string(uint32_t)>& expected) {
    // A region may lack a type altogether. Its checks are then passed over, and its columns are
    // missing from both sides of the final comparison.
    if (!sets_.find(type)) return;
    // Recorded before anything is read, so a mismatch that ends the loop early doesn't also make
    // the attribute look unchecked.
    checked_.insert(type + '.' + attribute);
    for (uint32_t i = 0; i < open_.map.count(type); ++i) {
      // A null value means that the feature lacks the attribute. Since that becomes "", the
      // expected functions use "" for absent and "[]" for present but empty, and the two must not
      // be mixed up. The first mismatch ends this attribute, while checkAll goes on with the
      // others.
      auto* const value = ReadAttr<Family>(open_.reader, open_.id(type, i), attribute);
      ASSERT_EQ(value ? found(*value) : "", expected(i)) << type << '.' << attribute << ' ' << i;
    }
  }

  std::string edge(const std::string& type, uint32_t item, bool forward) const {
    return text(DirectedEdgeId{open_.id(type, item), forward});
  }

  // --- Roads

  // What those who drive towards an end are told of forbidden ways.
  std::string restrictions(uint32_t road, bool toEnd) const {
    std::string result;
    // Turns are taken in the order of their ids, and the reader must list them in the same order
    // at each end. Ids count from 1, hence id + 1 below.
    for (uint32_t id = 0; id < region_.turns.size(); ++id) {
      const region::Turn& turn = region_.turns[id];
      // The first number tells where the road stands in the turn: 1 for the first road, 3 for the
      // last and 2 for those between. Two roads give 1 and 3, and four give 1, 2, 2 and 3. The
      // road counts for this end just when the turn drives it that way, forwards being towards the
      // end.
      for (size_t i = 0; i < turn.roads.size(); ++i)
        if (turn.roads[i] == road && turn.forward[i] == toEnd)
          result += text(i == 0                      ? 1
                         : i + 1 < turn.roads.size() ? 2
                                                     : 3,
                         id + 1, turn.type, !turn.period.empty());
    }
    return result;
  }

  // Paired with expectedRouting, which must list the same values in the same order. A change to
  // one needs the same change in the other.
  static std::string routing(RouteAttrsValue& value) {
    std::string result = text(value.GetFunctionClass(), value.GetRoadType(), value.GetSubRoadType(),
                              value.GetSpeedCategory(), value.GetTrafficDirectionFlow(),
                              value.IsThroughTraffic(), value.IsToll(), value.IsHov(),
                              value.IsUnpavedRoad(), value.GetDriveSideFlag(), value.GetLength());
    for (const bool toEnd : {false, true}) {
      DirectedEdgeId next;
      const bool isConnected = value.GetConnectedDirEdge(next, toEnd);
      result += text(value.GetTurnCost(toEnd), value.GetGradeLevel(toEnd)) +
                (isConnected ? text(next) : "- ");
      const Restriction* first = nullptr;
      // A restriction is packed into one number: bits 0 and 1 hold the place in the turn, the next
      // 25 bits the id, the next 4 the type, and bit 31 tells whether it is limited in time. Place
      // 3, id 5, type 1 and no period make 134217751, which prints as "3 5 1 0 ". The shifts bind
      // tighter than the masks, so no brackets are needed.
      for (uint32_t left = value.GetRestrictions(&first, toEnd, 0); left > 0; --left, ++first)
        result += text(*first & 3, *first >> 2 & 0x1FFFFFF, *first >> 27 & 15, *first >> 31);
    }
    // The time information is used without a null check, so the reader must give it for roads
    // without timed turns too, with an empty list.
    for (const TimeRelatedRestriction& timed : value.GetTimeRelatedInfo()->restrictions)
      result += text(timed.key, std::string(timed.period.begin(), timed.period.end()),
                     value.GetTimeRelatedInfo()->zone.offset);
    FeatureId shortcut;
    // The id is printed only when the status isn't 0, because otherwise nothing says that shortcut
    // was filled in. expectedRouting leaves it out in the same case.
    const uint8_t upLink = value.GetUpLink(shortcut);
    return result + text(upLink) + (upLink != 0 ? text(shortcut) : "");
  }

  std::string expectedRouting(uint32_t i) const {
    const region::Road& road = region_.roads[i];
    const std::vector<region::Point> shape = region_.shape(road);
    // The direction of traffic is a sum: 1 for forwards, 2 for backwards and 3 for both.
    std::string result = text(road.functionClass, road.type, road.subType, road.speedCategory,
                              road.forward + 2 * road.backward, road.through, road.toll, road.hov,
                              road.unpaved, road.driveSide, region_.length(road));
    for (const bool toEnd : {false, true}) {
      const region::Network::End& end = network_.ends[i][toEnd];
      // Both bearings look from the node into the road, so at the far end the last point comes
      // first. A straight road has opposite bearings at its two ends. The shape needs at least two
      // points, or the index of the last but one would wrap around.
      result += toEnd ? text(region::bearing(shape.back(), shape[shape.size() - 2]), road.toLevel)
                      : text(region::bearing(shape[0], shape[1]), road.fromLevel);
      result += end.isConnected ? edge("RF", end.next, end.arrivesForward) : "- ";
      result += restrictions(i, toEnd);
    }
    // Timed turns follow after both ends, in the order of their ids and once for each place the
    // road has in the turn. The offset of the region is repeated with every entry, as routing
    // prints it that way.
    for (uint32_t id = 0; id < region_.turns.size(); ++id)
      for (const uint32_t other : region_.turns[id].roads)
        if (other == i && !region_.turns[id].period.empty())
          result += text(id + 1, region_.turns[id].period, region_.utcOffset);
    // Without shortcuts the status must still be there, as 0 and with no id after it.
    if (!sets_.shortcuts()) return result + text(0);
    // Roads count as level 1 for the up links, and the shortcut found there is an item of SC_2.
    const region::UpLinks& up = sets_.shortcuts()->upLinks(1)[i];
    return result + text(up.status()) +
           (up.status() != 0 ? text(open_.id("SC_2", up.shortcut)) : "");
  }

  static std::string numbers(const HouseNumberRange& range) {
    return text(range.GetFromNumber(), range.GetToNumber());
  }
  // Must give the same text as the overload above. The range 1 to 99 gives "1 99 ", and an empty
  // range gives two empty values and so just two spaces, never zeros.
  static std::string numbers(const region::HouseNumbers& range) {
    const auto digits = [&](uint32_t n) { return range.isEmpty() ? "" : std::to_string(n); };
    return text(digits(range.first), digits(range.last));
  }

  void checkRoads() {
    const std::vector<uint32_t> admins = region_.adminsOfRoads();
    check<AttrPolyline>(
        "RF", "ShapeLine", [](auto& v) { return line(v); },
        [&](uint32_t i) { return list(region_.shape(region_.roads[i])); });
    check<RouteAttrsValue>("RF", "RA", routing, [&](uint32_t i) { return expectedRouting(i); });
    check<AttrMultiLanguageStreetAddress>(
        "RF", "Address",
        [](auto& v) {
          const auto street = [](const StreetAddressEx& s) {
            const HouseNumberInfo* info = nullptr;
            // House numbers are taken only from a list of exactly one entry. With none, info may
            // be null and must not be used, so two default ranges print as empty and match the
            // road called none in the expected side.
            const size_t count = s.GetHouseNumberList(&info);
            return text(s.GetStreetName()) +
                   (count == 1
                        ? numbers(info->GetHouseNumberLeft()) + numbers(info->GetHouseNumberRight())
                        : numbers(HouseNumberRange()) + numbers(HouseNumberRange()));
          };
          using Address = AttrMultiLanguageStreetAddress;
          // The three lists are compared in this order with names, otherNames and routeNumbers of
          // the road.
          return list(all(v, &Address::GetAddressOfON), street) +
                 list(all(v, &Address::GetAddressOfAN), street) +
                 list(all(v, &Address::GetAddressOfRN), street) + admin(v.GetAdminRight());
        },
        [&](uint32_t i) -> std::string {
          const region::Road& road = region_.roads[i];
          std::string result;
          const uint32_t* first = nullptr;  // the street that has the house numbers
          for (const auto* names : {&road.names, &road.otherNames, &road.routeNumbers}) {
            // Keeps the address of the first street in the first list that isn't empty. Just that
            // entry carries the house numbers, even if the same street appears again in a later
            // list.
            if (!first && !names->empty()) first = names->data();
            result += list(*names, [&](const uint32_t& street) {
              // The entry is recognised by its address, so the street must reach this function by
              // reference all the way from list. A copy would have another address, and the house
              // numbers would vanish from the expected text.
              const region::Road none, &own = &street == first ? road : none;
              return text(region_.streets[street].name) + numbers(own.left) + numbers(own.right);
            });
          }
          // The admin comes from the street that carries the house numbers. A road without any
          // street falls back on the admin worked out for the road itself.
          return result + admin(first ? region_.streets[*first].admin : admins[i]);
        });
  }

  std::vector<region::Relation> relations(uint32_t road, region::Relation::Kind kind) const {
    std::vector<region::Relation> result;
    for (const region::Relation& relation : region_.roads[road].relations)
      if (relation.kind == kind) result.push_back(relation);
    return result;
  }
  // An attribute that holds the relations of one kind.
  template <typename Family, typename Info>
  void checkRelations(
      const char* attribute, region::Relation::Kind kind,
      uint32_t (Family::*get)(const Info**) const,
      const std::function<std::string(const Info&)>& found,
      const std::function<std::string(const region::Relation&, region::Point)>& expected) {
    // The found function must print id and role first, since these are put before the expected
    // text for every kind. Callers name both template arguments, because a lambda can't be used to
    // deduce the type inside a std::function.
    check<Family>(
        "RF", attribute, [&](auto& v) { return list(all(v, get), found); },
        [&](uint32_t i) -> std::string {
          const std::vector<region::Relation> own = relations(i, kind);
          const region::Road& road = region_.roads[i];
          // A road without relations of this kind has no attribute at all, so the text is "" and
          // not "[]".
          return own.empty() ? "" : list(own, [&](const region::Relation& r) {
            // The unary plus promotes the role to a plain number, so it can't be printed as a
            // character. The node handed on is the one where the relation sits: the road's to node
            // for end 1, otherwise its from node.
            return text(r.id, +r.role) +
                   expected(r, region_.nodes[r.end == 1 ? road.to : road.from]);
          });
        });
  }

  void checkGuidance() {
    const std::vector<region::Road>& roads = region_.roads;
    using region::Relation;
    checkRelations<AttrSR, SRInfo>(
        "SR", Relation::Sign, &AttrSR::GetSRInfo,
        [](const SRInfo& i) {
          // The two destination texts are joined into one value, and the expected side has a
          // single "" for them, so both must be empty.
          return text(i.id, i.kind, i.officialNames, i.placeNames + i.otherDestinations,
                      i.exitNumbers, i.routeNumbers);
        },
        [](const Relation& r, region::Point) {
          // A word is written as its key, its length in bytes, a comma and the word itself: "ELM"
          // with the key "%ON=" gives "%ON=3,ELM". An empty word leaves out the key too.
          const auto token = [](const char* key, const std::string& word) {
            return word.empty() ? word : key + std::to_string(word.size()) + ',' + word;
          };
          return text(token("%ON=", r.text), "", token("%@X=", r.exit), token("%&R=", r.route));
        });
    checkRelations<AttrLC, LCInfo>(
        "LC", Relation::Lanes, &AttrLC::GetLCInfo,
        [](const LCInfo& i) { return text(i.id, i.role, i.end, i.lanes); },
        [](const Relation& r, region::Point) { return text(r.end, r.text); });
    checkRelations<AttrBF, BFInfo>(
        "BF", Relation::Fork, &AttrBF::GetBFInfo,
        [](const BFInfo& i) { return text(i.id, i.role, i.end, i.point, i.value); },
        [](const Relation& r, region::Point node) { return text(r.end, node, 0); });
    checkRelations<AttrTB, TBInfo>(
        "TB", Relation::TollBooth, &AttrTB::GetTBInfo,
        [](const TBInfo& i) { return text(i.id, i.role, i.end); },
        [](const Relation& r, region::Point) { return text(r.end); });
    checkRelations<AttrJV, JunctionViewInfo>(
        "JV", Relation::View, &AttrJV::GetJVInfo,
        [](const JunctionViewInfo& i) {
          return text(i.id, i.role, i.end, i.point) + list(i.items, [](const JVItem& item) {
                   return text(item.kind, item.name.ToString() + '.' + item.format);
                 });
        },
        [](const Relation& r, region::Point node) {
          // One item of kind '1' is expected. The relation keeps name and format as a single text,
          // so the found side joins them with a dot before comparing.
          return text(r.end, node) + '[' + text('1', r.text) + ']';
        });
    check<AttrSpeedLimit>(
        "RF", "Speed Limit",
        [](auto& v) {
          return list(all(v, &AttrSpeedLimit::GetSpeedLimits),
                      [](const SpeedLimit& s) { return text(s.limit, s.direction); });
        },
        [&](uint32_t i) {
          // A limit of 0 stands for none and gives no attribute. Otherwise there is a single entry
          // with direction 1, so 50 gives "[50 1 ]".
          return roads[i].speedLimit == 0 ? "" : '[' + text(roads[i].speedLimit, 1) + ']';
        });
    check<AttrLaneInfo>(
        "RF", "Lane Information",
        [](auto& v) {
          return text(v.LaneCount()) +
                 list(all(v, &AttrLaneInfo::GetLaneInformation),
                      [](const LaneInformation& l) { return text(l.turns, l.kind, l.direction); });
        },
        [&](uint32_t i) {
          const std::vector<uint32_t>& lanes = roads[i].lanes;
          // A lane keeps its turns in the low 24 bits and its direction in the bits above. The
          // value 0x01000004 therefore gives turns 4, kind 0 and direction 1. A road without lanes
          // has no attribute.
          return lanes.empty() ? "" : text(lanes.size()) + list(lanes, [](uint32_t lane) {
                                        return text(lane & 0xFFFFFF, 0, lane >> 24);
                                      });
        });
    checkTrafficCodes("RF", [&](uint32_t i) -> const region::Road& { return roads[i]; });
    check<AttrMultiFeatureIds>("RF", "Cam Ids", ids,
                               [&](uint32_t i) { return links("CAM", roads[i].cameras); });
    check<AttrPoint>(
        "CAM", "ShapePoint", [](auto& v) { return text(at(v)); },
        [&](uint32_t i) { return text(region_.cameras[i].at); });
    check<AttrCameraInfoComp>(
        "CAM", "Camera Info Comp",
        [](auto& v) { return text(v.GetAngle(), v.GetSpeedLimit(), v.GetSpeedCategory()); },
        [&](uint32_t i) {
          const region::Camera& camera = region_.cameras[i];
          return text(camera.angle, camera.limit, camera.category);
        });
  }

  // The function maps an item of the type to its road, so roads and main roads can share this
  // check. It must return a true reference, which is why the callers spell out their return type:
  // a deduced one would copy the road and leave the reference dangling.
  void checkTrafficCodes(const char* type,
                         const std::function<const region::Road&(uint32_t)>& road) {
    check<AttrTmcId>(
        type, "TMC ID",
        [](auto& v) {
          const auto code = [](const TmcId& id) { return text(id.text); };
          return list(all(v, &AttrTmcId::GetFwdTmcIds), code) +
                 list(all(v, &AttrTmcId::GetBkdTmcIds), code);
        },
        [&](uint32_t i) {
          const auto& [forward, backward] = road(i).trafficCodes;
          // The attribute is absent only if both directions lack codes. With codes in one
          // direction, the other shows as "[]".
          return forward.empty() && backward.empty() ? "" : list(forward) + list(backward);
        });
  }

  // No brackets are added, so an absent attribute and one without ids both give "". links has the
  // same form and gives "" for an empty list.
  static std::string ids(AttrMultiFeatureIds& value) {
    std::string result;
    for (uint32_t i = 0; i < value.GetFeatureIdCount(); ++i) result += text(*value.GetFeatureId(i));
    return result;
  }
  std::string links(const char* type, const std::vector<uint32_t>& items) const {
    std::string result;
    for (const uint32_t item : items) result += text(open_.id(type, item));
    return result;
  }

  // --- Streets and cities

  void checkStreets() {
    check<AttrSingleName>(
        "ST", "Street Name", [](auto& v) { return text(v.GetName(), v.GetLangTag()); },
        [&](uint32_t i) { return text(region_.streets[i].name, "-"); });
    check<AttrFeatureId>(
        "ST", "Ad Id", [](auto& v) { return text(v.GetFeatureId()); },
        [&](uint32_t i) { return links("AD", {region_.streets[i].admin}); });
    const std::vector<std::vector<uint32_t>> roads = region_.roadsOfStreets();
    check<AttrMultiFeatureIds>("ST", "Rd Ids", ids,
                               [&](uint32_t i) { return links("RF", roads[i]); });
    check<AttrPointAddress>(
        "ST", "Point Address",
        [](auto& v) {
          return list(all(v, &AttrPointAddress::GetOnePointAddress), [](const PointAddressInfo& h) {
            return text(h.position, h.text) + list(h.number.values) + list(h.number.ends);
          });
        },
        [&](uint32_t i) {
          std::string houses;
          for (const region::House& house : region_.houses)
            if (const std::string digits = std::to_string(house.number); house.street == i)
              houses +=
                  text(house.at, digits) + '[' + text(digits) + "][" + text(digits.size()) + ']';
          return houses.empty() ? "" : '[' + houses + ']';
        });
  }

  static std::string admin(const RoadAdmin* found) { return text(found ? found->ToString() : "-"); }
  // Builds the names through the same class and ToString that the found side uses, so the
  // comparison is about content and not layout. The second area is added only for a city that also
  // has another name, and it follows the first.
  std::string admin(uint32_t item) const {
    const region::Admin& a = region_.admins[item];
    RoadAdmin names;
    names.AddAdminArea({a.country, a.state, a.city, "", a.language});
    if (!a.otherCity.empty())
      names.AddAdminArea({a.country, a.state, a.otherCity, "", a.otherLanguage});
    return admin(&names);
  }
  void checkAdminInfo(const char* type, const char* attribute,
                      const std::function<uint32_t(uint32_t)>& adminOf) {
    check<AttrIndexedAdminArea>(
        type, attribute,
        [](auto& v) {
          const AdminArea* areas = nullptr;
          const uint32_t count = v.GetAdminArea(nullptr, &areas);
          RoadAdmin names;
          // The areas are added in the order the reader gives them, which must be main name first,
          // as on the expected side.
          for (uint32_t i = 0; i < count; ++i) names.AddAdminArea(areas[i]);
          return admin(&names);
        },
        [&](uint32_t i) { return admin(adminOf(i)); });
  }

  void checkAdmins() {
    const std::vector<region::Admin>& admins = region_.admins;
    // Items of AD, ZipCenter and CC are numbered like the admins of the region, so item i belongs
    // to admin i. Airports have their own numbers and go through their admin field.
    const auto itself = [](uint32_t i) { return i; };
    // The centre is dereferenced without a test, so each admin must have one by the time it is
    // compared.
    const auto centre = [&](uint32_t i) { return text(*admins[i].centre); };
    const auto point = [](AttrPoint& v) { return text(at(v)); };
    checkAdminInfo("AD", "Admin Info", itself);
    checkAdminInfo("ZipCenter", "Admin Info", itself);
    for (const char* attribute : {"Admin Info", "Admin Area"})
      checkAdminInfo("AirPort", attribute, [&](uint32_t i) { return region_.airports[i].admin; });
    check<AttrPoint>("AD", "City Center", point, centre);
    check<AttrPoint>("ZipCenter", "ShapePoint", point, centre);
    check<AttrBoundingBox>(
        "AD", "Bounding Box",
        [](auto& v) { return text(v.GetBoundingBox()->min, v.GetBoundingBox()->max); },
        [&](uint32_t i) {
          const region::Box& box = admins[i].box;
          return text(region::Point{box.west, box.south}, region::Point{box.east, box.north});
        });
    for (const char* type : {"AD", "ZipCenter"})
      check<AttrZipCode>(
          type, "Zip Code", [](auto& v) { return list(all(v, &AttrZipCode::GetZipCodeList)); },
          [&](uint32_t i) { return admins[i].zip.empty() ? "" : '[' + text(admins[i].zip) + ']'; });
    // Stored in steps of two.
    const auto about = [&](const region::Point& p) {
      // Halving drops the bit that storage loses, and it must be done on the distance from the
      // corner of the key box. With west at 5, the values 12 and 11 lie 7 and 6 away and both give
      // 3. Halving 12 and 11 themselves would give 6 and 5 and report a false mismatch.
      const region::KeyBox& box = sets_.keyBox();
      return text((p.x - box.west) / 2, (p.y - box.south) / 2);
    };
    check<AttrPoint>(
        "CC", "ShapePoint", [&](auto& v) { return about(at(v)); },
        [&](uint32_t i) { return about(*admins[i].centre); });
    check<AttrFeatureId>(
        "CC", "FID", [](auto& v) { return text(v.GetFeatureId()); },
        [&](uint32_t i) { return links("AD", {i}); });
  }

  // --- Places

  template <typename Family>
  static std::string names(Family& value) {
    return list(all(value, &Family::GetON)) + list(all(value, &Family::GetAN));
  }
  // The expected form for a feature with one name: the name in the first list and nothing in the
  // second, such as "[CAFE ][]".
  static std::string names(const std::string& name) { return '[' + text(name) + "][]"; }

  template <typename Items>
  void checkPhones(const char* type, const Items& items) {
    check<AttrPhoneNumber>(
        type, "Phone Number",
        [](auto& v) { return list(all(v, &AttrPhoneNumber::GetPhoneNumber)); },
        [&](uint32_t i) { return items[i].phone.empty() ? "" : '[' + text(items[i].phone) + ']'; });
  }

  void checkPlaces() {
    const std::vector<region::Place>& places = region_.places;
    check<AttrPoint>(
        "PF", "ShapePoint", [](auto& v) { return text(at(v)); },
        [&](uint32_t i) { return text(places[i].at); });
    check<AttrBrandName>("PF", "Name", names<AttrBrandName>,
                         [&](uint32_t i) { return names(places[i].name); });
    check<AttrCategoryString>(
        "PF", "Category String",
        [](auto& v) { return list(all(v, &AttrCategoryString::GetCategories)); },
        [&](uint32_t i) { return list(places[i].categories); });
    checkPhones("PF", places);
    check<AttrMultiPoiAddress>(
        "PF", "Address",
        [](auto& v) {
          return list(all(v, &AttrMultiPoiAddress::GetAddress),
                      [](const ActualAddress& a) { return text(a.street, a.houseNumber); });
        },
        [&](uint32_t i) {
          const region::Place& place = places[i];
          // House number 0 stands for none and becomes an empty text, not "0".
          const std::string number =
              place.houseNumber == 0 ? "" : std::to_string(place.houseNumber);
          // A place without a street still has the attribute, with an empty list, so "[]" is
          // expected here and not "". Its house number, if any, is then left out.
          return place.street.empty() ? "[]" : '[' + text(place.street, number) + ']';
        });
    const std::vector<region::Airport>& airports = region_.airports;
    check<AttrPoint>(
        "AirPort", "ShapePoint", [](auto& v) { return text(at(v)); },
        [&](uint32_t i) { return text(airports[i].at); });
    check<AttrAirport>(
        "AirPort", "Airport Code", [](auto& v) { return text(v.GetName()); },
        [&](uint32_t i) { return text(airports[i].code); });
    check<AttrBrandName>("AirPort", "Name", names<AttrBrandName>,
                         [&](uint32_t i) { return names(airports[i].name); });
    checkPhones("AirPort", airports);
    check<AttrActualAddress>(
        "AirPort", "Actual address",
        [](auto& v) {
          // With no address, at throws and fails the test instead of reading past the end. The
          // address is copied because the vector is a temporary that is gone after this line.
          const ActualAddress first = all(v, &AttrActualAddress::GetAddress).at(0);
          return text(first.street, first.houseNumber);
        },
        [&](uint32_t i) { return text(airports[i].street, airports[i].houseNumber); });
  }

  // --- The map

  static std::string line(AttrPolyline& value) {
    const BinPolyline* const found = value.GetPolyline();
    return list(std::vector<BinPoint>(found->points, found->points + found->count));
  }
  void checkLine(const char* type, const std::function<std::vector<region::Point>(uint32_t)>& of) {
    check<AttrPolyline>(type, "ShapeLine", line, [&](uint32_t i) { return list(of(i)); });
  }
  void checkRings(const char* type,
                  const std::function<std::vector<std::vector<region::Point>>(uint32_t)>& of) {
    check<AttrPolygon>(
        type, "ShapeRing",
        [](auto& v) {
          std::string result;
          // Each ring gets its own brackets, so points that moved from one ring to the next, or
          // rings in another order, are noticed.
          for (uint32_t ring = 0; ring < v.GetNumberOfRings(); ++ring) {
            const BinPoint* points = nullptr;
            const uint32_t count = v.GetPointsInRing(ring, &points);
            result += list(std::vector<BinPoint>(points, points + count));
          }
          return result;
        },
        [&](uint32_t i) {
          std::string result;
          for (const auto& ring : of(i)) result += list(ring);
          return result;
        });
  }
  template <typename Items>
  void checkNames(const char* type, const Items& items) {
    // A feature without a name has no attribute, so "" is expected instead of the "[][]" that two
    // empty lists would give.
    check<AttrMultiName>(type, "Name", names<AttrMultiName>, [&](uint32_t i) {
      return items[i].name.empty() ? "" : names(items[i].name);
    });
  }
  template <typename Items>
  void checkSubTypes(const char* type, const Items& items) {
    // Both sides are bare strings without the space that text adds. An empty sub type therefore
    // also matches a feature that lacks the attribute.
    check<AttrAT4>(
        type, "@4", [](auto& v) { return std::string(v.GetValueString()); },
        [&](uint32_t i) { return items[i].subType; });
  }
  template <typename Labels>
  void checkLabels(const char* type, const Labels& labels) {
    check<AttrImgContent>(
        type, "Name", [](auto& v) { return text(v.GetImgContent()); },
        [&](uint32_t i) { return text(labels[i].text); });
    check<AttrCategoryType>(
        type, "Category Type", [](auto& v) { return text(v.GetMainType(), v.GetSubType()); },
        [&](uint32_t i) { return text(labels[i].mainType, labels[i].subType); });
  }
  template <typename Labels>
  void checkLooks(const char* type, const Labels& labels) {
    // All labels are expected to have the same fixed look, whatever their type, so these numbers
    // must change together with those that are written.
    check<AttrFont>(
        type, "Font",
        [](auto& v) { return text(v.GetFontSize(), v.GetFontStyle(), v.GetIconSize()); },
        [](uint32_t) { return text(12, 1, 1); });
    check<AttrCountry>(
        type, "Country", [](auto& v) { return std::string(v.GetCountry()); },
        [&](uint32_t i) { return labels[i].country; });
    check<AttrDirection>(
        type, "Direction", [](auto& v) { return list(all(v, &AttrDirection::GetDirection)); },
        [&](uint32_t i) { return labels[i].directions.empty() ? "" : list(labels[i].directions); });
  }

  void checkMap() {
    const region::Region& r = region_;
    for (const region::AreaScale& scale : region::areaScales) {
      // Areas are taken from the sets and not from the region, because items are numbered within
      // the list of each scale.
      const std::vector<region::Area>& areas = sets_.areas(scale.type);
      checkRings(scale.type, [&](uint32_t i) { return areas[i].rings; });
      checkNames(scale.type, areas);
      checkSubTypes(scale.type, areas);
      check<AttrImgShareAttrs>(
          scale.type, "ImgShareAttrs",
          [](auto& v) { return text(v.GetDisplayClass(), v.GetFeatureCode()); },
          [&](uint32_t i) { return text(areas[i].displayClass, areas[i].featureCode); });
    }
    checkRings("SB", [&](uint32_t i) { return r.states[i].rings; });
    checkNames("SB", r.states);
    // The item number is ignored: the outline of the region is the single ring, and the province
    // of the region is the name.
    checkRings("Province",
               [&](uint32_t) { return std::vector<std::vector<region::Point>>{r.outline()}; });
    check<AttrSingleName>(
        "Province", "Name", [](auto& v) { return text(v.GetName()); },
        [&](uint32_t) { return text(r.province); });
    checkLine("LF", [&](uint32_t i) { return r.lines[i].points; });
    checkNames("LF", r.lines);
    checkSubTypes("LF", r.lines);
    check<AttrThemeCode>(
        "LF", "Theme Code", [](auto& v) { return text(v.GetThemeCode()); },
        [&](uint32_t i) { return text(r.lines[i].themeCode); });
    check<AttrPoint>(
        "PLF", "ShapePoint", [](auto& v) { return text(at(v)); },
        [&](uint32_t i) { return text(r.labels[i].at); });
    checkLine("LLF", [&](uint32_t i) { return r.lineLabels[i].line; });
    checkLine("SPF", [&](uint32_t i) { return r.curvedLabels[i].line; });
    checkLabels("PLF", r.labels);
    checkLabels("LLF", r.lineLabels);
    checkLabels("SPF", r.curvedLabels);
    // Not called for the curved labels. It would record Font, Country and Direction for SPF as
    // well, and the names recorded must match the written columns exactly.
    checkLooks("PLF", r.labels);
    checkLooks("LLF", r.lineLabels);
  }

  // The better roads, once more for maps of large areas.
  void checkMainRoads() {
    // Entry i is the number of the road that item i of IRF repeats. The lambda below goes through
    // it, so what follows must use road(i) and never index the roads by i.
    const std::vector<uint32_t> numbers = region_.mainRoads();
    const auto road = [&](uint32_t i) -> const region::Road& { return region_.roads[numbers[i]]; };
    checkLine("IRF", [&](uint32_t i) { return region_.shape(road(i)); });
    checkTrafficCodes("IRF", road);
    check<AttrImgRdAttrs>(
        "IRF", "ImgRA",
        [](auto& v) {
          return text(v.GetDirection(), v.GetDisplayClass(), v.GetRoadType(), v.GetRoadSubType(),
                      v.GetSpeedCategory());
        },
        [&](uint32_t i) {
          const region::Road& r = road(i);
          // Sub type 5 is tested first and gives 15 whatever the type. Otherwise type 0 gives 1
          // and any other type gives 2. The function class appears twice in the text below, as
          // display class and as sub type.
          const int drawnType = r.subType == 5 ? 15 : r.type == 0 ? 1 : 2;
          return text(r.forward + 2 * r.backward, r.functionClass, drawnType, r.functionClass,
                      r.speedCategory);
        });
    check<AttrMultiName>(
        "IRF", "Street Name",
        [](auto& v) {
          return names(v) + list(all(v, &AttrMultiName::GetRN)) +
                 list(all(v, &AttrMultiName::GetEX));
        },
        [&](uint32_t i) -> std::string {
          const auto streets = [&](const std::vector<uint32_t>& own) {
            return list(own, [&](uint32_t street) { return text(region_.streets[street].name); });
          };
          const region::Road& r = road(i);
          // Three empty lists mean that the road has no attribute. Otherwise a fourth list is
          // expected, and it is empty for each road.
          const std::string all =
              streets(r.names) + streets(r.otherNames) + streets(r.routeNumbers);
          return all == "[][][]" ? "" : all + "[]";
        });
  }

  // --- Shortcuts

  std::string edges(const char* type, const std::vector<region::Shortcut::Part>& parts) const {
    return list(parts, [&](const auto& part) { return edge(type, part.edge, part.isForward); });
  }

  void checkShortcuts() {
    // Goes through the levels from the bottom. The parts of a shortcut lie one level below it, so
    // the lowest level points to roads in RF and each higher one to the shortcuts of the level
    // before.
    for (uint32_t level = region::Shortcuts::lowestLevel; level <= region::Shortcuts::highestLevel;
         ++level) {
      const std::string type = region::Sets::shortcutType(level);
      const std::string below =
          level == region::Shortcuts::lowestLevel ? "RF" : region::Sets::shortcutType(level - 1);
      const std::vector<region::Shortcut>& shortcuts = sets_.shortcuts()->level(level);
      // A missing end point becomes a default point, which shows up as a mismatch unless the
      // expected node equals it.
      const auto point = [](RouteAttrsValue& v, bool last) {
        BinPoint end;
        return v.GetEndPoint(end, last) ? end : BinPoint();
      };
      check<RouteAttrsValue>(
          type, "SC_RA",
          [&](auto& v) {
            DirectedEdgeId first;
            // Gives just the first part, so the other parts are covered here by their count alone.
            v.GetDownLink(first);
            return text(v.GetFunctionClass(), v.GetTrafficDirectionFlow(), v.IsThroughTraffic(),
                        v.IsToll(), v.GetSpeed(), v.GetLength(), v.GetHighwayLength(),
                        v.GetBridgeLength(), v.GetTunnelLength(), point(v, false), point(v, true),
                        v.GetDownLinkCount(), first);
          },
          [&](uint32_t i) {
            const region::Shortcut& s = shortcuts[i];
            // The speed is the length divided by the seconds and rounded: 1200 in 60 seconds gives
            // 20. The shortcut therefore needs seconds above 0, and at least one part, since
            // parts[0] is read below.
            return text(s.functionClass, s.forward + 2 * s.backward, s.through, s.toll,
                        std::lround(s.length / s.seconds), s.length, s.highwayLength,
                        s.bridgeLength, s.tunnelLength, region_.nodes[s.nodes[0]],
                        region_.nodes[s.nodes[1]], s.parts.size()) +
                   edge(below, s.parts[0].edge, s.parts[0].isForward);
          });
      // The expansion always names roads in RF, however high the level, while the down link above
      // points just one level down.
      check<AttrScExpand>(
          type, "ScExpand", [](auto& v) { return list(all(v, &AttrScExpand::GetExpandShortcuts)); },
          [&](uint32_t i) { return edges("RF", shortcuts[i].roads); });
    }
  }

  const OpenRegion& open_;
  const region::Region& region_;
  const region::Sets sets_;
  const region::Network network_;
  // Names of the form type.attribute, filled by check and compared once at the end of checkAll.
  std::set<std::string> checked_;
};

TEST(ReadBack, ADrawnRegion) {
  const OpenRegion open(AllSorts);
  ReadBack read(open, false);
  read.checkAll();
}

// Written with the blocks index, while ReadBack builds its sets with the flat one. The attributes
// have to be the same under both.
TEST(ReadBack, ATownWithShortcuts) {
  const OpenRegion open(region::Town{23, 17}.make(), region::Options{region::Index::Blocks, true});
  ReadBack read(open, true);
  read.checkAll();
}

TEST(ReadBack, ATownInTwoFiles) {
  region::Region town = region::Town{12, 7}.make();
  town.province = "WEST";
  const OpenRegion open(town, {.index = region::Index::Deep, .shortcuts = true, .twoFiles = true});
  const auto set = [&](uint32_t road) { return open.id("RF", road).featSet; };
  // Makes sure that the town really is split, with roads 0 and 20 in different feature sets. If
  // all roads lay in one set, the checks could pass without testing links between files. The
  // expected ids come from open.id, so they carry the right set.
  ASSERT_NE(set(0), set(20));
  ReadBack(open, true).checkAll();
}

}  // namespace
