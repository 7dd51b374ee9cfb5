/*
 * Stores and reads links between features, either one or a list of them. The plain forms hold each
 * link in full and can be written as well as read. The coded forms need tables, loaded beforehand
 * into their common data, and the id of the feature being read, from which the decoder works out
 * each link. FeatureIdValue and MultiFeatureIdsValue hold the decoded links and turn them into
 * text, so the derived classes add only the conversions of their own format. Without a value, Walk
 * just moves past the stored bits.
 */
#include "mapdb/attributes/AttrFeatureId.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/codecs/FeatIdDecoder.h"
#include "mapdb/plomb/PlombFeatureIds.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/names/Families.h"

// Links from one feature to others, plain or coded relative to the feature that has them.
namespace Qz::MapDb {
namespace {

// Must equal the 16 + 32 bits that readId takes, since the list's Walk uses it both to check the
// count and to skip links.
constexpr uint32_t idBits = 8 * FeatureId::storedSize;

FeatureId readId(BitSpan& bits) {
  const auto featSet = static_cast<uint16_t>(bits.read(16));
  return {featSet, bits.read(32)};
}

// A table with its size in front. It must stay below a limit.
bool loadTable(StreamCursor& in, std::vector<uint8_t>& table) {
  // The size is checked before the bytes are fetched, so a damaged one can't ask for a huge table.
  // A size equal to the limit is refused too.
  constexpr uint32_t limit = 0x3C000;
  const uint32_t size = in.read<uint32_t>();
  if (size >= limit) return false;
  table = in.bytes(size);
  return !in.failed();
}

// --- One link

template <typename Value, typename Common = NoCommonData>
class FeatureIdValue : public AttrValueOf<Value, AttrFeatureId, Common> {
 public:
  void Clear() { link_ = {}; }
  FeatureId GetFeatureId() const override { return link_; }
  bool ToPlomb(OutputStream* out) override {
    return this->WriteText(out, PlombFeatureId(link_).ToString());
  }

 protected:
  FeatureId link_;
};

class OrvikFeatId : public FeatureIdValue<OrvikFeatId> {
 public:
  static constexpr AttrEncoding attrEncoding{"FeatureId", 0x3000000, "feature id"};

  static bool Walk(const Context&, BitSpan& bits, OrvikFeatId* value) {
    const FeatureId link = readId(bits);
    if (value) value->link_ = link;
    return true;
  }
  // Writes the link without aligning to a byte first, so the size is the same wherever it begins.
  int32_t ToOrvik(OutputStream* out) override {
    uint8_t bytes[FeatureId::storedSize];
    link_.Store(bytes);
    return out && out->WriteBits(bytes, idBits) ? idBits : -1;
  }
  bool FromPlomb(const char* text, size_t length) override {
    PlombFeatureId parsed;
    // link_ is replaced only once the text has been parsed; a bad or empty text leaves the old
    // link.
    if (!text || length == 0 || !parsed.FromString({text, length})) return false;
    link_ = parsed.Get();
    return true;
  }
};

struct FeatureIdTable {
  std::vector<uint8_t> table;
  FeatIdDecoder decoder{nullptr, 0};

  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    if (!loadTable(in, table)) return -1;
    // The decoder is handed a pointer into table, so the table has to be filled first and must not
    // be changed afterwards.
    decoder = FeatIdDecoder(table.data(), table.size());
    return static_cast<int32_t>(in.position() - offset);
  }
};

class OrvikFeatIdV1 : public FeatureIdValue<OrvikFeatIdV1, FeatureIdTable> {
 public:
  static constexpr AttrEncoding attrEncoding{"FeatureId", 0x3010000, "feature id"};

  static bool Walk(const Context& context, BitSpan& bits, OrvikFeatIdV1* value) {
    const FeatIdDecoder& decoder = context.common.decoder;
    // The link is coded relative to context.id, so decoding needs the feature's id, while skipping
    // needs only the size of the code.
    return value ? decoder.FromBits(bits, context.id, value->link_)
                 : bits.skip(decoder.BitSize(bits));
  }
  // Copies the link that the feature has under another attribute. On failure link_ stays and the
  // reader's code is passed on.
  uint32_t FromFeature(const FeatureId& feature) override {
    AttrFeatureId* other = nullptr;
    const uint32_t failure = FindAttribute(Reader(), feature, PlombSymbol::ATTRNAME_AD_ID, other);
    if (failure == 0) link_ = other->GetFeatureId();
    return failure;
  }
};

// --- Lists of links

template <typename Value, typename Common = NoCommonData>
class MultiFeatureIdsValue : public AttrValueOf<Value, AttrMultiFeatureIds, Common> {
 public:
  void Clear() { links_.clear(); }
  uint32_t GetFeatureIdCount() const override { return static_cast<uint32_t>(links_.size()); }
  // The pointer leads into links_ and holds only until the list changes. An index past the end
  // gives null.
  const FeatureId* GetFeatureId(uint32_t i) const override {
    return i < links_.size() ? &links_[i] : nullptr;
  }
  bool ToPlomb(OutputStream* out) override {
    PlombMultiFeatureIds ids;
    for (const FeatureId& link : links_) ids.AddFeatureID(link);
    return this->WriteText(out, ids.ToString());
  }

 protected:
  std::vector<FeatureId> links_;
};

class OrvikMultiFeatIds : public MultiFeatureIdsValue<OrvikMultiFeatIds> {
 public:
  static constexpr AttrEncoding attrEncoding{"MultiFeatureIds", 0x3000001, "Multi feature id",
                                             true};

  static bool Walk(const Context&, BitSpan& bits, OrvikMultiFeatIds* value) {
    const uint32_t count = bits.read(32);
    // Checked against the bits that are left before any memory is taken. With 100 bits left and 48
    // per link, a count of 3 is refused.
    if (count > bits.left() / idBits) return false;
    if (!value) return bits.skip(size_t{count} * idBits);
    value->links_.resize(count);
    for (FeatureId& link : value->links_) link = readId(bits);
    return true;
  }
  // Writes what Walk reads: the count in 32 bits, then the links. Two links take 4 + 2 * 6 = 16
  // bytes, so 128 bits and the padding are returned.
  int32_t ToOrvik(OutputStream* out) override {
    if (!out) return -1;
    std::string bytes;
    AppendLittle(bytes, GetFeatureIdCount());
    for (const FeatureId& link : links_) {
      AppendLittle(bytes, link.featSet);
      AppendLittle(bytes, link.index);
    }
    const uint32_t padding = out->ByteAlign();
    return out->WriteBytes(bytes.data(), bytes.size())
               ? static_cast<int32_t>(padding + 8 * bytes.size())
               : -1;
  }
  bool FromPlomb(const char* text, size_t length) override {
    PlombMultiFeatureIds parsed;
    if (!text || length == 0 || !parsed.FromString({text, length})) return false;
    Clear();
    for (size_t i = 0; i < parsed.GetFeatureIdCount(); ++i)
      links_.push_back(*parsed.GetFeatureId(i));
    return true;
  }
};

struct MultiFeatureIdsTables {
  std::vector<uint8_t> countTable, idTable;
  HuffmanDecoder<uint32_t> counts;
  FeatIdDecoder ids{nullptr, 0};

  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    // The count table comes before the id table in the stream, so this order of calls can't be
    // changed.
    if (!loadTable(in, countTable) || !counts.Init(countTable.data(), countTable.size()) ||
        !loadTable(in, idTable))
      return -1;
    ids = FeatIdDecoder(idTable.data(), idTable.size());
    return static_cast<int32_t>(in.position() - offset);
  }
};

class OrvikMultiFeatIdsV2
    : public MultiFeatureIdsValue<OrvikMultiFeatIdsV2, MultiFeatureIdsTables> {
 public:
  static constexpr AttrEncoding attrEncoding{"MultiFeatureIds", 0x3010100, "Multi feature id"};

  static bool Walk(const Context& context, BitSpan& bits, OrvikMultiFeatIdsV2* value) {
    constexpr uint32_t limit = 512;
    const MultiFeatureIdsTables& tables = context.common;
    uint32_t count = 0;
    // The count has a code of its own and may be 511 at most. The check comes before the resize
    // below.
    if (!tables.counts.FromBits(bits, count) || count >= limit) return false;
    if (!value) {
      while (count > 0 && bits.skip(tables.ids.BitSize(bits))) --count;
      // count goes down only after a successful skip. If the second of 3 links fails, it stops at
      // 2 and the walk fails.
      return count == 0;
    }
    value->links_.resize(count);
    for (FeatureId& link : value->links_)
      if (!tables.ids.FromBits(bits, context.id, link)) return false;
    return true;
  }
  uint32_t FromFeature(const FeatureId& feature) override {
    AttrMultiFeatureIds* other = nullptr;
    const uint32_t failure = FindAttribute(Reader(), feature, PlombSymbol::ATTRNAME_RD_IDS, other);
    if (failure != 0) return failure;
    // The links are gathered aside and moved in at the end, so links_ doesn't change while the
    // other list is being read.
    std::vector<FeatureId> links;
    for (uint32_t i = 0; i < other->GetFeatureIdCount(); ++i)
      links.push_back(*other->GetFeatureId(i));
    links_ = std::move(links);
    return 0;
  }
};

}  // namespace

// Lists the four formats for registration; a format left out here isn't offered by this function.
std::vector<RegisterAttrImpl> FeatureIdPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<OrvikFeatId>>(),
          RegisterAttrImpl::Of<AttrImpl<OrvikFeatIdV1>>(),
          RegisterAttrImpl::Of<AttrImpl<OrvikMultiFeatIds>>(),
          RegisterAttrImpl::Of<AttrImpl<OrvikMultiFeatIdsV2>>()};
}

}  // namespace Qz::MapDb
