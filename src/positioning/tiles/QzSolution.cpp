#include "positioning/tiles/QzSolution.h"

#include <atomic>

#include "positioning/tiles/TxTile.h"

namespace CPNL {

namespace {

// Tile ids are whatever the user gives.
class SDK_Solution final : public QzSolution {
 public:
  bool bTi_sync_Coord() const override { return false; }
  bool Coord2Ti(int, int, int64_t&) const override { return false; }
  bool Ti2Coord(int64_t, int&, int&) const override { return false; }
  bool b_Tile_TopoTree() const override { return false; }
  bool b_Route_TopoTree() const override { return true; }
  bool b_Tile_sync_Route() const override { return false; }
};

class Auto_Solution final : public QzSolution {
 public:
  bool bTi_sync_Coord() const override { return true; }
  bool Coord2Ti(int lon, int lat, int64_t& id) const override {
    TxTile::Coord2Ti(lon, lat, id);
    return true;
  }
  bool Ti2Coord(int64_t id, int& lon, int& lat) const override {
    TxTile::Ti2Coord(id, lon, lat);
    return true;
  }
  bool GeoRect2Tis(const GeoRect& rect, std::vector<int64_t>& tiles) const override;
  bool b_Tile_TopoTree() const override { return true; }
  bool b_Route_TopoTree() const override { return false; }
  bool b_Tile_sync_Route() const override { return true; }
};

bool Auto_Solution::GeoRect2Tis(const GeoRect& rect, std::vector<int64_t>& tiles) const {
  int64_t first;
  int64_t last;
  TxTile::Coord2Ti(rect.m_nMinLon, rect.m_nMinLat, first);
  TxTile::Coord2Ti(rect.m_nMaxLon, rect.m_nMaxLat, last);
  constexpr int64_t row = 65536;
  const int64_t columns = last % row - first % row;
  for (int64_t west = first; west <= last; west += row)
    for (int64_t id = west; id <= west + columns; ++id) tiles.push_back(id);
  return true;
}

const SDK_Solution sdkSolution;
const Auto_Solution autoSolution;
std::atomic<const QzSolution*> instance{nullptr};
std::atomic<SOLUTION_TYPE> lastType{SOLUTION_AUTO};

}  // namespace

bool QzSolution::Create(SOLUTION_TYPE type) {
  const QzSolution* wanted = &autoSolution;
  if (type == SOLUTION_SDK) wanted = &sdkSolution;
  const QzSolution* current = nullptr;
  if (!instance.compare_exchange_strong(current, wanted)) return current == wanted;
  lastType = type == SOLUTION_SDK ? SOLUTION_SDK : SOLUTION_AUTO;
  return true;
}

const QzSolution* QzSolution::Instance() { return instance; }
SOLUTION_TYPE QzSolution::solutionType() { return lastType; }
void QzSolution::DelInstance() { instance = nullptr; }

}  // namespace CPNL
