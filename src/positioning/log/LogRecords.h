#pragma once

#include <cstdint>
#include <string>

#include "positioning/log/QzNavlogWriter.h"
#include "positioning/route/TxRouteManager.h"
#include "positioning/tiles/TxTile.h"

namespace CPNL {

struct TxIndicator;

// The elements of the navigation log.

inline constexpr char xmlHead[] = "<?xml version=\"3.1.0\" encoding=\"UNICODE\"?>";

// The four numbers.
std::string TextOf(const TxIndex& index);

QzLogNode QzLogFix(std::string_view tag, const TxVehicleLocation& fix);
QzLogNode QzLogIndicator(const TxIndicator& indicator);
// The bracket of a cycle; `deviations` counts the cycles off the route.
QzLogNode QzLogNavloopBracket(const TxIndicator& indicator, int deviations);
QzLogNode QzLogEdge(const TxEdge& edge);

// Write whole files.
namespace QzLogOneSeparateClass {

void LogMMTile(const std::string& path, const TxTile& tile);
void LogNominalRoute(const std::string& path, const TxRouteManager& routes, int selected);

}  // namespace QzLogOneSeparateClass
}  // namespace CPNL
