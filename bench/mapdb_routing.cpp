/*
 * Packs the RA column of a made town once, then sets the work of its codec on each road's bytes
 * against a plain memcpy. Records picks the codec that fits the column, gives it the column's
 * common data and cuts the packed bytes into one span per road. Both benchmarks run over these
 * spans.
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include "mapdb/attributes/RouteAttrsValue.h"
#include "mapdb/common/CachedInputStream.h"
#include "mapdb/plugins/Registry.h"
#include "region/Sets.h"
#include "region/Town.h"
#include "support/TemporaryFolder.h"

// The routing records of a town of 200,000 roads, measured and decoded, against a copy of the same
// bytes, record by record.
namespace {

using namespace Qz::MapDb;

struct Records {
  Records() {
    const region::Region town = region::Town{316, 316}.make();
    const region::Sets sets(town, region::Index::Flat, false);
    const std::vector<region::Column>& columns = sets.find("RF")->columns;
    const region::Column& column =
        *std::find_if(columns.begin(), columns.end(), [](const auto& c) { return c.name == "RA"; });
    for (const RegisterAttrImpl& plugin : RegisterRoutingAttrs())
      if (plugin.name == column.encoding && plugin.version == column.version)
        codec.reset(plugin.create());
    const support::TemporaryFolder folder;
    support::writeFile(folder.path("common"), column.common);
    FullCacheInputStream stream;
    stream.Open(folder.path("common"));
    codec->ReadCommonData(&stream, 0);

    region::Bytes packed;
    // One entry more than there are roads: records of 5 and 3 bytes give 0, 5, 8, and so the spans
    // 0 to 5 and 5 to 8.
    std::vector<size_t> ends = {0};
    for (uint32_t road = 0; road < town.roads.size(); ++road) {
      column.pack(packed, road);
      ends.push_back(packed.data().size());
    }
    // The spans point into bytes, so they can be made only once it has its final content.
    bytes = packed.data();
    for (size_t i = 1; i < ends.size(); ++i)
      fields.emplace_back(&bytes[ends[i - 1]], ends[i] - ends[i - 1]);
  }

  std::unique_ptr<AttrImplBase> codec;
  std::string bytes;
  std::vector<BitSpan> fields;
};
const Records& records() {
  static const Records all;
  return all;
}

void decode(benchmark::State& state) {
  const Records& all = records();
  const std::unique_ptr<AttrValue> value(all.codec->CreateAttribute(nullptr));
  // The same object as value, so GetLength() reads what FromOrvik() has just decoded. The cast
  // throws if the codec makes another type.
  const auto& record = dynamic_cast<const RouteAttrsValue&>(*value);
  for (auto _ : state) {
    uint64_t sum = 0;
    for (uint32_t i = 0; i < all.fields.size(); ++i) {
      sum += static_cast<uint32_t>(all.codec->BitSize(nullptr, {0, i}, all.fields[i]));
      if (value->FromOrvik({0, i}, all.fields[i]) < 0) state.SkipWithError("damaged");
      sum += record.GetLength();
    }
    benchmark::DoNotOptimize(sum);
  }
}
BENCHMARK(decode)->Name("routing_records/ours");

void copy(benchmark::State& state) {
  uint8_t copied[4096];
  for (auto _ : state)
    for (const BitSpan& field : records().fields) {
      // left() counts bits, hence the 8. A record longer than the buffer is copied only as far as
      // it fits.
      std::memcpy(copied, field.data(), std::min(field.left() / 8, sizeof copied));
      benchmark::DoNotOptimize(copied);
    }
}
BENCHMARK(copy)->Name("routing_records/reference");

}  // namespace
