#pragma once

#include "maneuvers/rules/LocalDataLogic.h"

// How segments grow. Each of these takes the next `count` edges that are in no segment yet, and
// leaves every Junction made before it stale.
namespace ruvadav {

// Into the last segment, whose names and class may change with them.
void Merge(LocalDataLogic& logic, int count);

// As a new segment, which is made from the last of them. Behind the last edge nothing happens.
void AddNewSegment(LocalDataLogic& logic, int count);

// As a new segment that has the names, signs and class of the last of them alone.
void AddUTurnSegment(LocalDataLogic& logic, int count);

// Appends the exit names among `from`.
void appendExitNames(Names& to, const Names& from);

}  // namespace ruvadav
