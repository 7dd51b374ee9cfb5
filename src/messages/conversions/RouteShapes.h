#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace com::quilfex::framework::protocol {
class ProtoMapSection;
}

// What route replies carry packed in byte fields, all little-endian. The bytes come from a server:
// whatever they hold, nothing is read past their end.
namespace Qz::Messages {

// In 1e-5 degree.
struct RoutePoint {
  std::int32_t latitude = 0;
  std::int32_t longitude = 0;
};

// The shape of a decimated route (RouteBin): its points in travel order.
std::vector<RoutePoint> decodeRouteShape(std::string_view routeBin);

struct EdgeRecord {
  std::int32_t edgeId = 0;
  std::int32_t streetNameId = 0;
  std::int32_t speedLimitInKMH = 0;
  std::uint8_t roadType = 0;       // may be no NavigationRoadType
  std::vector<RoutePoint> points;  // at least one
};

// Reads the edge records of a map section (MapEdges) one after the other. The bytes must outlive
// the reader. A record that does not fit the bytes left ends the list.
class EdgeRecordReader {
 public:
  explicit EdgeRecordReader(std::string_view mapEdges);

  // False at the end; the record then holds nothing of use. Hand in the same record each time and
  // the memory of its points is used again.
  bool next(EdgeRecord& record);

 private:
  std::string_view rest_;
};

// The ids of a byte field, four bytes each (EdgeID, RouteStreetIds).
std::vector<std::int32_t> decodeIds(std::string_view ids);

// The names of a map section's streets by their ids, valid as long as the section is.
std::unordered_map<std::int32_t, std::string_view> streetNames(
    const com::quilfex::framework::protocol::ProtoMapSection& section);

}  // namespace Qz::Messages
