#include "tools/gallery/main_interface.h"

#include "fenx/base/image_descriptor.h"
#include "imagelib/base/image.h"
#include "imagelib/color/format_transfer.h"
#include "testing/log_capture.h"
#include "tools/picture.h"

namespace kelo {

void processPicture(VImage& picture, uint32_t ability, KeloFenxProcParam wishes, int32_t bokehMode) {
  const testing::LogCapture quiet;
  const OwnedImage frame = frameOf(picture);
  const KeloFenxCreateParam create = {.bokehMode = bokehMode, .ability = ability};
  const KeloFenxInitParam init = {};
  void* handle = keloFenxCreate(&create);
  keloFenxInit(handle, &init);
  wishes.srcImg = wishes.dstImg = VImage2VImageF(*frame);
  wishes.uiZoom = 1;
  if (!wishes.faces.faceRect) wishes.faces.faceNum = -1;
  keloFenxProcess(handle, &wishes);
  keloFenxDestroy(handle);
  (void)convertImage(*frame, evenPart(picture));
}

}  // namespace kelo
