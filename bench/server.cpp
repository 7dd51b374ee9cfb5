/*
 * Measures three stages on a reply's way to the application, each against a simpler or smaller
 * piece of work. The small request goes through OffboardDataReformatter to a StandInServer, as
 * libcurl's bare POST does. The stream benchmark feeds a ready body straight to HttpChunkResponse,
 * without a network. The route benchmarks build one reply in memory, turn it into an event with
 * its handler, and set that against parsing the reply or the event with protobuf.
 */
#include <benchmark/benchmark.h>
#include <curl/curl.h>

#include <semaphore>
#include <string>
#include <vector>

#include "messages/internal/Navigation.pb.h"
#include "messages/server/ProtoMultiRouteResp.pb.h"
#include "server/OffboardDataReformatter.h"
#include "server/transport/HttpChunkResponse.h"
#include "support/Bytes.h"
#include "support/SampleReplies.h"

namespace {

using namespace Qz::Offboard;
using namespace support;

// ---- A small request on the loopback, from its event to its reply's, against a bare POST.

void smallRequest(benchmark::State& state) {
  StandInServer server;
  serveSamples(server);
  const auto reformatter = OffboardDataReformatter::GetInstance();
  Public::ServiceLocatorUpdateRequest locator;
  locator.addServices().setName("GET_ETA").setUrl(server.url());
  reformatter->SetServiceMapping(locator);
  // Keeps one request in flight at a time: the loop waits until the reply's callback releases it.
  // Being static, it outlives a callback that is still returning.
  static std::counting_semaphore<> answered(0);
  const Internal::GetEta request;
  for (auto _ : state) {
    // A failure ends the program, as acquire() would otherwise wait forever.
    reformatter->HandleDataServiceAdapterReq(
        request, [](auto&) { answered.release(); }, [](auto&, auto&) { std::abort(); });
    answered.acquire();
  }
}

size_t append(char* data, size_t, size_t size, void* reply) {
  static_cast<std::string*>(reply)->append(data, size);
  // libcurl takes any number other than the one it delivered as an error and ends the transfer.
  return size;
}

void barePost(benchmark::State& state) {
  StandInServer server;
  serveSamples(server);
  const std::string body = frame({{"GET_ETA", ""}});
  std::string reply;
  CURL* const handle = curl_easy_init();
  curl_easy_setopt(handle, CURLOPT_URL, server.url().c_str());
  curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
  // The size is given since the body may hold zero bytes, where libcurl would otherwise stop
  // counting. POSTFIELDS isn't copied, so body must outlive the transfers.
  curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE, static_cast<long>(body.size()));
  curl_easy_setopt(handle, CURLOPT_POSTFIELDS, body.data());
  curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, append);
  curl_easy_setopt(handle, CURLOPT_WRITEDATA, &reply);
  for (auto _ : state) {
    reply.clear();
    if (curl_easy_perform(handle) != CURLE_OK) state.SkipWithError("no reply");
  }
  curl_easy_cleanup(handle);
}

BENCHMARK(smallRequest)->Name("small_request/ours")->UseRealTime();
BENCHMARK(barePost)->Name("small_request/reference")->UseRealTime();

// ---- A streamed reply of 5 MB against one of 1 MB: half of it one unit, the rest small ones.

template <size_t megabytes, size_t delivery>
void stream(benchmark::State& state) {
  constexpr size_t half = megabytes * 500'000, small = 1000;
  // For 5 MB: 2,500,000 / 1000 = 2,500 small packages and one of 2,500,000 bytes, 2,501 in all,
  // which the count below is checked against.
  std::vector<Package> packages(half / small, {"small", std::string(small, 's')});
  packages.push_back({"large", std::string(half, 'l')});
  std::string body = HttpReply::units(packages).body;
  for (auto _ : state) {
    size_t count = 0;
    Qz::Network::HttpChunkResponse reply(
        [&](std::string_view unit) {
          count += Qz::Proxies::ParseResponse(unit)->size();
          return true;
        },
        [] {});
    // No transfer sets the headers here, so the chunked framing is announced by hand.
    reply.m_headers = {"Transfer-Encoding: chunked\r\n"};
    for (size_t at = 0; at < body.size(); at += delivery)
      reply.ReadData(&body[at], static_cast<unsigned>(std::min(delivery, body.size() - at)));
    if (count != packages.size()) state.SkipWithError("packages are missing");
  }
}

// Work that grows in step with the bytes takes about five times as long as for the 1 MB stream;
// quadratic work would take some 25 times as long.
BENCHMARK(stream<5, 16384>)->Name("stream_5_mb_by_16_kib/ours");
BENCHMARK(stream<1, 16384>)->Name("stream_5_mb_by_16_kib/reference");
BENCHMARK(stream<5, 1>)->Name("stream_5_mb_by_bytes/ours");
BENCHMARK(stream<1, 1>)->Name("stream_5_mb_by_bytes/reference");

// ---- Three routes of 5,000 edges of four points, from the reply's bytes to the event.

std::string threeRoutes() {
  constexpr size_t edges = 5000, edgesOfSegment = 50;
  Qz::protocol::ProtoMultiRouteResp reply;
  auto& routes = *reply.mutable_multiroute();
  routes.mutable_mapsection()->add_routestreets("Main St");
  routes.mutable_mapsection()->set_routestreetids(littleEndian32(1));
  // Makes 15,000 edges with ids that run on across the routes. Each 5,000th opens a route and each
  // 50th a segment, so a route has 100 segments; as 5,000 is a multiple of 50, every route starts
  // with a segment of its own.
  for (size_t id = 0; id < 3 * edges; ++id) {
    if (id % edges == 0) routes.add_routes()->set_routeid(routes.routes_size());
    auto& route = *routes.mutable_routes()->rbegin();
    if (id % edgesOfSegment == 0) route.add_segments()->set_streetnameid(1);
    *route.mutable_segments()->rbegin()->mutable_edgeid() += littleEndian32(id);
    *routes.mutable_mapsection()->mutable_mapedges() +=
        bytes("c0") + littleEndian32(id) + bytes("01 0000 32000000 00000000 03 03") +
        littleEndian32(3'777'490 + id) + bytes("ec3345ff 1408 1408 1408");
  }
  return reply.SerializeAsString();
}

Internal::NavigationResponse eventOf(const std::string& reply) {
  Internal::NavigationResponse event;
  const Request<Internal::StartNavigation> request{{}, [&](auto& result) { event = *result; }};
  // The handler has to call back before GetResponse returns; an event left empty fails the count
  // of routes in routesToEvent.
  makeReplyHandler(request)->GetResponse({}, "Proto_Multi_Route", reply);
  return event;
}

void routesToEvent(benchmark::State& state) {
  const std::string reply = threeRoutes();
  for (auto _ : state)
    if (eventOf(reply).routesCount() != 3) state.SkipWithError("routes are missing");
}

template <typename Message>
void parse(benchmark::State& state, const std::string& serialised) {
  for (auto _ : state)
    if (!Message().ParseFromString(serialised)) state.SkipWithError("it does not parse");
}

// The reply packs its edges into one field of bytes, which parsing only copies.
void parseReply(benchmark::State& state) {
  parse<Qz::protocol::ProtoMultiRouteResp>(state, threeRoutes());
}

// A message that has each edge and point as a record, as the event must.
void parseEvent(benchmark::State& state) {
  parse<Internal::Impl::NavigationResponse>(
      state, eventOf(threeRoutes()).getHandle()->SerializeAsString());
}

BENCHMARK(routesToEvent)->Name("routes_against_parsing_the_reply/ours");
BENCHMARK(parseReply)->Name("routes_against_parsing_the_reply/reference");
BENCHMARK(routesToEvent)->Name("routes_against_parsing_the_event/ours");
BENCHMARK(parseEvent)->Name("routes_against_parsing_the_event/reference");

}  // namespace
