/*
 * Turns ordered groups into image quads and haloed text, and hands them to the cull system with
 * one cull object per group. Both Count and Deliver go through Build, which waits for the glyphs
 * and then builds every group once, so Deliver can follow Count without building twice. Groups
 * with the same icon name share one quad, while each group has its own text entry and
 * presentation.
 */
#include "renderer/builders/QzMapGroupIconBuilder.h"

#include "foundation/log/TopicLog.h"
#include "renderer/builders/QzMapBillboardQuads.h"
#include "renderer/culling/QzMapCullObjectKinds.h"
#include "renderer/culling/QzMapCullSystem.h"
#include "renderer/styles/QzMapGroupIconParams.h"

using namespace Qz::math;

namespace {

const Qz::Foundation::Topic topic("QzMapGroupIconBuilder");

constexpr float transitionSeconds = 0.5;

QzMapTextLayout layoutOf(const QzMapGroupIconParams& style) {
  QzMapTextLayout layout{.size = QzMapTruncate<uint32_t>(*style.renderSize),
                         .spacing = *style.textOverallSpace,
                         .x = float(*style.textX),
                         .y = float(*style.textY)};
  // An alignment other than "center" or "right" leaves the layout's default in place.
  if (*style.textAlignment == "center") layout.alignment = QzMapTextLayout::Center;
  if (*style.textAlignment == "right") layout.alignment = QzMapTextLayout::Right;
  return layout;
}

QzMapCullObjectPtr makeCullObject(const QzMapGroupIcon& group) {
  const QzMapGroupIconParams& style = *group.params;
  auto object = std::make_shared<QzMapSpriteAnnotationCullObject>(
      group.position, float(*style.priority), *style.immunityGroup);
  object->SetAlwaysShow(*style.alwaysVisible);
  object->SetTransitionDuration(transitionSeconds);
  object->SetTransitionType(style.animationType);
  object->SetPickable(group.pickable);
  object->SetCheckSum(QzMapCRC(*style.text));
  object->SetIsGroupOf(group.params);
  for (const QzMapCullObjectPtr& member : group.members) object->AddMember(member);
  return object;
}

}  // namespace

QzMapGroupIconBuilder::QzMapGroupIconBuilder(
    std::weak_ptr<Qz::Graphics::RenderInterface> renderInterface,
    std::weak_ptr<QzMapCullSystem> cullSystem, std::vector<QzMapGroupIcon> groupIcons)
    : m_renderInterface(std::move(renderInterface)),
      m_cullSystem(std::move(cullSystem)),
      m_groupIcons(std::move(groupIcons)) {
  // Reads the member, as the parameter has been moved from.
  for (const QzMapGroupIcon& group : m_groupIcons) m_glyphWait.Add(group.glyphs);
}

bool QzMapGroupIconBuilder::Deliver() {
  const auto cullSystem = m_cullSystem.lock();
  const auto device = m_renderInterface.lock();
  // True ends the package: with either gone there is nobody to deliver to, so nothing is built.
  if (!cullSystem || !device) return true;
  if (!Build()) return false;
  std::vector<QzMapPresentationPtr> presentations;
  // One presentation for each text, in the same order.
  for (const auto& text : m_geometry.segments.texts) presentations.push_back(text.presentation);
  cullSystem->AddGroupIconRenderData(m_geometry.Release(device), std::move(presentations));
  return true;
}

bool QzMapGroupIconBuilder::Build() {
  if (!m_glyphWait.IsOver()) return false;
  // The exchange empties m_groupIcons, so a later call finds no groups and just returns true.
  for (const QzMapGroupIcon& group : std::exchange(m_groupIcons, {})) BuildGroup(group);
  return true;
}

void QzMapGroupIconBuilder::BuildGroup(const QzMapGroupIcon& group) {
  const QzMapGroupIconParams& style = *group.params;
  QZ_LOG(topic, Info) << "group icon_name: " << *style.iconName << "\ntext: \"" << *style.text
                      << "\"\n";
  auto& [segments, vertices] = m_geometry;
  const QzMapCullObjectPtr object = makeCullObject(group);
  const int32_t quad = FindQuad(style);
  if (quad >= 0) object->AddRect(QzMapFindBoundingRect(vertices, segments.icons[quad]));
  const QzMapTextInstruction text =
      QzMapAddHaloedText(vertices, group.glyphs, layoutOf(style), QzMapColor(*style.textColor),
                         QzMapColor(*style.outlineColor));
  if (text.text.count != 0) object->AddRect(QzMapFindBoundingRect(vertices, text.text));
  // Added even without image or text, so that each group keeps its cull object and presentation.
  segments.texts.push_back(
      {{group.glyphs, text, quad, object}, std::make_shared<QzMapCullObjectPresentation>(object)});
}

// -1 for a style without an image.
int32_t QzMapGroupIconBuilder::FindQuad(const QzMapGroupIconParams& style) {
  const std::string name = *style.iconName;
  if (name.empty()) return -1;
  auto& icons = m_geometry.segments.icons;
  // The index is the place that push_back fills below: with two icons so far, a new name gets 2. A
  // known name returns its old index, and the place and texture of the first style with that name
  // stay.
  const auto [entry, isNew] = m_quadsByName.try_emplace(name, int32_t(icons.size()));
  if (isNew) {
    // The anchor is the origin: iconX 16, iconY 16 and a size of 32 by 32 give a quad from (-16,
    // -16) to (16, 16).
    const Point2f corner(-*style.iconX, -*style.iconY);
    const QzMapRectangle place{corner, corner + Vec2f(*style.iconWidth, *style.iconHeight)};
    const QzMapRectangle texture{Point2f(*style.texCoordLeft, *style.texCoordBottom),
                                 Point2f(*style.texCoordRight, *style.texCoordTop)};
    icons.push_back({QzMapAddImageQuad(m_geometry.vertices, place, texture), name});
  }
  return entry->second;
}
