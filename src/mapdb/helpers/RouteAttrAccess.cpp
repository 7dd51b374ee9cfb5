/*
 * Finds the routing record of a road or shortcut without looking up its attribute by name every
 * time. GetRouteAttrs remembers, per thread, which attribute holds the records of a feature set,
 * and asks findAttrId again when the dataset's generation or the set differs. Of the two functions
 * after it, one answers from the feature's type alone, the other from the record.
 */
#include "mapdb/helpers/RouteAttrAccess.h"

#include <cstring>

#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/query/OrvikDataset.h"

namespace Qz::MapDb::RouteAttrAccess {
namespace {

// Which attribute holds the records of a feature set; noAttrId when none does.
struct Remembered {
  uint32_t generation = 0;  // of the dataset's files: another dataset never has the same
  // GetRouteAttrs turns noFeatSet away first, so an unused slot never matches and is filled before
  // use.
  uint16_t featSet = noFeatSet;
  uint32_t attrId = noAttrId;
};

// A search changes between the roads and the shortcuts of a few sets.
constexpr size_t rememberedSets = 16;
thread_local Remembered remembered[rememberedSets];

uint32_t findAttrId(const FeatSetBase& set, const FeatureId& id, OrvikReader& reader) {
  const FeatType type = reader.GetFeatType(id);
  const bool isShortcut = std::strncmp(type.c_str(), "SC", 2) == 0;
  const uint32_t attrId =
      reader.GetAttrId(type, isShortcut ? PlombSymbol::ATTRNAME_SC_RA : PlombSymbol::ATTRNAME_RA);
  const auto number = static_cast<uint32_t>(set.GetAttrNumber(attrId));
  // The value's real type is checked here, once per set; the static_cast in GetRouteAttrs relies
  // on it.
  return dynamic_cast<RouteAttrsValue*>(reader.GetAttrValue(id.featSet, number)) ? attrId
                                                                                 : noAttrId;
}

}  // namespace

RouteAttrsValue* GetRouteAttrs(const FeatureId& id, OrvikReader* reader) {
  if (!reader || !reader->GetDataset() || id.featSet == noFeatSet || id.index == noFeatIndex)
    return nullptr;
  const uint32_t generation = reader->GetDataset()->GetFileManager().GetGeneration();
  // Sets 3 and 19 share slot 3 (19 % 16) and replace each other, which costs only a new search.
  Remembered& known = remembered[id.featSet % rememberedSets];
  if (known.generation != generation || known.featSet != id.featSet) {
    const FeatSetBase* const set = reader->GetFeatSet(id.featSet);
    if (!set) return nullptr;
    // noAttrId is remembered too, so a set without records is not searched again while it keeps
    // its slot.
    known = {generation, id.featSet, findAttrId(*set, id, *reader)};
  }
  return static_cast<RouteAttrsValue*>(reader->GetFeatureAttribute(id, known.attrId));
}

int32_t GetShortcutLevel(const FeatureId& id, OrvikReader* reader) {
  using namespace PlombSymbol;
  const FeatType type = reader->GetFeatType(id);
  int32_t level = 0;
  for (const char* const name :
       {RECORD_TYPE_SC_2, RECORD_TYPE_SC_3, RECORD_TYPE_SC_4, RECORD_TYPE_SC_5}) {
    // Counted before the comparison: RECORD_TYPE_SC_2 gives 1, RECORD_TYPE_SC_5 gives 4.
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
