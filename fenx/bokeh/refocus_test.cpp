// Photos that are focused anew by the packet that their capture has written.
#include "fenx/base/debug_dumps.h"
#include "fenx/bokeh/picture_geometry.h"
#include "fenx/bokeh/testing/blur.h"
#include "fenx/codec/depth_packet.h"
#include "standins/properties/set_property.h"
#include "testing/missing_library.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

using ::testing::Contains;
using ::testing::HasSubstr;
using ::testing::Not;
using ::testing::UnorderedElementsAre;

// The constructor takes one capture, which blurs captured_ and fills packet_. The tests then hand
// sharp pictures to refocus(), to be blurred by that packet.
class Refocus : public BlurTest {
 protected:
  // EXPECT, since the return statement within ASSERT does not compile in a constructor.
  Refocus() { EXPECT_EQ(capture(), kFenxOk); }

  // Can be repeated, since captured_ gets the sharp photo back first. size[0] gives the room in
  // packet_; afterwards stride[0] holds the packet's length, which is cleared here so that none of
  // an earlier one remains.
  int32_t capture() {
    testing::copyPicture(*photo_, *captured_);
    wishes_.depthData = {};
    wishes_.depthData.data[0] = packet_.data();
    wishes_.depthData.size[0] = static_cast<uint32_t>(packet_.size());
    return take(captured_);
  }
  // Runs on a new handle with a bokehMode of 1, so nothing kept in the capture's handle can help
  // it.
  int32_t refocus(Photo& photo) { return take(photo, kKFABokehMask, 1); }

  // Decodes a packet that a capture has written, lets the caller change its fields and packs it
  // again into packet_, with the new length in stride[0]. An ASSERT that fails here leaves only
  // this function, and the test goes on.
  template <class Change>
  void changePacket(Change change) {
    oqe::MemAlloctor allocator(nullptr, "test", "test");
    const std::vector<uint8_t> stored = packet_;
    Reader reader(&allocator);
    ASSERT_TRUE(reader.parse(stored).ok() && reader.decodeAll().ok());
    DepthPacketMeta packet = reader.meta();
    change(packet);
    ASSERT_TRUE(Builder::pack(packet, packet_, wishes_.depthData.stride[0]).ok());
  }
  // As a gallery notes it that has turned the photo.
  void noteTurn(int32_t angle, int32_t mirror) {
    changePacket([=](DepthPacketMeta& packet) {
      packet.galleryRotateFlag = angle;
      packet.galleryFlipFlag = mirror;
    });
  }

  std::vector<uint8_t> packet_ = std::vector<uint8_t>(4 << 20);
  Photo captured_ = photoIn(kPixelNV21);
};

TEST_F(Refocus, thePacketHoldsAllThatTheBlurNeeds) {
  EXPECT_TRUE(isBlurred(*captured_));
  EXPECT_GT(wishes_.depthData.stride[0], 2404u) << "its length";
  EXPECT_EQ(wishes_.depthData.size[0], packet_.size());
  Photo photo = photoIn(kPixelNV21);
  ASSERT_EQ(refocus(photo), kFenxOk);
  EXPECT_LE(testing::largestDifference(plane(*photo), plane(*captured_)), 2);

  // (20, 100) lies within kWall, so now the wall is to stay sharp and the face to lose more than
  // half of its detail.
  wishes_.focusPtX = 20;
  wishes_.focusPtY = 100;
  Photo other = photoIn(kPixelNV21);
  ASSERT_EQ(refocus(other), kFenxOk);
  EXPECT_LT(detail(*other, kFace), detail(*photo_, kFace) / 2);
  EXPECT_FALSE(isBlurred(*other));
}

// The library hears what it heard at the capture, but for what the caller wants to change.
TEST_F(Refocus, remembersTheSettingsOfTheCapture) {
  for (int y = 100; y < 106; ++y) std::fill_n(plane(*photo_).row(y) + 60, 6, uint8_t{255});  // a lamp
  const uint8_t shape[] = {1, 2, 3};
  wishes_.spotTemplet = {2, shape, sizeof shape};
  wishes_.bokehScene = 3;
  wishes_.spotZoomRatio = 2;
  wishes_.isFront = 1;
  wishes_.spanHaloOn = 1;
  for (const int32_t depthType : {5, 6}) {
    wishes_.depthType = depthType;
    wishes_.intensity = 100;
    standins::takeCalls();
    ASSERT_EQ(capture(), kFenxOk);
    std::vector<std::string> captured = standins::takeCalls();
    // Drops what comes before the last VBokehCreate. base() points one past the element found: if
    // that is the third call, base() is at the fourth, and the step back makes the third the new
    // first.
    captured.erase(captured.begin(), std::find(captured.rbegin(), captured.rend(), "VBokehCreate").base() - 1);
    std::erase_if(captured, [](const std::string& call) { return !call.starts_with("VBokeh"); });
    // The strength is the one setting that differs between the two photos, so the expected list is
    // the capture's with 100 replaced by 30. The other calls must match in values and order.
    const auto intensity = std::ranges::find(captured, "VBokehSetParam 0x202: 100");
    ASSERT_NE(intensity, captured.end());
    *intensity = "VBokehSetParam 0x202: 30";

    wishes_.intensity = 30;
    Photo photo = photoIn(kPixelNV21);
    ASSERT_EQ(refocus(photo), kFenxOk);
    EXPECT_EQ(standins::takeCalls(), captured);
    EXPECT_THAT(captured, Contains("VBokehSetInputData 0x21: 120x150 format 9"));
  }
}

TEST_F(Refocus, distrustsThePacketsPlaces) {
  // The first face juts out a little and passes unchanged. The second has its left held at minus
  // the photo's width, -480, and its right and top at twice the size, 960 and 1200. Its bottom may
  // not lie above its top, so it becomes 1200 too.
  const struct {
    VRECT face;
    const char* call;
  } cases[] = {{{-40, -20, 100, 620}, "VBokehSetParam 0x210: 1 faces from -40 -20 100 620"},
               {{INT32_MIN, INT32_MAX, INT32_MAX, INT32_MIN}, "VBokehSetParam 0x210: 1 faces from -480 1200 960 1200"}};
  for (const auto& [face, call] : cases) {
    changePacket([&face = face](DepthPacketMeta& packet) {
      packet.mattingRegion = {INT32_MIN, -7, INT32_MAX, INT32_MAX};
      packet.face.rect[0] = face;
      packet.focusPoint = {INT32_MAX, INT32_MIN};
    });
    standins::takeCalls();
    Photo photo = photoIn(kPixelNV21);
    EXPECT_EQ(refocus(photo), kFenxOk);
    const std::vector<std::string> calls = standins::takeCalls();
    // The box's right and bottom edges are exclusive and may reach 480 and 600. The focus has to
    // be a pixel, so its column stops at 479 and its row at 0.
    for (const char* expected : {call, "VBokehSetParam 0x903: 0 0 480 600", "VBokehSetParam 0x201: 479 0"})
      EXPECT_THAT(calls, Contains(expected));
  }
}

// Seen in the photo as a gallery has turned it.
TEST_F(Refocus, findsPeopleAnewWhereThePacketLacksThem) {
  const struct { int32_t angle, rotation; } cases[] = {{0, 0}, {90, 270}};
  for (const auto& [angle, rotation] : cases) {
    SCOPED_TRACE(angle);
    changePacket([angle = angle](DepthPacketMeta& packet) {
      packet.mask = {};
      packet.galleryRotateFlag = angle;
    });
    const Turn toCapture = Turn::ofGallery(angle, -1), toGallery = toCapture.back();
    showTurned(toGallery);
    frame_.devRotation = rotation;
    Photo source = photoIn(kPixelNV21);
    Photo shown(kPixelNV21, angle ? kHeight : kWidth, angle ? kWidth : kHeight);
    ASSERT_TRUE(turnPicture(*source, toGallery, *shown).ok());
    standins::takeCalls();
    ASSERT_EQ(refocus(shown), kFenxOk);
    // The size is the capture's even where the photo shown is 600x480, so the library gets it
    // turned back.
    EXPECT_THAT(standins::takeCalls(), Contains("VBokehSetInputData 0x0: 480x600 format 9"));
    ASSERT_TRUE(turnPicture(*shown, toCapture, *source).ok());
    EXPECT_TRUE(isBlurred(*source));
    EXPECT_EQ(detail(*source, kFace), detail(*captured_, kFace));
  }
}

// As those of long ago, which have no disparities, and may not even know their photo's size.
TEST_F(Refocus, takesPacketsThatKnowLittleMoreThanDepth) {
  wishes_.depthType = 6;
  ASSERT_EQ(capture(), kFenxOk);
  changePacket([](DepthPacketMeta& packet) {
    packet.disp = {};
    packet.originImageWidth = packet.originImageHeight = 0;
    packet.focusPoint = {};
  });
  standins::takeCalls();
  Photo photo = photoIn(kPixelNV21);
  ASSERT_EQ(refocus(photo), kFenxOk);
  EXPECT_TRUE(isBlurred(*photo));
  // With neither size nor focus in the packet, and no focus in the wishes, it falls to the middle
  // of the photo's 480x600.
  EXPECT_THAT(standins::takeCalls(), Contains("VBokehSetParam 0x201: 240 300"));
}

// Two formats, four angles and three mirrorings make 24 photos. Each, once turned back, must equal
// the upright photo that was blurred with its focus on the same spot.
TEST_F(Refocus, followsHoweverTheGalleryHasTurnedThePhoto) {
  // With the focus on the wall, in the turned photo.
  const Pixel focus = {20, 100};
  for (const uint32_t format : {kPixelNV21, kPixelP010}) {
    wishes_.focusPtX = focus.x;
    wishes_.focusPtY = focus.y;
    noteTurn(0, -1);
    Photo upright = photoIn(format);
    ASSERT_EQ(refocus(upright), kFenxOk);
    for (const int32_t angle : {90, 180, 270, 0})
      for (const int32_t mirror : {-1, 0, 90}) {
        SCOPED_TRACE(::testing::Message() << format << ", " << angle << ", " << mirror);
        noteTurn(angle, mirror);
        const Turn toCapture = Turn::ofGallery(angle, mirror), toGallery = toCapture.back();
        Photo source = photoIn(format);
        const bool exchanged = toCapture.quarter != 0;
        Photo shown(format, exchanged ? kHeight : kWidth, exchanged ? kWidth : kHeight);
        ASSERT_TRUE(turnPicture(*source, toGallery, *shown).ok());
        // The wishes count in the photo as shown, so the spot on the wall has to turn along with
        // it.
        const Pixel place = toGallery(focus, kWidth, kHeight);
        wishes_.focusPtX = place.x;
        wishes_.focusPtY = place.y;
        Photo companion(format, shown->i32Width, shown->i32Height), blurred(format, shown->i32Width, shown->i32Height);
        testing::copyPicture(*shown, *companion);
        frame_.companionType = mirror < 0 ? kFenxCompanionPair : kFenxCompanionNone;  // one for each angle is enough
        frame_.companionIn = VImage2VImageF(*companion);
        frame_.companionOut = VImage2VImageF(*blurred);
        ASSERT_EQ(refocus(shown), kFenxOk);
        EXPECT_TRUE(mirror >= 0 || samePhoto(*blurred, *shown)) << "the companion";
        frame_.companionType = kFenxCompanionNone;
        ASSERT_TRUE(turnPicture(*shown, toCapture, *source).ok());
        EXPECT_TRUE(samePhoto(*source, *upright));
      }
  }
}

// Focus, lens, matting box and faces follow.
TEST_F(Refocus, knowsAPhotoInAnotherSize) {
  // The capture had 480x600. A focus of (239, 245) there becomes 119 122 when halved and rounded
  // down, and 478 490 when doubled; a box top of 9 becomes 4 and 18. The lens follows another
  // rule: between these two photos the sides grow fourfold, its value only twofold.
  const struct {
    int width, height;
    const char *focus, *lens, *box, *face;
  } cases[] = {
      {240, 300, "0x201: 119 122", "0x203: 411", "0x903: 0 4 240 300", "0x210: 1 faces from 82 75 157 170"},
      {960, 1200, "0x201: 478 490", "0x203: 822", "0x903: 0 18 960 1200", "0x210: 1 faces from 328 302 630 680"}};
  for (const auto& [width, height, focus, lens, box, face] : cases) {
    Photo source = photoIn(kPixelNV21), resized(kPixelNV21, width, height);
    ASSERT_TRUE(resizePicture(*source, *resized).ok());
    standins::takeCalls();
    ASSERT_EQ(refocus(resized), kFenxOk);
    const std::vector<std::string> calls = standins::takeCalls();
    for (const std::string value : {focus, lens, box, face}) EXPECT_THAT(calls, Contains("VBokehSetParam " + value));
  }
}

TEST_F(Refocus, leavesThePhotoAloneWithoutAPacket) {
  const uint32_t length = wishes_.depthData.stride[0];
  // Whether no bytes are left or half of the packet, the call reports success and leaves the
  // photo's pixels as they were.
  for (const uint32_t cut : {0u, 3u, 2000u, length / 2}) {
    wishes_.depthData.stride[0] = cut;
    Photo photo = photoIn(kPixelNV21);
    EXPECT_EQ(refocus(photo), kFenxOk);
    EXPECT_TRUE(samePhoto(*photo, *photo_)) << cut;
  }
  EXPECT_EQ(standins::livingHandles(), 0);
}

TEST_F(Refocus, aPacketThatDoesNotFitWithItsMatteDoesWithout) {
  // One byte less than the whole packet takes. The capture then writes a smaller one without the
  // matte instead of none, and refocusing still blurs the wall but not the face.
  packet_.resize(wishes_.depthData.stride[0] - 1);
  ASSERT_EQ(capture(), kFenxOk);
  standins::takeCalls();
  Photo photo = photoIn(kPixelNV21);
  ASSERT_EQ(refocus(photo), kFenxOk);
  EXPECT_THAT(standins::takeCalls(), Not(Contains(HasSubstr("VBokehSetInputData 0x20"))));
  EXPECT_TRUE(isBlurred(*photo));
  EXPECT_EQ(detail(*photo, kFace), detail(*photo_, kFace));
}

TEST_F(Refocus, aPacketThatDoesNotFitLeavesTheBlur) {
  packet_.resize(3000);
  ASSERT_EQ(capture(), kFenxOk);
  EXPECT_TRUE(isBlurred(*captured_));
  // A length of 0 tells the caller that there is no packet, although the photo is blurred and the
  // result is kFenxOk.
  EXPECT_EQ(wishes_.depthData.stride[0], 0u);
}

TEST_F(Refocus, dumpsWhatLiesBetween) {
  const testing::TempFolder folder;
  dumpPath_ = folder.path().c_str();
  wishes_.depthType = 6;
  setSystemProperty(kDumpKey, "2");
  ASSERT_EQ(capture(), kFenxOk);
  const std::string length = std::to_string(wishes_.depthData.stride[0]) + "x1";
  Photo photo = photoIn(kPixelNV21);
  ASSERT_EQ(refocus(photo), kFenxOk);
  setSystemProperty(kDumpKey, nullptr);
  std::vector<std::string> names;
  for (const auto& file : std::filesystem::directory_iterator(folder.path()))
    if (const std::string name = file.path().filename(); !name.starts_with("p_fenx")) names.push_back(name);
  // A directory lists its files in no set order. Names of 16-bit planes give the size in pixels
  // and then the bytes of a row: 480 samples make 960x600.
  EXPECT_THAT(
      names,
      UnorderedElementsAre(
          "p_mono_depth_658x658_1316x658.gray16u", "p_mono_depth_resize_480x600_960x600.gray16u",
          "p_cv_refine_inter_depth_480x600_960x600.gray16u", "p_cv_refine_out_disp_480x600_960x600.gray16u",
          "p_ai_refine_disp_out_480x600_960x600.gray16u", "p_depth_480x600.bmp",
          "p_depth_packed_" + length + "_" + length + ".dat", "p_bokeh_dst_480x600.nv21", "p_refocus_mask_480x600.bmp",
          "p_refocus_disp_480x600_960x600.gray16u", "p_refocus_depth_480x600.bmp", "p_refocus_matting_480x591.bmp"));
}

TEST_F(Refocus, needsThePngLibrary) {
  Photo photo = photoIn(kPixelNV21);
  // The constructor's capture still had the library, so packet_ is filled. The first half
  // therefore shows a packet that cannot be decoded, the second one that cannot be written.
  const testing::MissingLibrary library("libpng.so");
  EXPECT_EQ(refocus(photo), kFenxOk);
  EXPECT_TRUE(samePhoto(*photo, *photo_));
  ASSERT_EQ(capture(), kFenxOk);
  EXPECT_TRUE(isBlurred(*captured_));
  EXPECT_EQ(wishes_.depthData.stride[0], 0u);
}

}  // namespace
}  // namespace kelo
