#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <type_traits>
#include <vector>

#include "geometry/StripVertex.h"
#include "geometry/Vec.h"

namespace Qz::math {

// N texture coordinates as float, or as short that the GPU reads as -1 to 1.
template <int N, class T>
struct TexCoord {
  static constexpr int count = N;
  using Element = T;

  template <class Real>
  static T encode(Real u) {
    if constexpr (std::is_floating_point_v<T>) return static_cast<T>(u);
    return static_cast<T>((u > -1 ? std::min(u, Real(1)) : -1) * 32767);
  }
};

// N values, or no bytes at all. Absent fields need types of their own to share an address.
template <int Place>
struct AbsentField {};
template <int Place, class T, int N>
using VertexField = std::conditional_t<N == 0, AbsentField<Place>, std::array<T, N>>;

// A vertex as the GPU reads it: C colour bytes, texture coordinates, M normal components, P
// position components, and the two vectors of a strip whose width and shift are applied when it is
// drawn.
template <int C, class Tex, int M, int P, bool HasOffset, bool HasShift>
struct Vertex {
  using TexCoordType = Tex;
  static constexpr int colorCount = C;
  static constexpr int normalCount = M;
  static constexpr int coordCount = P;
  static constexpr bool hasOffset = HasOffset;
  static constexpr bool hasShift = HasShift;

  // In bytes.
  static constexpr uint32_t color_offset = 0;
  static constexpr uint32_t tex_coord_offset = C;
  static constexpr uint32_t normal_offset = C + Tex::count * sizeof(typename Tex::Element);
  static constexpr uint32_t coord_offset = normal_offset + (M ? 8 : 0);
  static constexpr uint32_t offset_vec_offset = coord_offset + 4 * P;
  static constexpr uint32_t shift_vec_offset = offset_vec_offset + (HasOffset ? 8 : 0);

  // The number that tags model geometry with this layout; -1 for a layout that has none.
  static constexpr int Type() {
    if (M != 0 || !std::is_same_v<typename Tex::Element, short>) return -1;
    if (HasShift) return HasOffset && C == 0 && Tex::count == 2 && P == 3 ? 18 : -1;
    if (P == 1 && (C != 0 || Tex::count != 0)) return -1;
    return (HasOffset ? 9 : 0) + C + Tex::count + P - 1;
  }

  [[no_unique_address]] VertexField<0, uint8_t, C> color{};
  [[no_unique_address]] VertexField<1, typename Tex::Element, Tex::count> tex_coord{};
  [[no_unique_address]] VertexField<2, short, M ? 4 : 0> normal{};  // the fourth is a filler
  std::array<float, P> coord{};
  [[no_unique_address]] VertexField<3, float, HasOffset ? 2 : 0> offset_vec{};
  [[no_unique_address]] VertexField<4, float, HasShift ? 2 : 0> shift_vec{};
};

// The layouts in use, named by their fields: Colour, Texture, Normal, Position, Offset, Shift.
using VertexP2 = Vertex<0, TexCoord<0, short>, 0, 2, false, false>;
using VertexP3 = Vertex<0, TexCoord<0, short>, 0, 3, false, false>;
using VertexTP2 = Vertex<0, TexCoord<2, short>, 0, 2, false, false>;
using VertexTP3 = Vertex<0, TexCoord<2, short>, 0, 3, false, false>;
using VertexTNP3 = Vertex<0, TexCoord<2, short>, 3, 3, false, false>;
using VertexCP2 = Vertex<4, TexCoord<0, short>, 0, 2, false, false>;
using VertexCP3 = Vertex<4, TexCoord<0, short>, 0, 3, false, false>;
using VertexCTP2 = Vertex<4, TexCoord<2, short>, 0, 2, false, false>;
using VertexCTP3 = Vertex<4, TexCoord<2, short>, 0, 3, false, false>;
using VertexTP2O = Vertex<0, TexCoord<2, short>, 0, 2, true, false>;
using VertexFloatTP2O = Vertex<0, TexCoord<2, float>, 0, 2, true, false>;
using VertexTP2OS = Vertex<0, TexCoord<2, short>, 0, 2, true, true>;

namespace detail {
template <size_t Count, int N, class T>
void setFloats(std::array<float, Count>& field, const Components<N, T>& from) {
  for (int i = 0; i < std::min<int>(Count, N); ++i) field[i] = static_cast<float>(from[i]);
}
template <class V, class T>
void setField(V& vertex, const Point<2, T>& texCoord) {
  vertex.tex_coord = {V::TexCoordType::encode(texCoord.x()), V::TexCoordType::encode(texCoord.y())};
}
template <class V>
void setField(V& vertex, uint32_t color) {
  vertex.color = {uint8_t(color), uint8_t(color >> 8), uint8_t(color >> 16), uint8_t(color >> 24)};
}
}  // namespace detail

// Appends a vertex to a vector or deque. After the position come, as the layout has them, a texture
// coordinate (a Point<2>) and a colour (32 bits, red lowest).
template <class Vertices, int N, class T, class... Fields>
void addVertex(Vertices& vertices, const Point<N, T>& position, const Fields&... fields) {
  auto& vertex = vertices.emplace_back();
  detail::setFloats(vertex.coord, position);
  (detail::setField(vertex, fields), ...);
}

// Appends the vertex of a strip.
template <class Vertices>
void addVertex(Vertices& vertices, const TexturedPoint& point) {
  addVertex(vertices, point.first, point.second);
}
template <class Vertices>
void addVertex(Vertices& vertices, const VertexWithOffsetDatum& datum) {
  addVertex(vertices, datum.position, datum.texCoord);
  detail::setFloats(vertices.back().offset_vec, datum.offset);
}
template <class Vertices>
void addVertex(Vertices& vertices, const VertexWithOffsetAndShiftDatum& datum) {
  addVertex(vertices, VertexWithOffsetDatum{datum.position, datum.texCoord, datum.offset});
  detail::setFloats(vertices.back().shift_vec, datum.shift);
}

}  // namespace Qz::math
