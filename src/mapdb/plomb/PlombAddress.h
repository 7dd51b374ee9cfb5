#pragma once

#include <cstddef>
#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "mapdb/plomb/PlombFeatureIds.h"
#include "mapdb/plomb/PlombObject.h"
#include "mapdb/records/HouseNumber.h"
#include "mapdb/records/PointAddressInfo.h"

namespace Qz::MapDb {

// Postal codes, once each and in byte order, with "!" between them. Reading adds to the codes.
class PlombZipCode : public PlombObject {
 public:
  void SetZipCodeSet(const std::set<std::string>& codes) { codes_ = codes; }
  const std::set<std::string>& GetZipCodeSet() const { return codes_; }
  size_t GetZipCodeCount() const { return codes_.size(); }

  bool FromString(std::string_view text) override;
  std::string ToString() const override;

 private:
  std::set<std::string> codes_;
};

// "3,1045,1046;1;1,99,2,100": the street's ids and type, then for each stretch the first and last
// house number on the left and on the right; a side without numbers leaves its fields empty.
class PlombStreetAddress : public PlombObject {
 public:
  uint8_t GetSTType() const { return type_; }
  void SetSTType(uint8_t type) { type_ = type; }
  const PlombDoubleFeatureIds& GetStID() const { return ids_; }
  void AddSTID(const PlombDoubleFeatureIds& ids) { ids_ = ids; }
  void AddHouseNumber(const HouseNumberInfo& info) { numbers_.push_back(info); }
  size_t GetHouseNumberCnt() const { return numbers_.size(); }
  const HouseNumberInfo* GetHouseNumber(size_t i) const {
    return i < numbers_.size() ? &numbers_[i] : nullptr;
  }

  bool FromString(std::string_view text) override;
  std::string ToString() const override;

 private:
  uint8_t type_ = 0;
  PlombDoubleFeatureIds ids_;
  std::vector<HouseNumberInfo> numbers_;
};

// The road's id, then "|1|" and its streets with "^" between them, or "|0|" and the ids of the
// addresses on its left and right.
class PlombMultiStreetAddress : public PlombObject {
 public:
  FeatureId GetRDId() const { return road_.Get(); }
  void SetRDId(const FeatureId& id) { road_ = id; }
  void SetADId(const FeatureId* leftAndRight);
  void AddStreetAddress(const PlombStreetAddress& street) { streets_.push_back(street); }
  size_t GetStreetAddressCnt() const { return streets_.size(); }
  const PlombStreetAddress* GetStreetAddress(size_t i) const {
    return i < streets_.size() ? &streets_[i] : nullptr;
  }

  bool FromString(std::string_view text) override;
  std::string ToString() const override;

 private:
  PlombFeatureId road_;
  bool hasStreets_ = true;
  PlombDoubleFeatureIds addresses_;
  std::vector<PlombStreetAddress> streets_;
};

// "12A:10.5,20.25!14:10.5001,20.2501": house numbers and where they stand. Reading adds to the
// records and leaves out those that are none.
class PlombPointAddress : public PlombObject {
 public:
  size_t GetPointAddressCount() const { return records_.size(); }
  bool GetOnePointAddress(size_t i, PointAddressInfo& info) const;
  void InsertOneRecord(const PointAddressInfo& info) { records_.push_back(info); }
  bool InsertRecord(std::string_view text);

  // The runs of digits in a house number. False when there is none that fits: values up to 65535,
  // ending within 255 bytes.
  static bool ParsePAString(std::string_view text, PANumber& number);

  bool FromString(std::string_view text) override;
  std::string ToString() const override;

 private:
  std::vector<PointAddressInfo> records_;
};

}  // namespace Qz::MapDb
