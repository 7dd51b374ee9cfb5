/*
 * Supplies the time, text, number and distance helpers that touch no files. Comparisons bring both
 * texts to upper case first, the two integer readers share one template, and clock calls go to the
 * factory's time object. The counter behind GetUniqueId is the only state kept here.
 */
#include "foundation/util/Util.h"

#include <algorithm>
#include <atomic>
#include <cctype>
#include <cmath>
#include <limits>

#include "foundation/Factory.h"
#include "foundation/util/Earth.h"
#include "foundation/util/RouteUnits.h"
#include "foundation/util/Time.h"

namespace Qz::Common {
namespace {

constexpr double unitsPerDegree = 100000;

std::string mapped(std::string text, int (*map)(int)) {
  // Without the inner cast, bytes above 127 could reach the mapping as negative numbers, for which
  // tolower and toupper are undefined.
  for (char& c : text) c = static_cast<char>(map(static_cast<unsigned char>(c)));
  return text;
}

template <typename T>
bool parse(const std::string& text, T& value) {
  // Unsigned, because signed overflow would be undefined: "4294967297" read into 32 bits gives 1.
  std::make_unsigned_t<T> digits = 0;  // may wrap
  const bool negative = !text.empty() && text[0] == '-';
  size_t i = negative ? 1 : 0;
  for (; i < text.size() && text[i] >= '0' && text[i] <= '9'; ++i)
    digits = digits * 10 + static_cast<unsigned>(text[i] - '0');
  // Negating while still unsigned lets "-2147483648" reach the lowest value without overflow.
  value = static_cast<T>(negative ? 0 - digits : digits);
  return !text.empty() && i == text.size();
}

}  // namespace

int Util::GetTimeTicket() {
  // Turns negative after about 24.8 days, so subtract two tickets as unsigned numbers.
  return static_cast<int>(Foundation::FoundationFactory::GetTimeObj()->timeInMs());
}

int Util::GetTimestamp() {
  return static_cast<int>(Foundation::FoundationFactory::GetTimeObj()->time(nullptr));
}

int64_t Util::GetTimestampInMs() {
  return int64_t{Foundation::FoundationFactory::GetTimeObj()->time(nullptr)} * 1000;
}

std::string Util::ToLower(const std::string& text) { return mapped(text, std::tolower); }

std::string Util::ToUpper(const std::string& text) { return mapped(text, std::toupper); }

bool Util::Equal(const std::string& a, const std::string& b) {
  return a.size() == b.size() && ToUpper(a) == ToUpper(b);
}

bool Util::Find(const std::string& text, const std::string& part) {
  return ToUpper(text).find(ToUpper(part)) != std::string::npos;
}

void Util::Split(const std::string& text, const std::string& separator,
                 std::vector<std::string>& list) {
  size_t start = 0;
  // An empty separator would match at each position until start lay past the end, where the last
  // substr throws. With this test the whole text is one piece. Splitting "a::b" at "::" gives "a"
  // and ":b".
  if (!separator.empty())
    for (size_t hit; (hit = text.find(separator, start)) != std::string::npos; start = hit + 1)
      list.push_back(text.substr(start, hit - start));
  list.push_back(text.substr(start));
}

bool Util::IsEncrypted(const std::string& text) {
  return text.find_first_not_of("0123456789") != std::string::npos;
}

std::string Util::GetLanguageDir(const std::string& name) {
  const size_t bar = name.find('|');
  return bar == std::string::npos || bar + 1 == name.size() ? name : name.substr(bar + 1);
}

bool Util::StrToInt(const std::string& text, int32_t& value) { return parse(text, value); }

bool Util::StrToInt64(const std::string& text, int64_t& value) { return parse(text, value); }

void Util::IntToStr(int value, std::string& text) { text = std::to_string(value); }

std::string Util::int32ToStr(int64_t value) { return std::to_string(value); }

std::string Util::uint32_tToStr(uint32_t value) { return std::to_string(value); }

std::string Util::size_tToStr(uint32_t value) { return std::to_string(value); }

std::string Util::uint64_tToStr(uint64_t value) { return std::to_string(value); }

std::string Util::DoubleToStr(double value) { return ConvertToString(value); }

int Util::ConvertCoordinate(double degrees) {
  if (std::isnan(degrees)) return 0;
  using Limits = std::numeric_limits<int>;
  // Clamped while still a double, since casting a number that int can't hold is undefined.
  // -12.345678 degrees become -1234567.
  return static_cast<int>(
      std::clamp<double>(degrees * unitsPerDegree, Limits::min(), Limits::max()));
}

double Util::ConvertCoordinate(int units) { return units / unitsPerDegree; }

int Util::GetUniqueId() {
  static std::atomic<int32_t> next = 1;
  return next++;
}

double Util::GeoDistance(double lat1, double lon1, double lat2, double lon2) {
  using namespace Foundation::Earth;
  if (lat1 == lat2 && lon1 == lon2) return 0;
  // A short pi, which the distances in usage logs and on traffic have always had.
  constexpr double radians = 3.1415926 / 180;
  return distance(Latitude(lat1 * radians), Latitude(lat2 * radians), (lon1 - lon2) * radians);
}

double Util::GetDistanceToLine(double px, double py, double ax, double ay, double bx, double by,
                               double& footX, double& footY) {
  constexpr double shortestSegment = 1e-9;  // squared
  const double dx = bx - ax;
  const double dy = by - ay;
  // The dot product of AB and AP; divided by the squared length of AB it tells how far along AB
  // the foot lies. With A (0,0), B (4,0) and P (1,3) it is 4 of 16, so part is 0.25, the foot
  // (1,0) and the distance 3 degrees.
  const double along = dx * (px - ax) + dy * (py - ay);
  const double length = dx * dx + dy * dy;
  // Stays 0, which makes A the foot, when P lies before A or the segment is too short to divide
  // by.
  double part = 0;
  if (along > length)
    part = 1;
  else if (along >= 0 && length >= shortestSegment)
    part = along / length;
  // Takes B itself at the end, as ax + dx may miss it by rounding.
  footX = part == 1 ? bx : ax + dx * part;
  footY = part == 1 ? by : ay + dy * part;
  return std::hypot(footX - px, footY - py) * Foundation::routeMetresPerDegree;
}

}  // namespace Qz::Common
