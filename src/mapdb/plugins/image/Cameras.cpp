/*
 * Decodes two camera attributes whose fields are plain 16-bit numbers and need no common tables:
 * one holds a single number, the other an angle, a speed limit and a speed category. The second
 * can also be put together by FromFeature from separate attributes of a feature. A number that was
 * not found there reads as notGiven.
 */
#include <algorithm>
#include <iterator>

#include "mapdb/attributes/AttrCameraInfo.h"
#include "mapdb/attributes/AttrCameraInfoComp.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/image/Families.h"
#include "mapdb/query/ReadNumber.h"

// Speed cameras.
namespace Qz::MapDb {
namespace {

class AttrCameraInfoStd : public AttrValueOf<AttrCameraInfoStd, AttrCameraInfo> {
 public:
  static constexpr AttrEncoding attrEncoding{"CameraInfo", 0x3000000, "Camera Info"};

  static bool Walk(const Context&, BitSpan& bits, AttrCameraInfoStd* value) {
    const uint32_t info = bits.read(16);
    if (value) value->info_ = static_cast<uint16_t>(info);
    return true;
  }
  void Clear() { info_ = 0; }
  uint16_t GetCameraInfo() const override { return info_; }

 private:
  uint16_t info_ = 0;
};

class AttrCameraInfoCompStd : public AttrValueOf<AttrCameraInfoCompStd, AttrCameraInfoComp> {
 public:
  static constexpr AttrEncoding attrEncoding{"CameraInfoComp", 0x3000000, "Camera Info Comp"};

  static bool Walk(const Context&, BitSpan& bits, AttrCameraInfoCompStd* value) {
    // There is nothing to fill in, so the 48 bits are passed in one step.
    if (!value) return bits.skip(std::size(sources) * 16);
    for (uint16_t& number : value->numbers_) number = static_cast<uint16_t>(bits.read(16));
    return true;
  }
  void Clear() { std::fill(std::begin(numbers_), std::end(numbers_), notGiven); }
  uint16_t GetAngle() const override { return numbers_[0]; }
  uint16_t GetSpeedLimit() const override { return numbers_[1]; }
  uint16_t GetSpeedCategory() const override { return numbers_[2]; }

  // From attributes that have one number each.
  uint32_t FromFeature(const FeatureId& feature) override {
    Clear();
    // Stays 1 when no source has a number. One is enough for 0, and the others keep the notGiven
    // that Clear has set.
    uint32_t result = 1;
    for (size_t i = 0; i < std::size(sources); ++i) {
      const auto number = ReadNumber(Reader(), feature, sources[i]);
      if (!number) continue;
      numbers_[i] = static_cast<uint16_t>(*number);
      result = 0;
    }
    return result;
  }

 private:
  // The order is that of the stored numbers and of the indexes in the getters, so it cannot change
  // alone. A further source also needs its own notGiven in the list below, or its number would
  // start as 0.
  static constexpr const char* sources[] = {"Angle", PlombSymbol::ATTRNAME_SPEED_LIMIT,
                                            PlombSymbol::ATTRNAME_SPEED_CATEGORY};
  static constexpr uint16_t notGiven = 0xFFFF;

  uint16_t numbers_[std::size(sources)] = {notGiven, notGiven, notGiven};
};

}  // namespace

std::vector<RegisterAttrImpl> CameraPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<AttrCameraInfoStd>>(),
          RegisterAttrImpl::Of<AttrImpl<AttrCameraInfoCompStd>>()};
}

}  // namespace Qz::MapDb
