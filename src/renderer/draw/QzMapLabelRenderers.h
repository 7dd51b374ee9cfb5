#pragma once

#include <span>

#include "renderer/culling/QzMapCullSystem.h"
#include "renderer/draw/QzMapDrawTools.h"

// The renderers of what the cull system shows. Each thing fades with its presentation, and a text's
// halo is drawn before its glyphs.

// The names that lie along roads: all halos under all glyphs.
class QzMapFlatLabelRenderer {
 public:
  using Instructions = std::span<const QzMapFlatLabelRenderInstruction>;

  QzMapFlatLabelRenderer(const QzMapDrawTools& tools, const QzMapConf& conf)
      : tools_(tools),
        showBoxes_(*conf.GetParam<bool>("debug.bounding_box.show_bounding_box_for_flat_feature")) {}

  void Render(Instructions instructions, const QzMapCamera& camera) const;

 private:
  void RenderText(Instructions instructions, const QzMapCamera& camera,
                  const QzMapTexturePtr& atlas, QzMapColor QzMapFlatLabelPiece::*color) const;
  void RenderBoxes(Instructions instructions, const QzMapCamera& camera) const;

  const QzMapDrawTools& tools_;
  const bool showBoxes_;
};

// The settings of one kind of picture that faces the eye and carries a text.
struct QzMapBillboardSettings {
  // The kind is "icon" or "label".
  QzMapBillboardSettings(const QzMapConf& conf, const std::string& kind);

  // Draws what follows so many steps nearer to the eye, if that is wanted.
  void Lift(Qz::Graphics::RenderInterface& device, int steps) const;

  QzMapParam<double> pictureAlphaTest, textAlphaTest;
  QzMapParam<bool> usePolygonOffset;
  QzMapParam<double> polygonOffsetDepth;
};

// Shields, places and incidents, each whole before the next. It waits for the glyphs' atlas.
struct QzMapBillboardIconRenderer {
  // On the flat map they hide nothing that is drawn later.
  void Render(std::span<const QzMapBillboardIconRenderInstruction> instructions,
              const QzMapCamera& camera, bool flatMode) const;

  QzMapDrawTools& tools;
  const QzMapBillboardSettings settings;
};

// Names on signs: all signs, then all texts. A text waits for its sign.
struct QzMapBillboardLabelRenderer {
  void Render(std::span<const QzMapBillboardLabelRenderInstruction> instructions,
              const QzMapCamera& camera) const;

  QzMapDrawTools& tools;
  const QzMapBillboardSettings settings;
};

// The icons that stand for several that had no room.
struct QzMapGroupIconRenderer {
  void Render(const QzMapCullSystem& cull, const QzMapCamera& camera) const;

  QzMapDrawTools& tools;
  const QzMapParam<double> alphaTest;
};

// For debugging: fills the room that each shown thing takes. A clear colour turns it off.
struct QzMapBoundingBoxRenderer {
  void Render(const QzMapCullSystem& cull) const;

  const QzMapDrawTools& tools;
  const QzMapColor color;
};
