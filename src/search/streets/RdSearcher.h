#pragma once

#include <set>
#include <string>
#include <vector>

#include "mapdb/geometry/BinSegment.h"
#include "search/common/StreetWalk.h"
#include "search/records/AddressRecords.h"
#include "search/records/SearchCode.h"
#include "search/streets/StreetAttrs.h"
#include "search/streets/StreetMatch.h"

namespace micro {

// Finds streets, their crossings and their house numbers, on the thread of the reader that it
// borrows. Unless told otherwise, false means that the database refused a query.
class RdSearcher {
 public:
  explicit RdSearcher(OrvikReader& reader);

  // --- Streets by name. Weak matches are given only where there is no strong one, or where the
  // query wants them alone.

  // In the query's admin area; replaces the streets.
  bool SearchStreet(const RoadQuery& query, std::vector<Street>& streets) const;
  // In a box; appends. Of many, those around its middle come first.
  bool SearchStreet(const RoadQuery& query, const Db::BinRectangle& box,
                    std::vector<Street>& streets) const;
  // The query's name goes on with a house number; the length is that of what stands before it.
  bool SearchPrefixStreet(const RoadQuery& query, std::set<FeatureId>& ids, int& length) const;

  // --- Roads by name

  bool Search(const RoadQuery& query);  // true when it found roads, of which the next three tell
  const std::vector<FeatureId>& roadIds() const { return roadIds_; }
  bool GetRoads(std::vector<Road>& roads) const;
  bool GetHighway(const std::string& name, const Admin& admin, QueryType type,
                  std::vector<Highway>& highways) const;  // false for what is no type
  bool IsAccepted(const std::string& name) const;         // a word begins with the name searched

  // These add what one feature has.
  void GetRoads(const FeatureId& road, std::vector<Road>& roads) const;
  void GetHighway(const std::string& name, const StreetMatch& matcher, const FeatureId& road,
                  std::vector<Highway>& highways) const;
  void GetStreetName(const FeatureId& id, std::set<std::string>& names) const;
  void GetAdmin(const FeatureId& id, std::vector<Admin>& admins) const;
  void GetAddress(const FeatureId& id, std::vector<Admin>& admins,
                  std::set<std::string>& names) const;

  // The first official name, alternate name and route number of a name's text form, in capitals.
  static void ParseStreetName(const std::string& text, std::set<std::string>& names);
  static void GetPartPage(const std::string& text, const std::string& key,
                          const std::string& endMark, const std::string& startMark,
                          std::set<std::string>& names);
  static bool IsSameRoad(const RoadAddress* address, const std::string& name, bool upperCase);

  // --- Crossings

  // Of that street, or without one of those that the query finds; replaces the crossings.
  bool GetCrossStreet(const CrossStreetQuery& query, const FeatureId& street,
                      std::vector<CrossStreet>& crossings) const;
  void GetCrossStreetByStId(const FeatureId& street, const CrossStreetQuery& query,
                            std::set<CrossStreet>& crossings) const;

  // --- House numbers by the ranges of roads. Positions are the middles of roads.

  // A road for each of the street's, with the ranges of the street wherever it leads.
  bool GetDoorNumberRange(const RoadQuery& query, std::vector<Road>& roads) const;
  // A Validation. A located address also takes the admin names of its side of the road; with the
  // check, that side must lie in the address's state and city, as far as it has them.
  int ValidateStreetAddress(const FeatureId& street, StreetAddress* address, bool checkAdmin) const;
  int ValidateStreetAddress(StreetAddress* address) const;
  bool ValidateStAddressInOneRd(const FeatureId& road, StreetAddress* address,
                                bool checkAdmin) const;  // true when it is located
  // Letters before the digits must be the range's. Odd and even are not told apart.
  static bool IsInDoorNumberRange(const StreetAddress* address, const Db::HouseNumberRange& range);
  // True when the address got a position.
  bool GetStreetMiddleAddress(const FeatureId& street, StreetAddress* address) const;
  bool GetStreetMiddleAddress(StreetAddress* address) const;

  // --- Single houses, by the first number in the text. True when there is one.

  // Replaces the lists by the known houses that have it as their first number, and as a later one.
  bool SearchPointAddress(const FeatureId& street, const std::string& text,
                          std::vector<PointAddress>& exact,
                          std::vector<PointAddress>& others) const;
  // Places it along the road whose range holds it. Else the point is the street's middle.
  bool SearchDoorNumber(const FeatureId& street, const std::string& text,
                        PointAddress& point) const;
  // That road and range, among the street's that are joined to the road and lie in the admin area.
  bool MatchDoorNumberInNetwork(const FeatureId& road, int32_t number, const Admin& admin,
                                const std::string& name, FeatureId& foundRoad,
                                Db::HouseNumberRange& range, StreetWalk& walk) const;

 private:
  class BestMatches;
  using NearbyStreets = std::set<Street, StreetCmp>;

  bool CollectIn(const Db::BinRectangle& box, const RoadQuery& query, BestMatches& best,
                 NearbyStreets& collected) const;
  bool LocateOn(const FeatureId& road, RoadAddress* numbers, StreetAddress& address,
                bool checkAdmin) const;
  std::optional<Db::BinSegment> MiddleOf(const FeatureId& road) const;
  bool PlaceInMiddle(const FeatureId& road, StreetAddress& address) const;
  void AddRanges(const Street& street, std::vector<Road>& roads) const;
  std::vector<FeatureId> RoadsOf(const FeatureId& street) const {
    return streets_.roadsOf(street).value_or(std::vector<FeatureId>());
  }

  OrvikReader& reader_;
  StreetAttrs streets_;
  FeatureAttr<RoadAddress> address_;
  FeatureAttr<Db::AttrPolyline> shape_;
  std::vector<FeatureId> roadIds_;
  std::string queryName_;
};

enum DoorNumberFit : int { NoRange = 0, OtherParity = 1, SameParity = 2 };

// The best of the ranges at a road's official names that hold the number.
DoorNumberFit CheckDoorNumberInEdge(const RoadAddress* address, int32_t number,
                                    Db::HouseNumberRange& range);

}  // namespace micro
