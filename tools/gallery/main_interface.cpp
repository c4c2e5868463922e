/*
 * Runs the main interface once on an RGB picture and puts the result back into it. The picture is
 * converted to a frame, which is both source and target of the processing, and converted back at
 * the end. Creation, initialisation and processing must follow in this order on one handle.
 */
#include "tools/gallery/main_interface.h"

#include <memory>

#include "fenx/base/image_descriptor.h"
#include "imagelib/base/image.h"
#include "imagelib/base/result.h"
#include "imagelib/color/format_transfer.h"
#include "testing/log_capture.h"
#include "tools/check.h"
#include "tools/picture.h"

namespace kelo {

void processPicture(VImage& picture, uint32_t ability, KeloFenxProcParam wishes, int32_t bokehMode) {
  const testing::LogCapture quiet;
  const OwnedImage frame = frameOf(picture);
  const KeloFenxCreateParam create = {.bokehMode = bokehMode, .ability = ability};
  const KeloFenxInitParam init = {};
  const std::unique_ptr<void, decltype(&keloFenxDestroy)> handle(keloFenxCreate(&create), keloFenxDestroy);
  check(keloFenxInit(handle.get(), &init), "keloFenxInit");
  wishes.srcImg = wishes.dstImg = VImage2VImageF(*frame);
  wishes.uiZoom = 1;
  // Without rectangles from the caller the number is -1, whatever was passed in.
  if (!wishes.faces.faceRect) wishes.faces.faceNum = -1;
  check(keloFenxProcess(handle.get(), &wishes), "keloFenxProcess");
  check(resultOf(convertImage(*frame, evenPart(picture))), "the way back to RGB");
}

}  // namespace kelo
