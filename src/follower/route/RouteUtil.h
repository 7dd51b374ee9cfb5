#pragma once

#include <memory>
#include <string>
#include <vector>

#include "follower/route/Route.h"

namespace CPNL {
class TxRoute;
}

namespace Qz::Navigation {

// Routes as JSON, for looking into faults: ids, turns, road types, speeds and shapes. Each of the
// three kinds of route has a dialect, which the text's "Description" names. For any thread.
class RouteUtil {
 public:
  using EngineRoutes = std::vector<std::unique_ptr<CPNL::TxRoute>>;

  static void ConvertToJson(const Routes& routes, std::string& json);
  static void ConvertToJson(const std::vector<Events::Internal::Route>& routes, std::string& json);
  static void ConvertToJson(const EngineRoutes& routes, std::string& json);

  // False, and the routes stay, for a text that is not of their dialect. The engine's edges come
  // unresolved and without lengths. Events are only written.
  static bool ConvertFromJson(Routes& routes, const std::string& json);
  static bool ConvertFromJson(EngineRoutes& routes, const std::string& json);
};

}  // namespace Qz::Navigation
