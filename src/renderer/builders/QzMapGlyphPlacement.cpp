/*
 * Puts the glyphs of a label on a path and judges how much the result bends. PlaceGlyphs turns the
 * glyphs into step lengths, walks these from the path's middle both ways, and takes each glyph's
 * direction from the neighbouring pens. ReshapingForContextualGlyphs may then change pens and
 * directions; TooKinkyOrWindy reads the directions alone, so it has to come after. LineBreak
 * stands apart and only cuts text.
 */
#include "renderer/builders/QzMapGlyphPlacement.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "foundation/log/TopicLog.h"
#include "geometry/Angle.h"

using namespace Qz::math;

namespace {

const Qz::Foundation::Topic topic("QzMapFlatLabelBuildData");

// Goes along a path in straight steps of given lengths.
template <class Iterator>
class ChordWalker {
 public:
  // From a point before `next`; past the path's end it goes on towards `beyond`.
  ChordWalker(const Point3d& start, Iterator next, Iterator end, const Vec3d& beyond)
      : current_(start), next_(next), end_(end), beyond_(beyond) {}

  Point3d Step(double length) {
    if (!(length > 0)) return current_;
    Point3d inside = current_;
    // Passes the points that lie within the step and keeps the first one outside for the next
    // call. From (7, 0) with length 5 on a path through (10, 0) and (10, 10), the first is 3 away
    // and is passed; the step ends at (10, 4), 7 along the path but 5 in a straight line.
    for (; next_ != end_; inside = *next_++) {
      const Vec3d reach = *next_ - current_;
      if (dot(reach, reach) >= length * length) return current_ = Leave(inside, *next_, length);
    }
    return current_ = current_ + beyond_ * length;
  }

 private:
  // Where a segment leaves the circle around the current point.
  Point3d Leave(const Point3d& inside, const Point3d& outside, double radius) const {
    const Vec3d along = outside - inside, from = inside - current_;
    // The larger root of a*t*t + 2*b*t + c = 0 is the way out, as c is not above 0 for a point
    // inside. In the example of Step, a = 100, b = 0 and c = 9 - 25 = -16, so t = 40 / 100 = 0.4.
    // The max keeps a rounding error from giving the root a negative number.
    const double a = dot(along, along), b = dot(from, along), c = dot(from, from) - radius * radius;
    return a > 0 ? inside + along * ((std::sqrt(std::max(b * b - a * c, 0.0)) - b) / a) : inside;
  }

  Point3d current_;
  Iterator next_;
  const Iterator end_;
  const Vec3d beyond_;
};

// The glyphs' pens, and the end of the last glyph. Returns the path's direction at its middle.
Vec3d findAnchors(const std::vector<Point3d>& path, double length, const std::vector<double>& steps,
                  std::vector<Point3d>& anchors) {
  auto next = path.begin() + 1;
  double remaining = length / 2;
  for (; next + 1 != path.end() && remaining > magnitude(*next - next[-1]); ++next)
    remaining -= magnitude(*next - next[-1]);
  const Vec3d direction = normalize(*next - next[-1]);
  const Point3d middle = next[-1] + direction * remaining;

  // The pen of this glyph stands on the middle: of five glyphs, three step forward and two back.
  const size_t half = steps.size() / 2;
  anchors.assign(steps.size() + 1, middle);
  ChordWalker forward(middle, next, path.end(), normalize(path.back() - path.end()[-2]));
  for (size_t i = half; i < steps.size(); ++i) anchors[i + 1] = forward.Step(steps[i]);
  ChordWalker backward(middle, std::reverse_iterator(next), path.rend(),
                       normalize(path[0] - path[1]));
  for (size_t i = half; i-- > 0;) anchors[i] = backward.Step(steps[i]);

  // On a straight line the text can be centred exactly: three steps of 10 give pens from -10 to
  // 20, which a shift of -5 brings to -15 and 15. On a bent path the same shift would take the
  // pens off it.
  if (path.size() == 2) {
    const Vec3d shift = middle - midpoint(anchors.front(), anchors.back());
    for (Point3d& anchor : anchors) anchor = anchor + shift;
  }
  return direction;
}

// The tatweel, and the final, initial and medial forms of Unicode's Arabic Presentation Forms-B,
// less three ligatures of lam and alef.
bool isContextual(char32_t code) {
  constexpr std::u32string_view others =
      U"\uFE83\uFE85\uFE87\uFE89\uFE8D\uFE8F\uFE93\uFE95\uFE99\uFE9D\uFEA1\uFEA5\uFEA9\uFEAB"
      U"\uFEAD\uFEAF\uFEB1\uFEB5\uFEB9\uFEBD\uFEC1\uFEC5\uFEC9\uFECD\uFED1\uFED5\uFED9\uFEDD"
      U"\uFEE1\uFEE5\uFEE9\uFEED\uFEEF\uFEF1\uFEF5\uFEF6\uFEF7\uFEF8\uFEF9\uFEFA\uFEFB";
  return code == 0x0640 ||
         (code >= 0xFE82 && code <= 0xFEFC && others.find(code) == std::u32string_view::npos);
}

void straighten(std::span<GlyphPlacement> run, const GlyphSetting& setting) {
  const Vec3d axis = normalize(run.back().anchor - run.front().anchor);
  if (axis == Vec3d()) return;
  Vec3d sum;
  // The way from the first pen to the last, so the last advance does not count: 10, 20 and 10 give
  // 30, and pens at -15, -5 and 15 from the mean of the old ones.
  double span = -setting.AdvanceOf(*run.back().glyph);
  for (const GlyphPlacement& placement : run) {
    sum = sum + toVec(placement.anchor);
    span += setting.AdvanceOf(*placement.glyph);
  }
  Point3d pen = toPoint(sum / double(run.size())) - axis * (span / 2);
  for (GlyphPlacement& placement : run) {
    placement.anchor = pen;
    placement.direction = axis;
    pen = pen + axis * setting.AdvanceOf(*placement.glyph);
  }
}

// The first of two that are equally near.
size_t nearestSpace(std::u32string_view text, size_t target) {
  const size_t before = text.rfind(U' ', target), after = text.find(U' ', target);
  if (before == text.npos || after == text.npos) return std::min(before, after);
  return target - before <= after - target ? before : after;
}

}  // namespace

double GlyphSetting::AdvanceOf(const QzMapGlyph& glyph) const {
  return double(scale) * (Horizontal(direction) ? glyph.GetHorizontalAdvance(size)
                                                : glyph.GetVerticalAdvance(size));
}

GlyphPlacements PlaceGlyphs(const QzMapGlyphStringPtr& glyphs, const Polyline& points,
                            const GlyphSetting& setting) {
  const double pathLength = length(points);
  if (!(pathLength >= std::numeric_limits<float>::epsilon())) {
    QZ_LOG(topic, Warning) << "QzMapFlatLabelBuilder(\"" << glyphs
                           << "\"): invalid spline of length 0. Point count: " << points.size();
    return {};
  }
  std::vector<Point3d> path(points.begin(), points.end());
  // A repeated point would make a segment without a direction.
  path.erase(std::unique(path.begin(), path.end()), path.end());
  if (AlongAgainst(setting.direction) < 0) std::ranges::reverse(path);

  GlyphPlacements placements;
  std::vector<double> steps;
  placements.reserve(glyphs->size());
  steps.reserve(glyphs->size());
  for (const QzMapGlyphPtr& glyph : *glyphs) {
    // A null glyph gets neither place nor step, so the result can be shorter than the string.
    // Placements hold bare pointers, so the glyphs must outlive them.
    if (!glyph) continue;
    placements.push_back({glyph.get(), {}, {}});
    steps.push_back(setting.AdvanceOf(*glyph) +
                    setting.scale * setting.spacing * glyph->GetScaleAdjust(setting.size));
  }

  std::vector<Point3d> anchors;
  Vec3d direction = findAnchors(path, pathLength, steps, anchors);
  // Each faces the way from the pen before it to the pen after it, as far as there are any.
  for (size_t i = 0; i < placements.size(); ++i) {
    const Vec3d chord = anchors[std::min(i + 1, placements.size() - 1)] - anchors[i ? i - 1 : 0];
    // A single glyph has no neighbour and keeps the direction of the path's middle.
    if (dot(chord, chord) > 0) direction = normalize(chord);
    placements[i].anchor = anchors[i];
    placements[i].direction = direction;
  }
  return placements;
}

void ReshapingForContextualGlyphs(GlyphPlacements& placements, const GlyphSetting& setting) {
  const auto joins = [](const GlyphPlacement& at) { return isContextual(at.glyph->GetCode()); };
  for (auto end = placements.begin(); end != placements.end();) {
    const auto start = std::find_if(end, placements.end(), joins);
    end = std::find_if_not(start, placements.end(), joins);
    if (end - start > 1) straighten({start, end}, setting);
  }
}

CurveVerdict TooKinkyOrWindy(const GlyphPlacements& placements, double maxCurveAngle,
                             double maxCurveAngleRange) {
  if (placements.empty()) return {true, true};
  // Headings count from the first glyph, whose 0 is part of the range: turns of 30 and then -30
  // span 30, while 30 and 30 again span 60.
  double heading = 0, highest = 0, lowest = 0;
  for (size_t i = 1; i < placements.size(); ++i) {
    const Vec2d before = noZ(placements[i - 1].direction), now = noZ(placements[i].direction);
    const double turn = toDegrees(std::atan2(cross(before, now), dot(before, now)));
    if (std::abs(turn) > maxCurveAngle) return {.tooKinky = true};
    heading += turn;
    highest = std::max(highest, heading);
    lowest = std::min(lowest, heading);
    if (highest - lowest > maxCurveAngleRange) return {.tooWindy = true};
  }
  return {};
}

std::vector<std::u32string_view> LineBreak(std::u32string_view text, size_t maxLength) {
  // The length sets the number of breaks and is no hard limit: 30 characters at 14 give two
  // breaks, aimed at 10 and 20.
  const size_t breaks = text.find(U' ') == text.npos ? 0 : text.size() / maxLength;
  std::vector<std::u32string_view> lines;
  size_t start = 0;
  for (size_t i = 1; i <= breaks; ++i) {
    const size_t space = nearestSpace(text, i * (text.size() / (breaks + 1)));
    // Two targets can find the same space, which the line before has already used up.
    if (space < start) continue;
    lines.push_back(text.substr(start, space - start));
    start = space + 1;
  }
  // The rest is added even when it is empty, so there is at least one line, which BuildPointLabel
  // needs when it subtracts one from their number.
  lines.push_back(text.substr(start));
  return lines;
}
