#pragma once

#include "support/Picture.h"

// The built-in style's ground and water, and the colour of every made picture.
constexpr support::Rgba ground{0xeb, 0xe6, 0xdc}, water{0x8f, 0xb2, 0xe0}, yellow{255, 255, 0};
