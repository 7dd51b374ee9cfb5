/*
 * Gets the routing record of a feature from the cache or, on a miss, through the reader, whose
 * value is then copied into a cache item. The attribute to read and the shortcut level are the
 * same for a whole feature set, so they are found once per set and remembered. A feature without a
 * record leaves no entry and is read again at the next request.
 */
#include "routing/network/RouteAttrsAccess.h"

#include <string_view>

#include "mapdb/helpers/RouteAttrAccess.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/query/ReadAttr.h"

namespace micro {

using namespace Qz::MapDb;

bool RouteAttrsAccess::Initialize(OrvikReader* reader) {
  if (!reader) return false;
  reader_ = reader;
  // Both were read through the former reader.
  sources_.clear();
  items_.clear();
  return true;
}

const RouteAttrsAccess::Source& RouteAttrsAccess::SourceOf(const FeatureId& id) {
  for (const Source& source : sources_)
    if (source.featSet == id.featSet) return source;
  const FeatType type = reader_->GetFeatType(id);
  const char* const name = std::string_view(type.c_str()).starts_with("SC")
                               ? PlombSymbol::ATTRNAME_SC_RA
                               : PlombSymbol::ATTRNAME_RA;
  sources_.push_back(
      {id.featSet, reader_->GetAttrId(type, name), RouteAttrAccess::GetShortcutLevel(id, reader_)});
  return sources_.back();
}

RouteAttrsValue* RouteAttrsAccess::GetRouteAttrsDirectly(const FeatureId& id) {
  if (!reader_ || !isFeature(id)) return nullptr;
  return ReadAttr<RouteAttrsValue>(reader_, id, SourceOf(id).attrId);
}

RouteAttrsItem* RouteAttrsAccess::GetRouteAttrs(const FeatureId& id) {
  if (RouteAttrsItem* const kept = items_.find(id)) return kept;
  RouteAttrsValue* const value = GetRouteAttrsDirectly(id);
  if (!value) return nullptr;
  RouteAttrsItem& item = items_.insert(id);
  // The read above has already noted the set, so this look-up leaves the reader alone while its
  // value is in use.
  item.Assign(*value, SourceOf(id).shortcutLevel);
  return &item;
}

uint32_t RouteAttrsAccess::GetLength(const FeatureId& id) {
  const RouteAttrsItem* const record = GetRouteAttrs(id);
  return record ? record->GetLength() : 0;
}

}  // namespace micro
