#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "bus/EventBus.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"

namespace support {

// A host that asks for routes, cancels and stops at random, one request of each kind at a time as a
// host should, and keeps a book of its answers. Each plan and start is one of the trips, to a place
// with a name of its own. Its events wait on the main bus.
class RandomHost {
 public:
  using Trip = Qz::DerUvo::Events::NavigationParameters;
  using Place = Qz::DerUvo::Events::PointOfInterest;

  RandomHost(uint32_t seed, std::vector<Trip> trips) : random_(seed), trips_(std::move(trips)) {
    using namespace Qz::DerUvo::Events;
    countAnswers<RoutePlanResponse, RoutePlanError>(Plan);
    countAnswers<StartNavigationResponse, StartNavigationError>(Start);
    countAnswers<NavigateUsingRouteResponse, NavigateUsingRouteError>(Along);
    countAnswers<AvoidIncidentAheadResponse, AvoidIncidentAheadError>(Avoid);
    countAnswers<RouteSummaryResponse, RouteSummaryError>(Look);
    listen<RoutePlanResponse>([this](const RoutePlanResponse& response) {
      routeNames_.clear();
      for (const RouteSummary& route : response.getPlan().allRoutes()) {
        routeNames_.push_back(route.getRouteName());
        placeOfRoute_[route.getRouteName()] = places_[{Plan, response.getRequestId()}];
      }
    });
    listen<StartNavigationResponse>([this](const StartNavigationResponse& response) {
      drive_ = {response.getRouteName(), places_[{Start, response.getRequestId()}]};
    });
    listen<NavigateUsingRouteResponse>([this](const NavigateUsingRouteResponse& response) {
      drive_ = {response.getRouteName(), placeOfRoute_[response.getRouteName()]};
    });
    listen<AvoidIncidentAheadResponse>([this](const AvoidIncidentAheadResponse& response) {
      drive_.routeName = response.getRouteName();
    });
    listen<NavigationDeviation>([this](const NavigationDeviation& deviation) {
      drive_.routeName = deviation.getNewRoute().getRouteName();
    });
    listen<StopNavigationResponse>([this](const StopNavigationResponse&) {  // forgets the plan too
      routeNames_.clear();
      placeOfRoute_.clear();
      drive_ = {};
    });
    listen<NavigationDeviationError>([this](const NavigationDeviationError&) { drive_ = {}; });
  }
  ~RandomHost() { Qz::EventManager::EventBus::getMain()->unsubscribe(this); }

  int draw(size_t count) { return static_cast<int>(random_() % count); }

  void act() {
    const int choice = draw(12);
    if (choice < 9)
      ask(Kind(draw(5)));
    else if (choice < 11)
      cancel(Kind(draw(4)));
    else
      stop();
  }

  // The one that was confirmed last, until it ends.
  struct Drive {
    std::string routeName = {};
    Place goal = {};
  };
  const Drive& drive() const { return drive_; }

  // What it has neither cancelled nor stopped.
  bool isAnswered() const { return waiting_.empty(); }

  // Once all is quiet: which requests had no answer, or more than one. The host then goes on with a
  // new page, with ids for its requests or without.
  std::string complaints() {
    std::string text;
    for (const auto& [request, entry] : book_)
      if (entry.answers < entry.owed || (request.first != Look && entry.answers > entry.asked))
        text += "kind " + std::to_string(request.first) + " id " + std::to_string(request.second) +
                ": " + std::to_string(entry.answers) + " answers for " +
                std::to_string(entry.owed) + " of " + std::to_string(entry.asked) + " requests\n";
    book_.clear();
    waiting_.clear();
    withdrawn_.clear();
    givesIds_ = draw(3) > 0;
    return text;
  }

  // The start of a trip, which is answered like the others.
  void start() { ask(Start); }
  void stop() {
    for (const Kind kind : {Plan, Start, Along, Avoid, Look}) giveUp(kind);
    post(Qz::DerUvo::Events::StopNavigationRequest());
  }

 private:
  enum Kind { Plan, Start, Along, Avoid, Look };
  struct Entry {
    int asked = 0, owed = 0, answers = 0;
  };

  template <typename Event>
  static void post(const Event& event) {
    Qz::EventManager::EventBus::getMain()->broadcast(event);
  }
  template <typename Event>
  void listen(std::function<void(const Event&)> handler) {
    Qz::EventManager::EventBus::getMain()->subscribe<Event>(std::move(handler), this);
  }
  template <typename... Events>
  void countAnswers(Kind kind) {
    (listen<Events>([this, kind](const Events& event) {
       int id = 0;
       if constexpr (requires { event.getRequestId(); }) id = event.getRequestId();
       ++book_[{kind, id}].answers;
       if (const auto found = waiting_.find(kind); found != waiting_.end() && found->second == id)
         waiting_.erase(found);
     }),
     ...);
  }

  // A host without ids can't tell an old answer from a new one, so it doesn't ask again at once.
  void ask(Kind kind) {
    using namespace Qz::DerUvo::Events;
    if (waiting_.contains(kind) || withdrawn_.contains(kind)) return;
    const int id = givesIds_ && kind != Look ? ++lastId_ : 0;
    waiting_[kind] = id;
    ++book_[{kind, id}].asked;
    ++book_[{kind, id}].owed;
    const auto send = [&](auto event) {
      if (id != 0) event.setRequestId(id);
      post(event);
    };
    Trip trip;
    if (kind == Plan || kind == Start) {
      trip.copyFrom(trips_[draw(trips_.size())]);
      const int last = trip.waypointsCount() - 1;
      trip.mutableWaypoints(last).setName("place " + std::to_string(random_()));
      places_[{kind, id}] = trip.getWaypoints(last);
    }
    const std::string name = routeNames_.empty() ? "1" : routeNames_[draw(routeNames_.size())];
    if (kind == Plan) send(RoutePlanRequest().setNav(trip));
    if (kind == Start) send(StartNavigationRequest().setNav(trip));
    if (kind == Along) send(NavigateUsingRouteRequest().setRouteName(name));
    if (kind == Avoid) send(AvoidIncidentAheadRequest());
    if (kind == Look) post(RouteSummaryRequest().setRouteName(name));
  }

  void cancel(Kind kind) {
    using namespace Qz::DerUvo::Events;
    if (!waiting_.contains(kind)) return;
    const int id = waiting_[kind];
    giveUp(kind);
    if (kind == Plan) post(CancelRoutePlanRequest().setRequestId(id));
    if (kind == Start) post(CancelStartNavigationRequest().setRequestId(id));
    if (kind == Along) post(CancelNavigateUsingRouteRequest().setRequestId(id));
    if (kind == Avoid) post(CancelAvoidIncidentAheadRequest().setRequestId(id));
  }

  void giveUp(Kind kind) {
    const auto entry = waiting_.extract(kind);
    if (entry.empty()) return;
    --book_[{kind, entry.mapped()}].owed;
    if (!givesIds_) withdrawn_.insert(kind);
  }

  std::mt19937 random_;
  const std::vector<Trip> trips_;
  std::vector<std::string> routeNames_;
  std::map<std::pair<Kind, int>, Place> places_;  // by the kind and the id of the request
  std::map<std::string, Place> placeOfRoute_;
  Drive drive_;
  std::map<std::pair<Kind, int>, Entry> book_;  // by the kind and the id
  std::map<Kind, int> waiting_;                 // the id of the one that has no answer yet
  std::set<Kind> withdrawn_;
  bool givesIds_ = true;
  int lastId_ = 0;
};

}  // namespace support
