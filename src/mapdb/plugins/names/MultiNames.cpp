/*
 * Reads, writes and compares the lists of names that roads carry. MultiNameValue keeps all names
 * in one vector and marks the groups by where they begin, so each getter returns a slice of it
 * without copying. PlainMultiName reads names stored as zero-ended texts, and MultiNameStd can
 * also write them. MultiNameV1 reads names packed by the dictionary in MultiNameTables, which has
 * to be loaded first, and can take over or compare the names of another feature. Whoever fills
 * names_ must set the group starts to match.
 */
#include <algorithm>
#include <array>

#include "mapdb/attributes/AttrMultiName.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/plomb/PlombMultiName.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/names/Families.h"
#include "mapdb/plugins/names/NameDictionary.h"

// The names of a road: official and alternate names, route and exit numbers, one behind the other.
namespace Qz::MapDb {
namespace {

template <typename Value, typename Common = NoCommonData>
class MultiNameValue : public AttrValueOf<Value, AttrMultiName, Common> {
 public:
  void Clear() {
    alternates_ = routes_ = exits_ = 0;
    names_.clear();
  }
  uint32_t GetON(const SingleName** names) const override { return Group(0, alternates_, names); }
  uint32_t GetAN(const SingleName** names) const override {
    return Group(alternates_, routes_, names);
  }
  uint32_t GetRN(const SingleName** names) const override { return Group(routes_, exits_, names); }
  uint32_t GetEX(const SingleName** names) const override {
    return Group(exits_, names_.size(), names);
  }

 protected:
  bool WritePlomb(OutputStream* out) const {
    PlombMultiName names;
    names.Init(names_, alternates_, routes_, exits_);
    std::string text = names.ToString();
    PlombPreCoder::Encode(text);
    return this->WriteText(out, text);
  }

  // Where the second, third and fourth group begin.
  uint32_t alternates_ = 0, routes_ = 0, exits_ = 0;
  std::vector<SingleName> names_;

 private:
  // The starts must not decrease or pass the number of names, or end - first would wrap. With 5
  // names and starts 2, 3 and 3, the official names are 0 and 1, the alternate is 2, there are no
  // routes (null), and the exits are 3 and 4. The pointer holds until names_ changes.
  uint32_t Group(size_t first, size_t end, const SingleName** names) const {
    *names = first < end ? &names_[first] : nullptr;
    return static_cast<uint32_t>(end - first);
  }
};

// The number of names, the beginnings of the groups, then the names and their tags as they are.
template <uint32_t version>
class PlainMultiName : public MultiNameValue<PlainMultiName<version>> {
  using Base = MultiNameValue<PlainMultiName>;

 protected:
  using Base::alternates_;
  using Base::exits_;
  using Base::names_;
  using Base::routes_;

 public:
  static constexpr AttrEncoding attrEncoding{"MultiName", version, "Multi Name", true};

  static bool Walk(const AttrContext<NoCommonData>&, BitSpan& bits, PlainMultiName* value) {
    const uint32_t count = bits.read(8);
    // The total stands last in the array, so one sort check proves both that the groups are in
    // order and that none begins past the end.
    const uint32_t starts[] = {bits.read(8), bits.read(8), bits.read(8), count};
    if (!std::is_sorted(std::begin(starts), std::end(starts))) return false;
    for (uint32_t i = 0; i < count && !bits.failed(); ++i) {
      // Both texts are read even without a value, since only their zeros show where the next name
      // begins.
      const std::string_view name = ReadZeroEnded(bits), tag = ReadZeroEnded(bits);
      if (value) value->names_.push_back({std::string(name), std::string(tag)});
    }
    // After a short read the starts stay unset and the failure remains in bits for the caller to
    // see.
    if (!value || bits.failed()) return true;
    value->alternates_ = starts[0];
    value->routes_ = starts[1];
    value->exits_ = starts[2];
    return true;
  }
};

class MultiNameStd : public PlainMultiName<0x3000000> {
 public:
  int32_t ToOrvik(OutputStream* out) override {
    const auto isNameless = [](const SingleName& name) { return name.name.empty(); };
    // The count is stored in one byte, so at most 255 names fit. A name without text makes the
    // whole list unwritable.
    if (!out || names_.size() > UINT8_MAX || std::any_of(names_.begin(), names_.end(), isNameless))
      return -1;
    const uint32_t padding = out->ByteAlign();
    const uint8_t head[] = {static_cast<uint8_t>(names_.size()), static_cast<uint8_t>(alternates_),
                            static_cast<uint8_t>(routes_), static_cast<uint8_t>(exits_)};
    if (!out->WriteBytes(head, sizeof head)) return -1;
    size_t size = sizeof head;
    for (const SingleName& name : names_) {
      if (!WriteZeroEnded(*out, name.name) || !WriteZeroEnded(*out, name.tag)) return -1;
      // The 2 are the closing zeros. One name "A1" with tag "en" adds 6 bytes to the 4 of the
      // head, so 80 bits and the padding are returned.
      size += name.name.size() + name.tag.size() + 2;
    }
    return static_cast<int32_t>(padding + 8 * size);
  }

  bool FromPlomb(const char* text, size_t length) override {
    PlombMultiName names;
    // Cleared before parsing, so a text that can't be read leaves an empty value, not the old
    // names.
    Clear();
    if (!text || length == 0 || !names.FromString({text, length})) return false;
    names_ = names.GetNames();
    alternates_ = names.GetNumOffsetAN();
    routes_ = names.GetNumOffsetRN();
    exits_ = names.GetNumOffsetEX();
    return true;
  }
  bool ToPlomb(OutputStream* out) override { return WritePlomb(out); }
};
using MultiNameV3 = PlainMultiName<0x3010000>;

struct MultiNameTables : NameDictionary {
  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    const uint16_t words = in.read<uint16_t>();  // none: no tables either
    // With no words the data ends after the two bytes of the count, and 2 is returned as the size.
    const bool isLoaded = words == 0
                              ? !in.failed()
                              : NameDictionary::Load(in, words, {Counts, Characters, Tags, Words});
    return isLoaded ? static_cast<int32_t>(in.position() - offset) : -1;
  }
};

// The size of each group, then the names packed by a dictionary. There are no exit numbers.
class MultiNameV1 : public MultiNameValue<MultiNameV1, MultiNameTables> {
 public:
  static constexpr AttrEncoding attrEncoding{"MultiName", 0x3020000, "Multi Name"};

  // Reads three group sizes, then each name with its tag. A sum above 255 is refused: 100 + 100 +
  // 60 = 260 fails although each size fits a byte. An empty list is an error when decoding but can
  // be skipped.
  static bool Walk(const Context& context, BitSpan& bits, MultiNameV1* value) {
    const MultiNameTables& tables = context.common;
    std::array<uint8_t, 3> counts{};
    for (uint8_t& count : counts)
      if (!tables.ReadCount(bits, count)) return false;
    const uint32_t total = uint32_t{counts[0]} + counts[1] + counts[2];
    if (total > UINT8_MAX || (value && total == 0)) return false;
    SingleName name;
    for (uint32_t i = 0; i < total; ++i) {
      // ReadName appends, so the reused text must be emptied each time; ReadTag replaces the tag
      // by itself.
      name.name.clear();
      if (tables.ReadName(bits, value ? &name.name : nullptr) < 1) return false;
      if (!tables.ReadTag(bits, value ? &name.tag : nullptr)) return false;
      if (value) value->names_.push_back(name);
    }
    // Must follow the loop, because SetGroups takes the start of the exits from the number of
    // names.
    if (value) value->SetGroups(counts[0], counts[1]);
    return true;
  }

  bool ToPlomb(OutputStream* out) override { return WritePlomb(out); }

  uint32_t FromFeature(const FeatureId& feature) override {
    MultiNameV1 copy;
    if (!copy.ReadFrom(Reader(), feature)) return 1;
    names_ = std::move(copy.names_);
    // The difference of the two starts is the number of alternates. names_ has to be in place by
    // now, as SetGroups reads its size.
    SetGroups(copy.alternates_, copy.routes_ - copy.alternates_);
    return names_.empty() ? 1 : 0;
  }

  bool EqualTo(OrvikReader* other, const FeatureId& feature) override {
    MultiNameV1 own, copy;  // the reader may decode the other names into this value
    own.names_ = names_;
    own.SetGroups(alternates_, routes_ - alternates_);
    // exits_ needs no comparison: SetGroups made it the number of names on both sides, and names_
    // is compared.
    return copy.ReadFrom(other, feature) && copy.alternates_ == own.alternates_ &&
           copy.routes_ == own.routes_ && copy.names_ == own.names_;
  }

 private:
  // Turns group sizes into starts; names_ must be filled already. Sizes 2 and 1 with 5 names give
  // the starts 2, 3 and 5, so the group of exits is empty.
  void SetGroups(uint32_t official, uint32_t alternate) {
    alternates_ = official;
    routes_ = official + alternate;
    exits_ = static_cast<uint32_t>(names_.size());
  }

  // Takes the first three groups of the feature's names.
  bool ReadFrom(OrvikReader* from, const FeatureId& feature) {
    AttrMultiName* other = nullptr;
    if (FindAttribute(from, feature, PlombSymbol::ATTRNAME_NAME, other) != 0) return false;
    const SingleName* names = nullptr;
    const uint32_t official = other->GetON(&names);
    // Each group is copied before the next getter reuses the pointer. An empty group may give
    // null, which with a count of 0 is an empty range.
    names_.assign(names, names + official);
    const uint32_t alternate = other->GetAN(&names);
    names_.insert(names_.end(), names, names + alternate);
    const uint32_t route = other->GetRN(&names);
    names_.insert(names_.end(), names, names + route);
    SetGroups(official, alternate);
    return true;
  }
};

}  // namespace

// Lists the formats of multiple names for registration, the writable one first.
std::vector<RegisterAttrImpl> MultiNamePlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<MultiNameStd>>(),
          RegisterAttrImpl::Of<AttrImpl<MultiNameV1>>(),
          RegisterAttrImpl::Of<AttrImpl<MultiNameV3>>()};
}

}  // namespace Qz::MapDb
