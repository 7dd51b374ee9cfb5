#pragma once

#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "renderer/culling/QzMapCullView.h"
#include "renderer/culling/QzMapGroupIcon.h"

class QzMapGlyphServer;
class QzMapGroupIconBuilder;
template <class Builder>
class QzMapRenderData;

// The icons that each stand for several of a family which would overlap. An icon is in one group at
// most. For the drawing thread.
class QzMapGroupIcons {
 public:
  using RenderData = std::shared_ptr<QzMapRenderData<QzMapGroupIconBuilder>>;
  // Null for an object that is not on the map: a tile in the cache keeps those alive that have
  // left.
  using FindOnMap = std::function<QzMapCullObjectPresentation*(const QzMapCullObject&)>;

  // The view outlives it. Without a glyph server the icons have no text.
  QzMapGroupIcons(const QzMapCullView& view, std::shared_ptr<QzMapGlyphServer> glyphs,
                  FindOnMap findOnMap)
      : view_(view), glyphs_(std::move(glyphs)), findOnMap_(std::move(findOnMap)) {}

  // Gathers two that touch, and answers whether the first may still appear.
  bool Gather(const QzMapCullObjectPtr& object, QzMapCullObjectPresentation& rival);
  // An icon leaves its group once it has room beside the others, and when the group is out of view.
  bool Keep(const QzMapCullObjectPresentation& icon);
  // Those of a group that are still on the map.
  QzMapCullObjects MembersOf(const QzMapCullObject& group) const;

  // What Gather has ordered since the last call.
  std::vector<QzMapGroupIcon> TakeOrders() { return std::exchange(orders_, {}); }
  void Add(RenderData data, std::vector<QzMapPresentationPtr> icons);
  std::vector<RenderData> GetRenderData() const;
  // Gives up those that stand for no more than one icon, which are to leave the map.
  QzMapCullObjects Prune();
  void Clear();

 private:
  struct Batch {
    RenderData data;
    std::vector<QzMapPresentationPtr> icons;
  };

  void Order(const QzMapCullObjectPtr& first, const QzMapCullObjectPtr& second);
  // Null for an icon that stands for itself.
  QzMapPresentationPtr FindGroupOf(const QzMapCullObjectPtr& icon) const;

  const QzMapCullView& view_;
  const std::shared_ptr<QzMapGlyphServer> glyphs_;
  const FindOnMap findOnMap_;
  std::vector<QzMapGroupIcon> orders_;
  std::vector<Batch> batches_;
};
