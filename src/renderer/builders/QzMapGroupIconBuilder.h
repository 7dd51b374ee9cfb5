#pragma once

#include <map>
#include <string>
#include <vector>

#include "renderer/builders/QzMapGlyphWait.h"
#include "renderer/culling/QzMapGroupIcon.h"
#include "renderer/packages/QzMapRenderData.h"
#include "renderer/packages/QzMapRenderPackage.h"

class QzMapCullSystem;

// The icons that a cull system has ordered in place of colliding ones, in pixels around their
// anchors. It builds once all glyphs are loaded, and ends with the cull system or the device. For
// the drawing thread.
class QzMapGroupIconBuilder final : public QzMapRenderPackage {
 public:
  QzMapGroupIconBuilder(std::weak_ptr<Qz::Graphics::RenderInterface> renderInterface,
                        std::weak_ptr<QzMapCullSystem> cullSystem,
                        std::vector<QzMapGroupIcon> groupIcons);

  bool Deliver() override;
  uint32_t Count() override { return Build() ? m_geometry.Count() : 0; }

 private:
  bool Build();
  void BuildGroup(const QzMapGroupIcon& group);
  int32_t FindQuad(const QzMapGroupIconParams& style);

  const std::weak_ptr<Qz::Graphics::RenderInterface> m_renderInterface;
  const std::weak_ptr<QzMapCullSystem> m_cullSystem;
  std::vector<QzMapGroupIcon> m_groupIcons;  // empty once built
  QzMapGlyphWait m_glyphWait;
  std::map<std::string, int32_t> m_quadsByName;
  QzMapGeometry<QzMapGroupIconBuilder> m_geometry;
};
