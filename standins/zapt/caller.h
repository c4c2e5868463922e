// Asks the vision library as a caller does, for tests and tools.
#pragma once

#include <algorithm>
#include <vector>

#include "phone/zapt.h"

namespace kelo::zapt {

// Holds one session with one client in it, and the frame that questions refer to. Call show first,
// as the questions send whatever frame was set last. Each question fills the input type of its
// ability and goes through ask, which returns a pointer into the library's answer; boxes is the
// exception and copies what it finds.
class Caller {
 public:
  Caller() {
    const ZAPTSessionParam session = {.name = "caller"};
    const ZAPTClientParam client = {.name = "caller"};
    session_ = zaptSessionCreate(&session);
    client_ = zaptClientCreate(session_, &client);
  }
  ~Caller() {
    // The client goes first, as destroying it needs the session.
    zaptClientDestroy(session_, &client_);
    zaptSessionDestroy(&session_);
  }
  // A copy would destroy the same session and client a second time.
  Caller(const Caller&) = delete;
  Caller& operator=(const Caller&) = delete;

  // What the following questions are about.
  void show(const VImage& picture, int rotation = 0) {
    // Starts from an empty frame, so that nothing of the previous picture stays.
    frame_ = {};
    frame_.image.format = picture.u32PixelArrayFormat;
    frame_.image.width = picture.i32Width;
    frame_.image.height = picture.i32Height;
    // Copies the pointers to the planes and not the pixels: the picture's memory has to live until
    // the last question about it.
    std::copy_n(picture.ppu8Plane, 4, frame_.image.data);
    std::copy_n(picture.pi32Pitch, 4, frame_.image.stride);
    frame_.rotation = rotation;
  }

  // The answers are null where there are none.
  const ZAPTObjects* detect() { return ask<ZAPTObjects>(kZAPTAbility4DetMod, ZAPTFrameInput{frame_, {}}); }
  std::vector<VRECT> boxes(int type) {
    std::vector<VRECT> boxes;
    const ZAPTObjects* found = detect();
    // No answer at all gives an empty list, just like an answer without objects of this type.
    for (int i = 0; found && i < found->objNum; ++i)
      if (found->objs[i].type == type) boxes.push_back(found->objs[i].box);
    return boxes;
  }
  const ZAPTOutlines* outlines(const std::vector<VRECT>& faces) {
    return ask<ZAPTOutlines>(kZAPTAbility4DetFaceOutline,
                             ZAPTOutlineInput{.frame = frame_, .faceNum = size(faces), .faceRects = faces.data()});
  }
  const ZAPTPoses* poses(const std::vector<VRECT>& faces) {
    return ask<ZAPTPoses>(kZAPTAbility4DetFacePose,
                          ZAPTPoseInput{.frame = frame_, .faceNum = size(faces), .faceRects = faces.data()});
  }
  const ZAPTLips* lips(const std::vector<ZAPTFace>& faces) {
    return ask<ZAPTLips>(kZAPTAbility4SegPortraitLip, faceInput(faces));
  }
  const ZAPTAttributes* attributes(const std::vector<ZAPTFace>& faces) {
    return ask<ZAPTAttributes>(kZAPTAbility4ClsFaceAttr, faceInput(faces));
  }
  // A ZAPTPortraitMask.
  const ZAPTMask* portraitMask(uint32_t identifier) {
    // One question yields several masks under identifiers of their own, so the ability's
    // identifier would fetch the wrong record.
    return ask<ZAPTMask>(kZAPTAbility4SegPortrait, ZAPTPortraitInput{.frame = frame_}, identifier);
  }
  const ZAPTMatting* matting(const VRECT& cropBox) {
    // The input points to this local mask, which lives until ask has returned.
    const ZAPTMattingMask body = {.cropBox = cropBox};
    return ask<ZAPTMatting>(kZAPTAbility4SegMattingBody,
                            ZAPTMattingInput{.frame = frame_, .maskNum = 1, .masks = &body});
  }

 private:
  template <class List>
  static int32_t size(const List& list) {
    return static_cast<int32_t>(list.size());
  }
  ZAPTFaceInput faceInput(const std::vector<ZAPTFace>& faces) const {
    // Points into the caller's vector, so the input must not outlive it.
    return {.frame = frame_, .faceNum = size(faces), .faces = faces.data()};
  }

  template <class Record, class Input>
  const Record* ask(uint32_t ability, const Input& input, uint32_t identifier = 0) {
    ZAPTResult* result = zaptClientProcess(client_, ability, &input);
    // The cast is unchecked: Record must be the type stored under the identifier. 0 stands for the
    // record that has the ability's own identifier.
    return static_cast<const Record*>(zaptClientGetData(client_, result, identifier ? identifier : ability, nullptr));
  }

  ZAPTSession* session_ = nullptr;
  ZAPTClient* client_ = nullptr;
  ZAPTFrame frame_ = {};
};

}  // namespace kelo::zapt
