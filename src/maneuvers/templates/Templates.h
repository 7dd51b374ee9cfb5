#pragma once

#include "maneuvers/rules/Junction.h"

// The templates that all markets build on, each with its rules and what others take over from it.
// Junction.h says what a template, a rule and an action are.
namespace ruvadav {

Template TemplateContinue;
Rule TEMPLATE_CONTINUE_BREAK_0, TEMPLATE_CONTINUE_BREAK_1, TEMPLATE_CONTINUE_BREAK_2,
    TEMPLATE_CONTINUE_BREAK_3, TEMPLATE_CONTINUE_BREAK_4, TEMPLATE_CONTINUE_0, TEMPLATE_CONTINUE_1,
    TEMPLATE_CONTINUE_2, TEMPLATE_CONTINUE_3, TEMPLATE_CONTINUE_4, TEMPLATE_CONTINUE_5,
    TEMPLATE_CONTINUE_5_1, TEMPLATE_CONTINUE_6, TEMPLATE_CONTINUE_7, TEMPLATE_CONTINUE_8,
    TEMPLATE_CONTINUE_9, TEMPLATE_CONTINUE_10, TEMPLATE_CONTINUE_11, TEMPLATE_CONTINUE_12,
    TEMPLATE_CONTINUE_14, TEMPLATE_CONTINUE_15, TEMPLATE_CONTINUE_16, TEMPLATE_CONTINUE_17,
    TEMPLATE_CONTINUE_18, TEMPLATE_CONTINUE_19, TEMPLATE_CONTINUE_20;
// Whether the junction is for another template, whatever the continue rules would say.
bool endsContinuing(const Junction& j);
// Whether the two branches are one road that runs across.
bool isCrossRoad(const Junction& j);
// The edge behind inner links that lead nearly straight across an intersection; else null.
const Edge* straightAcross(const Junction& j);
// The status at a change of name that is passed at this rel.
int statusAtNewName(const Junction& j, int rel);

Template TemplateComplex;
Rule TEMPLATE_TURN_COMPLEX_0, TEMPLATE_TURN_COMPLEX_1;

// Starts a segment behind a turn. Where the way only seems to turn, it goes on.
inline void startTurn(const Junction& j, int count, TurnType type) {
  j.last.turnType = type;
  (type == TURN_CONTINUE ? merge : start)(j, count);
}

Template TemplateTurnRight;
Rule TEMPLATE_TURN_RIGHT_0, TEMPLATE_TURN_RIGHT_1, TEMPLATE_TURN_RIGHT_2, TEMPLATE_TURN_RIGHT_3,
    TEMPLATE_TURN_RIGHT_4, TEMPLATE_TURN_SLIGHT_RIGHT_0, TEMPLATE_TURN_SLIGHT_RIGHT_1;
Rule rightBesideMinorBranch;
Action AssignRightTurn;
// Slight up to the one rel, sharp above the other.
inline TurnType rightTurn(int rel, int slight, int plain) {
  return rel <= slight ? TURN_SLIGHT_RIGHT : rel <= plain ? TURN_RIGHT : TURN_SHARP_RIGHT;
}

Template TemplateTurnLeft;
Rule TEMPLATE_TURN_LEFT_0, TEMPLATE_TURN_LEFT_1, TEMPLATE_TURN_LEFT_3, TEMPLATE_TURN_LEFT_4,
    TEMPLATE_TURN_LEFT_5, TEMPLATE_TURN_SLIGHT_LEFT_0, TEMPLATE_TURN_SLIGHT_LEFT_1;
Rule leftAtTee;
// Whether the route turns left while this branch runs on straighter.
bool leavesBranchAhead(const Junction& j, const Fan& fan);
// A left turn over inner links, entered and left within these rels.
int leftOverInnerLinks(const Junction& j, int enterLow, int enterHigh, int leaveLow, int leaveHigh);
// Sharp up to the one rel, slight above the other.
inline TurnType leftTurn(int rel, int sharp, int plain) {
  return rel <= sharp ? TURN_SHARP_LEFT : rel <= plain ? TURN_LEFT : TURN_SLIGHT_LEFT;
}

Template TemplateUTurn;
Rule TEMPLATE_U_TURN_0, TEMPLATE_U_TURN_1, TEMPLATE_U_TURN_2, TEMPLATE_U_TURN_3, TEMPLATE_U_TURN_5;
Rule uTurnAtOrigin;
Action startAfterUTurn;  // keeps the turn type that the rule has named
Action makeUTurn;        // names it
Action crossMedian;      // for TEMPLATE_U_TURN_2

Template TemplateFork;
Rule TEMPLATE_LEFT_FORK_0, TEMPLATE_RIGHT_FORK_0, TEMPLATE_FORK_1, TEMPLATE_FORK_2, TEMPLATE_FORK_3,
    TEMPLATE_FORK_4, TEMPLATE_FORK_5, TEMPLATE_FORK_6, TEMPLATE_FORK_7;
bool ForkCommonCondition(const Junction& j);
// Whether the street's name goes with a branch ahead.
bool nameGoesWithBranch(const Junction& j);
// Whether the street plainly runs on under its name, past a ramp or a street that turns off. What
// the map calls a fork is told.
Rule staysOnStreet;
Action AssignTurnType;  // takes TURN_KEEP_LEFT or TURN_KEEP_RIGHT for its result

Template TemplateHighwayEnter;
Rule TEMPLATE_LOCAL2RAMP_0, TEMPLATE_LOCAL2RAMP_1, TEMPLATE_RAMP2HIGHWAY_0;
// Whether a ramp leaves a street that itself runs on straight.
bool rampLeavesStreet(const Junction& j);
// How many ramps from N on offer no choice and join within this turn.
int plainRamps(const Junction& j, int turn);
// The segment becomes the highway that its last new edge is, if it is one.
void becomeHighway(LocalDataLogic& logic, bool takeNames);
Action MergeRamp2Highway;
bool enterHighway(LocalDataLogic& logic, Action* mergeRamp2Highway);

Template TemplateHighwayContinue;
Rule TEMPLATE_HIGHWAY_HOV_ENTER_0, TEMPLATE_HIGHWAY_BREAK_0, TEMPLATE_HIGHWAY_BREAK_1,
    TEMPLATE_HIGHWAY_BREAK_2, TEMPLATE_HIGHWAY_BREAK_NT_0, TEMPLATE_HIGHWAY_CONTINUE_0,
    TEMPLATE_HIGHWAY_CONTINUE_1, TEMPLATE_HIGHWAY_CONTINUE_2, TEMPLATE_HIGHWAY_CONTINUE_4;
// Whether a highway keeps its name past one branch that is no highway.
bool passesExit(const Junction& j);
// The status there: it breaks where the branch takes so many lanes that it looks like a fork.
int statusByLanes(const Junction& j);

Template TemplateHighwayTransition;
Rule TEMPLATE_HIGHWAY_TRANSITION_0, TEMPLATE_HIGHWAY_TRANSITION_1, TEMPLATE_HIGHWAY_TRANSITION_2;

Template TemplateHighwayExit;
Rule TEMPLATE_HIGHWAY2LOCAL_0, TEMPLATE_HIGHWAY2RAMP_0, TEMPLATE_HIGHWAY2RAMP_1,
    TEMPLATE_HIGHWAY2RAMP_2, TEMPLATE_RAMP2LOCAL_0, TEMPLATE_RAMP2LOCAL_1, TEMPLATE_RAMP2LOCAL_2,
    TEMPLATE_RAMP2LOCAL_3, TEMPLATE_RAMP2LOCAL_4, TEMPLATE_RAMP2LOCAL_5;
// Whether the route leaves the highway for good, beside one branch.
bool leavesHighway(const Junction& j);

Template TemplateRampTransition;
Rule TEMPLATE_RAMP2RAMP_0, TEMPLATE_RAMP2RAMP_TA_01;

Template TemplateFerry;
int CountFerryEdgeCount(const LocalDataLogic& logic, int first);

Template TemplateRoundAbout;
Rule TEMPLATE_ROUNDABOUT_U_TURN_0, TEMPLATE_ROUNDABOUT_0;
int CountRotaryEdgeCount(const LocalDataLogic& logic, int first);
// These lead through to the edge behind the roundabout.
bool enterRoundabout(const Junction& j);  // at N, or over a junction link; false without one
void leaveRoundabout(LocalDataLogic& logic);

// From a side road onto its main road, and the other way.
Template TemplateF2Z, TemplateZ2F;
Rule TEPLATE_F2Z_0, TEPLATE_F2Z_1, TEMPLATE_Z2F_0, TEMPLATE_Z2F_1;
// Whether an allowed branch runs straight on for one who enters N at this rel.
bool straightBranch(const Edge& N, int rel);

}  // namespace ruvadav
