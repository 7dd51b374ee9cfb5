/*
 * Holds the fixed table that says, for each family, which shader files it uses, which variants
 * exist and how its vertices are laid out. The layouts are derived from the vertex types at the
 * first call of Of, and file names are put together from stem, variant and ending on request.
 */
#include "renderer/shaders/QzMapShdrFamily.h"

#include <array>

#include "geometry/Vertex.h"

using namespace Qz::Graphics;
using namespace Qz::math;

namespace {

constexpr uint32_t fogOnly = 1 << eShdrVariant_Fog;
// Bits 0 and 1, which is 3: Has(eShdrVariant_AlphaTest) shifts it by 2 and finds 0.
constexpr uint32_t noAlphaTest = fogOnly | 1 << eShdrVariant_Regular;
constexpr uint32_t allVariants = (1 << eShdrVariantCount) - 1;

template <class V>
std::vector<InputComponent> inputsOf() {
  std::vector<InputComponent> inputs;
  const auto add = [&](const char* name, eComponentType type, int32_t count, int32_t offset) {
    // A part that the vertex type lacks gets no input at all.
    if (count == 0) return;
    inputs.push_back(
        {type, count, name, offset, int32_t(sizeof(V)) - offset, type != eComponentType_Float});
  };
  // Texture coordinates are floats or shorts, as the vertex type has them.
  constexpr bool floatUv = std::is_same_v<typename V::TexCoordType::Element, float>;
  add("color_attr", eComponentType_UnsignedByte, V::colorCount, V::color_offset);
  add("uv_attr", floatUv ? eComponentType_Float : eComponentType_Short, V::TexCoordType::count,
      V::tex_coord_offset);
  add("pos_attr", eComponentType_Float, V::coordCount, V::coord_offset);
  add("vector_offset_attr", eComponentType_Float, V::hasOffset ? 2 : 0, V::offset_vec_offset);
  add("vector_shift_attr", eComponentType_Float, V::hasShift ? 2 : 0, V::shift_vec_offset);
  return inputs;
}

}  // namespace

const QzMapShdrFamily& QzMapShdrFamily::Of(eShdrFamily family) {
  // The rows must stand in the order of eShdrFamily, which indexes them. The array is never freed,
  // so the references that programs keep stay valid even while statics are destroyed at exit.
  static const auto& families = *new std::array<QzMapShdrFamily, eShdrFamilyCount>{{
      {"0203", "0203", "", allVariants, inputsOf<VertexTP3>()},
      {"4003", "4003", "", noAlphaTest, inputsOf<VertexCP3>()},
      {"4203", "4203", "", allVariants, inputsOf<VertexCTP3>()},
      {"U003", "U003", "", noAlphaTest, inputsOf<VertexP3>()},
      {"U203", "U203", "", allVariants, inputsOf<VertexTP3>()},
      {"U202_VO", "U203", "", allVariants, inputsOf<VertexTP2O>()},
      {"U202_VO", "U203", "", noAlphaTest, inputsOf<VertexFloatTP2O>()},
      {"U202_VOO", "U203", "", allVariants, inputsOf<VertexTP2OS>()},
      {"terrain", "terrain", "_precalculated", fogOnly, inputsOf<VertexP3>()},
  }};
  return families[family];
}

std::string QzMapShdrFamily::VertexName() const {
  // The variant plays no part: all variants of a family share one vertex shader.
  return std::string("shader_") + vertexStem + ending + ".vert";
}

std::string QzMapShdrFamily::FragmentName(eShdrVariant variant) const {
  // Indexed by the variant, so the order is that of eShdrVariant. U203 with both bits gives
  // "shader_U203_AT_FOG.frag", and the terrain with fog gives
  // "shader_terrain_FOG_precalculated.frag".
  constexpr const char* suffixes[] = {"", "_FOG", "_AT", "_AT_FOG"};
  return std::string("shader_") + fragmentStem + suffixes[variant] + ending + ".frag";
}
