/*
 * Appends a feature set to a data file: its records, then the data and index of each column, the
 * tables that describe the columns, the spatial index and at last the header. Whatever is pointed
 * to is written before what points to it, so each position is known when it is needed and only the
 * header's is returned. The addresses gathered while the records are written feed the spatial
 * index. Records follow the order of the filing, so a feature's index there is also its number in
 * every index.
 */
#include "region/FeatureSet.h"

#include <algorithm>
#include <map>

#include "mapdb/index/SecondLevelBlock.h"

namespace region {
namespace {

constexpr size_t nameSize = 32;

// Which columns a feature has a value in; its record begins with the number of its mask.
class Masks {
 public:
  // Equal masks share one number, given in the order in which they first appear. Bit c stands for
  // column c, so a set can have at most 64 columns. A column without a has function sets its bit
  // for every feature.
  explicit Masks(const FeatureSet& set) {
    for (uint32_t i = 0; i < set.filing.size(); ++i) {
      uint64_t mask = 0;
      for (size_t c = 0; c < set.columns.size(); ++c)
        if (!set.columns[c].has || set.columns[c].has(set.filing.item(i))) mask |= uint64_t{1} << c;
      const auto number = numbers_.try_emplace(mask, static_cast<uint32_t>(masks_.size()));
      if (number.second) masks_.push_back(mask);
      ofFeature_.push_back(number.first->second);
    }
    // The size follows the count of masks and not the highest number: 255 masks take one byte, 256
    // already take two.
    for (size_t rest = masks_.size() >> 8; rest != 0; rest >>= 8) ++numberSize_;
  }

  uint64_t mask(uint32_t index) const { return masks_[ofFeature_[index]]; }
  void writeNumber(Bytes& file, uint32_t index) const {
    file.bits(ofFeature_[index], 8 * numberSize_);
  }
  void write(Bytes& file, size_t columns) const {
    file.u32(static_cast<uint32_t>(masks_.size())).u8(0);
    // Each mask is rounded up to whole bytes: 9 columns take 16 bits.
    for (const uint64_t mask : masks_)
      file.bits(mask, static_cast<unsigned>((columns + 7) / 8 * 8));
  }

 private:
  std::map<uint64_t, uint32_t> numbers_;
  std::vector<uint64_t> masks_;
  std::vector<uint32_t> ofFeature_;
  unsigned numberSize_ = 1;
};

// --- The spatial index

// Blocks are full, so that a feature's number is its place in the order here too. Small sets have
// small blocks, so that they have several.
unsigned positionBits(uint32_t features) { return features < 4096 ? 2 : 9; }

// The last item only marks the end of the records: it is written like the others but not counted.
uint32_t writeTable(Bytes& file, const std::vector<Qz::MapDb::SpatialKeyDwordItem>& items) {
  const uint32_t body = file.size();
  file.u32(static_cast<uint32_t>(items.size() - 1));
  for (const auto& item : items) file.u32(item.key).u32(item.address);
  return body;
}

// The blocks go straight to the file while their table grows aside, since the table needs the
// position of each block and follows them all. With 10 features a block takes 4, so there are
// three blocks, of 4, 4 and 2. The end item is not counted, yet it stays in the list behind the
// last block.
uint32_t writeBlocks(Bytes& file, const std::vector<Qz::MapDb::SpatialKeyDwordItem>& items) {
  Bytes table;
  uint32_t largest = 0, blocks = 0;
  const auto count = static_cast<uint32_t>(items.size() - 1);
  const unsigned blockBits = 32 - positionBits(count);
  const uint32_t blockSize = 1u << positionBits(count);
  for (uint32_t first = 0; first < count; first += blockSize, ++blocks) {
    const uint32_t taken = std::min(blockSize, count - first);
    Qz::MapDb::SecondLevelBlock block(blockBits, UINT32_MAX, 1);
    block.Fill(&items[first], count - first, taken);
    const std::vector<uint8_t> bytes = block.Encode();
    table.u32(items[first].key).u32(file.size());
    file.append({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    largest = std::max(largest, static_cast<uint32_t>(bytes.size()));
  }
  const uint32_t tablePosition = file.size();
  file.append(table.data());
  const uint32_t body = file.size();
  file.u8(blockBits).u32(largest).u32(count).u32(blocks).u32(tablePosition);
  return body;
}

// The filing must hold at least one feature, because the key of its last one is read. The
// addresses must be one more than the features, the extra one being the end of the last record.
uint32_t writeSpatialIndex(Bytes& file, const Filing& filing, const KeyBox& box,
                           const std::vector<uint32_t>& addresses) {
  std::vector<Qz::MapDb::SpatialKeyDwordItem> items;
  for (uint32_t i = 0; i < filing.size(); ++i) items.push_back({filing.key(i), addresses[i]});
  // The end of the last record, under a key that goes on where the last one stops.
  items.push_back({filing.key(filing.size() - 1), addresses.back()});

  const bool inBlocks = filing.kind() == Index::Blocks;
  const uint32_t body = inBlocks ? writeBlocks(file, items) : writeTable(file, items);
  const uint32_t header = file.size();
  file.u32(inBlocks ? 2 : 1).i32(box.south).i32(box.west).i32(box.north).i32(box.east);
  file.i32(0).i32(filing.deepestLevel()).f32(filing.marginFactor()).u32(body);
  return header;
}

// --- An attribute index

// The features of one key between two of its cells: the first, the last, and for the others their
// distance from the straight line between these.
void writeFeatures(Bytes& file, const std::vector<uint32_t>& features) {
  const auto n = static_cast<uint32_t>(features.size());
  const uint32_t first = features.front(), last = features.back();
  file.u32(first).u32(last).u32(0).u8(n > 2 ? 32 : 0).u24(n);
  for (uint32_t i = 1; i + 1 < n; ++i) {
    // For 10, 13, 20 the step is (20 - 10) / 2 = 5, so the middle one is expected at 15 and 2 is
    // stored. A feature above the line gives a negative distance, which wraps around in 32 bits.
    // One or two features never get here, so n - 1 is not zero.
    const uint32_t residual = first + i * ((last - first) / (n - 1)) - features[i];
    for (int shift = 24; shift >= 0; shift -= 8) file.u8(residual >> shift);
  }
}

uint32_t writeAttributeIndex(Bytes& file, const Column& column, const Filing& filing) {
  constexpr size_t manyFeatures = 1000;  // a list this long ends where the cell does

  std::map<uint32_t, std::vector<uint32_t>> features;
  for (const auto& [key, item] : column.keys) features[key].push_back(filing.index(item));

  Bytes keys;
  for (auto& [key, found] : features) {
    // Features are numbered in the order of their spatial keys, so sorting the numbers also brings
    // the cells into order. The split below depends on that. A feature given twice under one key
    // is kept once.
    std::sort(found.begin(), found.end());
    found.erase(std::unique(found.begin(), found.end()), found.end());
    Bytes ranges;
    uint32_t count = 0;
    // A list is cut only where it has at least 1000 features and the next one has another spatial
    // key, so no cell is spread over two lists. With 1500 features whose key changes at 900 and at
    // 1200, the first list takes 1200 and the second 300.
    for (size_t first = 0, last; first < found.size(); first = last, ++count) {
      for (last = first + 1; last < found.size(); ++last)
        if (last - first >= manyFeatures && filing.key(found[last]) != filing.key(found[last - 1]))
          break;
      // The position must be taken before the list is written, as it is where the list begins.
      ranges.u32(filing.key(found[first])).u32(filing.key(found[last - 1])).u32(file.size());
      writeFeatures(file, {found.begin() + first, found.begin() + last});
    }
    keys.u32(key).u32(file.size());
    file.u32(count).append(ranges.data());
  }
  const uint32_t position = file.size();
  file.u32(static_cast<uint32_t>(features.size())).u32(0).u32(0).append(keys.data());
  return position;
}

}  // namespace

uint32_t FeatureSet::write(Bytes& file, const KeyBox& keyBox) const {
  const Masks masks(*this);
  std::vector<uint32_t> addresses;
  for (uint32_t i = 0; i < filing.size(); ++i) {
    addresses.push_back(file.size());
    masks.writeNumber(file, i);
    // The values stand in the order of the columns without any marks between them; only the mask
    // tells which are there. The has function and the packer must therefore agree, both being
    // asked by item and not by index.
    for (size_t c = 0; c < columns.size(); ++c)
      if (masks.mask(i) >> c & 1) columns[c].pack(file, filing.item(i));
    file.align();
  }
  addresses.push_back(file.size());

  Bytes encodings, names;
  encodings.u8(0);
  names.u8(0);
  for (const Column& column : columns) {
    // Codecs refuse position 0 even where there is nothing for them to read.
    const uint32_t common = file.size();
    file.append(column.common.empty() ? std::string(4, '\0') : column.common);
    // A column without an index has 0 as the position of its index.
    const uint32_t index = column.isIndexed ? writeAttributeIndex(file, column, filing) : 0;
    encodings.padded(column.encoding, nameSize).u32(column.version).u32(common).u32(index);
    names.padded(column.name, nameSize);
  }
  const uint32_t maskTable = file.size();
  masks.write(file, columns.size());
  const uint32_t encodingTable = file.size();
  file.append(encodings.data());
  const uint32_t nameTable = file.size();
  file.append(names.data());
  const uint32_t attributes = file.size();
  file.u8(static_cast<uint32_t>(columns.size())).u32(maskTable).u32(encodingTable).u32(nameTable);

  const uint32_t spatialIndex = writeSpatialIndex(file, filing, keyBox, addresses);
  const uint32_t header = file.size();
  file.i32(bounds.west).i32(bounds.south).i32(bounds.east).i32(bounds.north);
  file.u32(attributes).u32(spatialIndex);
  return header;
}

}  // namespace region
