/*
 * Holds the state of one competitor for room on the screen, and the member list of a group icon.
 * The position is read and written under a mutex, since it may be moved while another thread asks
 * for it. Members are weak references: a dead one stays in the list until EmptyGroup sweeps it
 * out, which AddMember does first, while Members just skips it.
 */
#include "renderer/culling/QzMapCullObject.h"

#include <algorithm>
#include <cassert>

#include "foundation/log/TopicLog.h"
#include "renderer/styles/QzMapAnnotationParams.h"

namespace {

const Qz::Foundation::Topic topic("QzMapCullObject");

}  // namespace

QzMapCullObject::QzMapCullObject(const Point3d& position, Priority priority,
                                 std::string immunityGroup, QzMapParam<bool> showFlag)
    : position_(position),
      showFlag_(std::move(showFlag)),
      priority_(std::move(priority.record)),
      immunityGroup_(std::move(immunityGroup)) {
  // The priority methods dereference the record unchecked, so a null shared one must not get in.
  assert(priority_);
}

Qz::math::Point3d QzMapCullObject::GetPositionDM5() const {
  std::lock_guard lock(positionMutex_);
  return position_;
}

void QzMapCullObject::SetElevationDM5(double elevation) {
  std::lock_guard lock(positionMutex_);
  position_.z() = elevation;
}

// Replaces all three coordinates, so a height set before by SetElevationDM5 is lost unless the new
// position carries it.
void QzMapCullObject::SetPositionDM5(const Qz::math::DM5Position& position) {
  std::lock_guard lock(positionMutex_);
  position_ = position.Raw();
}

// A show flag without a value counts as true. Hiding plays no part here, so a hidden object still
// competes.
bool QzMapCullObject::IsEnabled() const {
  return showFlag_.ValueOr(true) && enabled_ && immunityEnabled_ &&
         !(rects_.empty() && boxes_.empty());
}

// Overwrites what the single setters stored for these fields; to deviate from a style, call them
// afterwards.
void QzMapCullObject::ApplyStyle(const QzMapAnnotationParams& style) {
  alwaysShow_ = style.AlwaysVisible();
  layer_ = style.GetAnnotationLayer();
  cullDistance_ = style.GetCullDistance();
  transitionSeconds_ = float(style.GetAnimationTime());
  transitionType_ = style.GetAnimationType();
}

void QzMapCullObject::SetPickable(QzMapPickablePtr pickable) {
  if (pickable) pickable_ = std::move(pickable);
}

void QzMapCullObject::SetAnnotationInfo(QzMapAnnotationId annotation,
                                        const std::shared_ptr<QzMapTexture>& texture) {
  annotation_ = annotation;
  texture_ = texture;
}

// To make a family member a group icon, clear its family with null first, or the assertion in
// SetIsGroupOf fails.
void QzMapCullObject::SetSuperGroupParams(GroupParams family) {
  family_ = std::move(family);
  assert(!family_ || !groupOf_);
}

void QzMapCullObject::SetIsGroupOf(GroupParams family) {
  groupOf_ = std::move(family);
  assert(!family_ || !groupOf_);
}

void QzMapCullObject::AddMember(const QzMapCullObjectPtr& member) {
  EmptyGroup();
  if (std::ranges::any_of(members_, [&](const auto& known) { return known.lock() == member; }))
    return;
  members_.push_back(member);
  QZ_LOG(topic, Info) << "QzMapCullObject " << this << ": member count up: " << members_.size()
                      << ": " << member.get();
}

void QzMapCullObject::RemoveMember(const QzMapCullObjectPtr& member) {
  std::erase_if(members_, [&](const auto& known) { return known.lock() == member; });
}

QzMapCullObjects QzMapCullObject::Members() const {
  QzMapCullObjects living;
  for (const auto& member : members_)
    if (auto object = member.lock()) living.push_back(std::move(object));
  return living;
}

void QzMapCullObject::Consolidate(QzMapCullObject& other) {
  // These strong references keep the members alive during the move. With B and C here and A and B
  // there, the result is B, C, A, as AddMember drops the repeated B.
  const QzMapCullObjects taken = other.Members();
  other.members_.clear();
  for (const auto& member : taken) AddMember(member);
}

bool QzMapCullObject::EmptyGroup() {
  std::erase_if(members_, [](const auto& member) { return member.expired(); });
  return members_.empty();
}
