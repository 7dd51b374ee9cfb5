/*
 * Writes and reads a block of shared periods and time zones that records name by a 16-bit number.
 * The generator counts the items in AddTimeRelatedInfo, and GenCommonData then numbers them and
 * builds the block, so the index getters have answers only after it. The block holds two entry
 * counts, the table of ends for periods and for zones, and then the bytes of both. On the other
 * side Init checks the tables before GetTimeRelatedInfo looks numbers up in them.
 */
#include "mapdb/helpers/CommonTimeInfo.h"

#include <algorithm>
#include <cstdio>
#include <tuple>

#include "mapdb/common/LittleEndian.h"

namespace Qz::MapDb {
namespace {

constexpr uint32_t zoneHead = 8;      // offset and shift, before the period
// A 32-bit key and a 16-bit period number.
constexpr unsigned recordEntry = 48;  // bits

// Gives every item its number, the most frequent first, of equally frequent ones the last.
template <typename Counts, typename Indexes, typename Write>
void number(const char* what, const Counts& counts, Indexes& indexes, std::string& table,
            std::string& data, Write write) {
  std::printf("[CommonTimeInfoGen]Number of Common Time %s is: %zu\n", what, counts.size());
  std::vector<typename Counts::const_iterator> items;
  // Collected backwards, because the stable sort then keeps the last of equally frequent items in
  // front.
  for (auto item = counts.end(); item != counts.begin();) items.push_back(--item);
  std::stable_sort(items.begin(), items.end(),
                   [](const auto& a, const auto& b) { return a->second > b->second; });
  // The leading 0 lets item n lie between entries n - 1 and n: items of 3 and 5 bytes give 0, 3,
  // 8. Without items the table stays empty.
  if (!items.empty()) AppendLittle(table, uint32_t{0});
  // Both kinds share one data string, but the ends count from where this kind begins.
  const size_t start = data.size();
  indexes.clear();
  for (const auto& item : items) {
    write(item->first);
    AppendLittle(table, static_cast<uint32_t>(data.size() - start));
    // Numbers start at 1, as the getters answer 0 for an unknown item.
    indexes.emplace(item->first, static_cast<uint16_t>(indexes.size() + 1));
  }
}

}  // namespace

uint32_t CommonTimeInfoRdr::Items::end(uint32_t entry) const {
  return LoadLittle<uint32_t>(table + size_t{4} * entry);
}

bool CommonTimeInfoRdr::Items::ascends(uint32_t leastSize) const {
  // Comparing neighbours first keeps the unsigned subtraction from wrapping.
  for (uint32_t i = 1; i < entries; ++i)
    if (end(i) < end(i - 1) || end(i) - end(i - 1) < leastSize) return false;
  return true;
}

std::vector<uint8_t> CommonTimeInfoRdr::Items::get(uint32_t item, uint32_t skipped) const {
  return {data + end(item - 1) + skipped, data + end(item)};
}

bool CommonTimeInfoRdr::Init(const uint8_t* block, size_t size) {
  Reset();
  BitSpan in(block, size);
  Items periods, zones;
  periods.entries = in.read(32);
  zones.entries = in.read(32);
  const auto bytes = [&in](uint64_t count) {
    // Dividing what is left, rather than multiplying the count, avoids an overflow.
    return count <= in.left() / 8 ? in.bytes(static_cast<size_t>(count)) : (in.fail(), nullptr);
  };
  periods.table = bytes(uint64_t{4} * periods.entries);
  zones.table = bytes(uint64_t{4} * zones.entries);
  // The failure test comes first because ascends reads the tables. Zones need at least 8 bytes
  // each, since GetTimeRelatedInfo loads offset and shift without a further check.
  if (in.failed() || !periods.ascends(0) || !zones.ascends(zoneHead)) return false;
  periods.data = bytes(periods.size());
  zones.data = bytes(zones.size());
  if (in.failed()) return false;
  periods_ = periods;
  zones_ = zones;
  return true;
}

bool CommonTimeInfoRdr::GetTimeRelatedInfo(BitSpan& in, TimeRelatedInfo* info) const {
  const uint32_t count = in.read(16);
  const uint32_t zone = in.read(16);
  // The count is checked before any entry is read: 100 bits left allow 2 entries of 48.
  if (!zones_.has(zone) || count > in.left() / recordEntry) return in.fail();
  // Without a place for the result the entries are passed over, so the stream still ends up behind
  // the record.
  if (!info) return in.skip(size_t{recordEntry} * count);

  const uint8_t* const head = zones_.data + zones_.end(zone - 1);
  info->zone = {LoadLittle<int32_t>(head), LoadLittle<int32_t>(head + 4),
                zones_.get(zone, zoneHead)};
  info->restrictions.clear();
  for (uint32_t i = 0; i < count; ++i) {
    const uint32_t key = in.read(32);
    const uint32_t period = in.read(16);
    // By now info may hold the zone and some restrictions, so its content counts only when the
    // answer is true.
    if (!periods_.has(period)) return in.fail();
    info->restrictions.push_back({key, periods_.get(period)});
  }
  return true;
}

bool CommonTimeInfoGen::PeriodOrder::operator()(const std::vector<uint8_t>& a,
                                                const std::vector<uint8_t>& b) const {
  // Shorter periods come first; the bytes decide between equal lengths.
  return a.size() != b.size() ? a.size() < b.size() : a < b;
}

bool CommonTimeInfoGen::ZoneOrder::operator()(const TimeZoneInfo& a, const TimeZoneInfo& b) const {
  const auto head = [](const TimeZoneInfo& zone) {
    return std::make_tuple(zone.offset, zone.daylightShift);
  };
  return head(a) != head(b) ? head(a) < head(b) : PeriodOrder()(a.period, b.period);
}

void CommonTimeInfoGen::AddTimeRelatedInfo(const TimeRelatedInfo& info) {
  // A zone that occurs only without restrictions isn't counted and so gets no number.
  if (info.restrictions.empty()) return;
  ++zoneCounts_[info.zone];
  for (const TimeRelatedRestriction& restriction : info.restrictions)
    ++periodCounts_[restriction.period];
}

std::string CommonTimeInfoGen::GenCommonData() {
  std::string tables, data;
  const auto append = [&data](const std::vector<uint8_t>& period) {
    data.append(period.begin(), period.end());
  };
  number("Restriction", periodCounts_, periodIndexes_, tables, data, append);
  // Marks where the zone table begins, so periods must be numbered first. Two periods and one zone
  // give counts of 3 and 2, the leading zeros included.
  const size_t periodTable = tables.size();
  number("Zone", zoneCounts_, zoneIndexes_, tables, data, [&](const TimeZoneInfo& zone) {
    AppendLittle(data, zone.offset);
    AppendLittle(data, zone.daylightShift);
    append(zone.period);
  });

  std::string block;
  AppendLittle(block, static_cast<uint32_t>(periodTable / 4));
  AppendLittle(block, static_cast<uint32_t>((tables.size() - periodTable) / 4));
  return block + tables + data;
}

uint16_t CommonTimeInfoGen::GetTimeRestrictionIndex(const TimeRelatedRestriction& item) const {
  const auto found = periodIndexes_.find(item.period);
  // 0 also comes back for everything before GenCommonData has run.
  return found == periodIndexes_.end() ? 0 : found->second;
}

uint16_t CommonTimeInfoGen::GetTimeZoneIndex(const TimeZoneInfo& zone) const {
  const auto found = zoneIndexes_.find(zone);
  return found == zoneIndexes_.end() ? 0 : found->second;
}

}  // namespace Qz::MapDb
