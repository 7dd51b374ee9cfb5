#pragma once

#include "foundation/log/TopicLog.h"

// The log topics of the engine and its canvases.
namespace Qz::engine {

inline Foundation::Topic meTopic() { return Foundation::Topic("QzMapEngine"); }
inline Foundation::Topic canvasTopic() { return Foundation::Topic("QzMapCanvas"); }
inline Foundation::Topic touchTileTopic() { return Foundation::Topic("TileTouch"); }

}  // namespace Qz::engine
