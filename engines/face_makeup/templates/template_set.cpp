/*
 * Frees what makeup templates point to and hands out slots to those who fill a set. The destructor
 * clears all slots, not just the finished ones, so a half-filled template is freed as well. The
 * array must therefore have MAKEUP_MAX_TEMPLATES slots, as create() makes it.
 */
#include "engines/face_makeup/templates/template_set.h"

namespace kelo {
namespace {

void clear(MakeupTemplate& templ) {
  const auto& t = templ;
  for (VImage* image : {t.pTemplImg, t.pNormal, t.pMaterial, t.pGlitter, t.pBump}) {
    VImgRelease(nullptr, image);
    free(image);
  }
  for (MakeupFloatImage* image : {t.pIblHdri, t.pIblIrr}) {
    if (image) free(image->pfData);
    free(image);
  }
  for (char* text :
       {t.pName, t.pNormalPath, t.pMaterialPath, t.pIblHdriPath, t.pIblIrrPath, t.pGlitterPath, t.pBumpPath})
    free(text);
  for (float* list : {t.pfLightValuesA, t.pfLightValuesB, t.pfLightColor, t.pfLightDir, t.pfLightSpecVec3,
                      t.pfLightSpecLevel, t.pfLightShininess, t.pfMtlParams, t.pfGlitterParams})
    free(list);
  free(t.pPoints);
  free(t.piOptLevel);
  free(t.pLut);
  free(t.piTriangles);
  // Leaves null pointers, so that the destructor, which comes by this slot again after
  // discardUnfinished, doesn't free the same memory twice.
  templ = {};
}

}  // namespace

TemplateSet::~TemplateSet() {
  if (!set_.pTemplates) return;
  for (int i = 0; i < MAKEUP_MAX_TEMPLATES; ++i) clear(set_.pTemplates[i]);
  free(set_.pTemplates);
}

// The assignment swaps the old set into a temporary, which frees it and leaves the null pointer
// that allocate asks for.
Status TemplateSet::create() {
  *this = TemplateSet();
  return allocate(set_.pTemplates, MAKEUP_MAX_TEMPLATES);
}

MakeupTemplate* TemplateSet::unfinished() const {
  return set_.iTemplateNum < MAKEUP_MAX_TEMPLATES ? &set_.pTemplates[set_.iTemplateNum] : nullptr;
}

void TemplateSet::discardUnfinished() {
  if (MakeupTemplate* templ = unfinished()) clear(*templ);
}

}  // namespace kelo
