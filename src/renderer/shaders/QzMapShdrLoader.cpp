/*
 * Turns a pair of shader names into a GPU program. Load tries the program types in the order in
 * which the device lists them, and the first that can be read and created without an error text
 * wins. Read fetches the files of one type through the resource proxy, waiting for each. A program
 * made from GLSL source is also saved in compiled form, under a single name for the pair.
 */
#include "renderer/shaders/QzMapShdrLoader.h"

#include <cstdio>
#include <fstream>

#include "foundation/log/TopicLog.h"
#include "foundation/util/FileSystem.h"
#include "renderer/proxies/QzMapResourceData.h"

using namespace Qz::Graphics;
using Qz::Foundation::Topic;

namespace {

const Topic topic("QzMapShaderProgram");
constexpr const char* folder = "shaders/";

QzMapResource withTerminator(const QzMapResource& text) {
  // The copy is one byte longer than the text, and its size counts that byte.
  return QzMapResource::CopyOf(std::string(text.View()) + '\0');
}

}  // namespace

std::string QzMapShdrLoader::GetShaderExtension(eGpuProgramType type) {
  if (type == eGpuProgramType_Glsl) return ".glsl";
  if (type == eGpuProgramType_GlslBinary) return ".glslo";
  if (type == eGpuProgramType_HlslBinary) return ".hlslo";
  QZ_LOG(topic, Error) << "QzMapShdr::GetShaderExtension(" << int32_t(type)
                       << "): invalid shader language";
  return "";
}

GpuProgramPtr QzMapShdrLoader::Load(RenderInterface& device) const {
  const std::string call = "QzMapShdr::Load(\"" + vertexName_ + "\", \"" + fragmentName_ + "\")";
  if (device.GetSupportedGpuProgramTypes().empty()) {
    QZ_LOG(topic, Error) << call << ": no GPU program supported. \n";
    return nullptr;
  }
  for (const eGpuProgramType type : device.GetSupportedGpuProgramTypes()) {
    // Fresh for each type, so that a half-filled attempt leaves nothing behind for the next.
    GpuProgramCode code;
    code.type = type;
    // Files that are missing for one type are no error yet; the next type may have them.
    if (!Read(code)) continue;
    std::string errors;
    GpuProgramPtr program = device.CreateGpuProgram(code, errors);
    // Any error text counts as failure, even if a program came with it.
    if (program && errors.empty()) {
      // Only source is worth saving; a program that was read as a binary is not written again.
      const auto binary =
          type == eGpuProgramType_Glsl ? program->GetProgramCodeCompiled() : nullptr;
      if (binary && binary->sizeUnifiedShader > 0) Save(*binary);
      return program;
    }
    const std::string extension = GetShaderExtension(type);
    QZ_LOG(*Topic::defaultTopic, Error)
        << "Failure for shader pair " << folder << vertexName_ << extension << " " << folder
        << fragmentName_ << extension << "\n Failed to create GPU program: \n"
        << errors;
  }
  QZ_LOG(topic, Error) << call << " failed to load resources";
  return nullptr;
}

std::string QzMapShdrLoader::PairName(eGpuProgramType type) const {
  // For example "shaders/shader_U003.vert_shader_U003.frag.glslo".
  return folder + vertexName_ + "_" + fragmentName_ + GetShaderExtension(type);
}

bool QzMapShdrLoader::Read(GpuProgramCode& code) const {
  // A GLSL binary holds both shaders in one file, unlike the other types, which have a file for
  // each.
  if (code.type == eGpuProgramType_GlslBinary) {
    const QzMapResource binary = Fetch(PairName(code.type));
    code.unifiedShader = binary.data;
    code.sizeUnifiedShader = binary.size;
    return binary.size > 0;
  }
  const std::string extension = GetShaderExtension(code.type);
  const auto read = [&](const std::string& name, SharedBytes& bytes, uint32_t& size) {
    QzMapResource file = Fetch(folder + name + extension);
    if (file.size == 0) return false;
    // Source text gets a closing zero byte, while compiled HLSL has to stay as it is, byte for
    // byte.
    if (code.type != eGpuProgramType_HlslBinary) file = withTerminator(file);
    bytes = file.data;
    size = file.size;
    return true;
  };
  // If the vertex shader is missing, the fragment shader is not even requested.
  return read(vertexName_, code.vertexShader, code.sizeVertexShader) &&
         read(fragmentName_, code.pixelShader, code.sizePixelShader);
}

QzMapResource QzMapShdrLoader::Fetch(const std::string& name) const {
  const auto request = std::make_shared<QzMapShaderData>(name);
  // A missing proxy counts as a failed request. The empty result has size 0, which is what Read
  // tests.
  if (resourceProxy_ && resourceProxy_->RequestResourceSynchronously(request)) {
    return request->GetProgram();
  }
  QZ_LOG(topic, Info) << "QzMapShdr::Fetch(\"" << name << "\"): failed to load resource";
  return {};
}

// A binary that cannot be stored costs one more compilation, and so no word.
void QzMapShdrLoader::Save(const GpuProgramCode& binary) const {
  const std::string path =
      Qz::Foundation::SimpleFileSystem::GetResourceFileName(PairName(binary.type));
  // Written under another name and then renamed, so that an interrupted write leaves no partial
  // binary under the real name.
  const std::string draft = path + ".new";
  std::ofstream file(draft, std::ios::binary);
  file << QzMapResource{binary.unifiedShader, binary.sizeUnifiedShader}.View();
  // Closing writes out what is still buffered, so the test for errors must come after it. If
  // writing or renaming fails, the draft is removed.
  file.close();
  if (!file || std::rename(draft.c_str(), path.c_str()) != 0) std::remove(draft.c_str());
}
