#pragma once

#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include "mapdb/plugins/PluginTable.h"
#include "mapdb/plugins/Registry.h"

// Common data in one piece: a header of words, then tables whose places the header tells.
namespace place_packing {

using namespace Qz::MapDb;

class Block {
 public:
  explicit Block(size_t headerWords) : bytes_(4 * headerWords, '\0') {}

  Block& word(size_t number, size_t value) {
    StoreLittle(&bytes_[4 * number], static_cast<uint32_t>(value));
    return *this;
  }
  // These give the word the table's place.
  Block& table(size_t number, const std::string& bytes) {
    word(number, bytes_.size());
    bytes_ += bytes;
    return *this;
  }
  Block& table(size_t number, const std::vector<uint32_t>& words) {
    std::string bytes;
    for (const uint32_t value : words) AppendLittle(bytes, value);
    return table(number, bytes);
  }
  // The place of each text and of the end, then the texts; with counts, one before each place.
  Block& texts(size_t number, const std::vector<std::string>& texts,
               const std::vector<uint32_t>& counts = {}) {
    std::vector<uint32_t> entries;
    const size_t entrySize = counts.empty() ? 4 : 8;
    const size_t start = bytes_.size() + entrySize * (texts.size() + 1);
    std::string all;
    for (size_t i = 0; i <= texts.size(); ++i) {
      if (!counts.empty()) entries.push_back(counts[i]);
      entries.push_back(static_cast<uint32_t>(start + all.size()));
      if (i < texts.size()) all += texts[i];
    }
    table(number, entries);
    bytes_ += all;
    return *this;
  }

  // With its size in this word.
  std::string data(size_t sizeWord) { return word(sizeWord, bytes_.size()).bytes_; }

 private:
  std::string bytes_;
};

inline std::unique_ptr<plugin_table::Codec> openPlugin(const char* encoding, uint32_t version,
                                                       const std::string& common = "") {
  static const std::vector<RegisterAttrImpl> plugins = RegisterPlacesAttrs();
  for (const RegisterAttrImpl& plugin : plugins)
    if (std::strcmp(plugin.name, encoding) == 0 && plugin.version == version)
      return std::make_unique<plugin_table::Codec>(plugin, common);
  return nullptr;
}

// The keys of a search text; tooMany alone when the plugin gives up.
constexpr uint32_t tooMany = 0xFFFFFFFF;
inline std::vector<uint32_t> findKeys(const plugin_table::Codec& codec, const std::string& query) {
  AttrKeys keys;
  if (!codec->KeysForQuery(query.c_str(), keys)) return {tooMany};
  return {keys.begin(), keys.end()};
}

// Names of places in words: the first one is empty, the second is the word CAFE and a text, the
// third a text and the word PARIS. The index is left to the caller.
inline Block brandNameWords() {
  constexpr uint32_t Text = 1, Nothing = 2, Word = 3;
  Block block(11);
  block.word(1, 1).word(3, 1);  // bytes of a name's form and of a word
  block.table(6, std::vector<uint32_t>{0, Word | Nothing << 2 | Text << 4, Text | Word << 2});
  block.texts(7, {"CAFE", "PARIS"});
  return block;
}

}  // namespace place_packing
