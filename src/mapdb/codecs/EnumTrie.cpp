#include "mapdb/codecs/EnumTrie.h"

#include <numeric>

#include "mapdb/codecs/BitSpan.h"
#include "mapdb/common/LittleEndian.h"
#include "mapdb/common/QzFile.h"
#include "mapdb/common/Utf8Case.h"

namespace Qz::MapDb {
namespace {

constexpr uint32_t continued = 1u << 22;
constexpr uint32_t endBit = 1u << 23;
constexpr uint32_t siblingMask = continued - 1;

// Inits a trie over the bytes of a file, which then belong to it.
template <typename Trie>
bool initFromFile(const std::string& path, std::shared_ptr<const std::string>& owner, Trie& trie) {
  QzFileReader file;
  if (!file.Open(path)) return false;
  const auto bytes = std::make_shared<std::string>(static_cast<size_t>(file.GetFileSize()), '\0');
  if (file.Read(bytes->data(), bytes->size()) != bytes->size()) return false;
  owner = bytes;
  return trie.Init(reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size());
}

}  // namespace

EnumEntry EnumEntry::Load(const uint8_t* bytes) {
  const uint32_t word = LoadLittle<uint32_t>(bytes) >> 8;
  return {bytes[0], word & siblingMask, LoadLittle<uint16_t>(bytes + 4), (word & continued) != 0,
          (word & endBit) != 0};
}

void EnumEntry::Store(uint8_t* bytes) const {
  const uint32_t word =
      (sibling & siblingMask) | (isContinued ? continued : 0) | (isEnd ? endBit : 0);
  StoreLittle(bytes, word << 8 | code);
  StoreLittle(bytes + 4, static_cast<uint16_t>(descendants));
}

bool BinEnumTrie::Init(const uint8_t* bytes, size_t length) {
  entryCount_ = wordCount_ = 0;
  if (!bytes || length < headerSize) return false;
  const auto entries = LoadLittle<uint32_t>(bytes), words = LoadLittle<uint32_t>(bytes + 4);
  if (entries > (length - headerSize) / EnumEntry::storedSize || words > entries) return false;
  entries_ = bytes + headerSize;
  entryCount_ = entries;
  wordCount_ = words;
  return true;
}

bool BinEnumTrie::InitDataFromFile(const std::string& path) {
  return initFromFile(path, file_, *this);
}

EnumEntry BinEnumTrie::ParseEntry(uint32_t index) const {
  return EnumEntry::Load(entries_ + size_t{index} * EnumEntry::storedSize);
}

bool BinEnumTrie::Entry::GoRight() {
  if (!isRoot_) return entry_.isContinued && MoveTo(index_ + 1);
  isRoot_ = !MoveTo(0);
  return !isRoot_;
}

bool BinEnumTrie::Entry::MoveTo(uint32_t index) {
  if (index >= trie_->entryCount_) return false;
  index_ = index;
  entry_ = trie_->ParseEntry(index);
  return true;
}

bool BinEnumLzTrie::Init(const uint8_t* bytes, size_t length) {
  constexpr size_t sequence = 9;         // bytes before the sequence
  constexpr size_t entryHeaderSize = 5;  // bytes between the sequence and the nodes
  positionCount_ = wordCount_ = 0;
  if (!bytes || length < sequence + entryHeaderSize) return false;
  const auto words = LoadLittle<uint32_t>(bytes), positions = LoadLittle<uint32_t>(bytes + 4);
  const uint8_t width = bytes[8];
  const uint64_t sequenceSize = (uint64_t{positions} * width + 7) / 8;
  if (width == 0 || width > 32 || sequenceSize > length - sequence - entryHeaderSize) return false;
  const uint8_t* const entryHeader = bytes + sequence + sequenceSize;
  if (*entryHeader < EnumEntry::storedSize) return false;

  sequence_ = bytes + sequence;
  sequenceSize_ = static_cast<size_t>(sequenceSize);
  entries_ = entryHeader + entryHeaderSize;
  entriesSize_ = length - sequence - sequenceSize_ - entryHeaderSize;
  positionCount_ = positions;
  wordCount_ = words;
  width_ = width;
  entrySize_ = *entryHeader;
  if (HoldsWords(Entry(*this), words, positions)) return true;
  positionCount_ = wordCount_ = 0;
  return false;
}

bool BinEnumLzTrie::InitDataFromFile(const std::string& path) {
  return initFromFile(path, file_, *this);
}

uint32_t BinEnumLzTrie::ParseTrieIndex(uint32_t position) const {
  return BitSpan(sequence_, sequenceSize_).at(size_t{position} * width_, width_);
}

bool BinEnumLzTrie::GetEntryUseTrieIndex(uint32_t position, EnumEntry& entry) const {
  if (position >= positionCount_) return false;
  const uint64_t offset = uint64_t{ParseTrieIndex(position)} * entrySize_;
  if (offset + EnumEntry::storedSize > entriesSize_) return false;
  entry = EnumEntry::Load(entries_ + offset);
  return true;
}

bool BinEnumLzTrie::Entry::GoRight() {
  if (!isRoot_) return entry_.isContinued && MoveBy(1);
  at_ = {0, trie_->positionCount_};
  isRoot_ = false;
  return Settle();
}

bool BinEnumLzTrie::Entry::MoveBy(uint32_t distance) {
  at_.position += distance;
  at_.left -= distance;
  return Settle();
}

// Leaves the runs that are over and follows pointers, until there is a node.
bool BinEnumLzTrie::Entry::Settle() {
  while (++steps_ < mostTrieSteps) {
    while (at_.left == 0 && !returns_.empty()) {
      at_ = returns_.back();
      returns_.pop_back();
    }
    if (at_.left == 0 || !trie_->GetEntryUseTrieIndex(at_.position, entry_)) break;
    if (entry_.isEnd || entry_.isContinued) return true;

    const uint32_t target = entry_.sibling;
    if (target >= trie_->positionCount_) break;
    if (entry_.code == 0) {
      returns_.clear();
      at_ = {target, trie_->positionCount_ - target};
    } else {
      returns_.push_back({at_.position + 1, at_.left - 1});
      at_ = {target, entry_.code};
    }
  }
  entry_ = {};
  at_.left = 0;
  return false;
}

template <typename Trie>
size_t BasicEnumTrieSearcher<Trie>::GetCasePrefixIDs(std::string_view query,
                                                     std::vector<uint32_t>& ids) const {
  ids.clear();
  if (query.empty()) {
    ids.resize(std::min(trie_.GetWordCount(), mostListedWords));
    std::iota(ids.begin(), ids.end(), 1);
  } else {
    MatchLetters(Root(), trie_.GetWordCount(), query, ids);
  }
  return ids.size();
}

template class BasicEnumTrieSearcher<BinEnumTrie>;
template class BasicEnumTrieSearcher<BinEnumLzTrie>;

}  // namespace Qz::MapDb
