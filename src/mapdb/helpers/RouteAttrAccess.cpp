#include "mapdb/helpers/RouteAttrAccess.h"

#include <cstring>

#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/plomb/PlombSymbol.h"

namespace Qz::MapDb::RouteAttrAccess {

RouteAttrsValue* GetRouteAttrs(const FeatureId& id, OrvikReader* reader) {
  if (!reader || id.featSet == kNoFeatSet || id.index == kNoFeatIndex) return nullptr;
  const FeatType type = reader->GetFeatType(id);
  const bool isShortcut = std::strncmp(type.c_str(), "SC", 2) == 0;
  return OrvikHelperEx::GetAttr<RouteAttrsValue>(
      id, type, isShortcut ? PlombSymbol::ATTRNAME_SC_RA : PlombSymbol::ATTRNAME_RA, reader);
}

int32_t GetShortcutLevel(const FeatureId& id, OrvikReader* reader) {
  using namespace PlombSymbol;
  const FeatType type = reader->GetFeatType(id);
  int32_t level = 0;
  for (const char* const name :
       {RECORD_TYPE_SC_2, RECORD_TYPE_SC_3, RECORD_TYPE_SC_4, RECORD_TYPE_SC_5}) {
    ++level;
    if (type == name) return level;
  }
  return 0;
}

uint8_t GetTrafficDirectionFlow(const DirectedEdgeId& edge, OrvikReader* reader) {
  const RouteAttrsValue* const record = GetRouteAttrs(edge.id, reader);
  return record ? OrvikHelperEx::GetTrafficDirectionFlow(edge, *record) : 0;
}

}  // namespace Qz::MapDb::RouteAttrAccess
