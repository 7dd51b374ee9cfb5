#pragma once

#include <cstdint>
#include <vector>

#include "routing/network/RouteAttrsCache.h"

namespace micro {

// The routing records of one reader, of which it keeps the most recently used: for those who need
// several at once, or the same again and again. Used by the reader's thread.
class RouteAttrsAccess {
 public:
  RouteAttrsAccess() = default;
  explicit RouteAttrsAccess(OrvikReader* reader) { Initialize(reader); }

  // Forgets all records. False, and nothing changes, without a reader.
  bool Initialize(OrvikReader* reader);
  OrvikReader* Reader() const { return reader_; }

  // Null for no feature, without a reader and for a feature without a record. Valid until
  // the cache's capacity of other records were asked for, or until Initialize.
  RouteAttrsItem* GetRouteAttrs(const FeatureId& id);
  // The reader's own value, valid until its next read.
  RouteAttrsValue* GetRouteAttrsDirectly(const FeatureId& id);

  uint32_t GetLength(const FeatureId& id);  // 0 without a record

 private:
  // Where the features of one set have their records.
  struct Source {
    uint16_t featSet;
    uint32_t attrId;
    int32_t shortcutLevel;
  };
  const Source& SourceOf(const FeatureId& id);

  OrvikReader* reader_ = nullptr;
  std::vector<Source> sources_;  // the few sets that were touched
  RouteAttrsCache items_;
};

}  // namespace micro
