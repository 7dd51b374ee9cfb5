/*
 * Turns a polyline into one triangle strip, with a right and a left border vertex on each
 * cross-section. The points first become a path of positions with directions, which is walked from
 * start to end while a StripWriter collects vertices in the form that the vertex type asks for.
 * Capped and textured strips share walkPieces, which cuts at sharp turns; dashed ones build their
 * own path from the dash ends and go through it by index. Where a piece starts or ends a vertex is
 * doubled, so that the triangles leading to the next piece have no area.
 */
#include "geometry/Strips.h"

#include <algorithm>
#include <vector>

#include "foundation/log/TopicLog.h"
#include "geometry/Angle.h"
#include "geometry/StripCap.h"

namespace Qz::math {
namespace {

const Foundation::Topic topic("QzMapTriangulater");

// A mitre reaches 1 / cos(turn / 2) half-widths: about 3.9 at 150 degrees, and without bound
// towards 180.
constexpr double sharpestDashTurnDegrees = 150;
// Below this, a cosine or a cross product of unit vectors is rounding.
constexpr double rounding = 1e-12;

// A point and the unit direction in which the line leaves it; at the last point, arrives.
struct DirectedPoint {
  Point3d point;
  Vec3d direction;
};
using Path = std::vector<DirectedPoint>;

// Without repeated points, but a line of equal points keeps two.
Path edgeToDirectedPoints(const Polyline& edge) {
  Path path;
  if (edge.size() < 2) return path;
  path.reserve(edge.size());
  path.push_back({edge.front(), {}});
  for (const Point3d& point : edge) {
    if (point == path.back().point) continue;
    // The new point takes the arriving direction for now. The next different point overwrites it
    // with the leaving one, so only the last point keeps it.
    const Vec3d direction = path.back().direction = normalize(point - path.back().point);
    path.push_back({point, direction});
  }
  // Callers use the front and the back as two ends, so a line of equal points gets two entries,
  // both with a zero direction.
  if (path.size() == 1) path.push_back(path.front());
  return path;
}

class TurnLimit {
 public:
  // A larger turn has a smaller cosine, so the limit is a lower bound for the dot product: at 60
  // degrees it is 0.5, and a right angle, with 0, exceeds it. The rounding lets a turn of exactly
  // the limit pass.
  explicit TurnLimit(double degrees) : cosine_(std::cos(toRadians(degrees)) - rounding) {}
  bool isExceeded(const Vec3d& in, const Vec3d& out) const { return dot(in, out) < cosine_; }

 private:
  double cosine_;
};

// From a joint to where the right border of the arriving segment meets the joint's bisector. A
// reversal has no such point, and keeps the arriving segment's width.
Vec3d mitre(const Vec3d& in, const Vec3d& out, double width) {
  const Vec2d normal = noZ(sideNormal(in));
  const Vec2d bisector = normal + noZ(sideNormal(out));
  // Going (1, 0) and then (0, 1), the normals (0, -1) and (1, 0) add up to (1, -1). Slant and
  // numerator are both 1, so a width of 2 gives (2, -2). The left border is at the negative.
  const double slant = cross(bisector, noZ(in));
  const Vec2d reach = slant > rounding ? bisector * (cross(normal, noZ(in)) / slant) : normal;
  return {reach.x() * width, reach.y() * width, 0};
}

// Keeps of each vertex what its kind V holds.
template <class V>
class StripWriter {
 public:
  void add(const Point3d& center, const Point2d& texCoord, const Vec3d& offset,
           [[maybe_unused]] const Vec3d& shift = {}) {
    if constexpr (std::is_same_v<V, TexturedPoint>) {
      strip_->emplace_back(center + offset, texCoord);
    } else if constexpr (std::is_same_v<V, VertexWithOffsetDatum>) {
      strip_->push_back({center, texCoord, offset});
    } else {
      strip_->push_back({center, texCoord, offset, shift});
    }
  }
  // Needs a vertex to be there already.
  void repeat() { strip_->push_back(strip_->back()); }

  // Right side first, with the outermost vertex twice.
  void addCap(const Point3d& point, const Vec3d& direction, double width,
              StripCap::eStripPosition where) {
    constexpr bool shifted = std::is_same_v<V, VertexWithOffsetAndShiftDatum>;
    std::conditional_t<shifted, TriStripWithOffsetAndShift, TriStripWithOffset> cap;
    GenerateEdgeCapTriStrip(cap, point, direction, width, where);
    // Swaps the corners of each cross-section, to match the order that the joints use. A cap
    // writes five vertices and a joint two, so a piece has an even number and the next one keeps
    // the same winding.
    for (const int i : {1, 0, 3, 2}) {
      if constexpr (shifted) {
        add(point, cap.texCoord[i], cap.offset[i], cap.shift[i]);
      } else {
        add(point, cap.texCoord[i], cap.offset[i]);
      }
      // Corner 1 is the first written of a start cap, corner 2 the last written of an end cap.
      if (i == (where == StripCap::eStripStart ? 1 : 2)) repeat();
    }
  }

  // Leaves the writer without a strip, so nothing may be added afterwards.
  StripPtr<V> take() { return std::move(strip_); }

 private:
  StripPtr<V> strip_ = std::make_shared<std::deque<V>>();
};

// Calls start(point, out), joint(point, in, out) and end(point, in) along each piece of an edge.
template <class Start, class Joint, class End>
void walkPieces(const Polyline& edge, double maxTurnDegrees, Start start, Joint joint, End end) {
  const Path path = edgeToDirectedPoints(edge);
  if (path.empty()) return;
  const TurnLimit limit(maxTurnDegrees);
  start(path.front().point, path.front().direction);
  for (size_t i = 1; i + 1 < path.size(); ++i) {
    const auto& [point, out] = path[i];
    const Vec3d& in = path[i - 1].direction;
    if (limit.isExceeded(in, out)) {
      // Both calls get the same point, each with its own direction, so two square ends overlap
      // here in place of a long mitre.
      end(point, in);
      start(point, out);
    } else {
      joint(point, in, out);
    }
  }
  end(path.back().point, path.back().direction);
}

template <class V>
StripPtr<V> cappedStrip(const Polyline& edge, double width, double maxTurnDegrees) {
  StripWriter<V> strip;
  const auto cap = [&](StripCap::eStripPosition where) {
    // The position is copied because it is a parameter of the outer lambda and gone when the inner
    // one runs. The strip and the width outlive the walk.
    return [&, where](const Point3d& p, const Vec3d& d) { strip.addCap(p, d, width, where); };
  };
  const auto joint = [&](const Point3d& point, const Vec3d& in, const Vec3d& out) {
    const Vec3d right = mitre(in, out, width);
    // All joints sit at u 0.5, where the start cap ends and the end cap begins, so the body of the
    // line shows the middle column of the texture.
    strip.add(point, {0.5, 1}, right, sideNormal(out));
    strip.add(point, {0.5, 0}, -right, sideNormal(out));
  };
  walkPieces(edge, maxTurnDegrees, cap(StripCap::eStripStart), joint, cap(StripCap::eStripEnd));
  return strip.take();
}

// The length of the line that one copy of the texture covers; 0 when there is none.
double repeatLength(double width, double textureWidth, double textureHeight, double stretchFactor) {
  if (textureWidth == 0 || textureHeight == 0 || stretchFactor == 0) {
    QZ_LOG(topic, Warning) << "The texture width or height or stretchFactor is 0\n";
    return 0;
  }
  // With width 2 the line is 4 across, so a texture of 32 by 8 at stretch 1 covers 2 * 2 * 4 = 16
  // along it.
  return 2 * width * (textureWidth / textureHeight) * stretchFactor;
}

template <class V>
StripPtr<V> texturedStrip(const Polyline& edge, double width, double maxTurnDegrees,
                          double repeatLength) {
  StripWriter<V> strip;
  // The result is then an empty strip, not null. The test must come before edge.front().
  if (repeatLength == 0 || edge.empty()) return strip.take();
  double u = 0;
  Point3d previous = edge.front();
  const auto addSection = [&](const Point3d& point, const Vec3d& right, bool first) {
    // A cut adds nothing, since one piece ends and the next starts at the same point. With a
    // repeat length of 16, points at distances 0, 8 and 24 get u 0, 0.5 and 1.5.
    u += magnitude(point - std::exchange(previous, point)) / repeatLength;
    strip.add(point, {u, 0}, right);
    if (first) strip.repeat();
    strip.add(point, {u, 1}, -right);
  };
  walkPieces(
      edge, maxTurnDegrees,
      [&](const Point3d& p, const Vec3d& out) { addSection(p, sideNormal(out) * width, true); },
      [&](const Point3d& p, const Vec3d& in, const Vec3d& out) {
        addSection(p, mitre(in, out, width), false);
      },
      [&](const Point3d& p, const Vec3d& in) {
        addSection(p, sideNormal(in) * width, false);
        strip.repeat();
      });
  return strip.take();
}

// Dashes and gaps must go on alternating, so a chord of no length stays and borrows a direction,
// and a sharp turn is taken in three joints.
Path dashPath(const Polyline& ends) {
  // Used for the first direction that is not zero, which chords of no length at the start borrow.
  // The loop goes over the ends themselves, repeats included.
  const Path distinct = edgeToDirectedPoints(ends);
  if (distinct.empty()) return {};
  const TurnLimit limit(sharpestDashTurnDegrees);
  Path path;
  Vec3d in = distinct.front().direction;
  for (size_t i = 0; i < ends.size(); ++i) {
    const bool leaves = i + 1 < ends.size() && ends[i + 1] != ends[i];
    const Vec3d out = leaves ? normalize(ends[i + 1] - ends[i]) : in;
    // Two extra points keep all later ends at their odd or even places. A reversal becomes two
    // right angles with a joint between them that does not turn.
    if (leaves && limit.isExceeded(in, out)) path.insert(path.end(), 2, {ends[i], sideNormal(in)});
    path.push_back({ends[i], out});
    in = out;
  }
  return path;
}

struct DashPattern {
  double scale;  // of the factors, and the reach of the caps
  // Lengths after multiplication by the scale: 3 and 1 at scale 2 give dashes of 6 and gaps of 2.
  double onFactor, offFactor;
  // When false, the gaps are filled and the strip runs through.
  bool showsGaps;
};

template <class V>
StripPtr<V> dashedStrip(const Polyline& edge, double width, const DashPattern& pattern) {
  StripWriter<V> strip;
  const Path path =
      dashPath(dash(edge, pattern.scale * pattern.onFactor, pattern.scale * pattern.offFactor));
  if (path.empty()) return strip.take();
  const auto addSection = [&](const Point3d& point, double v, const Vec3d& along,
                              const Vec3d& right, bool first) {
    strip.add(point, {1, v}, along + right);
    if (first) strip.repeat();
    strip.add(point, {0, v}, along - right);
  };

  const auto& [start, out] = path.front();
  // The cap goes from v 0, one scale before the start, to 0.5 at the start itself. The sections in
  // between stay at 0.5 until the last one reaches 1.
  addSection(start, 0, -out * pattern.scale, sideNormal(out) * width, true);
  addSection(start, 0.5, {}, sideNormal(out) * width, false);
  for (size_t i = 1; i + 1 < path.size(); ++i) {
    // Even places begin a dash and odd ones end it.
    const bool endsDash = i % 2 == 1;
    addSection(path[i].point, 0.5, {}, mitre(path[i - 1].direction, path[i].direction, width),
               pattern.showsGaps && !endsDash);
    // Together with the doubled first vertex of the next dash, this leaves only triangles without
    // area across the gap.
    if (pattern.showsGaps && endsDash) strip.repeat();
  }
  const auto& [end, in] = path.back();
  addSection(end, 0.5, {}, sideNormal(in) * width, false);
  addSection(end, 1, in * pattern.scale, sideNormal(in) * width, false);
  strip.repeat();
  return strip.take();
}

}  // namespace

StripPtr<TexturedPoint> edgeToTriStrip(const Polyline& edge, double width, double maxTurnDegrees) {
  return cappedStrip<TexturedPoint>(edge, width, maxTurnDegrees);
}

StripPtr<VertexWithOffsetDatum> edgeToTriStripWithVectorOffset(const Polyline& edge, double width,
                                                               double maxTurnDegrees) {
  return cappedStrip<VertexWithOffsetDatum>(edge, width, maxTurnDegrees);
}

StripPtr<VertexWithOffsetAndShiftDatum> edgeToTriStripWithVectorOffsetAndShift(
    const Polyline& edge, double width, double maxTurnDegrees) {
  return cappedStrip<VertexWithOffsetAndShiftDatum>(edge, width, maxTurnDegrees);
}

StripPtr<TexturedPoint> edgeToTriStripWithTexture(const Polyline& edge, double width,
                                                  double maxTurnDegrees, double textureWidth,
                                                  double textureHeight, double stretchFactor) {
  return texturedStrip<TexturedPoint>(
      edge, width, maxTurnDegrees, repeatLength(width, textureWidth, textureHeight, stretchFactor));
}

StripPtr<VertexWithOffsetDatum> edgeToTriStripWithTextureAndVectorOffset(
    const Polyline& edge, double width, double maxTurnDegrees, double textureWidth,
    double textureHeight, double stretchFactor) {
  // The offsets are built for width 1, but the repeat length still needs the real width.
  return texturedStrip<VertexWithOffsetDatum>(
      edge, 1, maxTurnDegrees, repeatLength(width, textureWidth, textureHeight, stretchFactor));
}

StripPtr<TexturedPoint> edgeToDashed(const Polyline& edge, double width, double,
                                     double onLengthFactor, double offLengthFactor) {
  return dashedStrip<TexturedPoint>(edge, width, {width, onLengthFactor, offLengthFactor, true});
}

StripPtr<VertexWithOffsetDatum> edgeToDashedWithVectorOffset(const Polyline& edge, double width,
                                                             double, double onLengthFactor,
                                                             double offLengthFactor) {
  return dashedStrip<VertexWithOffsetDatum>(edge, width,
                                            {width, onLengthFactor, offLengthFactor, true});
}

StripPtr<TexturedPoint> edgeToUnDashed(const Polyline& edge, double dashWidth, double width, double,
                                       double onLengthFactor, double offLengthFactor) {
  // With dashWidth as the scale, dash gets the same lengths as for the dashed strip and the caps
  // reach as far; width sets just the thickness.
  return dashedStrip<TexturedPoint>(edge, width,
                                    {dashWidth, onLengthFactor, offLengthFactor, false});
}

StripPtr<VertexWithOffsetDatum> edgeToUnDashedWithVectorOffset(const Polyline& edge,
                                                               double dashWidth, double width,
                                                               double, double onLengthFactor,
                                                               double offLengthFactor) {
  return dashedStrip<VertexWithOffsetDatum>(edge, width,
                                            {dashWidth, onLengthFactor, offLengthFactor, false});
}

}  // namespace Qz::math
