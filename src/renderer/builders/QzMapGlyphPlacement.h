#pragma once

#include <string_view>
#include <vector>

#include "geometry/Polyline.h"
#include "renderer/text/QzMapGlyphString.h"

// Where the glyphs of a flat label stand. Any thread may call all this.

// Right and left set the glyphs side by side, up and down stack them. Right and down read in the
// order of the path's points.
enum eSplineLabelDirection : int32_t {
  eSplineLabelUp,
  eSplineLabelRight,
  eSplineLabelDown,
  eSplineLabelLeft,
};

constexpr bool Horizontal(eSplineLabelDirection direction) {
  return direction == eSplineLabelRight || direction == eSplineLabelLeft;
}
constexpr float AlongAgainst(eSplineLabelDirection direction) {
  return direction == eSplineLabelRight || direction == eSplineLabelDown ? 1 : -1;
}

struct GlyphPlacement {
  const QzMapGlyph* glyph;
  Qz::math::Point3d anchor;   // of its pen
  Qz::math::Vec3d direction;  // of reading; of length 1
};
using GlyphPlacements = std::vector<GlyphPlacement>;

struct GlyphSetting {
  // In the path's units, without spacing.
  double AdvanceOf(const QzMapGlyph& glyph) const;

  uint32_t size;
  float scale;  // the path's units in a pixel
  eSplineLabelDirection direction;
  double spacing;
};

// From the path's middle outwards, each glyph on a chord as long as its advance; beyond its ends
// the path goes straight on. Nothing, and a warning, for a path without length.
GlyphPlacements PlaceGlyphs(const QzMapGlyphStringPtr& glyphs, const Qz::math::Polyline& points,
                            const GlyphSetting& setting);

// Arabic letters in their joined forms must touch: sets each run of them on a straight line,
// without spacing.
void ReshapingForContextualGlyphs(GlyphPlacements& placements, const GlyphSetting& setting);

// The first limit that a label breaks, in degrees: that from glyph to glyph, or that between any
// two. One without glyphs breaks both.
struct CurveVerdict {
  bool tooKinky = false;
  bool tooWindy = false;
};
CurveVerdict TooKinkyOrWindy(const GlyphPlacements& placements, double maxCurveAngle,
                             double maxCurveAngleRange);

// Lines of about equal length, broken at spaces, which are dropped. They point into the text.
std::vector<std::u32string_view> LineBreak(std::u32string_view text, size_t maxLength);
