/*
 * Fixes at compile time which vertex and segment types belong to each builder, and carries
 * finished geometry over to the drawing side. A builder fills a QzMapGeometry, whose segments
 * refer to its vertices by index. Release then moves both together into a QzMapRenderData, which
 * wraps the vertices in a buffer object.
 */
#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "renderer/buffers/QzMapVBO.h"
#include "renderer/packages/QzMapSegments.h"

// Declarations are enough, because the builders serve here only as template arguments that select
// a specialization.
class QzMap3DModelBuilder;
class QzMapArrowBuilder;
class QzMapBillboardIconBuilder;
class QzMapBillboardLabelBuilder;
class QzMapFlatLabelBuilder;
class QzMapGroupIconBuilder;
class QzMapLandmarkBuilder;
class QzMapOffsetEdgeBuilder;
class QzMapPolygonBuilder;
class QzMapRasterTileBuilder;
// These two only name the further outputs of the offset edge builder.
class QzMapOffsetEdgeTrafficBuilder;
class QzMapOffsetPatternedEdgeBuilder;

// Holds no data. The specializations below inherit its two aliases and so need no body of their
// own.
template <class VertexType, class SegmentsType>
struct QzMapOutput {
  using Vertex = VertexType;
  using Segments = SegmentsType;
};

// What each builder makes.
template <class Builder>
struct QzMapOutputOf;
// The general template has no definition, so a builder without a specialization fails to compile
// instead of getting some default.
template <>
struct QzMapOutputOf<QzMapPolygonBuilder>
    : QzMapOutput<Qz::math::VertexP3, std::vector<QzMapPolygonGroup>> {};
template <>
struct QzMapOutputOf<QzMapOffsetEdgeBuilder>
    : QzMapOutput<Qz::math::VertexTP2O, QzMapEdgeSegments> {};
// One buffer holds vertices of one type, so each further vertex format of the offset edges needs
// an output of its own.
template <>
struct QzMapOutputOf<QzMapOffsetPatternedEdgeBuilder>
    : QzMapOutput<Qz::math::VertexFloatTP2O, QzMapEdgeSegments> {};
template <>
struct QzMapOutputOf<QzMapOffsetEdgeTrafficBuilder>
    : QzMapOutput<Qz::math::VertexTP2OS, QzMapTrafficSegments> {};
// The segments need not be a container: this struct holds two lists of ranges, arrows and label
// lines, over the same buffer.
template <>
struct QzMapOutputOf<QzMapArrowBuilder> : QzMapOutput<Qz::math::VertexCTP3, QzMapArrowSegments> {};
template <>
struct QzMapOutputOf<QzMapRasterTileBuilder>
    : QzMapOutput<Qz::math::VertexTP3, std::vector<QzMapRasterSegment>> {};
template <>
struct QzMapOutputOf<QzMapLandmarkBuilder>
    : QzMapOutput<Qz::math::VertexTP3, std::vector<QzMapLandmarkSegment>> {};
// These segments name no range, so the texture and the cull object stand for the buffer as a
// whole.
template <>
struct QzMapOutputOf<QzMap3DModelBuilder> : QzMapOutput<Qz::math::VertexTP3, QzMapModelSegments> {};
template <>
struct QzMapOutputOf<QzMapFlatLabelBuilder>
    : QzMapOutput<Qz::math::VertexTP3, std::vector<QzMapFlatLabelSegment>> {};
template <>
struct QzMapOutputOf<QzMapBillboardLabelBuilder>
    : QzMapOutput<Qz::math::VertexTP3,
                  QzMapBillboardSegments<QzMapNamedImageSegment, QzMapTextSegment>> {};
// The icon ranges carry no name here, because each text segment holds its image itself.
template <>
struct QzMapOutputOf<QzMapBillboardIconBuilder>
    : QzMapOutput<Qz::math::VertexTP3,
                  QzMapBillboardSegments<QzMapVertexRange, QzMapIconTextSegment>> {};
template <>
struct QzMapOutputOf<QzMapGroupIconBuilder>
    : QzMapOutput<Qz::math::VertexTP3,
                  QzMapBillboardSegments<QzMapNamedImageSegment, QzMapGroupIconTextSegment>> {};

// What a delivered package leaves behind: one vertex buffer, which is uploaded at its first draw,
// and the ranges in it. Both always exist, and either may be empty. For the drawing thread.
template <class Builder>
class QzMapRenderData {
 public:
  using Vertex = typename QzMapOutputOf<Builder>::Vertex;
  using Vertices = std::vector<Vertex>;
  using Segments = typename QzMapOutputOf<Builder>::Segments;

  // Segments and vertices come by value and are moved on, so a caller that moves them in hands
  // over its storage without a copy.
  QzMapRenderData(Qz::Graphics::RenderInterfacePtr renderInterface, Segments segments,
                  Vertices vertices)
      : m_segments(std::move(segments)),
        m_vbo(std::make_shared<QzMapVBO<Vertex>>(
            std::move(renderInterface), std::make_shared<Vertices>(std::move(vertices)))) {}

  const Segments& GetSegments() const { return m_segments; }
  // The segments may still be changed after the delivery, for instance to fill in a texture that
  // comes later.
  Segments& GetSegments() { return m_segments; }
  const QzMapVBOPtr<Vertex>& GetVBO() const { return m_vbo; }
  uint32_t VertexCount() const { return m_vbo->Count(); }

 private:
  Segments m_segments;
  // The pointer is const, so the segments' ranges refer to the same buffer for the whole life of
  // this object.
  const QzMapVBOPtr<Vertex> m_vbo;
};

template <class Builder>
using QzMapRenderDataPtr = std::shared_ptr<QzMapRenderData<Builder>>;

// Render data in the making, on any one thread.
template <class Builder>
struct QzMapGeometry {
  // Ranges count in 32 bits, so the vertices must stay below 2^32. With 12 vertices, Since(8)
  // gives first 8 and count 4.
  uint32_t Count() const { return uint32_t(vertices.size()); }
  // The vertices added since the count was this.
  QzMapVertexRange Since(uint32_t first) const { return {first, Count() - first}; }
  // Leaves it empty.
  QzMapRenderDataPtr<Builder> Release(Qz::Graphics::RenderInterfacePtr renderInterface) {
    // The exchange leaves fresh, empty members, so the next ranges start at 0 again. A plain move
    // would not promise that for every segment type.
    return std::make_shared<QzMapRenderData<Builder>>(
        std::move(renderInterface), std::exchange(segments, {}), std::exchange(vertices, {}));
  }

  typename QzMapRenderData<Builder>::Segments segments;
  typename QzMapRenderData<Builder>::Vertices vertices;
};
