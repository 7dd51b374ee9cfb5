/*
 * Decodes and writes the postal codes of a feature and turns codes into search keys. Both plugins
 * use the same value class and differ in their index: ZipNumbers takes the number of a code as its
 * key, while ZipDictionary looks the code up in a loaded word list. For a feature's keys, an index
 * reads the codes back through forEachCode.
 */
#include <algorithm>
#include <set>
#include <string>
#include <vector>

#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/attributes/AttrZipCode.h"
#include "mapdb/plomb/PlombAddress.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/places/Families.h"
#include "mapdb/plugins/places/NumberKeys.h"
#include "mapdb/plugins/places/WordIndex.h"

namespace Qz::MapDb {
namespace {

// Calls back with each postal code of the feature; false when it has none.
template <typename Code>
bool forEachCode(OrvikReader* reader, const FeatureId& id, Code code) {
  AttrZipCode* value = nullptr;
  if (FindAttribute(reader, id, PlombSymbol::ATTRNAME_ZIP_CODE, value) != 0) return false;
  const char* const* codes = nullptr;
  const uint32_t count = value->GetZipCodeList(&codes);
  for (uint32_t i = 0; i < count; ++i) code(codes[i]);
  return true;
}

// Codes are found by their numbers.
struct ZipNumbers : NoCommonData {
  bool KeysForQuery(const char* query, AttrKeys& keys) const {
    AddNumbers(query, true, keys);
    return true;
  }
  bool KeysForAttribute(OrvikReader* reader, const FeatureId& id, AttrKeys& keys) const {
    return forEachCode(reader, id, [&keys](const char* code) {
      const int32_t number = ReadPlombInt(code);
      // A code that gives no positive number adds no key, yet the feature still counts as having
      // codes.
      if (number > 0) keys.add(static_cast<uint32_t>(number));
    });
  }
};

// Codes are found by their places in a list.
class ZipDictionary : public WordIndex {
 public:
  bool KeysForQuery(const char* query, AttrKeys& keys) const {
    std::vector<uint32_t> found;
    if (query && *query) words_.GetMatchableEx(query, found);
    // Stops at the first key that is refused; the query still succeeds with the keys added so far.
    for (const uint32_t key : found)
      if (!keys.add(key)) break;
    return true;
  }
  bool KeysForAttribute(OrvikReader* reader, const FeatureId& id, AttrKeys& keys) const {
    std::vector<uint32_t> found;
    return forEachCode(reader, id, [&](const char* code) {
      // A code adds one key at most: its first match, and not if an earlier code already gave it.
      if (words_.GetMatchableEx(code, found) > 0 &&
          std::find(keys.begin(), keys.end(), found[0]) == keys.end())
        keys.add(found[0]);
    });
  }
};

template <typename Index, uint32_t version>
class ZipCode : public AttrValueOf<ZipCode<Index, version>, AttrZipCode, Index> {
 public:
  static constexpr AttrEncoding attrEncoding{"ZipCode", version, "Zip Code", true};

  static bool Walk(const AttrContext<Index>&, BitSpan& bits, ZipCode* value) {
    for (uint32_t left = bits.read(32); left > 0 && !bits.failed(); --left) {
      const std::string_view code = ReadZeroEnded(bits);
      // The set sorts the codes and drops repeats: 94103, 10001, 94103 are kept as 10001, 94103.
      if (value && !bits.failed()) value->codes_.emplace(code);
    }
    // The pointers go into the strings of codes_, so they are taken once the set is complete and
    // must be cleared along with it.
    if (value)
      for (const std::string& code : value->codes_) value->pointers_.push_back(code.c_str());
    return true;
  }
  void Clear() {
    codes_.clear();
    pointers_.clear();
  }
  uint32_t GetZipCodeList(const char* const** codes) const override {
    return GiveAll(pointers_, codes);
  }

  // Writes what Walk reads: the count, then the codes with their ending zeros. For 10001 and 94103
  // that is 4 + 6 + 6 = 16 bytes handed to WriteAligned.
  int32_t ToOrvik(OutputStream* out) override {
    if (!out) return -1;
    std::string bytes;
    AppendLittle(bytes, static_cast<uint32_t>(codes_.size()));
    for (const std::string& code : codes_) bytes.append(code.c_str(), code.size() + 1);
    return WriteAligned(*out, bytes);
  }
  bool ToPlomb(OutputStream* out) override {
    PlombZipCode text;
    text.SetZipCodeSet(codes_);
    return this->WriteText(out, text.ToString());
  }

 private:
  std::set<std::string> codes_;
  std::vector<const char*> pointers_;
};
using ZipCodeStd = ZipCode<ZipNumbers, 0x3000000>;
using ZipCodeV1 = ZipCode<ZipDictionary, 0x3010000>;

}  // namespace

std::vector<RegisterAttrImpl> ZipCodePlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<ZipCodeStd>>(),
          RegisterAttrImpl::Of<AttrImpl<ZipCodeV1>>()};
}

}  // namespace Qz::MapDb
