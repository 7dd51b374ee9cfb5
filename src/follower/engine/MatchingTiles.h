#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "follower/route/Point.h"
#include "positioning/tiles/TxTile.h"

namespace com::quilfex::proto {
class VectorMapTile;
}

// The tiles on whose roads the engine matches, named by NavDataUtil's keys. For any thread.
namespace Qz::Navigation {

// The tile under a position and its eight neighbours, row by row.
std::array<int64_t, 9> tileBlockAround(const Point& position);

// The roads of a vector tile; null when it has none. Tiles made on the device give their points as
// positions, those of the server as steps.
std::unique_ptr<CPNL::TxTile> makeMatchingTile(int64_t key,
                                               const com::quilfex::proto::VectorMapTile& source,
                                               bool hasPositions);

}  // namespace Qz::Navigation
