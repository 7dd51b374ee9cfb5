#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/attributes/AttrShortcutLinks.h"

namespace Qz::MapDb {

// A count, then the edges.
class DownLinks : public AttrValueOf<DownLinks, AttrDownLinks> {
 public:
  static constexpr AttrEncoding attrEncoding{"DownLinks", 0x3000001, "down links", true};
  static bool Walk(const Context&, BitSpan& bits, DownLinks* value);
  void Clear() { edges_.clear(); }

  uint32_t GetDownLinks(const DirectedEdgeId** edges) const override {
    *edges = edges_.empty() ? nullptr : edges_.data();
    return GetEdgeCount();
  }
  uint32_t GetEdgeCount() const override { return static_cast<uint32_t>(edges_.size()); }

  int32_t ToOrvik(OutputStream* out) override;  // an empty list is not stored
  bool FromPlomb(const char* text, size_t length) override;
  bool ToPlomb(OutputStream* out) override;

 private:
  std::vector<DirectedEdgeId> edges_;
};

class UpLinks : public AttrValueOf<UpLinks, AttrUpLink> {
 public:
  static constexpr AttrEncoding attrEncoding{"UpLinks", 0x3000000, "up links"};
  static bool Walk(const Context&, BitSpan& bits, UpLinks* value);
  void Clear() {
    edge_ = {};
    status_ = 0;
  }

  FeatureId GetEdgeId() const override { return edge_; }
  uint8_t GetStatus() const override { return status_; }

  int32_t ToOrvik(OutputStream* out) override;
  bool FromPlomb(const char* text, size_t length) override;
  bool ToPlomb(OutputStream* out) override;

 private:
  FeatureId edge_;
  uint8_t status_ = 0;
};

class DriveSide : public AttrValueOf<DriveSide, AttrDriveSide> {
 public:
  static constexpr AttrEncoding attrEncoding{"DriveSide", 0x3000000, "Drive Side"};
  static bool Walk(const Context&, BitSpan& bits, DriveSide* value) {
    const uint32_t flag = bits.read(32);
    if (value) value->flag_ = flag;
    return true;
  }
  void Clear() { flag_ = 0; }
  uint32_t GetDriveSideFlag() const override { return flag_; }

 private:
  uint32_t flag_ = 0;
};

class ExistanceType : public AttrValueOf<ExistanceType, AttrExistance> {
 public:
  static constexpr AttrEncoding attrEncoding{"Existence", 0x3000000, "existence"};
  static bool Walk(const Context&, BitSpan&, ExistanceType*) { return true; }
  void Clear() {}
  bool Exist() const override { return true; }
};

// A number of roads; a direction bit for each; their ids; then one or two streets, each as the
// number of one of its roads and the length.
class ScExpandStd : public AttrValueOf<ScExpandStd, AttrScExpand> {
 public:
  static constexpr AttrEncoding attrEncoding{"ScExpand", 0x3000100, "ScExpand"};
  static bool Walk(const Context& context, BitSpan& bits, ScExpandStd* value);
  void Clear() {
    edges_.clear();
    summaries_.clear();
  }

  uint32_t GetExpandShortcuts(const DirectedEdgeId** edges) const override {
    *edges = edges_.empty() ? nullptr : edges_.data();
    return static_cast<uint32_t>(edges_.size());
  }
  uint32_t GetEdgeSummarys(const BaseEdgeSummary** summaries) const override {
    *summaries = summaries_.empty() ? nullptr : summaries_.data();
    return static_cast<uint32_t>(summaries_.size());
  }
  bool ToPlomb(OutputStream*) override { return true; }

 private:
  std::vector<DirectedEdgeId> edges_;
  std::vector<BaseEdgeSummary> summaries_;
};

}  // namespace Qz::MapDb
