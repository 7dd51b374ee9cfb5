#pragma once

#include <deque>
#include <iosfwd>
#include <memory>
#include <string>
#include <vector>

#include "renderer/text/QzMapGlyph.h"

// The glyphs of a text, in its order. A null string counts as an empty one, and null glyphs are
// skipped. Spacing follows every glyph, and is in pixels at the size that the glyph was measured
// at.
using QzMapGlyphString = std::deque<QzMapGlyphPtr>;
using QzMapGlyphStringPtr = std::shared_ptr<QzMapGlyphString>;

bool QzMapGlyphStringIsLoaded(const QzMapGlyphStringPtr& glyphs);
double QzMapGlyphStringGetWidth(const QzMapGlyphStringPtr& glyphs, uint32_t size, double spacing);
// Of the glyphs as a column.
double QzMapGlyphStringGetHeight(const QzMapGlyphStringPtr& glyphs, uint32_t size, double spacing);
// One for each glyph that is followed by another.
std::vector<float> QzMapGlyphStringGetKernings(const QzMapGlyphStringPtr& glyphs, uint32_t size);
float QzMapGlyphStringGetTotalKerning(const QzMapGlyphStringPtr& glyphs, uint32_t size);

// Only the codes up to 127.
std::string QzMapGetString(const QzMapGlyphStringPtr& glyphs);
// Spells out what cannot be printed.
std::ostream& operator<<(std::ostream& stream, const QzMapGlyphStringPtr& glyphs);
