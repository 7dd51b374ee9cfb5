/*
 * Builds the canned bodies for one sample road and enters them in a server's table. The route's
 * packages are made in one place and wrapped either in units or plain, so the replies that carry a
 * route differ only in framing and route id. Most entries are fixed replies, while the one for
 * STOP_SESSION is worked out from the request.
 */
#include "support/SampleReplies.h"

#include "support/Bytes.h"

namespace support {
namespace {

const char* const success = "08 00";

// The id goes in as one raw byte at two places, so only its low eight bits survive: 7 becomes the
// byte 07.
std::vector<Package> routePackages(int routeId) {
  const std::string id(1, static_cast<char>(routeId));
  const std::string route = bytes("08002253 08") + id + bytes("1a22080010001800 20") + id +
                            bytes(
                                "28003216088407100120840728014803507d58006a0405000000"
                                "222b0a1a 000501000032000000000000000301d2a33900ec3345ff110e00"
                                "12074d61696e205374 1a0401000000 2a025331");
  return {{"Proto_Multi_Route", route}, {"Proto_Route_Audio", ""}, {"Proto_MapTile", ""}};
}

}  // namespace

std::string samplePlan() {
  return bytes(
      "1f000000 446563696d617465645f4d756c7469526f757465576974685365676d656e74 32000000"
      "08001a2a0807103c18002084072a0cd2a33900ec3345ff0a005a00"
      "321108840710012084073a074d61696e20537422025331");
}

std::string sampleStart(int routeId) { return HttpReply::units(routePackages(routeId)).body; }

std::string sampleSearch() {
  return bytes(
      "09000000 536561726368506f69 33000000"
      "080018012a2d200b32290a04436166656a2108d2c7e60110ece794faffffffffff01"
      "4a0931204d61696e2053745204546f776e");
}

// The prefix is fixed and does not depend on the tile's length.
HttpReply bigTileOf(const std::string& tile) {
  return {.body = bytes("00 05000000") + tile, .headers = {{"Cache-Control", "max-age=3600"}}};
}

void serveSamples(StandInServer& server) {
  server.serve("Decimated_MultiRouteWithSegment", HttpReply{samplePlan()});
  server.serve("Chunked_Dynamic_Route", HttpReply::units(routePackages(7)));
  server.serve("Chunk_Selection_Route", HttpReply::units(routePackages(7)));
  server.serve("Static_Route", HttpReply::plain(routePackages(7)));
  server.serve("Chunk_CheckSelected_Deviation", HttpReply::units(routePackages(8)));
  server.serve("SearchPoi", HttpReply{sampleSearch()});
  for (const char* action :
       {"OneBox", "ValidateAirport", "AutoSuggestList", "ValidateAddress", "Reverse_Geocoding",
        "Get_Extra_Edge", "GET_ETA", "GetMissingAudio", "Traffic_Summary",
        "Traffic_Alerts_Moving_Map", "BillBoardAds", "ClientLogging"})
    server.serve(action, HttpReply::plain({{action, bytes(success)}}));
  // The server picks this handler by the first package's name. Each STOP_SESSION package in the
  // request then gets a success of its own, and the others get none.
  server.serve("STOP_SESSION", [](const HttpRequest& request) {
    std::vector<Package> answers;
    for (const Package& package : request.packages())
      if (package.name == "STOP_SESSION") answers.push_back({package.name, bytes(success)});
    return HttpReply::plain(answers);
  });
  server.serve("/speed.png", HttpReply{std::string(20'000, 'p')});
  server.serve("/heartbeat.png", HttpReply{std::string(100, 'p')});
  server.serve("/BigTileConfig", HttpReply{bytes("0a04080010000a0408011000")});
}

}  // namespace support
