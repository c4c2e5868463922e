// A vision stage whose library answers from a script.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "fenx/base/image_descriptor.h"
#include "fenx/vision/vision_stage.h"
#include "standins/zapt/script_file.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {

class VisionTest : public ::testing::Test {
 protected:
  VisionTest() {
    context_.acquireFaceBuffers();
    frame_.srcImg = VImage2VImageF(*picture_);
    frame_.uiZoom = 1;
  }

  // A new frame, through every step.
  void look(VisionStage& stage) {
    // Comes first, so that results of the last frame can't pass for new ones. The statuses below
    // are dropped because scripts make steps fail on purpose, and the later steps must still run.
    context_.endFrame();
    stage.processMod(visionImage(frame_), frame_.uiZoom, frame_.devRotation);
    stage.processOutline(frame_);
    stage.processPortraitLipSeg(frame_);
    stage.processFaceAttrs(frame_);
    stage.processSeg(frame_, true);
  }

  // Takes a place in the picture and scales it to the mask: in a mask 200 wide, x = 600 of 800
  // reads column 150. The row is cut to a whole number before the stride multiplies it. Gives -1
  // for a mask without pixels.
  int sample(SegmentationType type, int x, int y) {
    const VImageF& mask = *context_.segImages[type];
    if (!mask.data[0]) return -1;
    return mask.data[0][y * mask.height / picture_->i32Height * mask.stride[0] + x * mask.width / picture_->i32Width];
  }

  testing::LogCapture log_;
  testing::GuardedImage picture_{kPixelNV21, 800, 1000};
  KeloFenxProcParam frame_ = {};
  zapt::ScriptFile script_{""};
  FenxContext context_{nullptr};
};

}  // namespace kelo
