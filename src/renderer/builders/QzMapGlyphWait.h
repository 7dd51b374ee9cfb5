#pragma once

#include <vector>

#include "renderer/text/QzMapGlyphString.h"

// The glyphs that a package waits for. Each is forgotten once it is seen loaded, so asking in every
// frame costs one look.
class QzMapGlyphWait {
 public:
  // The string may be null.
  void Add(const QzMapGlyphStringPtr& glyphs) {
    if (!glyphs) return;
    for (const QzMapGlyphPtr& glyph : *glyphs) {
      if (glyph && !glyph->IsLoaded()) missing_.push_back(glyph);
    }
  }

  bool IsOver() {
    while (!missing_.empty() && missing_.back()->IsLoaded()) missing_.pop_back();
    return missing_.empty();
  }

 private:
  std::vector<QzMapGlyphPtr> missing_;
};
