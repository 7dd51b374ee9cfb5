/*
 * Does the engine's geometry in two styles: floating point, and integers with small tables. The
 * integer side rests on two helpers, Cosine4, which interpolates a cosine table, and Root, which
 * takes the length of a vector by Newton's method; the headings, bearings and distances in whole
 * numbers are built from them. Longitude differences are shrunk by the cosine of the latitude
 * before they are combined with latitudes, either here or by the caller. Most results are
 * truncated, not rounded, when they become integers.
 */
#include "positioning/geometry/QzMath.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <numbers>
#include <numeric>

#include "positioning/common/Invariant.h"

namespace QzMath {

namespace {

constexpr double degree = std::numbers::pi / 180;

// Every 4 degrees from 0 to 92.
constexpr int cosines[] = {8192, 8172, 8112, 8012, 7874, 7697, 7483, 7233, 6947, 6627, 6275, 5892,
                           5481, 5043, 4580, 4096, 3591, 3068, 2531, 1981, 1422, 856,  285,  -285};

// Whole degrees for the tangents k / 64. The diagonal counts as 44.
constexpr uint8_t arctangents[] = {
    0,  0,  1,  2,  3,  4,  5,  6,  7,  8,  8,  9,  10, 11, 12, 13, 14, 14, 15, 16, 17, 18,
    18, 19, 20, 21, 22, 22, 23, 24, 25, 25, 26, 27, 27, 28, 29, 30, 30, 31, 32, 32, 33, 33,
    34, 35, 35, 36, 36, 37, 37, 38, 39, 39, 40, 40, 41, 41, 42, 42, 43, 43, 44, 44, 44};

// Takes 1e-5 degree: 6000000 is 60 degrees and gives 0.5.
double CosineOf(double lat) { return std::cos(lat / DOUBLE_DM5_SCALE * degree); }

// The cosine times 32768, which the linear interpolation gives.
int Cosine4(int degrees) {
  // Folds the angle into 0 to 90 and restores the sign: 200 becomes -Cosine4(20), which is -4 *
  // 7697 = -30788. The table runs on to 92 because 90 lies between two entries, where 2 * 285 - 2
  // * 285 gives exactly 0.
  int angle = Abs(degrees % 360);
  if (angle > 270) angle = 360 - angle;
  if (angle > 180) return -Cosine4(angle - 180);
  if (angle > 90) return -Cosine4(180 - angle);
  const int rest = angle % 4;
  return cosines[angle / 4] * (4 - rest) + cosines[angle / 4 + 1] * rest;
}

// Four steps of Newton's method, enough from this start for whole numbers.
int64_t Root(int64_t a, int64_t b) {
  // For 300 and 400 the start is 400 + 150 = 550, and the steps give 502, 500, 500, 500. Each
  // square must fit into 63 bits, so neither part may exceed about 3.03e9; the sum of both squares
  // may need the 64th bit and is therefore unsigned.
  const auto [small, large] = std::minmax({std::abs(a), std::abs(b)});
  uint64_t root = static_cast<uint64_t>(large + small / 2);
  // Only two zeros give 0 here, and the loop would divide by it.
  if (root == 0) return 0;
  const uint64_t sum = static_cast<uint64_t>(a * a) + static_cast<uint64_t>(b * b);
  for (int step = 0; step < 4; ++step) root = (root + sum / root) / 2;
  return static_cast<int64_t>(root);
}

template <class Value>
double Deviation(const std::vector<Value>& values) {
  if (values.size() < 2) return 0;
  const double count = static_cast<double>(values.size());
  const double mean = std::accumulate(values.begin(), values.end(), 0.0) / count;
  double sum = 0;
  for (const double value : values) sum += (value - mean) * (value - mean);
  return std::sqrt(sum / (count - 1));
}

template <class Value>
double DeviationOfDifferences(const std::vector<Value>& first, const std::vector<Value>& second) {
  // A constant offset between the two series doesn't count: {1, 2, 3} and {5, 6, 7} give 0.
  if (first.size() != second.size()) return 65535;
  std::vector<double> differences(first.size());
  for (size_t i = 0; i < first.size(); ++i)
    differences[i] = static_cast<double>(second[i]) - static_cast<double>(first[i]);
  return Deviation(differences);
}

}  // namespace

int CalRelativeDeltaHeading(int a, int b) {
  const int difference = CalDeltaHeading(a, b);
  // Tries the right turn and sees whether it arrives at b. From 350 to 20 it does, giving 30; from
  // 20 to 350 it ends at 50, giving -30. b must be below 360, or the remainder can't equal it.
  // Opposite headings give 180.
  return (a + difference) % 360 == b ? difference : -difference;
}

int AverageHeading(int a, int b) {
  int mean = (a + b) / 2;
  // The plain mean can point backwards: 350 and 20 give 185, which is 165 away from 350, so it
  // becomes 365 and then 5. For 350 and 10 the result is 360, not 0.
  if (CalDeltaHeading(mean, a) > 90) mean += 180;
  return mean > 360 ? mean - 360 : mean;
}

bool bBetweenHeading(int a, int b, int c) {
  // The two parts add up to the whole only if c lies between: for 350, 20 and 5 it is 15 + 15 =
  // 30, for c = 30 it is 40 + 10. Both ends count as between.
  return CalDeltaHeading(a, b) == CalDeltaHeading(a, c) + CalDeltaHeading(c, b);
}

int CalHeading(int lat1, int lon1, int lat2, int lon2) {
  return CalHeading(double(lat1), double(lon1), double(lat2), double(lon2));
}

int CalHeading(double lat1, double lon1, double lat2, double lon2) {
  return VectorHeading(lat2 - lat1, lon2 - lon1, CosineOf((lat1 + lat2) / 2));
}

int VectorHeading(double dlat, double dlon, double k) {
  if (is_zero(dlat)) return dlon >= 0 ? 90 : 270;
  if (is_zero(dlon)) return dlat >= 0 ? 0 : 180;
  // The arctangent can't tell a vector from its opposite, so southward ones are turned by 180.
  // Northwest comes out negative and gets 360 added below.
  double heading = std::atan(dlon * k / dlat) / degree;
  if (dlat < 0) heading += 180;
  const int whole = static_cast<int>(heading);
  return whole < 0 ? whole + 360 : whole;
}

int CalHeading(int dlat, int dlon) {
  // Nothing shrinks dlon here; the caller has to. The angle from north is found for the first
  // quadrant and then mirrored into the right one. Due east gives 88 and due west 272, as the
  // table search goes no higher than 88.
  const int64_t length = Root(dlat, dlon);
  const int angle =
      Arccos(length ? static_cast<unsigned>(std::abs(int64_t{dlat}) * 8192 / length) : 1);
  if (dlat >= 0) return dlon >= 0 ? angle : 360 - angle;
  return dlon >= 0 ? 180 - angle : 180 + angle;
}

int Arccos(unsigned cosine) {
  // Signed, because the last table entry is negative and would turn into a huge number in an
  // unsigned comparison. The result is the lower end of the step: 4096, the cosine of 60 degrees,
  // gives 56. 8192 and more match no step and give 0.
  const int64_t value = cosine;
  for (int i = 0; i + 1 < static_cast<int>(std::size(cosines)); ++i)
    if (cosines[i] > value && cosines[i + 1] <= value) return 4 * i;
  return 0;
}

int Bearing(int lat1, int lon1, int lat2, int lon2) {
  // More digits for short ways, fewer for long ones, so that both parts fit.
  int64_t north = (int64_t{lat2} - lat1) * 256;
  int64_t east = (int64_t{lon2} - lon1) * 256;
  // Half the range of int for each part leaves room for the length, which can be 1.42 times as
  // long.
  while (std::max(std::abs(north), std::abs(east)) > std::numeric_limits<int>::max() / 2) {
    north /= 2;
    east /= 2;
  }
  // The mean latitude in whole degrees without a division: 2^22 / 21 is nearly 200000. Two
  // latitudes of 5000000 give 50.
  const auto latitude = static_cast<short>((int64_t{lat1} + lat2) * 21 >> 22);
  const int shrunk = xCosY(static_cast<int>(east), latitude);
  const int length = static_cast<int>(Root(north, shrunk));

  int low = 0;
  int high = 180;
  int heading = 90;
  // Halves the range, as the cosine falls steadily from 0 to 180: if length times cosine is below
  // the north part, the true heading is smaller. East and west look the same here and are told
  // apart at the return. Due north ends as 359.
  while (high - low > 4) {
    (xCosY(length, static_cast<short>(heading)) < north ? high : low) = heading;
    heading = (low + high) / 2;
  }
  return shrunk <= 0 ? 360 - heading : heading;
}

int BearingEx(int lat1, int lon1, int lat2, int lon2) {
  // Gives exact values where the search would only come near them. Equal points give 270 here, but
  // 90 in CalHeading.
  if (lat1 == lat2) return lon2 <= lon1 ? 270 : 90;
  return Bearing(lat1, lon1, lat2, lon2);
}

int CosY(int degrees) { return Cosine4(degrees) / 4; }

// The sine is the cosine 90 degrees back; adding 270 does the same without a negative angle.
// SinY(30) is CosY(300), 4096.
int SinY(int degrees) { return CosY(degrees + 270); }

int xCosY(int x, short degrees) {
  const int cosine = Cosine4(degrees);
  // Shifts with the cosine's magnitude and applies its sign afterwards, so that opposite cosines
  // give exactly opposite results.
  const int64_t product = int64_t{x} * Abs(cosine) >> 15;
  return static_cast<int>(cosine < 0 ? -product : product);
}

// The remainder comes first, so that the sum still fits into a short.
int xSinY(int x, short degrees) { return xCosY(x, static_cast<short>(degrees % 360 + 270)); }

// The quotient itself has to stay below 32768 in magnitude, or the result doesn't fit into an int.
int Div(int a, int b) { return static_cast<int>(int64_t{a} * 65536 / b); }

int Atan2(int y, int x) {
  if (x == 0 && y == 0) return 0;
  // Turned by quarters until both parts are positive.
  int quarters = 0;
  while (x <= 0 || y < 0) {
    const int turned = -x;
    x = y;
    y = turned;
    ++quarters;
  }
  // The smaller part is divided by the larger, so the index runs from 0 to 64. For y = 1 and x = 2
  // it is 32, which gives 26 degrees; with the two swapped it is 90 - 26 = 64.
  const int angle = y <= x ? arctangents[Div(y, x) >> 10] : 90 - arctangents[Div(x, y) >> 10];
  return (quarters * 90 + angle) * 256;
}

int RootSquareSum(int a, int b) { return static_cast<int>(Root(a, b)); }

int RootSquareSumEx(int a, int b) {
  int shift = 0;
  while (std::max(std::abs(int64_t{a}), std::abs(int64_t{b})) >> shift > 32767) ++shift;
  // The bits shifted out are lost: 100001 and 0 are shifted by 2 and give 100000.
  return static_cast<int>(Root(std::abs(int64_t{a}) >> shift, std::abs(int64_t{b}) >> shift)
                          << shift);
}

int Distance(unsigned dlat, unsigned dlon, int cosLat) {
  // 2^18 times 8192 is 2^31, whose square still fits into 63 bits. Up to here the root is taken
  // with 13 extra bits; beyond, the longitude is shrunk first and they are given up. Both
  // differences must be passed as magnitudes.
  constexpr unsigned exactLimit = 262144;
  if (dlat <= exactLimit && dlon <= exactLimit)
    return static_cast<int>(Root(int64_t{dlat} * 8192, int64_t{dlon} * cosLat) >> 13);
  return static_cast<int>(Root(dlat, int64_t{dlon} * cosLat >> 13));
}

int DistanceEx(long dlat, long dlon, int cosLat) {
  const int64_t east = (std::abs(int64_t{dlon}) * Abs(cosLat) + 4096) >> 13;
  return static_cast<int>(Root(dlat, east));
}

double distance_DM5(double lat1, double lon1, double lat2, double lon2) {
  const double east = (lon1 - lon2) * CosineOf((lat1 + lat2) / 2);
  const double north = lat1 - lat2;
  return std::sqrt(east * east + north * north);
}

double distance_DM(double lat1, double lon1, double lat2, double lon2) {
  return distance_DM5(lat1 * DOUBLE_DM5_SCALE, lon1 * DOUBLE_DM5_SCALE, lat2 * DOUBLE_DM5_SCALE,
                      lon2 * DOUBLE_DM5_SCALE) /
         DOUBLE_DM5_SCALE;
}

double CalDistEx(double lat1, double lon1, double lat2, double lon2) {
  return distance_DM5(lat1, lon1, lat2, lon2);
}

int CalDist(int lat1, int lon1, int lat2, int lon2) {
  // Uses the first point's latitude, not the mean, so swapping the points can change the result
  // slightly.
  const double east = (double(lon1) - lon2) * GetCosLat(lat1) / 8192;
  const double north = double(lat1) - lat2;
  return static_cast<int>(std::sqrt(east * east + north * north + 0.5));
}

double GetCosLat(double lat) { return CosineOf(lat) * 8192; }

// The conversion to double picks the other overload; without it the function would call itself.
int GetCosLat(int lat) { return static_cast<int>(GetCosLat(double(lat))); }

int CalWalkDist(int lat1, int lon1, int heading1, int lat2, int lon2, int heading2) {
  const int turned =
      CalDeltaHeading(AverageHeading(heading1, heading2), CalHeading(lat1, lon1, lat2, lon2));
  // Only progress along the mean heading counts: 100 units at 60 degrees to it make 50, and a move
  // backwards makes 0.
  const double walked = distance_DM5(lat1, lon1, lat2, lon2) * std::cos(turned * degree);
  return static_cast<int>(std::lround(std::max(walked, 0.0)));
}

int ScaleWalkDist(int v, int w, int OriWalk, int nEdgeSide) {
  // A turning rate in degrees a second and a speed in tenths of a unit.
  const double radius = v && w ? std::abs(v * 5.729577 / w) : 65535;
  CPNL::Expect(OriWalk >= 0 && nEdgeSide >= 0, "R>=0 && OriWalk>=0 && nEdgeSide>=0");
  if (radius < 1) return 0;
  // Arcs about one centre grow with their radius. Speed 100 and rate 10 give a radius of 57.3, so
  // 100 units walked become 109 at 5 units farther out. Without speed or turning the radius of
  // 65535 leaves short distances practically as they are.
  return static_cast<int>((radius + nEdgeSide) * OriWalk / radius + 0.5);
}

int GetDynamicDist(int a, int b) {
  // The smaller the magnitude of b, the larger the result; 0 counts as 1, and from 17 on b has no
  // influence. For a = 100, b = 4 gives 42 and b = 20 gives 10.
  const double factor = Abs(b) <= 16 ? 16.78154557 / Max(Abs(b), 1) : 1;
  return static_cast<int>((5 + a * factor) / 10);
}

double ProjectEx(const std::array<double, 3>& segment, const std::array<double, 2>& v, double k) {
  if (segment[2] == 0) return 1;
  // k appears twice because both longitudes shrink. The length in segment[2] must have been
  // computed with the same k.
  return (k * segment[1] * k * v[1] + segment[0] * v[0]) / segment[2];
}

double CrossEx(const std::array<double, 3>& segment, const std::array<double, 2>& v, double k) {
  if (segment[2] == 0) return 1;
  // The distance from the segment's line without its side; Cross keeps the sign, positive to the
  // right of the segment.
  return std::abs((segment[0] * v[1] - segment[1] * v[0]) * k / segment[2]);
}

double Project(const std::array<double, 3>& segment, const std::array<double, 2>& v, int cosLat) {
  return is_zero(segment[2]) ? 1 : ProjectEx(segment, v, cosLat / 8192.0);
}

double Cross(const std::array<double, 3>& segment, const std::array<double, 2>& v, int cosLat) {
  if (is_zero(segment[2])) return 1;
  return (segment[0] * v[1] - segment[1] * v[0]) * cosLat / 8192 / segment[2];
}

int Project(const std::array<int, 3>& segment, const std::array<int, 2>& v, int cosLat) {
  if (segment[2] == 0) return 1;
  // The shift by 26 takes out both factors of 8192. The product of the longitude differences must
  // stay below 2^37, about 370000 for each, or the multiplication overflows.
  const int64_t east = int64_t{cosLat} * cosLat * (int64_t{segment[1]} * v[1]) >> 26;
  return static_cast<int>((int64_t{segment[0]} * v[0] + east) / segment[2]);
}

int Cross(const std::array<int, 3>& segment, const std::array<int, 2>& v, int cosLat) {
  if (segment[2] == 0) return 1;
  const int64_t area = int64_t{segment[0]} * v[1] - int64_t{v[0]} * segment[1];
  return static_cast<int>(cosLat * area / (int64_t{segment[2]} * 8192));
}

double dot_product(const std::array<double, 2>& a, const std::array<double, 2>& b, double k) {
  return a[1] * b[1] * k * k + a[0] * b[0];
}

double cross_product(const std::array<double, 2>& a, const std::array<double, 2>& b, double k) {
  return (a[0] * b[1] - a[1] * b[0]) * k;
}

double projection_length(const std::array<double, 2>& a, const std::array<double, 2>& b,
                         double length, double k) {
  // Projects onto the vector that the length belongs to. A zero length gives 0 here, while Project
  // gives 1.
  return is_zero(length) ? 0 : dot_product(a, b, k) / length;
}

double projection_dist(const std::array<double, 2>& a, const std::array<double, 2>& b,
                       double length, double k) {
  return is_zero(length) ? 0 : cross_product(a, b, k) / length;
}

double STDDEV(const std::vector<double>& values) { return Deviation(values); }
double STDDEV(const std::vector<int>& values) { return Deviation(values); }
double STDDEV(const std::vector<double>& first, const std::vector<double>& second) {
  return DeviationOfDifferences(first, second);
}
double STDDEV(const std::vector<int>& first, const std::vector<int>& second) {
  return DeviationOfDifferences(first, second);
}

double CalScore(double value, double limit, double weight) {
  CPNL::Expect(value >= 0, "false");
  // Without a limit the value plays no part. Otherwise a value of 10 with limit 40 and weight 20
  // scores 15, and a value of 60 scores -10.
  if (limit <= 0) return std::trunc(weight);
  return (limit - value) * weight / limit;
}

// A mile per hour is about 0.447 m/s and 1e-6 degree of latitude about 0.111 m, hence about four
// units.
constexpr double speedUnitsPerMph = 4.014592;

double SPEED_DM6PS_TO_MPH(double speed) { return speed / speedUnitsPerMph; }
double SPEED_MPH_TO_DM6PS(double speed) { return speed * speedUnitsPerMph; }

bool Str2Num(const std::string& text, int& number) {
  const bool negative = text.starts_with('-');
  size_t i = negative;
  int64_t value = 0;
  for (; i < text.size() && text[i] >= '0' && text[i] <= '9'; ++i) {
    value = value * 10 + (text[i] - '0');
    // Leaves i on the digit that went too far, so the result is false, and the number is then
    // limited to 2147483647 or its negative.
    if (value > std::numeric_limits<int>::max()) break;
  }
  value = std::min<int64_t>(value, std::numeric_limits<int>::max());
  number = static_cast<int>(negative ? -value : value);
  return !text.empty() && i == text.size();
}

long long atoi64(const char* text) { return std::strtoll(text, nullptr, 10); }

uint32_t GetTickCount() {
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  // The cast keeps the low 32 bits. A start at 4294967290 and an end at 10 still differ by 16 in
  // unsigned arithmetic.
  return static_cast<uint32_t>(std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
}

}  // namespace QzMath
