#include <optional>

#include "maneuvers/names/ChineseWords.h"
#include "maneuvers/processors/Processors.h"

namespace ruvadav {
namespace {

// The one turn that stands for the turns into B and out of it, if there is one.
using Collapse = std::optional<TurnType>(const LocalDataLogic&, const Segment& A, const Segment& B,
                                         const Segment& C);

void collapse(LocalDataLogic& logic, Collapse* rule) {
  Segments& segments = logic.segments;
  std::size_t anchor = 0;
  for (std::size_t i = 1; i < segments.size(); ++i) {
    const auto type = i + 1 < segments.size()
                          ? rule(logic, segments[anchor], segments[i], segments[i + 1])
                          : std::nullopt;
    if (type) {
      segments[anchor].turnType = *type;
      MergeTwoSegments(segments[i], segments[i + 1]);
    } else if (++anchor != i) {
      segments[anchor] = std::move(segments[i]);
    }
  }
  segments.resize(anchor + 1);
}

// Drops each segment, by its index, that `absorbed` has merged into the next.
template <typename Absorbed>
void absorb(Segments& segments, Absorbed absorbed) {
  std::size_t kept = 0;
  for (std::size_t i = 0; i < segments.size(); ++i) {
    if (i + 1 < segments.size() && absorbed(i)) continue;
    if (kept != i) segments[kept] = std::move(segments[i]);
    ++kept;
  }
  segments.resize(kept);
}

std::optional<TurnType> HandleTurnLeftRight(const LocalDataLogic& logic, const Segment& A,
                                            const Segment& B, const Segment& C) {
  if (!A.isStreet() || !C.isStreet() || B.length > 40 ||
      !isOneOf(B.turnType, {TURN_LEFT, TURN_RIGHT})) {
    return {};
  }
  const int rel = logic.CHNCalcTurnAngle(A, C);
  if (within(rel, 55, 125) &&
      isOneOf(A.turnType, {TURN_SLIGHT_RIGHT, TURN_RIGHT, TURN_KEEP_RIGHT, TURN_KEEP_FAR_RIGHT})) {
    return TURN_RIGHT;
  }
  if (within(rel, 235, 305) &&
      isOneOf(A.turnType, {TURN_SLIGHT_LEFT, TURN_LEFT, TURN_KEEP_LEFT, TURN_KEEP_FAR_LEFT})) {
    return TURN_LEFT;
  }
  return {};
}

std::optional<TurnType> HandleDoubleTurnLeftOrRight(const LocalDataLogic& logic, const Segment& A,
                                                    const Segment& B, const Segment& C) {
  const bool right = A.turnType == TURN_RIGHT && logic.fullModeB;
  if (A.turnType != B.turnType || (A.turnType != TURN_LEFT && !right)) return {};
  const bool sameRoad = (A.isRamp() && C.isRamp()) ||
                        (logic.NamesMatch(A.names, C.names) && !logic.IsUnnamed(A.names));
  if (B.length >= (sameRoad ? 95u : 50u) ||
      fold(logic.CHNCalcTurnAngle(A, C)) < (sameRoad ? 130 : 170)) {
    return {};
  }
  return right ? TURN_U_TURN_OTHER_SIDE : TURN_U_TURN;
}

// Two forks in quick succession are one fork of three.
std::optional<TurnType> HandleShortMerge(const LocalDataLogic& logic, const Segment& A,
                                         const Segment& B, const Segment& C) {
  const bool firstLeft = A.turnType == TURN_KEEP_LEFT;
  const bool thenLeft = isOneOf(B.turnType, {TURN_SLIGHT_LEFT, TURN_KEEP_LEFT});
  if ((!firstLeft && A.turnType != TURN_KEEP_RIGHT) ||
      (!thenLeft && !isOneOf(B.turnType, {TURN_SLIGHT_RIGHT, TURN_KEEP_RIGHT}))) {
    return {};
  }
  const Fan *p = nearestUsable(logic.FirstEdgeOf(B)), *q = nearestUsable(logic.FirstEdgeOf(C));
  const bool towardsRamp = !B.isRamp() && C.isRamp() && p && q && p->nameMatch & Fan::AsAfter &&
                           q->nameMatch & Fan::AsBefore;
  const unsigned limit = logic.fullModeC ? (towardsRamp ? 100 : 54) : (towardsRamp ? 54 : 20);
  if (B.length > limit || turnOf(logic.FirstEdgeOf(B), logic.LastEdgeOf(B)) > 20 ||
      turnOf(logic.LastEdgeOf(A), logic.FirstEdgeOf(C)) > 60) {
    return {};
  }
  if (logic.fullModeC) return keepAmong(!firstLeft + !thenLeft, firstLeft + thenLeft);
  if (firstLeft != thenLeft) return {};
  return firstLeft ? TURN_KEEP_LEFT : TURN_KEEP_RIGHT;
}

bool IsShortTurn(const LocalDataLogic& logic, const Segment& P, const Segment& Q) {
  if (P.turnType != TURN_CONTINUE) return false;
  const bool oneRoad = (P.isStreet() && Q.isStreet() && logic.NamesMatch(P.names, Q.names)) ||
                       logic.IsUnnamed(P.names) || logic.IsUnnamed(Q.names);
  return std::min(P.length, Q.length) <= (oneRoad ? 140u : 54u);
}

bool shouldReplace(const LocalDataLogic& logic, const Segment& P, const Segment& Q) {
  return !logic.IsUnnamed(Q.names) || (!logic.IsUnnamed(P.names) && Q.length < P.length);
}

void HandleShortTurnMerge(LocalDataLogic& logic) {
  Segments& segments = logic.segments;
  absorb(segments, [&](std::size_t i) {
    Segment &P = segments[i], &Q = segments[i + 1];
    const bool allowed = i == 0 ? Q.length < 2 * P.length
                                : i + 2 < segments.size() || (!logic.LastEdgeOf(P).isLink() &&
                                                              !logic.FirstEdgeOf(Q).isLink());
    if (!allowed || !IsShortTurn(logic, P, Q)) return false;
    MergeTwoSegments(P, Q, shouldReplace(logic, P, Q));
    return true;
  });
}

void HandleUnnamedRoad(LocalDataLogic& logic) {
  Segments& segments = logic.segments;
  absorb(segments, [&](std::size_t i) {
    Segment &P = segments[i], &Q = segments[i + 1];
    const bool named = !logic.IsUnnamed(P.names);
    if (P.turnType != TURN_CONTINUE || (named && !logic.IsUnnamed(Q.names))) return false;
    MergeTwoSegments(P, Q, named);
    return true;
  });
  for (Segment& segment : segments) {
    if (logic.IsUnnamed(segment.names)) segment.names.front().text = chinese::unnamedRoad;
  }
}

void HandleUTurn(LocalDataLogic& logic) {
  for (std::size_t i = 0; i + 1 < logic.segments.size(); ++i) {
    Segment& segment = logic.segments[i];
    if (segment.turnType == TURN_U_TURN &&
        GetUTurnSide(logic.edges, segment, logic.segments[i + 1]) < 0) {
      segment.turnType = TURN_U_TURN_OTHER_SIDE;
    }
  }
}

bool leavesTime(const LocalDataLogic& logic, const Segment& segment, const Segment& next) {
  const Edge &before = logic.LastEdgeOf(segment), &after = logic.FirstEdgeOf(next);
  const bool gentle =
      isOneOf(segment.turnType, {TURN_CONTINUE, TURN_SLIGHT_RIGHT, TURN_SLIGHT_LEFT, TURN_EXIT_LEFT,
                                 TURN_EXIT_RIGHT, TURN_KEEP_LEFT, TURN_KEEP_RIGHT});
  const int speed = gentle && before.speedCategory > after.speedCategory
                        ? (speedOf(before) + speedOf(after)) / 2
                        : speedOf(after);
  return next.length / speed > 14;
}

void HandleTightTurn(LocalDataLogic& logic) {
  Segments& segments = logic.segments;
  for (std::size_t i = 1; i < segments.size(); ++i) {
    const Segment& next = segments[i];
    if (i + 1 == segments.size() || next.isRoundabout() ||
        isOneOf(next.turnType, {TURN_ENTER_HIGHWAY_LEFT, TURN_ENTER_HIGHWAY_RIGHT}) ||
        leavesTime(logic, segments[i - 1], next)) {
      segments[i - 1].segmentFlags.tightTurn = false;
    }
  }
}

void HandleTurnType(LocalDataLogic& logic) {
  for (Segment& segment : logic.segments) {
    std::int32_t& type = segment.turnType;
    if (isOneOf(type, {TURN_HIGHWAY_LEFT, TURN_HIGHWAY_RAMP_LEFT, TURN_KEEP_FAR_LEFT})) {
      type = TURN_KEEP_LEFT;
    } else if (isOneOf(type, {TURN_HIGHWAY_RIGHT, TURN_HIGHWAY_RAMP_RIGHT, TURN_KEEP_FAR_RIGHT})) {
      type = TURN_KEEP_RIGHT;
    } else if (isOneOf(type, {TURN_STAY_ON_HIGHWAY, TURN_EXIT_FERRY, 88})) {
      type = TURN_CONTINUE;
    }
  }
}

}  // namespace

void PostCombineProcessor(LocalDataLogic& logic) {
  SignPostProcessor(logic);
  if (!logic.altModeA) HandleShortTurnMerge(logic);
  collapse(logic, HandleDoubleTurnLeftOrRight);
  collapse(logic, HandleTurnLeftRight);
  if (logic.fullModeB) HandleUTurn(logic);
  collapse(logic, HandleShortMerge);
  if (logic.fullModeC) HandleUnnamedRoad(logic);
  HandleTightTurn(logic);
  if (logic.altModeA) HandleTurnType(logic);
}

}  // namespace ruvadav
