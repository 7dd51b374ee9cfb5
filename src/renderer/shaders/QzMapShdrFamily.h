#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "gl/RenderTypes.h"

// The programs by the vertices that they take. A name tells their colour components (U: one colour
// for the whole draw), texture coordinates, normal components and position components.
enum eShdrFamily : int32_t {
  eShdr0203,                     // VertexTP3
  eShdr4003,                     // VertexCP3
  eShdr4203,                     // VertexCTP3
  eShdrU003,                     // VertexP3
  eShdrU203,                     // VertexTP3
  eShdrU202VectorOffset,         // VertexTP2O
  eShdrU202VectorOffsetFloatUV,  // VertexFloatTP2O
  eShdrU202Traffic,              // VertexTP2OS
  eShdrTerrain,                  // VertexP3, whose x and y are its texture coordinates too
  eShdrFamilyCount,
};

// A set of two bits.
enum eShdrVariant : int32_t {
  eShdrVariant_Regular = 0,
  eShdrVariant_Fog = 1,
  eShdrVariant_AlphaTest = 2,
  eShdrVariant_AlphaTestFog = 3,
  eShdrVariantCount,
};

struct QzMapShdrFamily {
  static const QzMapShdrFamily& Of(eShdrFamily family);

  bool Has(eShdrVariant variant) const { return variants >> variant & 1; }
  // Such as "shader_U003.vert" and "shader_U003_FOG.frag".
  std::string VertexName() const;
  std::string FragmentName(eShdrVariant variant) const;

  const char* vertexStem;
  const char* fragmentStem;
  const char* ending;  // behind both stems and the variant
  uint32_t variants;   // a bit for each
  std::vector<Qz::Graphics::InputComponent> inputs;
};
