#pragma once

#include <cstdint>
#include <mutex>
#include <optional>

namespace Qz::Hybrid {

// "Local" is the engine on the device and "Network" the server, here and in the whole room.
enum ActionHandleMethod : int32_t { ActionHandleLocal, ActionHandleNetwork };

enum NavigationActionType : int32_t {
  ActionRoutePlan,
  ActionNavigateUsingRoute,
  ActionReroute,
  ActionNewRoute,
};

struct BaseActionRecord {
  ActionHandleMethod method;
};
struct NavigationActionRecord : BaseActionRecord {
  NavigationActionType actionType;
};
using PoiSearchActionRecord = BaseActionRecord;

// Remembers which source served the latest actions, for the choices that follow. For any thread.
class SessionManager {
 public:
  void RegisterGetRoutePlan(ActionHandleMethod method) { Add({{method}, ActionRoutePlan}); }
  void RegisterNavigateUsingRoute(ActionHandleMethod method) {
    Add({{method}, ActionNavigateUsingRoute});
  }
  void RegisterReroute(ActionHandleMethod method) { Add({{method}, ActionReroute}); }
  void RegisterGetNewRoute(ActionHandleMethod method) { Add({{method}, ActionNewRoute}); }
  void RegisterPoiSearch(ActionHandleMethod method);
  // Forgets the last navigation action; the plan, the route and the search stay known.
  void ClearAllRecords();

  std::optional<NavigationActionRecord> GetLastRoutePlanActionRecord() const;
  std::optional<NavigationActionRecord> GetLastNavigationActionRecord() const;
  std::optional<PoiSearchActionRecord> GetLastPoiSearchActionRecord() const;
  bool IsCurrentRouteLocalGenerated() const;

 private:
  void Add(const NavigationActionRecord& record);

  mutable std::mutex lock_;  // guards all that follows
  std::optional<NavigationActionRecord> lastAction_, lastRoutePlan_, currentRoute_;
  std::optional<PoiSearchActionRecord> lastPoiSearch_;
};

}  // namespace Qz::Hybrid
