#pragma once

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "messages/public/NavigationSDKBase/NavigationEvents.h"

namespace support {

// Judges the guidance along one route by what the host is told and by where the driver really is.
// Tell it each second how far he has come, and the events in the order in which they came.
class DriveJudge {
 public:
  // The metres from the start to each maneuver, the arrival last, and by how many metres a distance
  // may be wrong.
  DriveJudge(std::vector<double> maneuvers, double tolerance)
      : maneuvers_(std::move(maneuvers)), tolerance_(tolerance), seen_(maneuvers_.size()) {}

  void driverAt(double metres, bool hasFix) {
    const bool hasMoved = metres > driven_;
    driven_ = metres;
    secondsWithFix_ = hasFix ? secondsWithFix_ + 1 : 0;
    if (hasMoved && isLocated() && nextManeuver() < seen_.size()) ++seen_[nextManeuver()].seconds;
  }
  // From here on he is not on the route.
  void wrongTurnAt(double metres) { wrongTurn_ = metres; }

  void see(const Qz::DerUvo::Events::RouteSummary& summary) {
    if (summary.turnCount() > static_cast<int>(maneuvers_.size()))  // it has the arrival
      total_ = summary.getTotalDistanceInMeters();
  }
  // It is for the maneuver that the next status names.
  void see(const Qz::DerUvo::Events::VoiceGuidancePlayNotification& prompt) {
    prompt_ = prompt.getGuidanceType();
  }
  void see(const Qz::DerUvo::Events::NavigationStatus& status) {
    if (!status.hasRouteProgress() || isAstray()) return;
    const auto progress = status.getRouteProgress();
    if (prompt_) judgePrompt(*prompt_, static_cast<size_t>(progress.getNextTurnIndex() - 1));
    prompt_.reset();
    if (progress.hasMetersToDestination()) judgeDistance(progress.getMetersToDestination());
  }
  void seeReroute() {
    if (!isAstray()) complain("a reroute without a wrong turn");
    if (isAstray() && !rerouteAfter_) rerouteAfter_ = driven_ - *wrongTurn_;
  }

  // Metres from the wrong turn to the first request for a new route.
  std::optional<double> rerouteAfter() const { return rerouteAfter_; }

  // At the end of the drive; empty when all was well.
  std::vector<std::string> complaints() {
    // A leg that is over within a few fixes leaves no time for words of its own.
    for (size_t i = 0; i < seen_.size() && maneuvers_[i] <= wrongTurn_.value_or(driven_); ++i)
      if (!seen_[i].isAnnounced && seen_[i].seconds > 4) complain("maneuver ", i, " unannounced");
    if (!wrongTurn_ && !(total_ && std::abs(*total_ - maneuvers_.back()) <= slack(*total_)))
      complain("the summary says ", total_.value_or(-1), " m of ", maneuvers_.back());
    if (!left_) complain("no distance was ever told");
    return std::move(complaints_);
  }

 private:
  struct Seen {
    std::set<int> prompts;
    bool isAnnounced = false;
    int seconds = 0;  // in which it was approached, with fixes
  };

  void judgePrompt(int type, size_t maneuver) {
    if (maneuver >= seen_.size()) return complain("a prompt for no maneuver");
    if (maneuver < lastAnnounced_) complain("maneuver ", maneuver, " announced out of order");
    if (!seen_[maneuver].prompts.insert(type).second)
      complain("prompt ", type, " twice for maneuver ", maneuver);
    const double legStart = maneuver > 0 ? maneuvers_[maneuver - 1] : 0;
    if (isLocated() &&
        (driven_ < legStart - tolerance_ || driven_ > maneuvers_[maneuver] + tolerance_))
      complain("maneuver ", maneuver, " announced away from its leg");
    seen_[maneuver].isAnnounced |= driven_ < maneuvers_[maneuver];
    lastAnnounced_ = maneuver;
  }

  // Through an outage the distance is a guess, which the next fixes may take back.
  void judgeDistance(double left) {
    if (!isLocated()) return;
    if (left_ && left > *left_ + tolerance_) complain("the distance grew by ", left - *left_);
    left_ = std::min(left, left_.value_or(left));
    const double truth = maneuvers_.back() - driven_;
    if (std::abs(left - truth) > slack(truth)) complain(left, " m are left of ", truth);
  }

  // Lengths are whole metres, each cut off.
  double slack(double metres) const { return tolerance_ + metres / 100; }
  bool isLocated() const { return secondsWithFix_ >= 3; }
  bool isAstray() const { return wrongTurn_ && driven_ > *wrongTurn_; }
  size_t nextManeuver() const {
    return static_cast<size_t>(std::ranges::upper_bound(maneuvers_, driven_) - maneuvers_.begin());
  }
  template <class... Parts>
  void complain(const Parts&... parts) {
    std::ostringstream text;
    ((text << "at " << driven_ << " m: ") << ... << parts);
    complaints_.push_back(text.str());
  }

  std::vector<double> maneuvers_;
  double tolerance_;
  std::vector<Seen> seen_;
  double driven_ = 0;
  int secondsWithFix_ = 0;
  size_t lastAnnounced_ = 0;
  std::optional<int> prompt_;
  std::optional<double> left_, total_, wrongTurn_, rerouteAfter_;
  std::vector<std::string> complaints_;
};

}  // namespace support
