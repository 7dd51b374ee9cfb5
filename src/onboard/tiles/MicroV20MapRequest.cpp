/*
 * Answers a request for tiles from the store first and asks the engine only for the rest. Replies
 * from both are merged, then split into one response with the tiles found and one error for the
 * others. All steps read wanted_ rather than the event, because Withdraw may have shortened it
 * while the request waited.
 */
#include "onboard/tiles/MicroV20MapRequest.h"

#include <algorithm>

#include "foundation/util/TaggedLog.h"

namespace Qz::Onboard {
namespace {

constexpr int rowBits = 24;
constexpr long long coordinateMask = (1 << rowBits) - 1;

// An id holds x above the lowest 24 bits and y within them: x 3 and y 5 make 50331653. The zoom is
// not part of it.
micro::TileID engineIdOf(long long tileId, int zoom) {
  return {static_cast<int32_t>(tileId >> rowBits & coordinateMask),
          static_cast<int32_t>(tileId & coordinateMask), zoom};
}

long long tileIdOf(const micro::TileID& id) {
  return static_cast<long long>(id.x) << rowBits | id.y;
}

void log(const micro::ServiceMapTileResp& reply) {
  Common::TaggedLog{"MicroV20MapRequest-DDBG"}("tile:", reply.id.x, ',', reply.id.y, ',',
                                               reply.id.level, " status:", reply.result);
}

}  // namespace

void MicroV20MapRequest::RequestAndResponse() {
  std::vector<micro::TileID> missing;
  for (const long long tileId : wanted_.tileIds)
    missing.push_back(engineIdOf(tileId, wanted_.zoom));
  const TileStore::Replies cached = store_.TakeCached(missing);

  TileStore::Replies replies;
  if (!missing.empty() && !IsAborted()) {
    service_.GetTiles(missing, replies);
    store_.StoreLater(replies);
  }
  // Added only after StoreLater, so that cached tiles are not stored again.
  replies.insert(replies.end(), cached.begin(), cached.end());
  ConvertAndResponse(replies);
}

void MicroV20MapRequest::ConvertAndResponse(const TileStore::Replies& replies) {
  Internal::MapTileResponse response{wanted_.zoom, {}};
  // Starts with every wanted tile and loses those found, so tiles that got no reply, as after an
  // abort, are refused too.
  Internal::GetMapTile failed = wanted_;
  for (const micro::ServiceMapTileResp& reply : replies) {
    log(reply);
    if (!reply.hasTile()) continue;
    response.tiles.push_back({tileIdOf(reply.id), reply.tile, store_.dataSet});
    std::erase(failed.tileIds, response.tiles.back().tileId);
  }
  if (!response.tiles.empty()) SuccessResponse(std::move(response));
  if (!failed.tileIds.empty()) FailureResponse(refusalOf(failed));
}

bool MicroV20MapRequest::ShouldCanceled(const TileKeys& cancelled) const {
  // True for an empty list, so a request that lost all its tiles to Withdraw counts as cancelled.
  return std::ranges::all_of(wanted_.tileIds, [&](long long tileId) {
    return cancelled.contains(Internal::tileKey(tileId, wanted_.zoom));
  });
}

void MicroV20MapRequest::Withdraw(const TileKeys& cancelled) {
  std::erase_if(wanted_.tileIds, [&](long long tileId) {
    return cancelled.contains(Internal::tileKey(tileId, wanted_.zoom));
  });
}

}  // namespace Qz::Onboard
