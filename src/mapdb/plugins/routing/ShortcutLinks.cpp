/*
 * Converts the links between shortcuts and the edges beneath them from and to stored bits and
 * Plomb text. Walks read the stored form, and the writers must produce the same fields in the same
 * order. Counts from the stream are checked against the bits that remain before memory is
 * reserved. The expansion of a shortcut is only read here, and it takes street names from other
 * records through the reader.
 */
#include "mapdb/plugins/routing/ShortcutLinks.h"

#include "mapdb/codecs/VString.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/plomb/PlombFeatureIds.h"
#include "mapdb/query/OrvikReader.h"

namespace Qz::MapDb {

bool DownLinks::Walk(const Context&, BitSpan& bits, DownLinks* value) {
  const uint32_t count = bits.read(32);
  // Dividing what is left, instead of multiplying the count, keeps a huge count from overflowing
  // the test or reserving memory for edges that can't be there.
  if (count > bits.left() / 8 / DirectedEdgeId::storedSize) return false;
  const uint8_t* edge = bits.bytes(size_t{DirectedEdgeId::storedSize} * count);
  if (!value || !edge) return true;
  value->edges_.reserve(count);
  for (uint32_t i = 0; i < count; ++i, edge += DirectedEdgeId::storedSize)
    value->edges_.push_back(DirectedEdgeId::Load(edge));
  return true;
}

// An empty list is not written and gives -1. The result counts the alignment bits too: 3 bits of
// padding and 20 bytes return 163.
int32_t DownLinks::ToOrvik(OutputStream* out) {
  if (!out || edges_.empty()) return -1;
  std::string bytes;
  AppendLittle(bytes, GetEdgeCount());
  for (const DirectedEdgeId& edge : edges_) {
    uint8_t stored[DirectedEdgeId::storedSize];
    edge.Store(stored);
    bytes.append(reinterpret_cast<const char*>(stored), sizeof stored);
  }
  const uint32_t padding = out->ByteAlign();
  if (!out->WriteBytes(bytes.data(), bytes.size())) return -1;
  return static_cast<int32_t>(padding + 8 * bytes.size());
}

// Missing text leaves the value as it was. Otherwise the old edges go first, and those parsed
// before an error stay even though the result is false.
bool DownLinks::FromPlomb(const char* text, size_t length) {
  if (!text || length == 0) return false;
  Clear();
  PlombDownLinks links;
  const bool isRead = links.FromString({text, length});
  for (size_t i = 0; i < links.GetItemCount(); ++i) {
    const PlombDirectedEdge& edge = *links.GetItem(i);
    edges_.push_back({edge.GetFeatureId().Get(), edge.IsDirSameAsShapePoint()});
  }
  return isRead;
}

bool DownLinks::ToPlomb(OutputStream* out) {
  PlombDownLinks links;
  for (const DirectedEdgeId& edge : edges_)
    links.AddItem(PlombDirectedEdge(edge.id, edge.direction != 0));
  // The text is encoded in place before it is written; an empty text counts as failure.
  std::string text = links.ToString();
  PlombPreCoder::Encode(text);
  return !text.empty() && WriteText(out, text);
}

bool UpLinks::Walk(const Context&, BitSpan& bits, UpLinks* value) {
  const auto featSet = static_cast<uint16_t>(bits.read(16));
  const uint32_t index = bits.read(32);
  const auto status = static_cast<uint8_t>(bits.read(8));
  if (value) {
    value->edge_ = {featSet, index};
    value->status_ = status;
  }
  return true;
}

// Set, index and status take 16, 32 and 8 bits, 56 in all, as the walk reads them. Nothing is
// aligned here, unlike for down links.
int32_t UpLinks::ToOrvik(OutputStream* out) {
  uint8_t bytes[FeatureId::storedSize + 1];
  edge_.Store(bytes);
  bytes[FeatureId::storedSize] = status_;
  constexpr int32_t bitCount = 8 * sizeof bytes;
  return out && out->WriteBits(bytes, bitCount) ? bitCount : -1;
}

// The link is parsed aside, so a failure keeps the old edge and status.
bool UpLinks::FromPlomb(const char* text, size_t length) {
  PlombUplinkRef link;
  if (!text || length == 0 || !link.FromString({text, length})) return false;
  edge_ = link.GetFeatureId().Get();
  status_ = link.GetStatus();
  return true;
}

bool UpLinks::ToPlomb(OutputStream* out) {
  return WriteText(out, PlombUplinkRef(edge_, status_).ToString());
}

// The direction bits of all edges come first, then all ids. Each edge thus costs 1 + 48 bits,
// which is what the count is tested against: 3 edges take 3 bits and then 144.
bool ScExpandStd::Walk(const Context& context, BitSpan& bits, ScExpandStd* value) {
  constexpr size_t idBits = 8 * FeatureId::storedSize;
  VarUInt32 coded;
  if (!coded.FromBits(bits)) return false;
  const uint32_t count = coded.GetValue();
  if (count > bits.left() / (1 + idBits)) return false;
  // A span of its own lets directions and ids be read side by side although they are stored apart.
  BitSpan directions = bits.sub(count);
  if (value) {
    value->edges_.reserve(count);
    for (uint32_t i = 0; i < count; ++i) {
      const auto featSet = static_cast<uint16_t>(bits.read(16));
      const uint32_t index = bits.read(32);
      value->edges_.push_back({{featSet, index}, static_cast<uint8_t>(directions.read(1))});
    }
  } else {
    bits.skip(idBits * count);
  }

  // The first summary is always there; one bit after it tells whether a second follows.
  for (int streets = 0; streets == 0 || (streets == 1 && bits.read(1)); ++streets) {
    VarUInt32 road, length;
    if (!road.FromBits(bits) || !length.FromBits(bits)) return false;
    const auto number = static_cast<uint16_t>(road.GetValue());
    // Skipped only after both numbers are read, so the bits stay in step. The number is an index
    // into the edges, and one beyond them adds no summary.
    if (!value || number >= count) continue;
    const FeatureId& id = value->edges_[number].id;
    OrvikReader* const reader = context.reader;
    value->summaries_.push_back(
        {reader ? OrvikHelperEx::GetStreetNameEx(id, reader->GetFeatType(id), reader) : "",
         length.GetValue()});
  }
  return true;
}

}  // namespace Qz::MapDb
