#include "foundation/util/Mercator.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace Qz::Foundation::Mercator {
namespace {

struct Sample {
  int32_t lat, y;
};

double exactY(int32_t lat) {
  constexpr double pi = std::numbers::pi;
  return worldSize / 2 * (1 - std::log(std::tan(pi / 4 + lat * pi / 36000000)) / pi);
}

Sample sampleAt(int32_t lat) { return {lat, static_cast<int32_t>(std::lround(exactY(lat)))}; }

// Appends the samples behind `low`, up to `high`.
void halve(Sample low, Sample high, int depth, std::vector<Sample>& samples) {
  constexpr int fewestHalvings = 7, mostHalvings = 14;
  constexpr double tolerance = 5;  // leaves one unit for the truncation of a look-up
  const int32_t middle = (low.lat + high.lat) / 2;
  const double straight =
      low.y + 1.0 * (middle - low.lat) * (high.y - low.y) / (high.lat - low.lat);
  const bool isCoarse = depth < fewestHalvings || std::abs(straight - exactY(middle)) > tolerance;
  if (!isCoarse || depth == mostHalvings) return samples.push_back(high);
  halve(low, sampleAt(middle), depth + 1, samples);
  halve(samples.back(), high, depth + 1, samples);
}

// From south to north.
const std::vector<Sample>& table() {
  static const auto* const samples = [] {
    auto* made = new std::vector{sampleAt(-maxLatitude)};
    halve(made->front(), sampleAt(maxLatitude), 0, *made);
    return made;
  }();
  return *samples;
}

}  // namespace

int32_t latToGlobal(int32_t lat) {
  const std::vector<Sample>& samples = table();
  if (lat <= -maxLatitude) return samples.front().y;
  if (lat >= maxLatitude) return samples.back().y;
  const auto high = std::ranges::upper_bound(samples, lat, {}, &Sample::lat);
  const Sample& low = high[-1];
  return low.y +
         static_cast<int32_t>(int64_t{lat - low.lat} * (high->y - low.y) / (high->lat - low.lat));
}

int32_t globalToLat(int64_t y) {
  const std::vector<Sample>& samples = table();
  if (y >= samples.front().y) return -maxLatitude;
  if (y <= samples.back().y) return maxLatitude;
  const auto high = std::ranges::upper_bound(samples, y, std::greater<int64_t>(), &Sample::y);
  const Sample& low = high[-1];
  const int64_t offset = y - low.y, rise = high->y - low.y, run = high->lat - low.lat;
  const auto miss = [&](int64_t step) { return std::abs(step * rise / run - offset); };
  const int64_t step = offset * run / rise;
  return low.lat + static_cast<int32_t>(miss(step + 1) < miss(step) ? step + 1 : step);
}

}  // namespace Qz::Foundation::Mercator
