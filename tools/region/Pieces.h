#pragma once

#include <cstdint>
#include <vector>

#include "region/FeatureSet.h"

// Large features are filed in pieces, so that a query reads only what lies near.
namespace region {

// Those with no more than so many points get none.
std::vector<Piece> cut(const std::vector<Area>& areas, const KeyBox& keyBox, uint32_t mostPoints);
std::vector<Piece> cut(const std::vector<Line>& lines, const KeyBox& keyBox, uint32_t mostPoints);

// Appends the keys of the pieces, and files their wholes where no query looks.
void filePieces(const std::vector<Piece>& pieces, std::vector<uint32_t>& keys);

// The last column of a set with pieces, which have a value in no other.
void addPieceColumn(FeatureSet& set);

}  // namespace region
