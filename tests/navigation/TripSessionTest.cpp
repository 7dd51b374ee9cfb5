#include <gmock/gmock.h>

#include <map>
#include <sstream>

#include "navigation/session/TripSession.h"

namespace {

using namespace testing;
using namespace Qz::Navigation;
using Qz::DerUvo::Events::NavigationParameters;

NavigationParameters tripTo(const std::string& name) {
  NavigationParameters trip;
  trip.addWaypoints().setName(name);
  return trip;
}

// What the session does, word by word. "plan", "start", "choose", "look", "avoid" and "reroute"
// ask; with a "+" the answer comes, with a "!" the failure, with a "-" the cancel. With "end" the
// drive ends by itself.
class Session {
 public:
  void follow(const std::string& words) {
    std::istringstream text(words);
    for (std::string word; text >> word;) apply(word);
  }

  // The state, and the letters of what holds: routes are Wanted, one is Driven, a Plan can be
  // looked at, the route is Static.
  std::string describe() const {
    static const char* const states[] = {"idle",       "planning",   "ready",
                                         "requesting", "navigating", "starting"};
    std::string text = states[session_.state()];
    text += session_.wantsRoutes() ? " W" : " ";
    if (session_.isDriving()) text += "D";
    if (session_.hasPlan()) text += "P";
    if (session_.isStaticRoute()) text += "S";
    return text;
  }

 private:
  void ask(OpenRequest request) {
    using enum OpenRequest::Kind;
    bool isOpen = true;
    if (request.kind == RoutePlan || request.kind == StartNavigation)
      isOpen = session_.begin(request, tripTo("Home"));
    else if (request.kind == UsingRoute)
      isOpen = session_.choose(request, "1", false);
    else if (request.kind == Summary)
      session_.look(request, "1");
    else
      isOpen = session_.requests().open(request);
    EXPECT_TRUE(isOpen);
  }

  void apply(const std::string& word) {
    static const std::map<std::string, OpenRequest::Kind> kinds{
        {"plan", OpenRequest::RoutePlan},      {"start", OpenRequest::StartNavigation},
        {"choose", OpenRequest::UsingRoute},   {"look", OpenRequest::Summary},
        {"avoid", OpenRequest::AvoidIncident}, {"reroute", OpenRequest::Reroute}};
    if (word == "stop") return void(session_.stop());
    if (word == "refuse") return session_.refuseRoutes();
    if (word == "end") return void(session_.endDrive());
    const char sign = word.back();
    const OpenRequest::Kind kind = kinds.at(word.substr(0, word.find_first_of("+!-")));
    if (sign == '-') return void(session_.cancel(kind));
    if (sign != '+' && sign != '!') return ask({kind});
    const auto request = session_.requests().close({kind});
    ASSERT_TRUE(request);
    if (sign == '!')
      session_.fail(*request);
    else if (kind == OpenRequest::RoutePlan)
      session_.planned(*request, {"1"});
    else
      session_.follow(*request, {"1"});
  }

  TripSession session_;
};

TEST(TripSession, GoesFromStateToState) {
  const std::pair<const char*, const char*> cases[] = {
      {"", "idle "},
      {"plan", "planning W"},
      {"plan plan+", "ready WP"},
      {"plan plan!", "idle W"},
      {"plan plan-", "idle "},
      {"start", "starting W"},
      {"start start+", "navigating WD"},
      {"start start!", "idle W"},
      {"start start-", "idle "},
      {"plan plan+ choose", "requesting WP"},
      {"plan plan+ choose choose+", "navigating WDP"},
      {"plan plan+ choose choose!", "ready WP"},
      {"plan plan+ choose choose-", "ready WP"},
      {"plan plan+ look", "requesting WP"},
      {"plan plan+ look look+", "navigating WPS"},
      {"plan plan+ look look!", "ready WP"},
      {"plan plan+ look look+ choose choose+", "navigating WDP"},
      // A plan that is open or comes to nothing leaves the routes of the one before.
      {"plan plan+ plan", "planning WP"},
      {"plan plan+ plan plan!", "ready WP"},
      {"plan plan+ plan plan-", "ready WP"},
      {"plan plan+ start start-", "ready WP"},
      {"plan plan+ look look+ plan plan-", "ready WPS"},
      {"plan plan+ choose choose+ plan plan-", "ready WDP"},
      // What goes on with a trip leaves the state alone.
      {"start start+ avoid reroute avoid!", "navigating WD"},
      {"start start+ plan reroute reroute+", "navigating WD"},
      {"start start+ plan avoid avoid-", "planning WD"},
      // A cancel ends no drive, no other request and no newer state.
      {"start start+ plan plan-", "idle WD"},
      {"plan start start-", "idle W"},
      {"plan start plan-", "starting W"},
      {"plan start start- plan-", "idle "},
      // A drive that ends by itself takes nothing else with it.
      {"start start+ end", "idle W"},
      {"start start+ plan end", "planning W"},
      {"start start+ end start-", "idle W"},
      {"start start+ end choose choose-", "ready W"},
      {"start start+ plan plan+ end", "ready WP"},
      {"plan plan+ choose choose+ end", "ready WP"},
      // Without a word of the host routes stay welcome.
      {"start start+ stop", "idle W"},
      {"start start+ refuse stop", "idle "},
      {"plan plan+ look look+ stop", "idle W"},
  };
  for (const auto& [words, expected] : cases) {
    Session session;
    session.follow(words);
    EXPECT_EQ(session.describe(), expected) << words;
  }
}

TEST(TripSession, HoldsOneRequestOfAKindAndGivesBackWhatAStopLeaves) {
  TripSession session;
  OpenRequest plan{OpenRequest::RoutePlan, 1}, another{OpenRequest::RoutePlan, 2};
  EXPECT_TRUE(session.begin(plan, tripTo("Home")));
  EXPECT_FALSE(session.begin(another, tripTo("Work")));
  EXPECT_EQ(session.followedTrip().Destination().getName(), "Home");

  OpenRequest look{OpenRequest::Summary, 3}, choice{OpenRequest::UsingRoute, 4};
  OpenRequest reroute{OpenRequest::Reroute};
  session.look(look, "1");
  EXPECT_TRUE(session.choose(choice, "1", false));
  EXPECT_TRUE(session.requests().open(reroute));
  const auto withId = [](int id) { return Field(&OpenRequest::id, id); };
  // A route that the host chose is not replaced by what was asked for before it.
  const auto followed = session.follow(*session.requests().close({choice.kind}), {"1"});
  EXPECT_THAT(followed.outdated, ElementsAre(withId(3)));
  EXPECT_FALSE(session.requests().isOpen(OpenRequest::Reroute));

  EXPECT_TRUE(session.requests().open(reroute));
  EXPECT_THAT(session.stop(), ElementsAre(withId(1)));
  EXPECT_TRUE(session.requests().isEmpty());
  EXPECT_EQ(session.followedTrip().Get().waypointsCount(), 0);
}

TEST(TripSession, ANameMeansTheLastRouteThatBoreIt) {
  TripSession session;
  const auto begin = [&](OpenRequest::Kind kind, const char* place) {
    OpenRequest request{kind, 1};
    EXPECT_TRUE(session.begin(request, tripTo(place)));
    return *session.requests().close({kind});
  };
  const auto goalOf = [&](const std::string& name, bool isHeld) {
    OpenRequest choice{OpenRequest::UsingRoute, 2};
    EXPECT_TRUE(session.choose(choice, name, isHeld));
    session.cancel(choice.kind);
    return destinationOf(choice.trip.parameters).getName();
  };
  session.planned(begin(OpenRequest::RoutePlan, "Home"), {"1", "2"});
  session.follow(begin(OpenRequest::StartNavigation, "Work"), {"1"});
  EXPECT_EQ(goalOf("1", true), "Work");
  EXPECT_EQ(goalOf("2", false), "Home");
  session.planned(begin(OpenRequest::RoutePlan, "Shop"), {"1"});
  EXPECT_EQ(goalOf("1", true), "Shop");
}

}  // namespace
