#pragma once

#include <memory>

#include "renderer/images/QzMapFBO.h"
#include "renderer/shaders/QzMapShdr.h"

// An engine's programs: the regular one of each family, the terrain's, and the variants of the
// mode. None is loaded before it draws. Made on any thread, it is then the drawing thread's.
class QzMapShaderPack {
 public:
  QzMapShaderPack(Qz::Graphics::RenderInterfacePtr renderInterface,
                  IQzMapResourceProxyPtr resourceProxy);

  // Drops the variants that the new mode does not use, and makes those it lacks.
  void Enable(bool fog, bool alphaTest);
  eShdrVariant Mode() const { return m_mode; }
  // Once a frame, for all programs with fog.
  void SetFogProperties(QzMapColor color, float start, float end);

  // Null for a variant that the family or the mode has not.
  const QzMapShdrPtr& Get(eShdrFamily family, eShdrVariant variant = eShdrVariant_Regular) const {
    return m_programs[family][variant];
  }
  // What to draw with, never null: with fog if the mode has it, and with the alpha test if the mode
  // and the family have it and the value is above 0. Programs are shared and this sets the value,
  // so select anew before each pass.
  const QzMapShdrPtr& Select(eShdrFamily family, float alphaValue = 0) const;

  std::shared_ptr<QzMapFBO> CreateFBO(uint32_t width, uint32_t height) const {
    return std::make_shared<QzMapFBO>(m_renderInterface, width, height);
  }

 private:
  bool IsWanted(eShdrFamily family, eShdrVariant variant) const;

  const Qz::Graphics::RenderInterfacePtr m_renderInterface;
  const IQzMapResourceProxyPtr m_resourceProxy;
  eShdrVariant m_mode = eShdrVariant_Regular;
  QzMapShdrPtr m_programs[eShdrFamilyCount][eShdrVariantCount];
};

using QzMapShaderPackPtr = std::shared_ptr<QzMapShaderPack>;
