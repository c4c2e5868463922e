// A vision stage whose library answers from a script.
#pragma once

#include <gtest/gtest.h>

#include "fenx/base/image_descriptor.h"
#include "fenx/vision/vision_stage.h"
#include "standins/zapt/script_file.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {

class VisionTest : public ::testing::Test {
 protected:
  VisionTest() {
    EXPECT_TRUE(context_.acquireFaceBuffers().ok());
    frame_.srcImg = VImage2VImageF(*picture_);
    frame_.uiZoom = 1;
  }

  const decltype(Vision::faces)& faces() const { return context_.vision->faces; }

  // A new frame, through every step.
  void look(VisionStage& stage) {
    // Detection has to come first, because the outline, lip and attribute steps return at once
    // while no faces are known. The outline goes before the other two, which send its points along
    // with each face.
    stage.endFrame();
    (void)stage.processMod(visionImage(frame_), frame_.uiZoom, frame_.devRotation);
    (void)stage.processOutline(frame_);
    (void)stage.processPortraitLipSeg(frame_);
    (void)stage.processFaceAttrs(frame_);
    (void)stage.processSeg(frame_, true);
  }

  // Takes x and y in pixels of the picture, 800 by 1000, and scales them to the mask: in one 200
  // wide, x = 400 reads column 400 * 200 / 800 = 100. A mask without data gives -1, which no
  // sample can be.
  int sample(ConstPlane mask, int x, int y) {
    return mask.data ? mask.row(y * mask.height / picture_->i32Height)[x * mask.width / picture_->i32Width] : -1;
  }
  int sample(SegmentationType type, int x, int y) { return sample(context_.vision->mask(type).samples, x, y); }

  testing::LogCapture log_;
  testing::GuardedImage picture_{kPixelNV21, 800, 1000};
  KeloFenxProcParam frame_ = {};
  zapt::ScriptFile script_{""};
  FenxContext context_{nullptr};
};

}  // namespace kelo
