/*
 * Returns one list that ties the routing attribute types together: four implementation classes are
 * entered as they are and five value types through the AttrImpl wrapper, so a type added here
 * needs the form that matches its kind.
 */
#include "mapdb/plugins/Registry.h"
#include "mapdb/plugins/routing/RouteAttrs.h"
#include "mapdb/plugins/routing/RouteAttrsEx.h"
#include "mapdb/plugins/routing/ShortcutLinks.h"

namespace Qz::MapDb {

std::vector<RegisterAttrImpl> RegisterRoutingAttrs() {
  return {
      RegisterAttrImpl::Of<RouteAttrImpl>(),
      RegisterAttrImpl::Of<RouteAttrExImpl>(),
      RegisterAttrImpl::Of<FcShortcutAttrImpl>(),
      RegisterAttrImpl::Of<FcShortcutAttrExImpl>(),
      RegisterAttrImpl::Of<AttrImpl<DownLinks>>(),
      RegisterAttrImpl::Of<AttrImpl<UpLinks>>(),
      RegisterAttrImpl::Of<AttrImpl<DriveSide>>(),
      RegisterAttrImpl::Of<AttrImpl<ExistanceType>>(),
      RegisterAttrImpl::Of<AttrImpl<ScExpandStd>>(),
  };
}

}  // namespace Qz::MapDb
