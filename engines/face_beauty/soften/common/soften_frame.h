// What the stages of the skin soften share.
#pragma once

#include "engines/face_beauty/common/feature.h"
#include "engines/face_beauty/soften/common/soften_param.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {

// Weights from 0 to 255 over the whole frame, all of one size. Those that nobody needs have no samples.
struct SkinMaskSet {
  OwnedBlock skin;           // of the two finest levels
  OwnedBlock coarseSkin;     // of the coarser ones
  OwnedBlock wholeSkin;      // of the finest, whatever level each face has
  OwnedBlock fusion;         // where retouched pictures show skin: also in place of spots and shadows
  OwnedBlock coarseTexture;  // where it is evened out
  OwnedBlock spots;          // where they are evened out
  OwnedBlock spotsInside;    // the same without its edge: whose light counts
  OwnedBlock color;          // where the skin's colour is corrected
  OwnedBlock colorByLuma;    // the same, less in bright skin
  OwnedBlock blotches;       // where they lose their colour
  OwnedBlock addedTexture;
  OwnedBlock brighten;  // where light falls on the face
  OwnedBlock blackHeads;
  OwnedBlock people;       // skin as the people's mask has it
  OwnedBlock skinByColor;  // and by its colour alone
};

// The output, 0 to 255, for each level of luma.
using ToneCurve = std::array<float, 256>;

// Towards the middle light of the frame's skin.
struct LightCurves {
  ToneCurve brightening, darkening;
};

// One frame on its way through the soften. Stages that can't serve an effect switch it off in `param`.
struct SoftenFrame {
  const BeautyFrame& beauty;
  SkinSoftenParam param;
  SkinMaskSet masks;
  LightCurves curves;

  void* pool() const { return beauty.pool; }
  const VImage& image() const { return beauty.image; }
  Faces faces() const { return beauty.request.faces; }
  const BeautySettings& settings() const { return beauty.request.settings; }
  const VBLK& skinMask(int level) const { return level <= 1 ? *masks.skin : *masks.coarseSkin; }
};

// A part of the frame at the size of one pyramid level.
struct LevelWindow {
  Plane pixels;
  int left = 0, top = 0;                // where its first pixel lies in the frame of this size
  int frameWidth = 0, frameHeight = 0;  // of that frame
  int margin = 0;                       // pixels around it that can be read

  operator FramePart() const { return {left, top, pixels.width, frameWidth, frameHeight}; }
  // With so many rows of the margin above, and at least as many below. Its edges lie on multiples of `step` rows of the
  // frame, so that whatever works on every so many rows finds the same ones in each band.
  LevelWindow withRows(int reach, int step = 1) const {
    const auto downTo = [step](int row) { return (row >= 0 ? row : row - step + 1) / step * step; };
    const int first = std::max(downTo(top - reach), top - margin);
    const int end = std::min(downTo(top + pixels.height + reach + step - 1), top + pixels.height + margin);
    LevelWindow window = *this;
    window.pixels = {pixels.data + (first - top) * pixels.pitch, pixels.width, end - first, pixels.pitch};
    window.top = first;
    return window;
  }
};

}  // namespace kelo
