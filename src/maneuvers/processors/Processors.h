#pragma once

#include <span>

#include "maneuvers/rules/Junction.h"

// The passes of a run, each over all edges or all segments.
namespace ruvadav {

using Processor = void(LocalDataLogic&);

// Before the segments are made. One of the first two comes first: it gives every edge a name.
Processor NameCleanupProcessor;     // tidies names, and orders them for the kind of road
Processor CHNNameCleanupProcessor;  // names ramps and side roads, and keeps what highways share
Processor CHNDataProcessor;         // long junction links are roads, and short ramps are links
Processor NameAssignProcessor;      // names edges after the signs before them

// Makes the segments: the first template that takes edges decides, else the angles do. Ends early
// when the run is aborted.
void BasicCombineProcessor(LocalDataLogic& logic, std::span<Template* const> templates);

// Afterwards
Processor ExitNumberProcessor;     // exit numbers on signs become names
Processor RotaryExitProcessor;     // counts the exits of roundabouts
Processor CHNRotaryExitProcessor;  // the same, and chooses an icon
Processor UnNamedRampProcessor;    // a ramp without a name takes that of where it leads
Processor NameSequenceProcessor;   // a road keeps its name in front where it has a second
Processor SameRoadProcessor;       // staying on a road is no maneuver
Processor TADataPostProcessor;     // straight junction links belong before the turn
Processor TightTurnProcessor;      // marks maneuvers that the next one follows closely
Processor UnUsedSegmentProcessor;  // the way straight into a ramp is no maneuver
Processor PostCombineProcessor;    // China: joins what a driver takes for one maneuver
Processor SignPostProcessor;       // its first step: words signs for where they lead

// The arrival, and on which side it lies.
Processor BasicDestProcessor, CHNDestProcessor;

int GetTurnIconByAngle(int rel, bool rightHandTraffic);
// Metres a second, at least 1.
int speedOf(const Edge& edge);
// Whether the first segment behind this one that is no ramp is a highway.
bool IsGotoHighway(const Segments& segments, std::size_t index);
// `into` grows backwards over the segment before it, which the caller drops.
void MergeTwoSegments(const Segment& from, Segment& into, bool copyAttributes = false);

}  // namespace ruvadav
