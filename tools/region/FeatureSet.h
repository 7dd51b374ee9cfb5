#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "region/Bytes.h"
#include "region/Filing.h"

namespace region {

// One attribute of a feature type, and how it is stored.
struct Column {
  using Pack = std::function<void(Bytes& out, uint32_t item)>;

  std::string name;      // by which the engine asks for it
  std::string encoding;  // with its version, names the codec
  uint32_t version;
  Pack pack;

  std::string common = {};                      // data for the codec; empty where it has none
  std::function<bool(uint32_t item)> has = {};  // absent: every feature has a value

  // The features to be found by each key, where there is an index.
  bool isIndexed = false;
  std::vector<std::pair<uint32_t, uint32_t>> keys = {};  // key and item, in any order
};

struct Feature {
  uint16_t set = 0xFFFF;
  uint32_t index = 0x7FFFFFFF;

  auto operator<=>(const Feature&) const = default;
};

// What one cell of the index holds of a large area or a long line.
struct Piece {
  uint32_t whole;  // item
  uint32_t key;
  std::string fields;  // as they are stored behind the index of the whole
};

// All features of one type. They are called items here and numbered as in the model.
struct FeatureSet {
  enum Kind : uint8_t { Points, Lines, Areas, Boxes };

  std::string type;
  Kind kind = Points;
  uint16_t id = 0;        // its place among all sets of the database
  uint16_t secondId = 0;  // where some features lie in a second file
  Filing filing;
  std::vector<Piece> pieces;  // further items, behind those of the model
  Box bounds;                 // of all its features
  std::vector<Column> columns;

  uint32_t size() const { return filing.size() - static_cast<uint32_t>(pieces.size()); }
  Feature feature(uint32_t item) const {
    return {filing.isInSecond(item) ? secondId : id, filing.index(item)};
  }
  void packId(Bytes& out, uint32_t item) const {
    out.u16(feature(item).set).u32(feature(item).index);
  }

  // Adds a column; the reference holds until the next one.
  Column& add(const std::string& name, const std::string& encoding, uint32_t version,
              Column::Pack pack) {
    return columns.emplace_back(Column{name, encoding, version, std::move(pack)});
  }
  // Appends records, tables and indexes to a data file; returns where the set's header lies.
  uint32_t write(Bytes& file, const KeyBox& keyBox) const;
};

}  // namespace region
