#include "geometry/GlobalCoordinates.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>
#include <numbers>
#include <vector>

#include "geometry/Angle.h"

namespace Qz::math {
namespace {

using std::numbers::pi;
using MercatorTable = std::vector<double>;

constexpr double worldSize = MaxGlobalCoordinate();
constexpr double equatorMeters = 40074784;  // around a sphere of 6378100 m, in whole metres
constexpr double northernmostLat = 85.0511;
constexpr uint32_t largestTableKb = 64 * 1024;
constexpr float farthestZoomLevel = 15;

std::atomic<const MercatorTable*> tableInUse = nullptr;

double mercatorByFormula(double lat) {
  return std::log(std::tan(pi / 4 + toRadians(lat) / 2)) / (2 * pi) + 0.5;
}

// The last entry repeats the one before it, so that interpolation always has a next one.
MercatorTable makeTable(uint32_t sizeKb) {
  MercatorTable table(sizeKb * (1024 / sizeof(double)), 1.0);
  const size_t steps = table.size() - 2;
  table[0] = 0;
  for (size_t i = 1; i < steps; ++i) {
    table[i] = mercatorByFormula(-northernmostLat + 2 * northernmostLat * i / steps);
  }
  return table;
}

// Tables are never freed: the threads of one engine may read one while another engine starts.
const MercatorTable& tableOfSize(uint32_t sizeKb) {
  static std::mutex mutex;
  static auto& tables = *new std::map<uint32_t, MercatorTable>;
  const std::lock_guard lock(mutex);
  MercatorTable& table = tables[sizeKb];
  if (table.empty()) table = makeTable(sizeKb);
  return table;
}

}  // namespace

bool generateMercatorTable(uint32_t sizeKb) {
  tableInUse = sizeKb > 0 ? &tableOfSize(std::min(sizeKb, largestTableKb)) : nullptr;
  return sizeKb > 0;
}

void buildMercatorTable(uint32_t sizeKb) { generateMercatorTable(sizeKb); }

bool isUsingMercatorTable() { return tableInUse != nullptr; }

double latToMercator(double lat) {
  const MercatorTable* table = tableInUse.load(std::memory_order_acquire);
  if (!table) return mercatorByFormula(lat);
  const double place = (table->size() - 2) * (lat + northernmostLat) / (2 * northernmostLat);
  if (!(place >= 0)) return table->front();
  if (place >= table->size() - 1) return table->back();
  const size_t i = static_cast<size_t>(place);
  return (*table)[i] + (place - i) * ((*table)[i + 1] - (*table)[i]);
}

double latToGlobal(double lat) { return latToMercator(lat) * worldSize; }

Point3d latLonToGlobalNoWrap(double lat, double lon, double height) {
  return {(lon + 180) / 360 * worldSize, latToGlobal(lat), height};
}

Point3d latLonToGlobal(double lat, double lon, double height) {
  return latLonToGlobalNoWrap(lat, wrapDeg(lon), height);
}

double globalToLon(double x) { return x * 360 / worldSize - 180; }

double globalToLat(double y) {
  return std::atan(std::exp(y * 2 * pi / worldSize - pi)) * (360 / pi) - 90;
}

Point3d globalWrapPoint(Point3d p) {
  if (p.x() < 0) {
    p.x() += worldSize;
  } else if (p.x() > worldSize) {
    p.x() -= worldSize;
  }
  return p;
}

void globalWrapAndClamp(Point3d& p) {
  p = globalWrapPoint(p);
  p.y() = std::clamp(p.y(), 0.0, worldSize);
}

float metersToGlobalAtLat(float meters, double lat) {
  return meters * float(worldSize) / float(std::cos(toRadians(lat)) * equatorMeters);
}

float realToZoomSpace(float real, float unit, uint32_t count) {
  return std::log2(real / (float(count) * unit));
}

float zoomSpaceToReal(float zoom, float unit, uint32_t count) {
  return std::exp2(zoom) * float(count) * unit;
}

int zoomSpaceToZoomLevel(float zoom) {
  return zoom > 0 ? int(std::min(zoom + 0.5f, farthestZoomLevel)) : 0;
}

}  // namespace Qz::math
