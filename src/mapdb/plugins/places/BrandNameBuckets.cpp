#include "mapdb/plugins/places/BrandNameBuckets.h"

#include <algorithm>
#include <string>

#include "mapdb/plugins/places/BrandNameText.h"

namespace Qz::MapDb {
namespace {

constexpr uint32_t mostBuckets = 20;  // of a word in the first table

// The buckets that hold texts with this beginning; no more than the limit and one.
struct Buckets {
  Buckets(const PrefixArray& table, std::string_view beginning, uint32_t limit)
      : first(table.Find(beginning)), end(first + 1) {
    while (end < table.Size() && end - first <= limit &&
           table.Prefix(end, beginning.size()) <= beginning)
      ++end;
  }
  uint32_t size() const { return end - first; }
  KeyRange keys(const PrefixArray& table, uint32_t before) const {
    uint32_t match = 0;  // of a bucket: stored with the text behind it
    for (uint32_t i = first; i < end; ++i) match += table.GetMatch(i + 1);
    return {match, before + first, before + end - 1};
  }

  uint32_t first;
  uint32_t end;
};

}  // namespace

bool AddKeyOnce(uint32_t key, AttrKeys& keys) {
  if (keys.full()) return false;
  if (std::find(keys.begin(), keys.end(), key) == keys.end()) keys.add(key);
  return true;
}

bool AddRarestKeys(std::vector<KeyRange> ranges, AttrKeys& keys) {
  constexpr uint32_t frequent = 30;
  const auto byMatch = [](const KeyRange& a, const KeyRange& b) { return a.match < b.match; };
  std::sort(ranges.begin(), ranges.end(), byMatch);
  for (const KeyRange& range : ranges) {
    if (range.match >= uint64_t{ranges[0].match} * frequent) break;
    for (uint32_t key = range.first; key <= range.last; ++key)
      if (!AddKeyOnce(key, keys)) return false;
    if (keys.full()) return false;
  }
  return true;
}

bool BrandNameBuckets::Set(const std::vector<uint8_t>& block, uint32_t firstOffset,
                           uint32_t firstCount, uint32_t secondOffset, uint32_t secondCount) {
  return firstOffset != 0 && first_.Set(block.data(), block.size(), firstOffset, firstCount) &&
         (secondOffset == 0 || second_.Set(block.data(), block.size(), secondOffset, secondCount));
}

bool BrandNameBuckets::KeysForName(std::string_view name, bool toUpper, AttrKeys& keys) const {
  if (!Validate()) return false;
  std::string compact;
  std::vector<std::string_view> suffixes;
  SplitIntoSuffix(NormaliseBrandName(name, toUpper), compact, suffixes);
  for (const std::string_view suffix : suffixes)
    if (!AddKeyOnce(first_.Find(suffix), keys) ||
        (second_.Validate() && !AddKeyOnce(first_.Size() + second_.Find(suffix), keys)))
      return false;
  return true;
}

bool BrandNameBuckets::KeysForQuery(const char* query, bool toUpper, AttrKeys& keys) const {
  if (!query || !*query || !Validate()) return true;
  std::string compact;
  std::vector<std::string_view> suffixes;
  SplitIntoSuffix(NormaliseBrandName(query, toUpper), compact, suffixes);
  if (suffixes.size() * std::max(SecondSize() / 26, mostBuckets) > AttrKeys::mostKeys) return false;

  std::vector<KeyRange> ranges;
  uint32_t left = AttrKeys::mostKeys - 1;
  for (const std::string_view suffix : suffixes) {
    Buckets found(first_, suffix, mostBuckets);
    if (found.size() <= mostBuckets && found.size() <= left) {
      ranges.push_back(found.keys(first_, 0));
    } else {
      if (!second_.Validate()) return false;
      found = Buckets(second_, suffix, left);
      if (found.size() > left) return false;
      ranges.push_back(found.keys(second_, first_.Size()));
    }
    left -= found.size();
  }
  return AddRarestKeys(std::move(ranges), keys);
}

}  // namespace Qz::MapDb
