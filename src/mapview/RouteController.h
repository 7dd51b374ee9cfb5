#pragma once

#include <chrono>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

#include "bus/EventHandler.h"
#include "foundation/tasks/TaskManager.h"
#include "messages/internal/Navigation.h"

namespace Qz {

// Keeps the shapes of the routes that the map can show, and gives them to each engine: the routes
// of the navigation under their ids, and previews of planned ones. The host chooses among them by
// name.
//
// Events are worked off in the order of their coming, on the task manager; previews at once, so
// that they are there when the host hears of the plan.
class RouteController
    : EventManager::EventHandlers<Events::Internal::RoutesTaken, Events::Internal::GetEdgesResponse,
                                  Events::Internal::RoutePlanResponse,
                                  Events::Internal::DeciRerouteResponse>,
      EventManager::EventSources<Events::Internal::NotifyMapEngineLoadRouteDataFinished> {
 public:
  // The one of the process, never destroyed. Both calls come before the bus thread runs.
  static std::shared_ptr<RouteController> GetInstance();
  void Init(std::shared_ptr<Foundation::TaskManager> taskManager) {
    m_taskManager = std::move(taskManager);
  }

 private:
  struct MapPoint {
    double latitude, longitude, altitude;
  };
  struct MapEdge {
    std::string m_edgeId;
    std::vector<MapPoint> m_points;
  };
  using MapSegment = std::vector<MapEdge>;
  struct MapRoute {
    std::string m_routeId;
    std::string m_style;
    std::vector<MapSegment> m_segments;
  };
  struct Preview {
    int index;  // in the plan
    const char *nameEnding, *style;
  };

  RouteController();

  void handle(const Events::Internal::RoutesTaken& event) override;
  void handle(const Events::Internal::GetEdgesResponse& response) override;
  void handle(const Events::Internal::RoutePlanResponse& plan) override;
  void handle(const Events::Internal::DeciRerouteResponse& reroute) override;

  void ForgetRoutes();
  void Post(std::function<void()> work);
  // What waits comes first.
  void RunNow(const std::function<void()>& work);

  // Under m_mutex.
  void HandleNavigationResponseTask(const Events::Internal::NavigationResponse& response,
                                    bool isNewTrip);
  void HandleAppendEdgesTask(const Events::Internal::GetEdgesResponse& response);
  void ShowPreviews(const Events::Internal::RoutePlanResponse& plan,
                    std::span<const Preview> previews);
  bool IsUpdateDue() const;
  void UpdateRoutes();
  // All that is kept, in one step: a view that sees a route go forgets the arrows on it.
  void Publish();
  static MapEdge EdgeOf(const Events::Internal::Edge& edge);
  static void AppendSegmentsToRoute(MapRoute& route, const Events::Internal::Route& source);

  std::shared_ptr<Foundation::TaskManager> m_taskManager;

  std::mutex m_mutex;  // guards the three that follow; before all other locks of the map
  std::vector<MapRoute> m_routes, m_previews;
  std::chrono::steady_clock::time_point m_lastUpdateTime;

  std::mutex m_waitingLock;  // guards the next
  std::deque<std::function<void()>> m_waiting;
};

}  // namespace Qz
