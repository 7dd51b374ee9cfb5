/*
 * Picks the prompt that is due as the vehicle nears the end of its segment. The flags on the
 * segment are the only memory between calls: decidePrompt sets them for what is played and for
 * what is given up, and postponePrompt opens one again. On the route a short-lived Stages object
 * tries the kinds from early to late; off the route only the ADI prompt is possible.
 */
#include "follower/route/PromptDecision.h"

#include <algorithm>
#include <cstdio>

namespace Qz::Navigation {

namespace {

constexpr int32_t continueStraight = 0;
constexpr double secondsBetweenPrompts = 10;
constexpr double secondsToReact = 3;

// The prompts before one maneuver, from the earliest to the latest.
class Stages {
 public:
  Stages(Segment& segment, const Approach& approach, std::string& trace)
      : segment_(segment), approach_(approach), trace_(trace) {
    char text[96];
    std::snprintf(text, sizeof text, " Distance:%g,%g,%g,%d, ", action_, prepare_, approach.speed,
                  approach.distance);
    trace += text;
  }

  // The order matters, as the info stage may close the later ones. At 1 m or less it is marked as
  // done but not played, and the later stages still get their turn. Muting holds back the first
  // two stages but not the action prompt.
  std::optional<PromptKind> decide(const Segment* next) {
    const auto isOpen = [&](bool done) { return approach_.repeat || !done; };
    if (!approach_.muted && isOpen(segment_.infoDone)) {
      segment_.infoDone = true;
      if (approach_.distance > 1) return info(next);
    }
    if (!approach_.muted && isOpen(segment_.prepareDone) && isPrepareDue()) return PromptKind::PREP;
    if (isOpen(segment_.actionDone) && isActionDue()) return PromptKind::ACTION;
    return std::nullopt;
  }

 private:
  PromptKind info(const Segment* next) {
    trace_ += "play info audio,";
    // When the prepare prompt would follow soon, this one takes its place: with prepare_ at 400 m,
    // a distance of 1000 m is below 1200 and gives PREP.
    const bool isNear = approach_.distance < 3 * prepare_;
    if (isNear) close(segment_.prepareDone, "block prepare audio,");
    if (approach_.distance < 2 * action_) close(segment_.actionDone, "block action audio,");
    if (segment_.turnType == continueStraight) {
      close(segment_.actionDone, "block action audio as turn type is continue,");
      if (next && next->roadType == segment_.roadType)
        close(segment_.prepareDone,
              "block prepare audio as turn type is continue and road type is the same ,");
    }
    return isNear ? PromptKind::PREP : PromptKind::INFO;
  }

  bool isPrepareDue() {
    if (segment_.lengthInMeters < 2 * prepare_) {
      close(segment_.prepareDone, "block prepare audio,");
      return false;
    }
    if (approach_.distance >= prepare_) return false;
    // At 20 m/s and an action distance of 150 m, the prompt needs 350 m. Closer than that it is
    // given up for good, so that the action prompt doesn't come right on its heels.
    const bool isInTime = approach_.distance >= action_ + metresIn(secondsBetweenPrompts);
    close(segment_.prepareDone, isInTime ? "play prep audio," : "prep audio blocked,");
    return isInTime;
  }

  bool isActionDue() {
    // At 20 m/s the last 60 m stay silent, as the driver could no longer react.
    if (approach_.distance >= action_ || approach_.distance < metresIn(secondsToReact))
      return false;
    close(segment_.actionDone, "play action audio,");
    return true;
  }

  // A driver who asks needs no time to spare.
  double metresIn(double seconds) const { return approach_.repeat ? 0 : seconds * approach_.speed; }

  // The time before the maneuver grows with the speed.
  double reach(int32_t leastMetres, int32_t seconds, double secondsPerSpeed) const {
    const double speed = approach_.speed;
    // At 20 m/s with 7 seconds the action distance is 20 * (7 + 0.32 * 20), about 268 m. The least
    // distance takes over at low speed.
    return std::max<double>(leastMetres, speed * (seconds + secondsPerSpeed * speed));
  }

  void close(bool& done, const char* reason) {
    done = true;
    trace_ += reason;
  }

  // These references must stay declared before action_ and prepare_, whose initialisers read
  // through them.
  Segment& segment_;
  const Approach& approach_;
  std::string& trace_;
  const double action_ =
      reach(segment_.actionMinDistance, segment_.actionTimeInSeconds, 82.0 / 256);
  const double prepare_ =
      reach(segment_.prepareMinDistance, segment_.prepareTimeInSeconds, 82.0 / 64);
};

}  // namespace

std::optional<PromptKind> decidePrompt(Segment& segment, const Segment* next,
                                       const Approach& approach, std::string& trace) {
  if (approach.onRoute) return Stages(segment, approach, trace).decide(next);

  if (!approach.repeat) {
    if (!approach.isAtStart) return std::nullopt;
    // Opens the stages again even if the ADI prompt was already given, so that they start afresh
    // once the vehicle is on the route.
    segment.infoDone = segment.prepareDone = segment.actionDone = false;
    if (segment.adiDone) return std::nullopt;
  }
  segment.adiDone = true;
  trace += "play adi audio,";
  return PromptKind::ADI;
}

bool postponePrompt(Segment& segment, PromptKind kind) {
  // Opens just the flag of this kind. Flags that were closed along with it stay closed.
  if (kind == PromptKind::ADI) segment.adiDone = false;
  if (kind == PromptKind::INFO) segment.infoDone = false;
  if (kind == PromptKind::PREP) segment.prepareDone = false;
  return kind != PromptKind::ACTION;
}

}  // namespace Qz::Navigation
