#pragma once

#include <deque>
#include <memory>

#include "geometry/Polyline.h"
#include "geometry/StripVertex.h"

// Polylines as triangle strips of constant width with mitred joints. `width` is the half-width. A
// result is never null and is one strip: its pieces are joined by triangles without area, so
// results may be appended to each other too. Repeated points do no harm. Any thread may call these.
namespace Qz::math {

template <class V>
using StripPtr = std::shared_ptr<std::deque<V>>;

// With square caps, and cut into pieces wherever the edge turns by more than maxTurnDegrees. u runs
// from 0 to 0.5 over a start cap and on to 1 over an end cap; v is 1 on the right side.
StripPtr<TexturedPoint> edgeToTriStrip(const Polyline& edge, double width, double maxTurnDegrees);
StripPtr<VertexWithOffsetDatum> edgeToTriStripWithVectorOffset(const Polyline& edge, double width,
                                                               double maxTurnDegrees);
StripPtr<VertexWithOffsetAndShiftDatum> edgeToTriStripWithVectorOffsetAndShift(
    const Polyline& edge, double width, double maxTurnDegrees);

// With flat ends and a texture that repeats along the line in its own proportions, times the
// stretch; v is 0 on the right side. The second has offsets of length 1 whatever the width.
StripPtr<TexturedPoint> edgeToTriStripWithTexture(const Polyline& edge, double width,
                                                  double maxTurnDegrees, double textureWidth,
                                                  double textureHeight, double stretchFactor);
StripPtr<VertexWithOffsetDatum> edgeToTriStripWithTextureAndVectorOffset(
    const Polyline& edge, double width, double maxTurnDegrees, double textureWidth,
    double textureHeight, double stretchFactor);

// Straight dashes and gaps whose lengths are factors of the width, with u and v of the capped
// strips exchanged. maxTurnDegrees plays no part.
StripPtr<TexturedPoint> edgeToDashed(const Polyline& edge, double width, double maxTurnDegrees,
                                     double onLengthFactor, double offLengthFactor);
StripPtr<VertexWithOffsetDatum> edgeToDashedWithVectorOffset(const Polyline& edge, double width,
                                                             double maxTurnDegrees,
                                                             double onLengthFactor,
                                                             double offLengthFactor);

// The unbroken strip that lies under a dashed one of the half-width dashWidth.
StripPtr<TexturedPoint> edgeToUnDashed(const Polyline& edge, double dashWidth, double width,
                                       double maxTurnDegrees, double onLengthFactor,
                                       double offLengthFactor);
StripPtr<VertexWithOffsetDatum> edgeToUnDashedWithVectorOffset(const Polyline& edge,
                                                               double dashWidth, double width,
                                                               double maxTurnDegrees,
                                                               double onLengthFactor,
                                                               double offLengthFactor);

}  // namespace Qz::math
