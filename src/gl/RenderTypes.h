#pragma once

#include <cstdint>
#include <memory>
#include <string>

// The values that a render device is told.
namespace Qz::Graphics {

using SharedBytes = std::shared_ptr<uint8_t[]>;

// Any other value draws points.
enum ePrimitiveTopology : int32_t {
  ePrimitiveTopology_Lines,
  ePrimitiveTopology_LineStrip,
  ePrimitiveTopology_Triangles,
  ePrimitiveTopology_TriangleStrip,
};

enum eCompareFunction : int32_t {
  eCompareFunction_Less,
  eCompareFunction_LessEqual,
  eCompareFunction_Greater,
  eCompareFunction_GreaterEqual,
  eCompareFunction_Equal,
  eCompareFunction_NotEqual,
  eCompareFunction_Never,
  eCompareFunction_Always,
};

enum eBlendFactor : int32_t {
  eBlendFactor_Zero,
  eBlendFactor_One,
  eBlendFactor_SrcColor,
  eBlendFactor_OneMinusSrcColor,
  eBlendFactor_DstColor,
  eBlendFactor_OneMinusDstColor,
  eBlendFactor_SrcAlpha,
  eBlendFactor_OneMinusSrcAlpha,
  eBlendFactor_DstAlpha,
  eBlendFactor_OneMinusDstAlpha,
};

enum eCullFaceOption : int32_t {
  eCullFaceOption_None,
  eCullFaceOption_Front,
  eCullFaceOption_Back
};

enum eColorFormat : int32_t {
  eColorFormat_None = -1,
  eColorFormat_Alpha,
  eColorFormat_LuminanceAlpha,
  eColorFormat_RGB,
  eColorFormat_RGBA,
  eColorFormat_DXT1_RGB,
  eColorFormat_DXT1_RGBA,
  eColorFormat_DXT3,
  eColorFormat_DXT5,
  eColorFormat_PVRTC_RGB_4BPP,
  eColorFormat_PVRTC_RGB_2BPP,
  eColorFormat_PVRTC_RGBA_4BPP,
  eColorFormat_PVRTC_RGBA_2BPP,
};

// The bytes of a pixel; 0 for a compressed format.
constexpr uint32_t componentCount(eColorFormat format) {
  return format >= eColorFormat_Alpha && format <= eColorFormat_RGBA ? format + 1 : 0;
}

enum eGpuProgramType : int32_t {
  eGpuProgramType_Glsl,
  eGpuProgramType_GlslBinary,
  eGpuProgramType_Hlsl,
  eGpuProgramType_HlslBinary,
};

enum eSamplerFilter : int32_t { eSamplerFilter_Nearest, eSamplerFilter_Linear };
enum eSamplerAddressMode : int32_t { eSamplerAddressMode_Wrap, eSamplerAddressMode_Clamp };
enum eGpuBufferType : int32_t { eGpuBufferType_Vertex, eGpuBufferType_Index };
// The two values after each mean the same as it does.
enum eGpuBufferUsage : int32_t { eGpuBufferUsage_Static = 0, eGpuBufferUsage_Dynamic = 3 };

// 3 and 5 are floats too.
enum eComponentType : int32_t {
  eComponentType_Byte = 0,
  eComponentType_UnsignedByte = 1,
  eComponentType_Short = 2,
  eComponentType_UnsignedShort = 4,
  eComponentType_Float = 6,
};

// Only a fixed-function pipeline would know these.
enum eFogMode : int32_t {};
enum eMatrixMode : int32_t {};

struct Error {
  static const Error NoError;
  std::string message;  // empty when there is none
};

struct Texture2DParam {
  uint32_t width = 0;
  uint32_t height = 0;
  eColorFormat format = eColorFormat_RGBA;
  bool generateMipmaps = false;  // on the GPU, after creation
  bool updateMipmaps = false;    // on the GPU, after an update
};

struct SamplerStateParam {
  eSamplerFilter filter = eSamplerFilter_Nearest;
  eSamplerAddressMode addressU = eSamplerAddressMode_Wrap;
  eSamplerAddressMode addressV = eSamplerAddressMode_Wrap;
};

struct GpuBufferParam {
  eGpuBufferType type = eGpuBufferType_Vertex;
  eGpuBufferUsage usage = eGpuBufferUsage_Static;
  const void* data = nullptr;  // null leaves the contents undefined
  uint32_t size = 0;           // bytes
};

// A program as two source texts that end with a zero byte, or as one binary: the driver's format
// code in four bytes, lowest first, and then the driver's bytes.
struct GpuProgramCode {
  SharedBytes vertexShader;
  uint32_t sizeVertexShader = 0;
  SharedBytes pixelShader;
  uint32_t sizePixelShader = 0;
  SharedBytes unifiedShader;
  uint32_t sizeUnifiedShader = 0;
  eGpuProgramType type = eGpuProgramType_Glsl;
};

// One attribute of a vertex.
struct InputComponent {
  eComponentType type;
  int32_t size;  // components
  const char* name;
  int32_t offset;
  int32_t byteSize;
  bool normalize;  // integers are read as 0 to 1, or -1 to 1
};

}  // namespace Qz::Graphics
