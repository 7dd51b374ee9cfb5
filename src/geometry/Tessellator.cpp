/*
 * Splits polygon rings into triangles with the GLU tessellator, after a sweep of its own has
 * refused input with too many crossings. polygonToTriangles registers the callbacks and feeds in
 * the rings; GLU hands vertices back as pointers, which the callbacks copy into the context that
 * was passed along as polygon data. Because GLU holds those pointers until the polygon ends, the
 * rings, the context and the points made at crossings must stay in place until then.
 */
#include "geometry/Tessellator.h"

#include <GL/glu.h>

#include <algorithm>
#include <cmath>
#include <forward_list>
#include <vector>

#include "foundation/log/TopicLog.h"

namespace Qz::math {
namespace {

const Foundation::Topic tessellatorTopic("QzMapTriangulater");

struct TessellationContext {
  // Stays null when GLU begins no primitive, and null is then the result.
  std::shared_ptr<Polyline> triangles;
  std::forward_list<Point3d> combinedVertices;  // where rings cross
};

TessellationContext& contextAt(void* data) { return *static_cast<TessellationContext*>(data); }

// The tessellator makes a point of each crossing, and cannot be stopped: a few thousand points that
// cross each other everywhere would hold it for minutes.
constexpr size_t fewPoints = 200, mostCrossings = 4000;

// The sweep relies on an order of all points.
bool isFinite(const Point3d& point) { return std::isfinite(point.x() + point.y() + point.z()); }

// The ends are ordered by x for the sweep; the y range allows a quick rejection.
struct Side {
  Side(const Point3d& a, const Point3d& b)
      : left(a.x() < b.x() ? a : b), right(a.x() < b.x() ? b : a), y(std::minmax(a.y(), b.y())) {}

  Point3d left, right;
  std::pair<double, double> y;
};

bool isCrossing(const Side& a, const Side& b) {
  if (a.y.second < b.y.first || b.y.second < a.y.first) return false;
  const auto liesAcross = [](const Side& side, const Side& line) {
    const auto along = line.right - line.left;
    // Opposite signs put the ends strictly on either side of the line: for (0, 2)-(2, 0) against
    // (0, 0)-(2, 2) the factors are 4 and -4. Neighbours in a ring share an end, which gives 0 and
    // does not count.
    return cross(along, side.left - line.left).z() * cross(along, side.right - line.left).z() < 0;
  };
  return liesAcross(a, b) && liesAcross(b, a);
}

// Sweeps from left to right, as the tessellator will do.
bool crossesTooOften(const std::deque<Polyline>& rings) {
  std::vector<Side> sides;
  for (const Polyline& ring : rings) {
    // Beginning at the last point includes the closing side. For an empty ring the loop does not
    // run, so the null is not read.
    const Point3d* from = ring.empty() ? nullptr : &ring.back();
    for (const Point3d& to : ring) {
      if (isFinite(*from) && isFinite(to)) sides.emplace_back(*from, to);
      from = &to;
    }
  }
  if (sides.size() <= fewPoints) return false;
  std::ranges::sort(sides, {}, [](const Side& side) { return side.left.x(); });
  size_t crossings = 0;
  std::vector<const Side*> open;
  for (const Side& side : sides) {
    // A side that ends left of this one can meet neither it nor a later one.
    std::erase_if(open, [&](const Side* other) { return other->right.x() < side.left.x(); });
    for (const Side* other : open) crossings += isCrossing(side, *other);
    if (crossings > mostCrossings) return true;
    open.push_back(&side);
  }
  return false;
}

void tessBeginCallback(GLenum, void* data) {
  contextAt(data).triangles = std::make_shared<Polyline>();
}

void tessVertexCallback(void* vertex, void* data) {
  contextAt(data).triangles->push_back(*static_cast<const Point3d*>(vertex));
}

// GLU keeps the pointer it gets here, and a forward_list does not move its elements as it grows.
void tessCombineCallback(GLdouble location[3], void* [4], GLfloat[4], void** vertex, void* data) {
  *vertex = &contextAt(data).combinedVertices.emplace_front(location[0], location[1], location[2]);
}

void tessErrorCallback(GLenum code, void*) {
  QZ_LOG(tessellatorTopic, Error) << "Polygon Tesselation error: " << gluErrorString(code);
}

// Whoever asks for edge flags gets separate triangles, no fans or strips.
void tessEdgeFlagCallback(GLboolean) {}

template <class Function>
void setCallback(GLUtesselator* tessellator, GLenum which, Function* function) {
  // The cast hides the signature, so the function must have the one that GLU defines for this kind
  // of callback.
  gluTessCallback(tessellator, which, reinterpret_cast<void (*)()>(function));
}

void addRing(GLUtesselator* tessellator, const Polyline& ring) {
  gluTessBeginContour(tessellator);
  for (const Point3d& point : ring) {
    if (!isFinite(point)) continue;
    Point3d* vertex = const_cast<Point3d*>(&point);  // only read
    // GLU works with the coordinates; the pointer is what tessVertexCallback gets back.
    gluTessVertex(tessellator, vertex->data(), vertex);
  }
  gluTessEndContour(tessellator);
}

}  // namespace

std::shared_ptr<Polyline> polygonToTriangles(const std::deque<Polyline>& rings) {
  if (crossesTooOften(rings)) {
    QZ_LOG(tessellatorTopic, Error) << "Polygon Tesselation error: too many crossings";
    return nullptr;
  }
  const std::unique_ptr<GLUtesselator, void (*)(GLUtesselator*)> owner(gluNewTess(), gluDeleteTess);
  GLUtesselator* tessellator = owner.get();
  if (!tessellator) return nullptr;
  setCallback(tessellator, GLU_TESS_BEGIN_DATA, tessBeginCallback);
  setCallback(tessellator, GLU_TESS_VERTEX_DATA, tessVertexCallback);
  setCallback(tessellator, GLU_TESS_ERROR_DATA, tessErrorCallback);
  setCallback(tessellator, GLU_TESS_COMBINE_DATA, tessCombineCallback);
  setCallback(tessellator, GLU_TESS_EDGE_FLAG, tessEdgeFlagCallback);
  // Where two rings overlap in the same direction the winding is 2 and the area is filled; inside
  // a hole that runs against its ring it is 0.
  gluTessProperty(tessellator, GLU_TESS_WINDING_RULE, GLU_TESS_WINDING_NONZERO);
  gluTessNormal(tessellator, 0, 0, 1);

  TessellationContext context;
  gluTessBeginPolygon(tessellator, &context);
  for (const Polyline& ring : rings) addRing(tessellator, ring);
  gluTessEndPolygon(tessellator);
  return context.triangles;
}

}  // namespace Qz::math
