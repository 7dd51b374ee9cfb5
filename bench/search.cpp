/*
 * Times whole requests for places, addresses and reverse geocoding, made to the services over a
 * made town's files. World makes each size of town once and starts the services on it; this and
 * the filling of tables come before the timed loops. Database wraps an SQLite connection and its
 * statements for the two references, which are filled from the same region. The random generators
 * keep their default seed, so both sides of a comparison meet the same sequence of points.
 */
#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <cmath>
#include <map>
#include <memory>
#include <random>

#include "engine/ServiceManager.h"
#include "region/Maker.h"
#include "region/Town.h"
#include "search/geocoding/ServiceGeoCoding.h"
#include "search/places/ServicePoiQuery.h"
#include "search/reverse/ServiceRgc.h"
#include "support/TemporaryFolder.h"

// Whole requests from the map's files. The references are SQLite's indexes over the same town, in
// memory, and an address in a town a hundredth the size.
namespace {

using namespace micro;

constexpr uint32_t million = 708, tenThousand = 71;  // columns of a town of so many roads
// Its square, 0.635, weighs the longitudes in the SQL of placesReference.
constexpr double shrink = 0.797;                     // of longitudes there

class World {
 public:
  // Makes the town at its first use, and starts the services on it.
  static const World& of(uint32_t columns) {
    static std::map<uint32_t, std::unique_ptr<World>> worlds;
    auto& world = worlds[columns];
    if (!world) world = std::make_unique<World>(columns);
    const std::string path = world->folder_.path();
    // Runs at each call, even for a town made before, as another town may have been started in
    // between; the engine comes before the services.
    ServiceManager::GetInstance()->GetProxy()->Initialize(path.c_str(), path.c_str());
    ServiceGeoCoding::GetInstance()->Initialize();
    ServicePoiQuery::GetInstance()->Initialize();
    ServiceRgc::GetInstance()->Initialize();
    return *world;
  }

  explicit World(uint32_t columns)
      : made_(region::Town{columns, columns}.make(), folder_.path(),
              {.index = region::Index::Blocks}) {}

  const region::Region& map() const { return made_.region(); }
  // Some 30 metres east and 10 south of a crossing.
  region::Point anywhere(std::mt19937& random) const {
    const region::Point node = map().nodes[random() % map().nodes.size()];
    // In millionths of a degree: 340 * 0.797 * 0.111 m is about 30 m, and 90 * 0.111 m about 10 m.
    return {node.x + 340, node.y - 90};
  }

 private:
  // Declared before made_, so the folder exists when the files are made and outlives the region.
  support::TemporaryFolder folder_;
  region::MadeRegion made_;
};

class Database {
 public:
  explicit Database(const char* schema) {
    sqlite3_open(":memory:", &db_);
    sqlite3_exec(db_, schema, nullptr, nullptr, nullptr);
  }
  ~Database() {
    // sqlite3_close refuses to close a connection that still has statements, so they go first.
    for (sqlite3_stmt* statement : statements_) sqlite3_finalize(statement);
    sqlite3_close(db_);
  }

  sqlite3_stmt* prepare(const char* sql) {
    // SQLite fills in the new slot, and the caller gets a copy of the pointer, so later growth of
    // the vector doesn't matter. The destructor finalizes the statement; the caller must not.
    sqlite3_prepare_v2(db_, sql, -1, &statements_.emplace_back(), nullptr);
    return statements_.back();
  }
  // Starts the statement again; a text is bound behind the numbers.
  static sqlite3_stmt* bind(sqlite3_stmt* statement, std::initializer_list<int> numbers,
                            const char* text = nullptr) {
    sqlite3_reset(statement);
    int i = 0;
    for (const int number : numbers) sqlite3_bind_int(statement, ++i, number);
    // After two numbers the text is ?3, after four it is ?5. SQLITE_STATIC makes SQLite keep the
    // pointer, so the text must live until the statement has been stepped to its end.
    if (text) sqlite3_bind_text(statement, ++i, text, -1, SQLITE_STATIC);
    return statement;
  }

 private:
  sqlite3* db_ = nullptr;
  std::vector<sqlite3_stmt*> statements_;
};

// Copies the text, as SQLite's pointer lasts only until the next step or reset; the column must
// not be NULL.
std::string textOf(sqlite3_stmt* row, int column) {
  return reinterpret_cast<const char*>(sqlite3_column_text(row, column));
}

void placesOurs(benchmark::State& state) {
  const World& world = World::of(million);
  std::mt19937 random;
  std::vector<PoiItem> items;
  for (auto _ : state) {
    const region::Point at = world.anywhere(random);
    ServicePoiQuery::GetInstance()->SearchName("diner", {at.y / 1e6, at.x / 1e6}, nullptr, 0, 10,
                                               ServicePoiQuery::RankByDistance, items);
    if (items.size() != 10) state.SkipWithError("too few places");
  }
}

void placesReference(benchmark::State& state) {
  const World& world = World::of(million);
  // The transaction opened here gathers all the inserts into the one commit below.
  Database db("CREATE VIRTUAL TABLE place USING fts5(x UNINDEXED, y UNINDEXED, name); BEGIN");
  sqlite3_stmt* const insert = db.prepare("INSERT INTO place VALUES (?, ?, ?)");
  for (const region::Place& place : world.map().places)
    sqlite3_step(db.bind(insert, {place.at.x, place.at.y}, place.name.c_str()));
  sqlite3_step(db.prepare("COMMIT"));
  // Sorting by the squared distance gives the same order as sorting by the distance and spares the
  // root.
  sqlite3_stmt* const query = db.prepare(
      "SELECT name FROM place WHERE place MATCH ?3 "
      "ORDER BY 0.635 * (x - ?1) * (x - ?1) + (y - ?2) * (y - ?2) LIMIT 10");
  std::mt19937 random;
  for (auto _ : state) {
    const region::Point at = world.anywhere(random);
    std::vector<std::string> names;
    for (db.bind(query, {at.x, at.y}, "diner"); sqlite3_step(query) == SQLITE_ROW;)
      names.push_back(textOf(query, 0));
    if (names.size() != 10) state.SkipWithError("too few places");
  }
}

// On any of the town's avenues.
void address(benchmark::State& state, uint32_t columns) {
  const region::Region& map = World::of(columns).map();
  std::vector<FullAddress> requests, candidates;
  for (std::mt19937 random; requests.size() < 1000;) {
    const region::Road& road = map.roads[random() % map.roads.size()];
    // Draws again unless the road's first name is an avenue, so the town must have at least one
    // for the loop to end.
    if (road.names.empty() || !map.streets[road.names[0]].name.ends_with("AVENUE")) continue;
    const region::Street& street = map.streets[road.names[0]];
    const region::Admin& city = map.admins[street.admin];
    requests.push_back({std::to_string(road.left.first) + ' ' + street.name,
                        city.city + ", " + city.state,
                        {},
                        city.country});
  }
  size_t next = 0;
  for (auto _ : state) {
    ServiceGeoCoding::GetInstance()->GetAddressCandidates(requests[next++ % requests.size()],
                                                          candidates);
    if (candidates.empty()) state.SkipWithError("no address");
  }
}

// Ours also finds the city and the cross street of each street.
void reverseOurs(benchmark::State& state) {
  const World& world = World::of(million);
  std::mt19937 random;
  for (auto _ : state) {
    const region::Point at = world.anywhere(random);
    BaseStreetAddress nearest;
    benchmark::DoNotOptimize(ServiceRgc::GetInstance()->Process({at.y / 10, at.x / 10}, nearest));
  }
}

void reverseReference(benchmark::State& state) {
  const World& world = World::of(million);
  const region::Region& map = world.map();
  static Database db(
      "CREATE VIRTUAL TABLE road USING rtree_i32(id, west, east, south, north, "
      "+x0, +y0, +x1, +y1, +name); BEGIN");
  // Static, like db, so that the table is filled once although the library may call this function
  // several times to settle the number of iterations.
  [[maybe_unused]] static const int filled = [&] {
    sqlite3_stmt* const insert = db.prepare(
        "INSERT INTO road VALUES "
        "(NULL, min(?1, ?3), max(?1, ?3), min(?2, ?4), max(?2, ?4), ?1, ?2, ?3, ?4, ?5)");
    for (const region::Road& road : map.roads)
      if (const auto street = road.mainStreet()) {
        const region::Point a = map.nodes[road.from], b = map.nodes[road.to];
        sqlite3_step(db.bind(insert, {a.x, a.y, b.x, b.y}, map.streets[*street].name.c_str()));
      }
    return sqlite3_step(db.prepare("COMMIT"));
  }();
  // Takes the roads whose boxes touch a square reaching some 50 metres each way: 449 millionths of
  // a degree north and south, and 449 / 0.797, rounded up to 564, east and west. The coordinates
  // come relative to the point, which is thus the origin below.
  sqlite3_stmt* const query = db.prepare(
      "SELECT x0 - ?1, y0 - ?2, x1 - x0, y1 - y0, name FROM road WHERE "
      "east >= ?1 - 564 AND west <= ?1 + 564 AND north >= ?2 - 449 AND south <= ?2 + 449");
  std::mt19937 random;
  for (auto _ : state) {
    const region::Point at = world.anywhere(random);
    double least = HUGE_VAL;
    std::string nearest;
    for (db.bind(query, {at.x, at.y}); sqlite3_step(query) == SQLITE_ROW;) {
      const double x = sqlite3_column_int(query, 0) * shrink, y = sqlite3_column_int(query, 1);
      const double dx = sqlite3_column_int(query, 2) * shrink, dy = sqlite3_column_int(query, 3);
      // The foot of the perpendicular as a fraction of the road, held between its ends. A road
      // from (-30, -40) along (100, 0) gives t = 3000 / 10000 = 0.3, the foot (0, -40) and a
      // distance of 40.
      const double t = std::clamp(-(x * dx + y * dy) / (dx * dx + dy * dy), 0.0, 1.0);
      if (const double distance = std::hypot(x + t * dx, y + t * dy); distance < least) {
        least = distance;
        nearest = textOf(query, 4);
      }
    }
    benchmark::DoNotOptimize(nearest);
  }
}

BENCHMARK(placesOurs)->Name("ten nearest places by name/ours");
BENCHMARK(placesReference)->Name("ten nearest places by name/reference");
BENCHMARK_CAPTURE(address, , million)->Name("address in a named city/ours");
BENCHMARK_CAPTURE(address, , tenThousand)->Name("address in a named city/reference");
BENCHMARK(reverseOurs)->Name("reverse geocoding/ours");
BENCHMARK(reverseReference)->Name("reverse geocoding/reference");

}  // namespace
