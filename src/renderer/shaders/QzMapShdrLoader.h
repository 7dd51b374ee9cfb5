#pragma once

#include <string>

#include "gl/RenderInterface.h"
#include "renderer/proxies/IQzMapProxies.h"
#include "renderer/proxies/QzMapResource.h"

// Builds the program of two shaders from the files below "shaders/": from its stored binary where
// the device takes one, else from the sources, whose binary it then stores below the resource root.
// For the drawing thread, which waits for the files.
class QzMapShdrLoader {
 public:
  QzMapShdrLoader(IQzMapResourceProxyPtr resourceProxy, std::string vertexName,
                  std::string fragmentName)
      : resourceProxy_(std::move(resourceProxy)),
        vertexName_(std::move(vertexName)),
        fragmentName_(std::move(fragmentName)) {}

  // Null when it fails, which is logged.
  Qz::Graphics::GpuProgramPtr Load(Qz::Graphics::RenderInterface& device) const;

  static std::string GetShaderExtension(Qz::Graphics::eGpuProgramType type);

 private:
  QzMapResource Fetch(const std::string& name) const;
  // False when a file is missing.
  bool Read(Qz::Graphics::GpuProgramCode& code) const;
  void Save(const Qz::Graphics::GpuProgramCode& binary) const;
  std::string PairName(Qz::Graphics::eGpuProgramType type) const;

  const IQzMapResourceProxyPtr resourceProxy_;
  const std::string vertexName_, fragmentName_;
};
