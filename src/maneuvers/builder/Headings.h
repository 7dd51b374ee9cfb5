#pragma once

#include <span>

#include "maneuvers/records/Angles.h"

// Directions and lengths from the shapes of roads.
namespace micro {

using Shape = std::vector<ruvadav::RUVADAV_POINT>;

int lengthOf(const Shape& shape);  // metres

// Sets both headings, each measured over the metres that suit the edge's class.
void CalcHeading(ruvadav::Edge& edge);

// The rel from the route's edge into a branch that starts with it; 0 when they cannot be told
// apart. At a fork of the map only the first pieces count.
int branchAngle(const ruvadav::Edge& route, const Shape& branch, bool atFork);

}  // namespace micro
