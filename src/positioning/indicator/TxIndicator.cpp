/*
 * Orders alert points, copies the matched road's data from a position on a route, and turns the
 * engine's distances into text.
 */
#include "positioning/indicator/TxIndicator.h"

#include <tuple>

#include "positioning/common/Invariant.h"

namespace CPNL {

bool HazardSpotIndi::operator<(const HazardSpotIndi& other) const {
  // Distance comes after the two IDs, so sorting groups the spots by ID and not by nearness.
  return std::tie(m_Spot.m_nId0, m_Spot.m_nId1, m_nDistance, m_Spot.m_nValue) <
         std::tie(other.m_Spot.m_nId0, other.m_Spot.m_nId1, other.m_nDistance,
                  other.m_Spot.m_nValue);
}

void QzMatIndicator::Read(const TxOnRoute& position) {
  const TxEdge* edge = position.GetCurrentEdge();
  if (!edge) return;
  m_StreetName.SafeCopy(*edge);
  m_Attribute = *edge;
  m_nSpeedLimit = edge->m_nSpeedLimitF;
  m_Location = position.m_Location;
}

void TxIndicator::GetDisplayableDist(int distance, std::string& out, int units) {
  // Factors times 8192 and 16384.
  struct System {
    int small;
    const char* smallName;
    int rounding;
    int tenths;
    const char* largeName;
  };
  static constexpr System systems[] = {{9119, " m", 50, 164, " km"},
                                       {29919, " ft", 264, 31, " mi"}};
  if (!Expect(units == UNITS_METRIC || units == UNITS_USCUSTOMARY,
              "iSysOfUnit == UNITS_METRIC || iSysOfUnit == UNITS_USCUSTOMARY"))
    return;
  const System& system = systems[units];
  const int64_t small = int64_t{distance} * system.small >> 13;
  if (small <= 500) {
    out += std::to_string(small) + system.smallName;
    return;
  }
  // A metric distance of 1000 is 1113 m, and (1113 + 50) * 164 >> 14 makes 11 tenths, or "1.1 km".
  // The rounding is half a tenth of the large unit.
  const int64_t tenths = (small + system.rounding) * system.tenths >> 14;
  out += std::to_string(tenths / 10);
  // From 20 on the decimal is cut off, not rounded: 206 tenths give "20 km".
  if (tenths <= 199) (out += '.') += std::to_string(tenths % 10);
  out += system.largeName;
}

}  // namespace CPNL
