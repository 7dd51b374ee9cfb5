/*
 * Keeps a table of programs by family and variant that follows the mode. Enable fills and clears
 * its entries, and the constructor calls it so that the regular programs exist before the first
 * Select. Select falls back to a variant without the alpha test where that test is not needed or
 * not available.
 */
#include "renderer/shaders/QzMapShaderPack.h"

QzMapShaderPack::QzMapShaderPack(Qz::Graphics::RenderInterfacePtr renderInterface,
                                 IQzMapResourceProxyPtr resourceProxy)
    : m_renderInterface(std::move(renderInterface)), m_resourceProxy(std::move(resourceProxy)) {
  Enable(false, false);
}

bool QzMapShaderPack::IsWanted(eShdrFamily family, eShdrVariant variant) const {
  // With fog and alpha test on, the mode is 3 and variants 0, 1 and 3 are wanted. Variant 1 serves
  // the draws that need no alpha test.
  return QzMapShdrFamily::Of(family).Has(variant) &&
         (family == eShdrTerrain || variant == eShdrVariant_Regular || variant == m_mode ||
          variant == (m_mode & eShdrVariant_Fog));
}

void QzMapShaderPack::Enable(bool fog, bool alphaTest) {
  m_mode = eShdrVariant(fog * eShdrVariant_Fog | alphaTest * eShdrVariant_AlphaTest);
  for (int i = 0; i < eShdrFamilyCount; ++i) {
    for (int k = 0; k < eShdrVariantCount; ++k) {
      const auto family = eShdrFamily(i);
      const auto variant = eShdrVariant(k);
      QzMapShdrPtr& program = m_programs[family][variant];
      if (!IsWanted(family, variant)) {
        // Only the pack's own reference goes; a holder of the pointer keeps the program.
        program.reset();
      } else if (!program) {
        program = std::make_shared<QzMapShdr>(family, variant, m_resourceProxy, m_renderInterface);
      }
    }
  }
}

void QzMapShaderPack::SetFogProperties(QzMapColor color, float start, float end) {
  for (const auto& variants : m_programs) {
    for (const QzMapShdrPtr& program : variants) {
      if (program) program->SetFog({color, start, end});
    }
  }
}

const QzMapShdrPtr& QzMapShaderPack::Select(eShdrFamily family, float alphaValue) const {
  if (family == eShdrTerrain) return Get(family, eShdrVariant_Fog);
  const QzMapShdrPtr& ofMode = Get(family, m_mode);
  // In mode 3 an alpha value of 0 selects variant 1.
  if (!ofMode || !(alphaValue > 0)) return Get(family, eShdrVariant(m_mode & eShdrVariant_Fog));
  ofMode->SetAlphaValue(alphaValue);
  return ofMode;
}
