/*
 * Puts three kinds of question to OrvikReader and to a rival with the same content: the roads in a
 * box, a walk from road to road, and the nearest places of a name. Region builds the town on first
 * use and keeps it for the process; it fills the road table and the plain records by reading the
 * roads back from the map database. The box and place benchmarks take their points from
 * crossings(), which repeats itself, so both rivals get the same questions.
 */
#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/attributes/RouteAttrsValue.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Registry.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/OrvikReader.h"
#include "region/Maker.h"
#include "region/Town.h"
#include "support/TemporaryFolder.h"

// What the engine asks of a region of 200,000 roads, against SQLite and against plain memory.
namespace {

using namespace Qz::MapDb;

constexpr region::Town madeTown{320, 320};
constexpr size_t cacheBytes = 2048 * 1024;  // of each kind, as the engine sets it
constexpr int nearestCount = 10;

// What a route search looks at when it comes to a road.
struct Record {
  uint32_t length;
  uint16_t heading;
  uint8_t speedCategory, functionClass, flow;
  FeatureId next[2];  // across either end

  // Both ends start as the road itself and change only where a connected edge is found, so a walk
  // at a dead end stays where it is. The static_cast is unchecked: the value has to be a
  // RouteAttrsValue.
  Record(const FeatureId& id, const AttrValue* value) : next{id, id} {
    const auto& road = *static_cast<const RouteAttrsValue*>(value);
    length = road.GetLength();
    heading = road.GetTurnCost(true);
    speedCategory = road.GetSpeedCategory();
    functionClass = road.GetFunctionClass();
    flow = road.GetTrafficDirectionFlow();
    for (const bool toEnd : {false, true})
      if (DirectedEdgeId edge; road.GetConnectedDirEdge(edge, toEnd)) next[toEnd] = edge.id;
  }
  uint64_t sum() const { return length + heading + speedCategory + functionClass + flow; }
};

// Owns one prepared statement, hence no copies: two owners would finalize it twice. Parameters
// count from 1, columns from 0. After a step, reset() has to come before new values are bound.
class Statement {
 public:
  Statement(sqlite3* database, const char* text) {
    if (sqlite3_prepare_v2(database, text, -1, &statement_, nullptr) != SQLITE_OK) std::abort();
  }
  ~Statement() { sqlite3_finalize(statement_); }
  Statement(const Statement&) = delete;
  Statement& operator=(const Statement&) = delete;

  void bind(int place, int64_t number) { sqlite3_bind_int64(statement_, place, number); }
  // SQLITE_STATIC makes SQLite keep the pointer, not a copy, so the text has to stay in place
  // until the statement has run. The same holds for blobs.
  void bind(int place, const std::string& text) {
    sqlite3_bind_text(statement_, place, text.data(), static_cast<int>(text.size()), SQLITE_STATIC);
  }
  void bind(int place, const void* bytes, size_t size) {
    sqlite3_bind_blob(statement_, place, bytes, static_cast<int>(size), SQLITE_STATIC);
  }
  bool next() { return sqlite3_step(statement_) == SQLITE_ROW; }
  void reset() { sqlite3_reset(statement_); }
  void run() {
    next();
    reset();
  }
  int64_t number(int column) { return sqlite3_column_int64(statement_, column); }
  size_t size(int column) { return static_cast<size_t>(sqlite3_column_bytes(statement_, column)); }
  // Points into SQLite's own memory, which lasts only until the next step, reset or finalize.
  template <typename Thing>
  const Thing* blob(int column) {
    return static_cast<const Thing*>(sqlite3_column_blob(statement_, column));
  }

 private:
  sqlite3_stmt* statement_ = nullptr;
};

// The town as a map database, and with the same content in SQLite.
struct Region {
  static Region& get() {
    static Region region;
    return region;
  }
  Region();
  ~Region() { sqlite3_close(tables); }

  // Crossings in the middle of the town, at most so many streets away from it.
  std::vector<BinPoint> crossings(uint32_t reach) const;
  support::TemporaryFolder folder;
  region::MadeRegion made{madeTown.make(), folder.path(), {region::Index::Blocks}};
  OrvikDataset dataset{CreateEnvWithStaticPlugins()};
  OrvikReader* reader = nullptr;
  uint32_t shapeLine = 0, routing = 0;  // attribute ids
  sqlite3* tables = nullptr;
  std::vector<Record> records;  // by feature index
};

Region::Region() {
  dataset.fileCacheBytes = dataset.featureCacheBytes = dataset.attrIndexCacheBytes = cacheBytes;
  if (dataset.OpenGrpFile(made.groupPath(), ORVIK_OPEN_MODE::File) != 0 ||
      sqlite3_open(folder.path("tables").c_str(), &tables) != SQLITE_OK)
    std::abort();
  reader = dataset.GetOrvikReader();
  shapeLine = reader->GetAttrId("RF", PlombSymbol::SHAPE_LINE);
  routing = reader->GetAttrId("RF", "RA");

  // Its page cache is as large as one of ours when nobody says otherwise.
  sqlite3_exec(tables,
               "PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF; BEGIN;"
               "CREATE VIRTUAL TABLE boxes USING rtree_i32(id, west, east, south, north);"
               "CREATE TABLE roads(id INTEGER PRIMARY KEY, shape BLOB, record BLOB);"
               "CREATE VIRTUAL TABLE names USING fts5(name);"
               "CREATE TABLE places(id INTEGER PRIMARY KEY, x INTEGER, y INTEGER)",
               nullptr, nullptr, nullptr);
  Statement addBox(tables, "INSERT INTO boxes VALUES(?, ?, ?, ?, ?)");
  Statement addRoad(tables, "INSERT INTO roads VALUES(?, ?, ?)");
  ResultSet all;
  reader->Query(all, "RF", true);
  while (all.Next(false)) {
    const BinPolyline* line = nullptr;
    all.GetGeometry(line, false);
    const FeatureId id = all.GetFeatureId();
    // recordsInMemory() finds a road by its feature index, so the position in records has to equal
    // it. A gap or another order in the answer ends the run.
    if (id.index != records.size()) std::abort();
    records.emplace_back(id, reader->GetFeatureAttribute(id, routing));
    BinRectangle box;
    box.Union(line->points, line->count);
    // An R-tree wants each lower bound followed by its upper one, not corner after corner. The
    // _i32 kind keeps whole numbers, without rounding to float.
    const int64_t row[] = {id.index, box.min.x, box.max.x, box.min.y, box.max.y};
    for (int i = 0; i < 5; ++i) addBox.bind(i + 1, row[i]);
    addBox.run();
    addRoad.bind(1, id.index);
    // Both blobs are raw memory, bound without a copy. So run() has to come before the next
    // emplace_back(), which may move the records.
    addRoad.bind(2, line->points, line->count * sizeof *line->points);
    addRoad.bind(3, &records.back(), sizeof(Record));
    addRoad.run();
  }
  Statement addName(tables, "INSERT INTO names(rowid, name) VALUES(?, ?)");
  Statement addPlace(tables, "INSERT INTO places VALUES(?, ?, ?)");
  int64_t number = 0;
  for (const region::Place& place : made.region().places) {
    // The same number, from 1 upwards, becomes the rowid of the name and the id of the place,
    // because theirPlaces() joins the two tables on it.
    addName.bind(1, ++number);
    addName.bind(2, place.name);
    addName.run();
    addPlace.bind(1, number);
    addPlace.bind(2, place.at.x);
    addPlace.bind(3, place.at.y);
    addPlace.run();
  }
  sqlite3_exec(tables, "COMMIT; ANALYZE", nullptr, nullptr, nullptr);
}

// Each call starts from the same seed, so the same reach gives the same 64 points in the same
// order. Both limits are included: a reach of 20 draws streets 140 to 180, one of 150 draws 10 to
// 310. Beyond 160 the unsigned lower limit would wrap.
std::vector<BinPoint> Region::crossings(uint32_t reach) const {
  std::mt19937 random(1);
  std::uniform_int_distribution<uint32_t> street(160 - reach, 160 + reach);
  std::vector<BinPoint> points;
  for (int i = 0; i < 64; ++i) {
    // Drawn in a statement of its own, because the order in which the arguments of one call are
    // evaluated is not fixed.
    const uint32_t column = street(random);
    const region::Point& at = made.region().nodes[madeTown.node(column, street(random))];
    points.emplace_back(at.x, at.y);
  }
  return points;
}

// --- All roads in a square kilometre, with their lines and routing records

BinRectangle around(const BinPoint& centre) {
  // 11300 wide but 9000 high, because a unit of longitude is shorter on the ground than one of
  // latitude; the ratio is about 0.80.
  return {centre.x - 5650, centre.y - 4500, centre.x + 5650, centre.y + 4500};
}

class OurRoads {
 public:
  // The callers take 0 for a failure: no road in the box, or one without a line. Otherwise the
  // points of each road count towards the sum.
  uint64_t read(const BinRectangle& box) {
    uint64_t sum = 0;
    region_.reader->Query(results_, "RF", box);
    while (results_.Next(true)) {
      const BinPolyline* line = nullptr;
      if (results_.GetGeometry(line, false) != 1) return 0;
      const FeatureId& id = results_.GetFeatureId();
      const Record record(id, region_.reader->GetFeatureAttribute(id, region_.routing));
      sum += line->count + record.sum();
    }
    return sum;
  }
  void forget() {
    region_.reader->SetCacheSize(0, 0, 0);
    region_.reader->SetCacheSize(cacheBytes, cacheBytes, cacheBytes);
  }

 private:
  Region& region_ = Region::get();
  ResultSet results_;
};

class TheirRoads {
 public:
  uint64_t read(const BinRectangle& box) {
    uint64_t sum = 0;
    // In the order of ?1 to ?4. Two boxes meet if each begins before the other ends, edges
    // included: a road from x 180 to 250 is found by a box from 100 to 200, as 250 >= 100 and 180
    // <= 200.
    const int32_t sides[] = {box.min.x, box.max.x, box.min.y, box.max.y};
    for (int i = 0; i < 4; ++i) inBox_.bind(i + 1, sides[i]);
    while (inBox_.next()) sum += inBox_.size(0) / sizeof(BinPoint) + inBox_.blob<Record>(1)->sum();
    inBox_.reset();
    return sum;
  }
  void forget() { sqlite3_db_release_memory(Region::get().tables); }

 private:
  Statement inBox_{Region::get().tables,
                   "SELECT shape, record FROM boxes JOIN roads USING(id) "
                   "WHERE east >= ?1 AND west <= ?2 AND north >= ?3 AND south <= ?4"};
};

// A map that moves about in a part of the town.
template <typename Roads>
void rectangle_warm(benchmark::State& state) {
  const std::vector<BinPoint> centres = Region::get().crossings(20);
  Roads roads;
  size_t i = 0;
  for (auto _ : state)
    if (roads.read(around(centres[i++ % centres.size()])) == 0) state.SkipWithError("no roads");
}
BENCHMARK(rectangle_warm<OurRoads>)->Name("rectangle_warm/ours");
BENCHMARK(rectangle_warm<TheirRoads>)->Name("rectangle_warm/reference");

// Anywhere in the town, with nothing cached but by the system.
template <typename Roads>
void rectangle_cold(benchmark::State& state) {
  const std::vector<BinPoint> centres = Region::get().crossings(150);
  Roads roads;
  size_t i = 0;
  for (auto _ : state) {
    state.PauseTiming();
    roads.forget();
    state.ResumeTiming();
    if (roads.read(around(centres[i++ % centres.size()])) == 0) state.SkipWithError("no roads");
  }
}
BENCHMARK(rectangle_cold<OurRoads>)->Name("rectangle_cold/ours");
BENCHMARK(rectangle_cold<TheirRoads>)->Name("rectangle_cold/reference");

// --- Routing records as a route search reads them: each road is found in the record before it

template <typename Read>
uint64_t walk(const Read& read) {
  uint64_t sum = 0;
  // The walk begins at the same road each time and so takes the same way in each iteration. It
  // needs more than 100000 roads.
  FeatureId road = Region::get().records[100000].next[0];
  for (uint32_t step = 1; step <= 10000; ++step) {
    const Record& record = read(road);
    sum += record.sum();
    // The product wraps at 32 bits and the shift leaves its top bit. Steps 1, 2 and 3 give
    // 0x9E3779B9, 0x3C6EF372 and 0xDAA66D2B, hence the ends 1, 0 and 1.
    road = record.next[step * 0x9E3779B9u >> 31];  // as good as a thrown coin
  }
  return sum;
}

void ourRecords(benchmark::State& state, OrvikReader& reader) {
  const uint32_t routing = Region::get().routing;
  for (auto _ : state)
    benchmark::DoNotOptimize(walk(
        [&](const FeatureId& id) { return Record(id, reader.GetFeatureAttribute(id, routing)); }));
}
void decodedRecords(benchmark::State& state) { ourRecords(state, *Region::get().reader); }
BENCHMARK(decodedRecords)->Name("routing_walk/ours");

// The same when the reader was asked to keep decoded records.
void keptRecords(benchmark::State& state) {
  OrvikReader* const reader = Region::get().dataset.GetOrvikReader();
  reader->AddAttrObjectCache("RF", "RA", 16384);
  ourRecords(state, *reader);
}
BENCHMARK(keptRecords)->Name("routing_walk_kept/ours");

void recordsInMemory(benchmark::State& state) {
  const std::vector<Record>& records = Region::get().records;
  for (auto _ : state)
    benchmark::DoNotOptimize(
        walk([&](const FeatureId& id) -> const Record& { return records[id.index]; }));
}
BENCHMARK(recordsInMemory)->Name("routing_walk/reference");
BENCHMARK(recordsInMemory)->Name("routing_walk_kept/reference");

// --- The nearest places of a name

void ourPlaces(benchmark::State& state) {
  Region& region = Region::get();
  const std::vector<BinPoint> points = region.crossings(150);
  ResultSet results;
  size_t i = 0;
  for (auto _ : state) {
    region.reader->Query(results, "PF", points[i++ % points.size()], 0, true, 1e6, nearestCount,
                         "Name", "CAFE");
    for (int found = 0; found < nearestCount; ++found)
      if (!results.Next(false)) state.SkipWithError("too few places");
  }
}
BENCHMARK(ourPlaces)->Name("nearest_by_name/ours");

void theirPlaces(benchmark::State& state) {
  Region& region = Region::get();
  const std::vector<BinPoint> points = region.crossings(150);
  // The weight 0.63 is about 9000 / 11300 squared, the proportions of around(), so a step in x
  // counts for less than one in y. LIMIT has to follow nearestCount, or next() runs out of rows.
  // FTS5 folds case by default, so 'cafe' finds capitals too.
  Statement nearest(region.tables,
                    "SELECT id FROM names JOIN places ON id = names.rowid WHERE names MATCH 'cafe' "
                    "ORDER BY (x - ?1) * (x - ?1) * 0.63 + (y - ?2) * (y - ?2) LIMIT 10");
  size_t i = 0;
  for (auto _ : state) {
    const BinPoint& point = points[i++ % points.size()];
    nearest.bind(1, point.x);
    nearest.bind(2, point.y);
    for (int found = 0; found < nearestCount; ++found)
      if (!nearest.next()) state.SkipWithError("too few places");
    nearest.reset();
  }
}
BENCHMARK(theirPlaces)->Name("nearest_by_name/reference");

}  // namespace
