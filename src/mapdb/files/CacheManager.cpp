#include "mapdb/files/CacheManager.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <new>
#include <vector>

#include "mapdb/common/InputStream.h"
#include "mapdb/index/SpatialIndex.h"

namespace Qz::MapDb {

namespace {
constexpr uint32_t runLength = 128;  // features that are read together
constexpr size_t padding = 4;        // zeros behind them
}  // namespace

struct CacheManager::FeatSubBlock {
  Bytes bytes;
  uint32_t start = 0;  // in the file
  uint32_t size = 0;
  std::vector<uint32_t> places;  // where each record begins here, and where the last one ends

  size_t charge() const { return size + padding + places.size() * sizeof places[0]; }
};

// One block of a spatial index, with those of its features that were asked for.
struct CacheManager::CacheItem {
  Bytes index;
  size_t indexSize = 0;
  SecondLevelBlock block;  // over the index bytes
  uint32_t count = 0;      // its features: items past the set's last feature are none
  std::vector<FeatSubBlock> features;
  size_t charged = 0;  // bytes
};

CacheManager::CacheManager(RetiredBuffers& retired) : retired_(retired) {}
CacheManager::~CacheManager() = default;

void CacheManager::SetCacheSize(size_t bytes) {
  capacity_ = bytes;
  while (used_ > capacity_) DropOldest();
}

void CacheManager::Shed(CacheItem& item) {
  latest_ = {};
  for (FeatSubBlock& run : item.features) {
    if (!run.bytes) continue;
    item.charged -= run.charge();
    used_ -= run.charge();
    retired_.retire(std::move(run.bytes));
    run = {};
  }
}

void CacheManager::DropOldest() {
  const std::unique_ptr<CacheItem> item = items_.pop_back();
  Shed(*item);
  used_ -= item->charged;
  retired_.retire(std::move(item->index));
}

// The most recently used block stays, but it may lose its features.
bool CacheManager::MakeRoom(size_t bytes) {
  if (bytes > capacity_) return false;
  while (capacity_ - used_ < bytes && items_.size() > 1) DropOldest();
  if (capacity_ - used_ < bytes && !items_.empty()) Shed(*items_.begin()->second);
  return capacity_ - used_ >= bytes;
}

CacheManager::CacheItem* CacheManager::LoadItem(InputStream& stream, uint16_t featSetId,
                                                const SpatialIndexTwoLevel& index,
                                                uint32_t blockNumber) {
  const uint64_t key = uint64_t{featSetId} << 32 | blockNumber;
  if (const auto* const found = items_.find(key)) return found->get();
  const size_t size = index.GetLargestBlockSize();
  if (blockNumber >= index.GetBlockCount() || size > capacity_) return nullptr;
  while (capacity_ - used_ < size) DropOldest();

  auto item = std::make_unique<CacheItem>();
  item->index.reset(new (std::nothrow) uint8_t[size]);
  if (!item->index) return nullptr;
  item->indexSize = index.FillBlockBuf(stream, blockNumber, item->index.get());
  if (!item->block.SetInBuffer(item->index.get(), item->indexSize)) return nullptr;
  const uint32_t first = index.GetFeatIndex(blockNumber, 0), end = index.GetFeatureCount();
  item->count = first < end ? std::min(item->block.GetCount(), end - first) : 0;
  item->features.resize((item->count + runLength - 1) / runLength);
  item->charged = size;
  used_ += size;
  return items_.insert(key, std::move(item))->get();
}

bool CacheManager::LoadSubBlock(InputStream& stream, CacheItem& item, uint32_t number) {
  FeatSubBlock& run = item.features[number];
  if (run.bytes) return true;
  const uint32_t first = number * runLength, last = std::min(first + runLength, item.count);
  const uint32_t start = item.block.GetAddress(first), end = item.block.GetAddress(last);
  if (start == 0 || end <= start || end > stream.GetFileSize()) return false;
  FeatSubBlock loaded{nullptr, start, end - start, {}};
  loaded.places.reserve(last - first + 1);
  for (uint32_t i = first; i <= last; ++i)
    loaded.places.push_back(item.block.GetAddress(i) - start);
  if (!MakeRoom(loaded.charge())) return false;
  loaded.bytes.reset(new (std::nothrow) uint8_t[loaded.size + padding]);
  if (!loaded.bytes || !stream.Read(loaded.bytes.get(), loaded.size, start)) return false;
  std::memset(loaded.bytes.get() + loaded.size, 0, padding);
  item.charged += loaded.charge();
  used_ += loaded.charge();
  run = std::move(loaded);
  return true;
}

CacheManager::Run CacheManager::FindRun(InputStream& stream, uint16_t featSetId,
                                        const SpatialIndexTwoLevel& index, uint32_t featureIndex) {
  const uint32_t position = index.GetPosition(featureIndex);
  CacheItem* const item = LoadItem(stream, featSetId, index, index.GetBlockNumber(featureIndex));
  if (!item || position >= item->count || !LoadSubBlock(stream, *item, position / runLength))
    return {};
  const FeatSubBlock& run = item->features[position / runLength];
  return {featSetId,
          featureIndex - position % runLength,
          static_cast<uint32_t>(run.places.size()) - 1,
          run.places.data(),
          run.bytes.get(),
          run.size,
          run.start};
}

bool CacheManager::Get2ndLvSpatialIndexBlock(InputStream& stream, uint16_t featSetId,
                                             const SpatialIndexTwoLevel& index,
                                             uint32_t blockNumber, SecondLevelBlock& block) {
  const CacheItem* const item = LoadItem(stream, featSetId, index, blockNumber);
  return item && block.SetInBuffer(item->index.get(), item->indexSize);
}

void CacheManager::PrintItem(const CacheItem* item) {
  if (!item) {
    std::printf("NULL");
    return;
  }
  const bool hasFeatures =
      std::any_of(item->features.begin(), item->features.end(),
                  [](const FeatSubBlock& run) { return run.bytes != nullptr; });
  std::printf("[<i,%s> s:%zu]", hasFeatures ? "f" : "", item->charged);
}

void CacheManager::PrintList() const {
  std::printf("LRU List:H: ");
  PrintItem(items_.empty() ? nullptr : items_.begin()->second.get());
  std::printf(" T: ");
  PrintItem(items_.empty() ? nullptr : std::prev(items_.end())->second.get());
  std::printf(" C:%zu Left:%zu\n", capacity_, capacity_ - used_);
  for (const auto& [key, item] : items_) {
    PrintItem(item.get());
    std::printf("->");
  }
  std::printf("\n");
}

}  // namespace Qz::MapDb
