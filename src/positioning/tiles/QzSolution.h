#pragma once

#include <cstdint>
#include <vector>

namespace CPNL {

struct GeoRect {
  int32_t m_nMinLat = 0;
  int32_t m_nMinLon = 0;
  int32_t m_nMaxLat = 0;
  int32_t m_nMaxLon = 0;
};

enum SOLUTION_TYPE { SOLUTION_AUTO = 0, SOLUTION_SDK = 1 };

// How tiles are numbered and where edges are linked with each other. One scheme is in force for the
// whole process: the engine's user switches it on and off. Any thread may call it.
class QzSolution {
 public:
  // Tile ids follow from coordinates. Only then the next three do anything and return true.
  virtual bool bTi_sync_Coord() const = 0;
  virtual bool Coord2Ti(int lon, int lat, int64_t& id) const = 0;
  // The tile's south-west corner.
  virtual bool Ti2Coord(int64_t id, int& lon, int& lat) const = 0;
  // Appends the ids of all tiles that cover the rectangle.
  virtual bool GeoRect2Tis(const GeoRect&, std::vector<int64_t>&) const { return false; }

  // Edges are linked inside tiles and across their borders.
  virtual bool b_Tile_TopoTree() const = 0;
  // Edges are linked along routes.
  virtual bool b_Route_TopoTree() const = 0;
  virtual bool b_Tile_sync_Route() const = 0;

  // Keeps a scheme that is there and then tells whether it is of the type asked for.
  static bool Create(SOLUTION_TYPE type);
  // Null before Create and after DelInstance.
  static const QzSolution* Instance();
  static SOLUTION_TYPE solutionType();  // of the last scheme
  static void DelInstance();

 protected:
  ~QzSolution() = default;
};

}  // namespace CPNL
