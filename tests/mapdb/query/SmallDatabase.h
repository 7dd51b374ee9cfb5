/*
 * Turns descriptions of feature sets into the bytes of a data file and of the group file that
 * names it. dataFile has detail::append write each set, with records first and the set's header
 * last, because each part stores offsets of parts before it. It then adds the table of sets, fills
 * in the file header and appends a digest. groupFile needs finished data files, since it copies
 * their digests.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "mapdb/common/LittleEndian.h"
#include "mapdb/common/MD5Encoder.h"
#include "mapdb/index/SecondLevelBlock.h"

// Map databases of a few features, written byte by byte for tests that need odd ones.
namespace small_database {

using Qz::MapDb::AppendLittle;
using Qz::MapDb::StoreLittle;

// Longer values are cut and shorter ones filled with zero bytes: "PF" in 15 bytes is followed by
// 13 zeros. A value that fills the field has no zero at its end.
inline std::string text(const std::string& value, size_t size) {
  std::string field = value.substr(0, size);
  field.resize(size);
  return field;
}

inline std::string digest(const std::string& bytes) {
  Qz::MapDb::Md5Result result;
  Qz::MapDb::MD5Encoder::Calculate(bytes.data(), bytes.size(), result);
  return {result.begin(), result.end()};
}

// Each number takes four bytes, low byte first, in the order of the arguments. Negative ones wrap:
// -1000 becomes 18 FC FF FF. Fractions and upper bits are lost.
template <typename... Numbers>
std::string words(Numbers... numbers) {
  std::string bytes;
  (AppendLittle(bytes, static_cast<uint32_t>(numbers)), ...);
  return bytes;
}

struct Column {
  std::string name;
  std::string encoding;
  uint32_t version = 0x3000000;
};

struct Feature {
  uint8_t mask = 0;         // the number of the mask
  std::string fields = {};  // packed
  uint32_t key = 0;
};

struct FeatureSet {
  std::string type = "XX";
  uint8_t kind = 0;
  std::vector<Column> columns = {};
  std::vector<Feature> features = {};  // by rising key
  std::vector<std::string> masks = {"\xff"};
  int32_t coverage[4] = {0, 0, 1000, 1000};
  bool twoLevels = false;
  uint32_t blockSize = 4;  // features of a block
  int32_t deepest = 0;     // level of the cells
};

namespace detail {

// The index's body; the records lie at the addresses.
inline std::string oneLevel(const FeatureSet& set, const std::vector<uint32_t>& addresses) {
  // The addresses are one more than the features. The last is the end of the last record and goes
  // under the largest key, outside the count.
  std::string body = words(set.features.size());
  for (size_t i = 0; i < set.features.size(); ++i) body += words(set.features[i].key, addresses[i]);
  return body + words(0xFFFFFFFF, addresses.back());
}

// Addresses in the file are absolute, so the body must know the offset at which it will be placed.
// The set needs at least one feature and a blockSize of at least 1, or the loop would not advance.
inline std::string twoLevels(const FeatureSet& set, const std::vector<uint32_t>& addresses,
                             uint32_t offset) {
  constexpr unsigned blockBits = 8;
  std::vector<Qz::MapDb::SpatialKeyDwordItem> items;
  for (size_t i = 0; i < set.features.size(); ++i)
    items.push_back({set.features[i].key, addresses[i]});
  // The end of the last record follows as an extra item, under the last feature's own key.
  items.push_back({set.features.back().key, addresses.back()});
  std::string blocks, table;
  uint32_t largest = 0, count = 0, last = 0;
  for (uint32_t at = 0; at < set.features.size(); at += last, ++count) {
    last = std::min<uint32_t>(set.blockSize, static_cast<uint32_t>(set.features.size()) - at);
    Qz::MapDb::SecondLevelBlock block(blockBits, 1 << 20, 1);
    block.Fill(&items[at], static_cast<uint32_t>(items.size()) - at, last);
    const std::vector<uint8_t> bytes = block.Encode();
    // The head of the body takes 17 bytes, one for blockBits and four words, and the blocks follow
    // it. With an offset of 100 the first block lies at 117.
    table += words(items[at].key, offset + 17 + blocks.size());
    blocks.append(bytes.begin(), bytes.end());
    largest = std::max(largest, static_cast<uint32_t>(bytes.size()));
  }
  // This is one past the last feature number, with the block in the upper 8 bits. Ten features in
  // blocks of 4 make blocks of 4, 4 and 2, which gives (2 << 24) + 2.
  const uint32_t featureCount = ((count - 1) << (32 - blockBits)) + last;
  return std::string(1, static_cast<char>(blockBits)) +
         words(largest, featureCount, count, offset + 17 + blocks.size()) + blocks + table;
}

// Appends the set and returns the offset of its header.
inline uint32_t append(std::string& file, const FeatureSet& set) {
  const auto here = [&file] { return static_cast<uint32_t>(file.size()); };
  std::vector<uint32_t> addresses;
  for (const Feature& feature : set.features) {
    addresses.push_back(here());
    file += static_cast<char>(feature.mask);
    file += feature.fields;
  }
  addresses.push_back(here());

  // The offset is taken before the body is appended, because twoLevels builds its addresses on it.
  const uint32_t body = here();
  file += set.twoLevels ? twoLevels(set, addresses, body) : oneLevel(set, addresses);
  const uint32_t spatial = here();
  // The 0 before the body's offset is the margin: a float of zero has the same four bytes as the
  // number zero.
  file += words(set.twoLevels ? 2 : 1, -1000, -1000, 3000, 3000, 0, set.deepest, 0, body);

  const uint32_t masks = here();
  file += words(set.masks.size()) + '\0';
  for (const std::string& mask : set.masks) file += mask;
  const uint32_t common = here();
  file += words(0);
  const uint32_t encodings = here();
  file += '\0';
  for (const Column& column : set.columns)
    file += text(column.encoding, 32) + words(column.version, common, 0);
  const uint32_t names = here();
  file += '\0';
  for (const Column& column : set.columns) file += text(column.name, 32);

  const uint32_t attributes = here();
  file += static_cast<char>(set.columns.size()) + words(masks, encodings, names);
  const uint32_t header = here();
  file += words(set.coverage[0], set.coverage[1], set.coverage[2], set.coverage[3], attributes,
                spatial);
  return header;
}

}  // namespace detail

// The notes are their block's bytes, with the count in front.
inline std::string dataFile(const std::vector<FeatureSet>& sets, const std::string& notes = "") {
  std::string file(28, '\0');
  // The table is gathered apart, because each entry needs the header offset that append returns
  // only after writing the set.
  std::string table;
  AppendLittle(table, static_cast<uint16_t>(sets.size()));
  for (const FeatureSet& set : sets)
    table += text(set.type, 15) + static_cast<char>(set.kind) + words(detail::append(file, set));
  // Without notes the offset is 0 and nothing is written.
  const size_t notesOffset = notes.empty() ? 0 : file.size();
  file += notes;
  const size_t tableOffset = file.size();
  file += table;
  const std::string header =
      words(0x4F5256FE, 0x01000000, 7, 8, notesOffset, tableOffset, file.size());
  // The header has the 28 bytes kept for it, so offsets stay right. The file size in it leaves out
  // the digest, which is made last and covers the header.
  file.replace(0, header.size(), header);
  return file + digest(file);
}

struct GroupEntry {
  std::string name;
  std::string bytes;  // of the data file
  uint16_t featureSets = 1;
  uint16_t kind = 0;
  std::string tag = {};
};

struct TypeNames {
  std::string type;
  std::vector<std::string> attributes;
};

inline std::string groupFile(const std::vector<GroupEntry>& files,
                             const std::vector<TypeNames>& types) {
  std::string group(16, '\0');
  AppendLittle(group, static_cast<uint16_t>(files.size()));
  for (const GroupEntry& file : files) {
    // The last 16 bytes of the data file are its digest. Shorter bytes make substr throw.
    group += text(file.name, 64) + text(file.bytes.substr(file.bytes.size() - 16), 16);
    AppendLittle(group, file.featureSets);
    AppendLittle(group, file.kind);
    group += text(file.tag, 64);
  }
  const size_t typesOffset = group.size();
  AppendLittle(group, static_cast<uint16_t>(types.size()));
  // The lists of names start behind the type entries of 15 + 4 = 19 bytes. With one file and one
  // type that is 168 + 19 = 187.
  size_t list = group.size() + 19 * types.size();
  std::string lists;
  for (const TypeNames& type : types) {
    group += text(type.type, 15) + words(list + lists.size());
    lists += static_cast<char>(type.attributes.size());
    for (const std::string& name : type.attributes) lists += text(name, 32);
  }
  group += lists;
  // The explicit length keeps the zero byte that would otherwise end the text.
  group.replace(0, 16, std::string("PRG\0", 4) + words(16, typesOffset, group.size()));
  return group + digest(group);
}

}  // namespace small_database
