/*
 * Floods the system with well-formed events full of bad values and checks that it can still guide
 * a trip afterwards. Schemas reads the compiled descriptions of the events, Vandal turns them into
 * random bytes, and HostileEvents sends these over the main bus as if they came from the host.
 * Each round first undoes the harm and begins a trip, so that events meet a system at work. The
 * random numbers come from one seeded generator, so a run can be repeated.
 */
#include <google/protobuf/io/coded_stream.h>

#include <bit>
#include <limits>

#include "host/JniCodecsInitializer.h"
#include "host/whole/Screen.h"
#include "host/whole/WholeSystem.h"
#include "messages/car/ConnectorEvents.h"
#include "messages/public/NavigationSDKBase/ApplicationLifecycleEvents.h"
#include "platform/Log.h"
#include "support/Folders.h"

namespace whole_system {
namespace {

// A record of a schema's description, as the schema compiler wrote it. The library's protobuf has
// no reflection to read it with.
struct Description {
  // Reads tag after tag until ReadTag() returns 0 at the end. A tag is the field's number times 8
  // plus its wire type. Only varints and sized fields are handled: for type 2 the varint is the
  // length of the bytes that follow. 0A 03 61 62 63 thus gives field 1 the text "abc", and
  // numbers[1] becomes 3.
  explicit Description(const std::string& bytes) {
    google::protobuf::io::CodedInputStream in(reinterpret_cast<const uint8_t*>(bytes.data()),
                                              static_cast<int>(bytes.size()));
    while (const uint32_t tag = in.ReadTag()) {
      uint64_t value = 0;
      in.ReadVarint64(&value);
      numbers[tag / 8] = value;
      if (tag % 8 == 2) in.ReadString(&texts[tag / 8].emplace_back(), static_cast<int>(value));
    }
  }
  // Keeps the last value of a field, whereas texts keeps all of them in order. Looking up an
  // absent field with [] yields 0 or an empty list.
  std::map<uint32_t, uint64_t> numbers;
  std::map<uint32_t, std::vector<std::string>> texts;
};

struct Schemas {
  // The numbers are those protobuf itself uses for field types in a description.
  enum Type { Double = 1, Float = 2, Bool = 8, String = 9, Record = 11, Bytes = 12, Enum = 14 };
  struct Field {
    std::string name, typeName;
    uint64_t number, type;
    bool isRepeated;
  };

  Schemas() {
    // A directory is listed in no fixed order. The set sorts the paths, so events are numbered
    // alike in each run and a seed picks the same ones.
    std::set<std::string> paths{
        support::buildPath("generated/messages/car/CarConnectEvents.descriptors")};
    for (const auto& entry : std::filesystem::directory_iterator(
             support::buildPath("generated/messages/public/NavigationSDKBase")))
      if (const std::string path = entry.path();
          path.ends_with("Events.descriptors") && !path.ends_with("RecognitionEvents.descriptors"))
        paths.insert(path);
    for (const std::string& path : paths) {
      // Field 1 of a descriptor set holds its files. Only the last is the schema itself, so only
      // its records count as events; those of the imports are just types for fields.
      const auto files = Description(support::readFile(path)).texts[1];  // its imports come first
      for (const std::string& file : files) readFile(Description(file), &file == &files.back());
    }
  }

  // In a file, field 2 is the package, 4 the records and 5 the enums. Names get a leading dot, as
  // in the type names of fields: package a.b and record C make .a.b.C. Only types at the top level
  // of a file are collected.
  void readFile(Description file, bool hasEvents) {
    const std::string package = '.' + file.texts[2].at(0) + '.';
    for (const std::string& bytes : file.texts[4]) {
      Description record(bytes);
      const std::string name = package + record.texts[1].at(0);
      if (hasEvents) events.push_back(name);
      // A file imported by several schemas is read several times; clearing keeps its fields from
      // doubling. It also makes an entry for a record without fields, which at() needs later.
      records[name].clear();
      for (const std::string& each : record.texts[2]) {
        Description field(each);
        // In a field's description, 1 is the name, 3 the number, 4 the label, where 3 means
        // repeated, 5 the type and 6 the type's name, which only records and enums have.
        records[name].push_back({field.texts[1].at(0),
                                 field.texts[6].empty() ? "" : field.texts[6][0], field.numbers[3],
                                 field.numbers[5], field.numbers[4] == 3});
      }
    }
    for (const std::string& bytes : file.texts[5]) {
      Description type(bytes);
      // Field 2 of an enum lists its values, and field 2 of a value is its number.
      for (const std::string& value : type.texts[2])
        enumerators[package + type.texts[1].at(0)].push_back(Description(value).numbers[2]);
    }
  }

  std::vector<std::string> events;
  std::map<std::string, std::vector<Field>> records;
  std::map<std::string, std::vector<uint64_t>> enumerators;
};

// Makes the bytes of well-formed events, the same on every machine. Many values are sound, so that
// requests get far; the rest are the worst of their type.
class Vandal {
 public:
  using Texts = std::vector<std::string>;

  const Schemas schemas;
  std::map<std::string, Texts> textsByField;  // these fields get no others
  // Has to be filled before record() is called, since oneOf() divides by the size.
  support::Way places;

  // The standard fixes the output of mt19937 but not that of its distributions, so a plain
  // remainder keeps the choice the same everywhere.
  template <typename Values>
  auto oneOf(const Values& values) {
    return values[random_() % std::size(values)];
  }

  // Writes one record field by field. A single field is left out one time in six, and a repeated
  // one comes 0 to 3 times. All coordinates directly in the record share one place, so that
  // latitude and longitude mostly fit together; a nested record draws its own.
  std::string record(const std::string& type, int64_t nowMs) {
    std::string bytes;
    const support::Point place = oneOf(places);
    for (const Schemas::Field& field : schemas.records.at(type))
      for (auto count = field.isRepeated ? random_() % 4 : !oneIn(6); count > 0; --count)
        bytes += valueOf(field, place, nowMs);
    return bytes;
  }

 private:
  std::string valueOf(const Schemas::Field& field, const support::Point& place, int64_t nowMs) {
    // Field 5 with wire type 2, for instance, gives 42, the single byte 2A.
    const auto tag = [&](int wireType) { return varint(field.number * 8 + wireType); };
    const auto sized = [&](const std::string& bytes) {
      return tag(2) + varint(bytes.size()) + bytes;
    };
    switch (field.type) {
      case Schemas::Double:
        // Four times in five the coordinate is a real place on the map; otherwise it is any of the
        // values of real().
        if (field.name == "Latitude" && !oneIn(5)) return tag(1) + raw(place.latitude);
        if (field.name == "Longitude" && !oneIn(5)) return tag(1) + raw(place.longitude);
        return tag(1) + raw(real<double>());
      case Schemas::Float:
        return tag(5) + raw(real<float>());
      case Schemas::Bool:
        return tag(0) + varint(oneIn(2));
      case Schemas::Enum:
        return tag(0) + varint(oneOf(schemas.enumerators.at(field.typeName)));
      case Schemas::Record:
        return sized(record(field.typeName, nowMs));
      case Schemas::String:
      case Schemas::Bytes:
        return sized(text(field.name));
      // What is left has to be an integer type sent as a varint; a fixed-width type would need its
      // own case. Negative values are widened to 64 bits and take ten bytes, as protobuf expects.
      default:
        return tag(0) + varint(field.name == "Timestamp" && !oneIn(3) ? nowMs : integer());
    }
  }

  template <typename Real>
  Real real() {
    using Limits = std::numeric_limits<Real>;
    // The bounds of angles stand beside the extremes of the type. A third of the values are
    // negated, which also gives -0, -infinity and values below -180.
    const Real values[] = {0,
                           1,
                           10,
                           90,
                           180,
                           360,
                           1e10,
                           Limits::max(),
                           Limits::denorm_min(),
                           Limits::infinity(),
                           Limits::quiet_NaN()};
    const Real value = oneOf(values);
    return oneIn(3) ? -value : value;
  }

  int64_t integer() {
    // 1 and 2 are listed twice, so each comes up 2 times in 13 and small ids are hit more often.
    static constexpr int64_t values[] = {0,  1,     1,         2,         2,         7,        100,
                                         -1, 65536, INT32_MAX, INT32_MIN, INT64_MAX, INT64_MIN};
    return oneOf(values);
  }

  // A field with texts of its own, found by its name whatever record it is in, gets only those.
  // The others draw from the general list, which has a number too big for 64 bits, an embedded
  // zero byte, kept by giving the length, and a very long text.
  std::string text(const std::string& field) {
    static const Texts any = {"",
                              " ",
                              "0",
                              "1",
                              "1",
                              "2",
                              "-1",
                              "99999999999999999999",
                              "nan",
                              "cafe",
                              "12 Main St",
                              "SPRINGTOWN",
                              "USA",
                              "%s%n",
                              "'; --",
                              "{",
                              "\"",
                              std::string("a\0b", 3),
                              "\u00df\u4e2d\U0001F697",
                              "a\r\nb: c",
                              std::string(2000, 'x')};
    const auto own = textsByField.find(field);
    return oneOf(own == textsByField.end() ? any : own->second);
  }

  // Seven bits per byte, lowest first, with the high bit set on all but the last: 300 becomes AC
  // 02. The cast drops the bits above the byte.
  static std::string varint(uint64_t value) {
    std::string bytes;
    for (; value > 127; value /= 128) bytes += static_cast<char>(value | 128);
    return bytes + static_cast<char>(value);
  }
  // Copies the bytes in the machine's order, which is the wire's order on a little-endian machine.
  template <typename Real>
  static std::string raw(Real value) {
    return {reinterpret_cast<const char*>(&value), sizeof value};
  }
  bool oneIn(unsigned cases) { return random_() % cases == 0; }

  // --gtest_random_seed gives other events.
  std::mt19937 random_{13 + static_cast<uint32_t>(GTEST_FLAG_GET(random_seed))};
};

class HostileEvents : public WholeSystem {
 protected:
  // Serves both to build the codecs and to mark events as seen by the host side, so they count as
  // coming from there.
  static constexpr int hostBusId = 2;

  HostileEvents() {
    // The flood would fill the log, so messages are dropped.
    Qz::Platform::setLogHook([](auto, const std::string&, const std::string&) {});
    JniCodecsInitializer::build(hostBusId);
    start(town);
    screen.emplace(folder.path());
    vandal.places = wayOver({"A", "AX", "X", "XC", "CD", "B", "d", "w"});
    // A valid trip supplies audio paths that work, to be mixed with bad ones.
    const NavigationParameters sound = tripTo("B");
    auto& texts = vandal.textsByField;
    // Besides the sound paths there are a missing file and a name of 300 characters, more than
    // common file systems allow. The loop assigns whole lists, so the additions to File and
    // AssetFileName have to come after it.
    for (const char* field :
         {"AudioFilePath", "AudioRuleFilePath", "File", "FileName", "AssetFileName"})
      texts[field] = {sound.getAudioFilePath(), sound.getAudioRuleFilePath(), folder.path("none"),
                      sound.getAudioFilePath() + "/28.amr", folder.path(std::string(300, 'x'))};
    texts["AudioFileFormat"] = {"amr", "amr", "mp3", "", "%s"};
    texts["File"].push_back("host_view.json");
    texts["AssetFileName"].push_back("vehicle.mod");
    // The open view is listed three times, so three events in five reach it.
    texts["ViewName"] = {Screen::view, Screen::view, Screen::view, "second", ""};
    for (const char* field :
         {"AssetName", "AnnotationName", "AnnotationNames", "CenterAnnotationName"})
      texts[field] = {"car", "pin", ""};
    // The addresses lead to the test's own server or are empty, so no other host is asked.
    for (const char* field : {"Url", "AdsUrl", "ClickUrl", "ImageUrl", "ImageURL", "PoiUrl"})
      texts[field] = {server.url(), server.url("/{format}/%s"), server.url("/speed.png"), ""};
    texts["Key"] = {"EnableLog",
                    "SimulateNav",
                    "SimulateNavSpeed",
                    "SearchAlongRange",
                    "EnablePreferOffBoard",
                    "DisableRoutesInSatelliteView",
                    "MapDownloadServer",
                    "FileCacheSizeForOnboardMap",
                    "FileCacheSizeForOffboardMap",
                    ""};
    texts["Name"] = {"FE_HYBRID",
                     "FE_MAP_DATA_PATH",
                     "FE_VISUAL_NAVIGATION_AUDIO",
                     "FE_TRAFFIC",
                     "FE_NAV_TRAFFIC",
                     "Decimated_MultiRouteWithSegment",
                     "Chunked_Dynamic_Route",
                     "Chunk_Selection_Route",
                     "Static_Route",
                     "SearchPoi",
                     "GET_ETA",
                     "Traffic_Summary",
                     "vectorMap",
                     "MapRegionId:1",
                     "MapRegionId:",
                     "ttsClientRes",
                     "%s%n",
                     ""};
  }

  // Picks a type and wraps its bytes in a packet named by the part after the last dot: .a.b.C is
  // sent as C. The clock then moves 20 ms, so 500 events take 10 seconds.
  void sendOne() {
    const std::string type = vandal.oneOf(vandal.schemas.events);
    Qz::CarConnect::Events::PacketReceived received;
    received.mutablePacket()
        .setEventName(type.substr(type.rfind('.') + 1))
        .setEventData(vandal.record(type, clock.nowMs()));
    Qz::EventManager::EventMetadata fromHost{hostBusId};
    Qz::EventManager::EventBus::getMain()->broadcast(received, fromHost);
    clock.pass(20);
  }

  // Takes back all that a host can have said.
  void setUpAnew() {
    publish(StopNavigationRequest());
    DebugSettingsRequest settings;
    for (const char* key : {"EnableLog", "SimulateNav"})
      settings.addSettings().setKey(key).setValue("0");
    publish(settings);
    for (const auto transition : {ApplicationLifecycleTransition_PhoneCallEnded,
                                  ApplicationLifecycleTransition_ToForeground})
      publish(ApplicationLifecycletransitionRequest().setTransition(transition));
    publish(OnPlayerStateChangeRequest().setState(AudioPlayState_1));
    // Going through both states ends in a known one whatever the events had set, and without a
    // network.
    setNetwork(NetworkStatus_Connected);
    setNetwork(NetworkStatus_Disconnected);
    switchFeaturesOn();
  }

  // With a view, and so that events which name a route often find it.
  void beginTrip() {
    support::Driver driver(wayOver(throughTown.planned));
    locate(driver);
    Recorder<RouteSummaryResponse> routes;
    publish(StartNavigationRequest().setRequestId(1).setNav(tripTo("B")));
    clock.pass(1000);
    // On failure this leaves only beginTrip(); the round itself goes on.
    ASSERT_THAT(routes.seen, Not(IsEmpty()));
    const std::string name = routes.seen.back().getSummary().getRouteName();
    // The route has a new name each round, so the lists are replaced. Two choices in seven are the
    // name itself.
    for (const char* field : {"RouteName", "RouteNames", "HighlightRoute"})
      vandal.textsByField[field] = {name, name, name + "Selected", "0", "-1", "%s", ""};
    Screen::openView(device->at("A"));
    Screen::showRoute(name);
  }

  Vandal vandal;
  std::optional<Screen> screen;
};

TEST_F(HostileEvents, LeaveASystemThatStillGuides) {
  // Notices when schemas are no longer found or read, which would weaken the test silently. New
  // events need a new count here.
  ASSERT_EQ(vandal.schemas.events.size(), 144u);
  for (int round = 0; round < 200; ++round) {  // each begins in the middle of a trip
    // True for rounds 0, 10, 20 and so on, 20 of the 200. These draw after events 125, 250, 375
    // and 500.
    const bool hasFrames = round % 10 == 0;    // they cost most
    if (hasFrames) {
      screen->nextFrame();
      screen->makeEngine();
    }
    setUpAnew();
    beginTrip();
    for (int i = 1; i <= 500; ++i) {
      sendOne();
      if (hasFrames && i % 125 == 0) screen->nextFrame();
    }
  }
  // A fresh engine, the reset and a quiet minute let leftovers of the flood run out before the
  // trip that is judged.
  screen->makeEngine();
  setUpAnew();
  awaitTransfers();
  clock.pass(60'000);
  // The announcements have to come in this order: the detour, a left turn and the arrival.
  EXPECT_THAT(travel(throughTown), ContainsRegex("another route.*turn left.*destination"));
}

}  // namespace
}  // namespace whole_system
