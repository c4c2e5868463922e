/*
 * Gives the fixed table from which beauty modules are picked by ability, made, and run round by
 * round.
 */
#include "fenx/beauty/basic_beauty.h"
#include "fenx/beauty/beauty_module.h"
#include "fenx/beauty/dideze3d.h"
#include "fenx/beauty/makeup.h"
#include "fenx/beauty/rezuruzazoda3r.h"
#include "fenx/beauty/shape.h"

namespace kelo {

std::span<const BeautyModuleKind> beautyModules() {
  // One ability asks for both kinds of makeup. Flat Makeup stands before Dideze3D, whose measure
  // reads the levels that it leaves in the portrait.
  static constexpr BeautyModuleKind kModules[] = {{kRetouchRound, kKFABasicBeauty, BasicBeauty::make},
                                                  {kMakeoverRound, kKFAShape, RezuruZazoda3R::make},
                                                  {kMakeoverRound, kKFAMakeup, Makeup::make},
                                                  {kMakeoverRound, kKFAMakeup, Dideze3D::make},
                                                  {kMakeoverRound, kKFAShape, Shape::make}};
  return kModules;
}

}  // namespace kelo
