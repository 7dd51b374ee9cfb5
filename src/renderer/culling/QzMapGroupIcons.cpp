/*
 * Replaces touching icons of one family by a single icon, in steps spread over time. Gather culls
 * the rival and may file an order; the orders are taken away to be built, and Add brings the
 * finished icons back as a batch with their render data. From then on Keep decides for a member
 * whether it stays hidden in its group, and Prune ends groups that have become too small.
 * Membership is held in the group icons' own cull objects, so FindGroupOf searches the batches for
 * it.
 */
#include "renderer/culling/QzMapGroupIcons.h"

#include <algorithm>

#include "renderer/styles/QzMapGroupIconParams.h"
#include "renderer/text/QzMapGlyphServer.h"
#include "renderer/text/QzUnicode.h"

using Presentation = QzMapCullObjectPresentation;

bool QzMapGroupIcons::Gather(const QzMapCullObjectPtr& object, Presentation& rival) {
  const QzMapCullObjectPtr& other = rival.CullObjectModel();
  if (QzMapCullObject::SameSuperGroup(*object, *other)) {
    // A rival that is already culled brings no second order: once A has met B and culled it, C
    // meeting B orders nothing.
    if (!rival.IsCulled()) Order(object, other);
  } else if (QzMapCullObject::SameIsGroupOf(*object, *other)) {
    object->Consolidate(*other);
  } else if (!FindGroupOf(other)) {
    // A rival that a finished group already holds is not added, or it would be in two groups.
    object->AddMember(other);
  }
  rival.SetCulled(true);
  // Two plain icons therefore both give way here, and a group icon that gathers others goes on.
  return object->IsGroupOf() != nullptr;
}

void QzMapGroupIcons::Order(const QzMapCullObjectPtr& first, const QzMapCullObjectPtr& second) {
  const auto& family = first->GetSuperGroupParams();
  // The new icon takes the place of the first of the two, not the middle between them.
  QzMapGroupIcon icon{first->GetPositionDM5(),
                      family,
                      nullptr,
                      std::make_shared<QzMapPickableGroupIcon>(),
                      {first, second}};
  if (glyphs_)
    icon.glyphs = glyphs_->GetGlyphString(
        QzUTF8StringToUnicodeString(*family->text), *family->fontFace, family->FontStyle(),
        QzMapTruncate<uint32_t>(*family->fontSize), QzMapTruncate<uint32_t>(*family->fontHaloSize));
  orders_.push_back(std::move(icon));
}

void QzMapGroupIcons::Add(RenderData data, std::vector<QzMapPresentationPtr> icons) {
  // The batch starts empty and takes each icon only after its members are checked. FindGroupOf
  // would otherwise find the icon itself and strip it of all its members. If two icons of one
  // batch both list M, the earlier keeps it.
  batches_.push_back({std::move(data), {}});
  for (QzMapPresentationPtr& icon : icons) {
    // While it was built, others may have gathered its members.
    QzMapCullObject& group = *icon->CullObjectModel();
    for (const QzMapCullObjectPtr& member : group.Members())
      if (FindGroupOf(member)) group.RemoveMember(member);
    batches_.back().icons.push_back(std::move(icon));
  }
}

std::vector<QzMapGroupIcons::RenderData> QzMapGroupIcons::GetRenderData() const {
  std::vector<RenderData> all;
  for (const Batch& batch : batches_) all.push_back(batch.data);
  return all;
}

QzMapCullObjects QzMapGroupIcons::MembersOf(const QzMapCullObject& group) const {
  // The filter works on a copy. The group's own list keeps a member that has left the map, so it
  // counts again if it returns.
  QzMapCullObjects members = group.Members();
  std::erase_if(members, [this](const auto& member) { return !findOnMap_(*member); });
  return members;
}

QzMapPresentationPtr QzMapGroupIcons::FindGroupOf(const QzMapCullObjectPtr& icon) const {
  if (!icon->GetSuperGroupParams()) return nullptr;
  // Members are compared by pointer, so an equal icon from another object is not found.
  for (const Batch& batch : batches_)
    for (const QzMapPresentationPtr& group : batch.icons)
      if (std::ranges::count(group->CullObjectModel()->Members(), icon)) return group;
  return nullptr;
}

bool QzMapGroupIcons::Keep(const Presentation& icon) {
  const QzMapCullObjectPtr& object = icon.CullObjectModel();
  const QzMapPresentationPtr group = FindGroupOf(object);
  if (!group) return false;
  const auto touches = [&](const QzMapCullObjectPtr& member) {
    if (member == object) return false;
    // MembersOf has dropped those for which the lookup gives null, so the result can be
    // dereferenced.
    Presentation& other = *findOnMap_(*member);
    other.Rebuild(view_.Camera());
    return Presentation::collide2D(icon, other);
  };
  // The group and the other members are rebuilt for the current camera before they are tested. The
  // icon itself is not, so the caller must pass it up to date.
  group->Rebuild(view_.Camera());
  if (view_.OnScreen(*group) && std::ranges::any_of(MembersOf(*group->CullObjectModel()), touches))
    return true;
  group->CullObjectModel()->RemoveMember(object);
  return false;
}

QzMapCullObjects QzMapGroupIcons::Prune() {
  QzMapCullObjects ended;
  for (Batch& batch : batches_)
    std::erase_if(batch.icons, [&](const QzMapPresentationPtr& icon) {
      const QzMapCullObjectPtr& group = icon->CullObjectModel();
      // Members off the map don't count: a group of A and B ends when B has left, though its list
      // still has two.
      if (MembersOf(*group).size() > 1) return false;
      // Others of its batch may still be drawn, and nothing would fade this one out.
      group->SetEnabled(false);
      ended.push_back(group);
      return true;
    });
  // The render data is shared by a batch, so it is released only with the last icon in it.
  std::erase_if(batches_, [](const Batch& batch) { return batch.icons.empty(); });
  return ended;
}

void QzMapGroupIcons::Clear() {
  orders_.clear();
  batches_.clear();
}
