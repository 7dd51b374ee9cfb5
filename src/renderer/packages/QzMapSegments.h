#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "renderer/config/QzMapCRC.h"
#include "renderer/culling/QzMapCullBasedRenderInstructions.h"
#include "renderer/features/QzMapEdge.h"
#include "renderer/text/QzMapGlyphString.h"

// What the builders tell about their vertices: which range is drawn how. Edges and traffic are
// triangle strips, all else separate triangles. A segment's glyphs keep their atlas cells taken.

// The pass of an edge style that a range is drawn with.
enum eEdgeType : int32_t {
  eEdgeFill,
  eEdgeOutline,  // over the vertices of a fill or of a textured strip
  eEdgeDash,
  eEdgeDashBackground,
  eEdgeTextured,
  eEdgeTraffic,
};

struct QzMapEdgeSegment : QzMapVertexRange {
  std::string styleKey;
  eEdgeType type = eEdgeFill;
};
// By draw group.
using QzMapEdgeSegments = std::map<QzMapCRC, std::vector<QzMapEdgeSegment>>;

// All under the key "traffic".
using QzMapTrafficSegments = std::map<QzMapCRC, std::vector<TrafficSegment>>;

// Areas of one style that follow each other, a range for each; the ranges touch.
struct QzMapPolygonGroup {
  std::string styleKey;
  std::vector<QzMapVertexRange> polygons;
};

struct QzMapRasterSegment {
  uint32_t m_first = 0;
  uint32_t m_count = 0;
  uint32_t m_textureSize = 0;  // in bytes; 0 until the image has come
  // Null also when it came with an earlier package.
  std::shared_ptr<QzMapTexture> m_texture;
};

struct QzMapLandmarkSegment : QzMapVertexRange {
  Qz::math::Point3d position;  // global; the vertices are relative to it
  std::shared_ptr<QzMapTexture> texture;
};

struct QzMapModelSegments {
  std::shared_ptr<QzMapTexture> texture;
  QzMapCullObjectPtr cull_object;
};

struct QzMapArrowSegments {
  std::vector<QzMapVertexRange> arrows;
  std::vector<QzMapVertexRange> labelLines;
};

struct QzMapFlatLabelSegment : QzMapVertexRange {
  QzMapGlyphStringPtr glyphs;
  QzMapColor textColor;
  QzMapColor outlineColor;
  QzMapCullObjectPtr cullObject;
};

// The images of labels or icons that face the viewer, and an entry for each label or icon.
template <class Image, class Text>
struct QzMapBillboardSegments {
  std::vector<Image> icons;
  std::vector<Text> texts;
};

struct QzMapNamedImageSegment : QzMapVertexRange {
  std::string iconName;
};

struct QzMapTextSegment {
  QzMapGlyphStringPtr glyphs;
  QzMapTextInstruction text;
  int32_t icon = -1;  // its index among the icons, if it has one
  QzMapCullObjectPtr cullObject;
};

// Its quad spans the unit square of the texture, which the image's rectangle narrows.
struct QzMapIconTextSegment : QzMapTextSegment {
  std::shared_ptr<QzMapIconImage> image;
};

struct QzMapGroupIconTextSegment : QzMapTextSegment {
  QzMapPresentationPtr presentation;
};
