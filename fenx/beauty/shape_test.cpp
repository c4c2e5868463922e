/*
 * Tests the shape module on a drawn portrait, and movePeople on its own. Graphics calls are
 * replaced by versions that can be told to fail at a chosen moment, so that each way out of the
 * painting can be reached. The tests compare the picture with the outlines and masks that should
 * have moved along, 10 bits with 8, and the result after a graphics failure with the one made
 * without the graphics processor.
 */
#include "fenx/beauty/shape.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <limits>
#include <string_view>

#include "face_model/head_mesh.h"
#include "fenx/beauty/moved_people.h"
#include "imagelib/outline/outline_record.h"
#include "standins/properties/set_property.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"

// The graphics processor's calls, of which one can fail.
static struct {
  std::string_view call;
  int after = 0;  // that many times it works; below 0 once it has failed
  GLenum error = GL_CONTEXT_LOST_KHR;
} failing;

// The count goes down only while it isn't negative and only for the chosen call. With `after` at
// 2, two calls find 2 and 1 and work, the third finds 0 and fails, and `after` is then -1, so
// later calls work again.
static bool fails(const char* call) { return failing.call == call && failing.after >= 0 && failing.after-- == 0; }

// A function of the same name in the test program is found before the library's, so the module's
// calls land here. RTLD_NEXT then looks up the real one behind it. C linkage is needed for the
// names to match.
#define CALL_UNLESS_IT_FAILS(Type, name, failure, parameters, arguments)         \
  extern "C" Type name parameters {                                              \
    if (fails(#name)) return failure;                                            \
    return reinterpret_cast<decltype(&name)>(dlsym(RTLD_NEXT, #name)) arguments; \
  }
// For functions without a result, the failure is an expression cast to void that first writes what
// a failing call would leave: GL_FALSE as the status, or 0 as the buffer's name.
CALL_UNLESS_IT_FAILS(EGLBoolean, eglChooseConfig, EGL_FALSE,
                     (EGLDisplay a, const EGLint* b, EGLConfig* c, EGLint d, EGLint* e), (a, b, c, d, e))
CALL_UNLESS_IT_FAILS(EGLSurface, eglCreatePbufferSurface, EGL_NO_SURFACE, (EGLDisplay a, EGLConfig b, const EGLint* c),
                     (a, b, c))
CALL_UNLESS_IT_FAILS(EGLContext, eglCreateContext, EGL_NO_CONTEXT,
                     (EGLDisplay a, EGLConfig b, EGLContext c, const EGLint* d), (a, b, c, d))
CALL_UNLESS_IT_FAILS(EGLBoolean, eglMakeCurrent, EGL_FALSE, (EGLDisplay a, EGLSurface b, EGLSurface c, EGLContext d),
                     (a, b, c, d))
CALL_UNLESS_IT_FAILS(GLenum, glCheckFramebufferStatus, GL_FRAMEBUFFER_UNSUPPORTED, (GLenum a), (a))
CALL_UNLESS_IT_FAILS(void, glGetProgramiv, void(*c = GL_FALSE), (GLuint a, GLenum b, GLint* c), (a, b, c))
CALL_UNLESS_IT_FAILS(void, glGenBuffers, void(*b = 0), (GLsizei a, GLuint* b), (a, b))

// Lost for good.
extern "C" GLenum glGetError() {
  // Unlike the others, this one goes on failing: once `after` is below 0, each call reports the
  // error again.
  if (fails("glGetError") || (failing.call == "glGetError" && failing.after < 0)) return failing.error;
  return reinterpret_cast<decltype(&glGetError)>(dlsym(RTLD_NEXT, "glGetError"))();
}

namespace kelo {
namespace {

using testing::GuardedImage;

// Holds one portrait and one module for all runs of a test, so that state left in the module would
// show in the next run.
class ShapeTest : public ::testing::Test {
 protected:
  explicit ShapeTest(int width = 600, int height = 800) : portrait_(width, height) {
    vision_.faces.count = vision_.wanted = readOutlines(portrait_.outlines(), vision_.faces.items);
    vision_.faces[0].box = portrait_.faces().pRects[0];
    // The mask uses the portrait's own pixels, so tests read from `portrait_.skin` how it has
    // moved.
    vision_.masks[kSegSkin] = {.pixels = VBlk2Img(portrait_.skin.get()), .subject = 255, .isFound = true};
    wishes_.shapeNum = 1;
  }

  // Goes through the module's steps in order. A result of kMissing means that the module found
  // nothing to do, which keeps this apart from a failure while it worked. The picture is written
  // back when this returns.
  Status run(GuardedImage& image) {
    Picture picture(*image, heap_);
    PortraitFrame portrait = {picture, vision_, wishes_, reconstruct_, look_};
    if (!shape_->begin(portrait)) return Cause::kMissing;
    KELO_RETURN_IF_ERROR(shape_->measure(portrait));
    return shape_->paint(portrait);
  }

  testing::Portrait portrait_;
  oqe::MemAlloctor heap_{nullptr, "test", "shape"};
  FaceReconstruct reconstruct_;
  MakeupLook look_;
  Vision vision_;
  KeloFenxBeautyParams wishes_ = {};
  const std::unique_ptr<BeautyModule> shape_ = Shape::make(nullptr);
};

// Columns of a row that a mask covers.
int coveredColumns(const VBLK& mask, int y) {
  return static_cast<int>(
      std::count_if(plane(mask).row(y), plane(mask).row(y) + mask.i32Width, [](uint8_t value) { return value > 128; }));
}

TEST_F(ShapeTest, facesGetSlimmerWithAllThatIsKnownOfThem) {
  wishes_.shape[0] = {.faceThin = 100};
  GuardedImage image = portrait_.nv21(), before = portrait_.nv21();
  // A copy, since the run moves the points in `vision_` itself.
  const Face face = vision_.faces[0];
  const int jaw = face.points[kJawCorners[0]].y, width = face.points[kJawCorners[1]].x - face.points[kJawCorners[0]].x;
  const int covered = coveredColumns(*portrait_.skin, jaw);
  ASSERT_TRUE(run(image).ok());
  const int slimmer = vision_.faces[0].points[kJawCorners[1]].x - vision_.faces[0].points[kJawCorners[0]].x;
  EXPECT_LT(slimmer, width - 8);
  EXPECT_LT(coveredColumns(*portrait_.skin, jaw), covered - 4);
  // What lay on the cheek's edge lies where its point has gone.
  const Pixel from = face.points[kJawCorners[0]], to = vision_.faces[0].points[kJawCorners[0]];
  // The grey values are compared at two places: where the jaw's corner was before, and where its
  // outline point is now.
  EXPECT_NEAR(plane(*image).row(to.y)[to.x], plane(*before).row(from.y)[from.x], 40);
  // The frame's left column has to stay exactly as it was, however much the face beside it
  // shrinks.
  EXPECT_TRUE(testing::samePixels(plane(*image).part(0, 0, 1, 800), plane(*before).part(0, 0, 1, 800)));
  EXPECT_TRUE(image.intact());
}

TEST_F(ShapeTest, settingsThatAskForNothingChangeNothing) {
  GuardedImage image = portrait_.nv21();
  EXPECT_EQ(run(image), Cause::kMissing);
  wishes_.shape[1] = {.faceThin = 100};  // of a second person
  wishes_.shapeNum = 2;
  EXPECT_EQ(run(image), Cause::kMissing);
  wishes_.shape[0] = {.faceThin = 100};
  EXPECT_TRUE(run(image).ok());
  wishes_.shapeNum = 0;
  EXPECT_EQ(run(image), Cause::kMissing) << "levels last for one frame";
  // There is a profile level now, but still no shape record, and the module needs both.
  wishes_.noseHigh = 100;
  EXPECT_EQ(run(image), Cause::kMissing) << "profiles are part of the shape";
}

// Whoever asks for a face's shape, the engine tells the same of it. The size of each level is its place in the record.
TEST_F(ShapeTest, logsAndDumpsLikeTheEngine) {
  wishes_.shape[0] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18};
  GuardedImage image = portrait_.nv21();
  // The property belongs to the whole process, like the log level below, so both are set back
  // after the run and before anything is checked.
  setSystemProperty("camera.ozk.fb.in.dumpFaceshape", "2");
  testing::LogCapture log;
  setEngineLogLevel(kLogProgress);
  ASSERT_TRUE(run(image).ok());
  setEngineLogLevel(kLogFailures);
  setSystemProperty("camera.ozk.fb.in.dumpFaceshape", nullptr);
  for (const char* line :
       {"OFS_Vdo=0,OFS_FI=0,OFS_EBL=3,OFS_FCL=1,OFS_NTL=5,OFS_NLL=6,OFS_MSL=7,OFS_CLL=8,OFS_FTL=2,OFS_EDL=4,"
        "OFS_FHL=9,OFS_NHL=0,OFS_BSFL=11,OFS_WFTL=10,OFS_DCL=13,OFS_SFL=12,OFS_PL=15,OFS_CL=14,"
        "OFS_SL=16,OFS_SHL=17,OFS_BDE=1,OFS_HCL=18,",
        "OFS_SetFaceOutlines OFS_faceNum=1", "OFS_SetFace OFS_faceNum=1", "OFS_GetMesh End! res=0",
        "OFS_GetWarpPoint OFS_iTriNum=", "OFS_GetFaceOutlines OFS_face=1",
        "_SaveFsParamInfo: path = /data/misc/camera/ozk_faceshape/"})
    EXPECT_EQ(log.count(line), 1) << line;
}

TEST_F(ShapeTest, profilesOfHeadsThatLookAheadStayNatural) {
  // No face has a level of its own here, so the engine makes no grid and every change comes from
  // the reshaped heads.
  wishes_ = {.noseHigh = 100, .mouthBulge = 100, .chin = 100, .shapeNum = 1};
  GuardedImage image = portrait_.nv21(), before = portrait_.nv21();
  ASSERT_TRUE(run(image).ok());
  int changed = 0, outside = 0;
  const VRECT box = boxOf(vision_.faces[0].outline());
  for (int y = 0; y < 800; ++y)
    for (int x = 0; x < 600; ++x) {
      if (plane(*image).row(y)[x] == plane(*before).row(y)[x]) continue;
      ++changed;
      // Counts changes beside the face's box or more than a fifth of its height below it. Changes
      // above the box aren't counted.
      outside += x < box.left || x > box.right || y > box.bottom + heightOf(box) / 5;
    }
  // Without this, a run that draws nothing at all would pass the next check.
  EXPECT_GT(changed, 100);
  EXPECT_EQ(outside, 0);
}

TEST_F(ShapeTest, tenBitsAreShapedLikeEight) {
  // The first run moves the outlines, and the second has to start from the same ones.
  const auto before = vision_.faces;
  wishes_.shape[0] = {.faceThin = 100};
  GuardedImage eight = portrait_.nv21(), ten(kPixelP010, 600, 800);
  for (int y = 0; y < 800; ++y)
    for (int x = 0; x < 600; ++x) {
      uint8_t* const sample = plane(*ten).row(y) + 2 * x;
      sample[0] = 0x40, sample[1] = plane(*eight).row(y)[x];  // the lowest bit but one of ten
      // P010 has U before V and NV21 the other way round, so `x ^ 1` swaps each pair: sample 0
      // takes byte 1, and sample 1 takes byte 0. There are half as many chroma rows, hence the
      // limit of 400.
      if (y < 400) plane(*ten, 1).row(y)[2 * x] = 0, plane(*ten, 1).row(y)[2 * x + 1] = plane(*eight, 1).row(y)[x ^ 1];
    }
  ASSERT_TRUE(run(eight).ok());
  vision_.faces = before;
  ASSERT_TRUE(run(ten).ok());
  int others = 0, whole = 0;
  for (int y = 0; y < 800; ++y)
    for (int x = 0; x < 600; ++x) {
      const uint8_t* const sample = plane(*ten).row(y) + 2 * x;
      // Only the upper byte can be held against the 8-bit result, and it may be off by 2.
      others += std::abs(sample[1] - plane(*eight).row(y)[x]) > 2;
      // A P010 sample has its ten bits at the top, so the lowest six of the lower byte must be
      // zero in all 480,000 samples.
      whole += (sample[0] & 0x3F) == 0;
    }
  EXPECT_EQ(others, 0);
  EXPECT_EQ(whole, 600 * 800);
}

TEST_F(ShapeTest, masksFollowProfiles) {
  // A head that looks to the right.
  Face& face = vision_.faces[0];
  const HeadMesh& head = standardHead();
  for (int i = 0; i < kFacePoints; ++i) {
    const Point3 at = head.vertices[head.landmarks[i]];
    // Turns the head about its upright axis by some 53 degrees, as 0.6 and 0.8 are that angle's
    // cosine and sine. Each unit becomes 3 pixels around the middle at 300, 400, and y changes its
    // sign because rows count downwards.
    face.points[i] = {static_cast<int>(300 + 3 * (0.6f * at.x + 0.8f * at.z)), static_cast<int>(400 - 3 * at.y)};
  }
  wishes_ = {.noseHigh = 100, .mouthBulge = 100, .chin = 100, .shapeNum = 1};
  const Pixel tip = face.points[kNoseTip];
  // Skin ends exactly at the column of the nose's tip. The picture gets the same edge below, so
  // picture, mask and outline can be compared by where this one edge goes.
  for (int y = 0; y < 800; ++y)
    for (int x = 0; x < 600; ++x) plane(*portrait_.skin).row(y)[x] = x < tip.x ? 255 : 0;
  GuardedImage image(kPixelNV21, 600, 800);
  // 128 is chroma without colour, which leaves a plain grey picture.
  image.fill(1, 128);
  copyPlane<uint8_t>(plane(*portrait_.skin), plane(*image));
  ASSERT_TRUE(run(image).ok());
  const uint8_t* const row = plane(*image).row(tip.y);
  const auto inPicture = static_cast<int>(std::count_if(row, row + 600, [](uint8_t value) { return value > 128; }));
  // The profile has to push the edge by more than 4 pixels, or the comparisons after it would
  // prove nothing.
  EXPECT_GT(inPicture, tip.x + 4);
  EXPECT_NEAR(face.points[kNoseTip].x, inPicture, 2);
  EXPECT_NEAR(coveredColumns(*portrait_.skin, tip.y), inPicture, 2);
  // Row 20 lies far above the nose, and there the mask keeps its old edge.
  EXPECT_EQ(coveredColumns(*portrait_.skin, 20), tip.x);
}

TEST(MovePeople, standsAnyBox) {
  constexpr int32_t kFar = std::numeric_limits<int32_t>::max();
  Vision vision;
  // The box lies far outside the frame, at the ends of what 32 bits can hold, so arithmetic that
  // runs over would show as a changed sign.
  vision.faces.add({.box = {kFar - 10, -kFar, kFar, -kFar + 10}});
  ASSERT_TRUE(movePeople(WarpGrid(400, 300), {}, vision).ok());
  EXPECT_EQ(vision.faces[0].box.right, kFar);
  // Floats of this size lie 128 apart, so a limit of 200 still holds for a value rounded to one of
  // them.
  EXPECT_LT(vision.faces[0].box.bottom, -kFar + 200);
}

// The matte lies close around its person, who reaches over the frame's lower edge.
TEST(MovePeople, theMatteGoesWithTheBody) {
  constexpr int kWidth = 400, kHeight = 300;
  constexpr VRECT kPerson = {150, 100, 250, kHeight};
  // The steps go left, up, and down to the right, so the last one pushes the person further over
  // the lower edge.
  for (const PointF step : {PointF{-15, 0}, {0, -12}, {9, 15}}) {
    SCOPED_TRACE(::testing::Message() << step.x << ", " << step.y);
    GuardedImage body(kPixelGray, kWidth, kHeight), matte(kPixelGray, widthOf(kPerson), heightOf(kPerson));
    body.fill(0, 255);
    // The two masks have opposite meanings: the person is 0 in the body mask and 255 in the matte.
    // The matte covers only the person's box, with its own origin there.
    fillPlane(plane(*body).part(kPerson), 0);
    matte.fill(0, 255);
    Vision vision;
    vision.masks[kSegBody] = {.pixels = *body, .subject = 0, .isFound = true};
    vision.masks[kSegMatting] = {.pixels = *matte, .area = kPerson, .subject = 255, .isFound = true};
    vision.matted.add(kPerson);
    WarpGrid grid(kWidth, kHeight);
    for (size_t node = 0; node < grid.to.size(); ++node) {
      const PointF place = grid.from[node];
      // The shift is 0 on the frame's edge and grows to its full size 50 pixels inside. A node 20
      // pixels from the nearest edge gets a share of 0.4, so a step of -15 moves it by -6.
      const float share = std::min({place.x, kWidth - 1 - place.x, place.y, kHeight - 1 - place.y, 50.0f}) / 50;
      grid.to[node] = place + step * share;
    }
    ASSERT_TRUE(movePeople(grid, {}, vision).ok());
    const Mask moved = vision.mask(kSegMatting);
    // Takes places in the frame and turns them into places in the matte, whose area may have
    // moved. Outside this area nobody is there, so it counts as 0.
    const auto matteAt = [&](int x, int y) {
      const VRECT& area = moved.area;
      const bool isIn = x >= area.left && x < area.right && y >= area.top && y < area.bottom;
      return isIn ? int{moved.samples.row(y - area.top)[x - area.left]} : 0;
    };
    int differences = 0;
    // As the masks are each other's opposite, their sum is 255 wherever both have moved alike. A
    // difference of up to 2 is allowed for.
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x) differences += std::abs(matteAt(x, y) + plane(*body).row(y)[x] - 255) > 2;
    EXPECT_EQ(differences, 0);
    // The person's upper edge was at row 100. Both places lie over 50 pixels inside, so they move
    // by the full step: what was 3 rows below the edge is still covered, and what was 3 rows above
    // it still isn't.
    EXPECT_EQ(matteAt(static_cast<int>(200 + step.x), static_cast<int>(103 + step.y)), 255);
    EXPECT_EQ(matteAt(static_cast<int>(200 + step.x), static_cast<int>(97 + step.y)), 0);
    // The box kept beside the masks has to follow as well.
    EXPECT_NEAR(static_cast<float>(vision.matted[0].top), 100 + step.y, 1);
    EXPECT_TRUE(body.intact() && matte.intact());
  }
}

class ShapeWithoutGpu : public ShapeTest {
 protected:
  ShapeWithoutGpu() : ShapeTest(240, 320) {}
  // The failure is set for the whole program, so without this it would reach into later tests.
  ~ShapeWithoutGpu() override { failing = {}; }

  testing::LogCapture log_;
};

TEST_F(ShapeWithoutGpu, itsFailuresNeverReachThePhoto) {
  const auto before = vision_.faces;
  wishes_.shape[0] = {.faceThin = 100};
  GuardedImage slimmer = portrait_.nv21();
  // The other members take their defaults, so the very first call fails. What comes out is the
  // shape made without the graphics processor, against which all other failures are measured.
  failing = {"eglCreateContext"};
  ASSERT_TRUE(run(slimmer).ok());
  // Shows that the reference has really been shaped, as an unchanged photo would make the later
  // comparisons worthless.
  EXPECT_FALSE(testing::samePicture(*slimmer, *portrait_.nv21()));
  for (const char* call : {"eglChooseConfig", "eglCreatePbufferSurface", "eglMakeCurrent", "glCheckFramebufferStatus",
                           "glGetProgramiv", "glGetError"})
    for (int after = 0;; ++after) {
      SCOPED_TRACE(call + std::to_string(after));
      // Each round lets the call work once more than the last, so that the failure wanders through
      // the whole painting.
      failing = {call, after};
      log_.clear();
      vision_.faces = before;
      GuardedImage image = portrait_.nv21();
      ASSERT_TRUE(run(image).ok());
      // No failure in the log means that the painting was over before the call's turn came, so all
      // its places have been tried. The first round must not end here, or the call would never
      // have failed.
      if (log_.count("SideFaceDeform Process failed") == 0) {  // it isn't called so often
        EXPECT_GT(after, 0);
        break;
      }
      // Even a failure late in the painting must leave no trace of it: the result is the same as
      // without any graphics processor.
      ASSERT_TRUE(testing::samePicture(*image, *slimmer));
      // Keeps the loop from running for ever if a failure is logged in every round.
      ASSERT_LT(after, 20);
    }

  // With too little memory, callers have to know.
  for (const char* call : {"glGetError", "glGenBuffers"}) {
    failing = {call, 0, GL_OUT_OF_MEMORY};
    vision_.faces = before;
    GuardedImage shaped = portrait_.nv21();
    // The status tells of the memory, though the face still gets its full shape from the grid, as
    // the next line checks.
    EXPECT_EQ(run(shaped), Cause::kNoMemory) << call;
    EXPECT_TRUE(testing::samePicture(*shaped, *slimmer)) << call;
  }

  failing = {"eglCreateContext"};
  // With profiles alone there is no grid to fall back on, so the failure has to come back and the
  // photo has to stay as it was.
  wishes_ = {.noseHigh = 100, .shapeNum = 1};
  GuardedImage image = portrait_.nv21();
  EXPECT_FALSE(run(image).ok());
  EXPECT_TRUE(testing::samePicture(*image, *portrait_.nv21()));
}

}  // namespace
}  // namespace kelo
