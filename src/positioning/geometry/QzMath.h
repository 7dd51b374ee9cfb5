#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

// The engine's arithmetic. Coordinates are latitude and longitude in 1e-5 degree, latitude first;
// headings are whole degrees clockwise from north; cosines and sines are times 8192. No state: any
// thread may call it.
namespace QzMath {

inline constexpr int INT_DM5_SCALE = 100000;
inline constexpr double DOUBLE_DM5_SCALE = 100000;

// ---- Headings

// The difference of two headings, 0 to 180.
constexpr int CalDeltaHeading(int a, int b) {
  int difference = b - a;
  if (difference < 0) difference += 360;
  if (difference > 360) difference -= 360;
  return difference <= 180 ? difference : 360 - difference;
}
// The same, negative when the way from a to b turns left.
int CalRelativeDeltaHeading(int a, int b);
// 1 to 360 where the mean lies across north.
int AverageHeading(int a, int b);
// Whether c lies on the shorter arc from a to b.
bool bBetweenHeading(int a, int b, int c);
// From point 1 to point 2; 90 when they are equal.
int CalHeading(int lat1, int lon1, int lat2, int lon2);
int CalHeading(double lat1, double lon1, double lat2, double lon2);
// Of a vector; k is the cosine of its latitude.
int VectorHeading(double dlat, double dlon, double k);
// Of a vector, in steps of 4 degrees.
int CalHeading(int dlat, int dlon);
// In steps of 4 degrees, from a cosine times 8192.
int Arccos(unsigned cosine);
// From point 1 to point 2, to within 4 degrees.
int Bearing(int lat1, int lon1, int lat2, int lon2);
int BearingEx(int lat1, int lon1, int lat2, int lon2);

// ---- Fixed-point trigonometry

int CosY(int degrees);
int SinY(int degrees);
// x times the cosine or the sine.
int xCosY(int x, short degrees);
int xSinY(int x, short degrees);
// a / b times 65536; b isn't 0.
int Div(int a, int b);
// The angle from the x axis towards the y axis in 1/256 degree, always whole degrees.
int Atan2(int y, int x);
constexpr int32_t LOW(long long value) { return static_cast<int32_t>(value); }

// ---- Distances

int RootSquareSum(int a, int b);
// For large values, in 32 bits.
int RootSquareSumEx(int a, int b);
int Distance(unsigned dlat, unsigned dlon, int cosLat);
int DistanceEx(long dlat, long dlon, int cosLat);
double distance_DM5(double lat1, double lon1, double lat2, double lon2);
// For coordinates in degrees.
double distance_DM(double lat1, double lon1, double lat2, double lon2);
double CalDistEx(double lat1, double lon1, double lat2, double lon2);
int CalDist(int lat1, int lon1, int lat2, int lon2);
double GetCosLat(double lat);
int GetCosLat(int lat);
// The distance from point 1 to point 2 along the mean heading of travel.
int CalWalkDist(int lat1, int lon1, int heading1, int lat2, int lon2, int heading2);
// A distance walked on a curve at speed v and turning rate w, moved sideways.
int ScaleWalkDist(int v, int w, int OriWalk, int nEdgeSide);
int GetDynamicDist(int a, int b);

// ---- Vectors: latitude and longitude difference, a segment's length third. k and cosLat (times
// 8192) shrink longitudes.

double ProjectEx(const std::array<double, 3>& segment, const std::array<double, 2>& v, double k);
double CrossEx(const std::array<double, 3>& segment, const std::array<double, 2>& v, double k);
double Project(const std::array<double, 3>& segment, const std::array<double, 2>& v, int cosLat);
double Cross(const std::array<double, 3>& segment, const std::array<double, 2>& v, int cosLat);
int Project(const std::array<int, 3>& segment, const std::array<int, 2>& v, int cosLat);
int Cross(const std::array<int, 3>& segment, const std::array<int, 2>& v, int cosLat);
double dot_product(const std::array<double, 2>& a, const std::array<double, 2>& b, double k);
double cross_product(const std::array<double, 2>& a, const std::array<double, 2>& b, double k);
double projection_length(const std::array<double, 2>& a, const std::array<double, 2>& b,
                         double length, double k);
double projection_dist(const std::array<double, 2>& a, const std::array<double, 2>& b,
                       double length, double k);

// ---- Statistics, scores, conversions

// Of a sample; 0 for fewer than two values.
double STDDEV(const std::vector<double>& values);
double STDDEV(const std::vector<int>& values);
// Of the differences; 65535 when the sizes differ.
double STDDEV(const std::vector<double>& first, const std::vector<double>& second);
double STDDEV(const std::vector<int>& first, const std::vector<int>& second);
// `weight` at 0, 0 at the limit, negative beyond it.
double CalScore(double value, double limit, double weight);
double SPEED_DM6PS_TO_MPH(double speed);
double SPEED_MPH_TO_DM6PS(double speed);
constexpr bool is_zero(double x) { return x > -1e-6 && x < 1e-6; }
constexpr int Max(int a, int b) { return a > b ? a : b; }
constexpr int Min(int a, int b) { return a < b ? a : b; }
constexpr int Abs(int a) { return a < 0 ? -a : a; }
// Reads digits after an optional "-" up to the first other character. True when nothing is left.
bool Str2Num(const std::string& text, int& number);
long long atoi64(const char* text);
// Monotonic milliseconds; they wrap after 49.7 days, so compare by unsigned subtraction.
uint32_t GetTickCount();

}  // namespace QzMath
