/*
 * Value types that hold map feature ids and give them a text form through the FromString and
 * ToString of PlombObject. PlombFeatureId is the building block: the uplink and the directed edge
 * add one number behind ":", and the down links string edges together. Each nesting level has its
 * own separator, so cutting at the outer one leaves the inner texts whole. The list types hand out
 * pointers into their vectors, which a later add or read can make invalid.
 */
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "mapdb/codecs/FeatureId.h"
#include "mapdb/plomb/PlombObject.h"

namespace Qz::MapDb {

// "3,1045": the feature set and the index.
class PlombFeatureId : public PlombObject {
 public:
  PlombFeatureId() = default;
  PlombFeatureId(uint16_t featSet, uint32_t index) : id_{featSet, index} {}
  // Not explicit, so that a plain FeatureId can be passed where this type is expected.
  PlombFeatureId(const FeatureId& id) : id_(id) {}

  uint16_t GetFeatSetID() const { return id_.featSet; }
  uint32_t GetFeatIndex() const { return id_.index; }
  void SetFeatSetID(uint16_t featSet) { id_.featSet = featSet; }
  void SetFeatIndex(uint32_t index) { id_.index = index; }
  // A reference into this object: it follows later changes and must not outlive it.
  const FeatureId& Get() const { return id_; }

  bool FromString(std::string_view text) override;
  std::string ToString() const override;

 private:
  FeatureId id_;
};

// "3,1045!3,1046". Reading adds to the ids.
class PlombMultiFeatureIds : public PlombObject {
 public:
  // Keeps the order of the calls and does not look for duplicates.
  void AddFeatureID(const FeatureId& id) { ids_.push_back(id); }
  size_t GetFeatureIdCount() const { return ids_.size(); }
  // Null from the count on, so a caller can loop until null instead of asking for the count.
  const FeatureId* GetFeatureId(size_t i) const { return i < ids_.size() ? &ids_[i] : nullptr; }

  bool FromString(std::string_view text) override;
  std::string ToString() const override;

 private:
  std::vector<FeatureId> ids_;
};

// "3,1045,1046": two ids of one feature set; an id that is absent leaves its field empty. Reads the
// form with a feature set for each id too.
class PlombDoubleFeatureIds : public PlombObject {
 public:
  PlombDoubleFeatureIds() = default;
  // The text has room for one feature set, so ids of two different sets do not both survive
  // ToString.
  PlombDoubleFeatureIds(const FeatureId& first, const FeatureId& second)
      : first_(first), second_(second) {}

  const FeatureId& Get1stFeatureId() const { return first_; }
  const FeatureId& Get2ndFeatureId() const { return second_; }

  bool FromString(std::string_view text) override;
  std::string ToString() const override;

 private:
  FeatureId first_;
  FeatureId second_;
};

// "3,1045:2": an id and a status.
class PlombUplinkRef : public PlombObject {
 public:
  PlombUplinkRef() = default;
  PlombUplinkRef(const PlombFeatureId& id, uint8_t status) : id_(id), status_(status) {}

  const PlombFeatureId& GetFeatureId() const { return id_; }
  void SetFeatureId(const PlombFeatureId& id) { id_ = id; }
  uint8_t GetStatus() const { return status_; }
  void SetStatus(uint8_t status) { status_ = status; }

  bool FromString(std::string_view text) override;
  std::string ToString() const override;

 private:
  PlombFeatureId id_;
  // A byte, so the number behind ":" has to lie between 0 and 255 to be kept as it is.
  uint8_t status_ = 0;
};

// "3,1045:1": a road, and 1 for travel along its shape points.
class PlombDirectedEdge : public PlombObject {
 public:
  PlombDirectedEdge() = default;
  PlombDirectedEdge(const PlombFeatureId& id, bool isSame) : id_(id), isSameDirection_(isSame) {}

  const PlombFeatureId& GetFeatureId() const { return id_; }
  void SetFeatureId(const PlombFeatureId& id) { id_ = id; }
  bool IsDirSameAsShapePoint() const { return isSameDirection_; }
  void SetDirSameAsShapePoint(bool isSame) { isSameDirection_ = isSame; }

  bool FromString(std::string_view text) override;
  std::string ToString() const override;

 private:
  PlombFeatureId id_;
  // An edge that nobody set is written with ":0".
  bool isSameDirection_ = false;
};

// Directed edges with "^" between them.
class PlombDownLinks : public PlombObject {
 public:
  void AddItem(const PlombDirectedEdge& edge) { edges_.push_back(edge); }
  size_t GetItemCount() const { return edges_.size(); }
  // Null from the count on; the pointer holds until the list next changes.
  const PlombDirectedEdge* GetItem(size_t i) const {
    return i < edges_.size() ? &edges_[i] : nullptr;
  }

  bool FromString(std::string_view text) override;
  // Two edges give "3,1045:1^3,1046:0"; an empty list gives an empty text.
  std::string ToString() const override { return JoinPlomb(edges_, '^'); }

 private:
  std::vector<PlombDirectedEdge> edges_;
};

}  // namespace Qz::MapDb
