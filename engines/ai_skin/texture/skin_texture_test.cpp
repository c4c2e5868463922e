/*
 * Drives the skin texture engine through its C calls, with the zorp runtime under the tests'
 * control. A test fills the folder of a TestModels with a description and networks, wraps an
 * engine in Handle, then calls Init before Process. The status tells where a refusal arose: here 2
 * means a bad description or argument, 1 a runtime call or network file that fails during Init,
 * and 5 a picture that Process couldn't do. Armed failures and the runtime's version outlive a
 * test, so they are set back at its end.
 */
#include <gtest/gtest.h>

#include <numeric>

#include "engines/ai_skin/testing/models.h"
#include "imagelib/base/log.h"
#include "imagelib/base/result.h"
#include "kelo/ai_skin_texture.h"
#include "standins/zorp/zorp_control.h"
#include "testing/failing_memory.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::TestModels;

constexpr uint32_t kOn = 1;

// Owns one engine for a scope. It must not be copied, as both copies would destroy the same
// handle.
struct Handle {
  explicit Handle(const char* models) : handle(keloAISkinTextureCreate()) {
    // A folder that doesn't exist passes here too; Init is what refuses it.
    EXPECT_EQ(keloAISkinTextureSetParam(handle, KELO_AISKIN_KEY_MODLE_STORE_DIR, models), 0);
    // Only 256 is enabled, so a picture of 512 finds no network later on.
    EXPECT_EQ(keloAISkinTextureSetParam(handle, KELO_AISKIN_KEY_MODEL256_ENABLE, &kOn), 0);
  }
  ~Handle() { keloAISkinTextureDestroy(&handle); }
  AISkinTextureHandle* handle;
};

// A square BGR picture of nearly one colour: 100, with 104 at every seventh byte, which hits the
// three channels in turn. The list points into pixels, so a copy would still refer to the
// original's bytes.
struct Picture {
  explicit Picture(int size) : pixels(static_cast<size_t>(3) * size * size, 100) {
    for (size_t i = 0; i < pixels.size(); i += 7) pixels[i] = 104;
    list.imgsNum = 1;
    VImage& image = list.imgs[0];
    image.u32PixelArrayFormat = kPixelBGR;
    image.i32Width = image.i32Height = size;
    image.ppu8Plane[0] = pixels.data();
    image.pi32Pitch[0] = 3 * size;
  }
  std::vector<uint8_t> pixels;
  AISkinImageList list = {};
};

// Bytes 0 and 7 start at 104, bytes 3000 and 3001 at 100. All must end within 2 of 100, so a
// picture that came back untouched would fail at the first two.
TEST(SkinTexture, smoothsWhatIsNearlyFlat) {
  const TestModels models;
  const Handle engine(models.path());
  const Picture picture(256);
  AISkinImageList results, none;
  ASSERT_EQ(keloAISkinTextureInit(engine.handle), 0);
  ASSERT_EQ(keloAISkinTextureProcess(engine.handle, &picture.list, &results, &none), 0);
  ASSERT_EQ(results.imgsNum, 1);
  EXPECT_EQ(none.imgsNum, 0);
  // The bytes of this size's network are two apart, whatever place the description gives it.
  for (const int i : {0, 7, 3000, 3001}) EXPECT_NEAR(results.imgs[0].ppu8Plane[0][i], 100, 2) << i;
}

// The scale is 1/128 in both files: 0.0078125 for the network, and 7812500 billionths in the
// description.
TEST(SkinTexture, coloursComeBackWhateverTheNetworkGives) {
  const TestModels models(0);
  const std::pair<const char*, const char*> outputs[] = {{"2", "-128"}, {"0", "0"}, {"1", "0"}};  // 1: in floats
  for (const auto& [device, zeroPoint] : outputs) {
    models.write("AISkin_config.json", R"({"version_model": "1", "version_platform": "1", "release data": "x",
      "power_mode": 1, "supp_resolution": [256], "device": )" +
                                           std::string(device) + R"(,
      "model04": {"net_size": 256, "model_name": "m", "node_info":
        {"input_node": "in", "output_node": "out", "out_scales": 7812500, "out_zeps": )" +
                                           zeroPoint + "}}}");
    models.write("m", std::string("zorp model 1\ninput in output out size 256 scale 0.0078125 zero ") + zeroPoint);
    const Handle engine(models.path());
    Picture picture(256);
    // A byte wraps at 256, so the first 256 bytes are 0 to 255 and each must come back close to
    // its own index.
    std::iota(picture.pixels.begin(), picture.pixels.end(), 0);
    AISkinImageList results;
    ASSERT_EQ(keloAISkinTextureInit(engine.handle), 0) << device;
    ASSERT_EQ(keloAISkinTextureProcess(engine.handle, &picture.list, &results, nullptr), 0);
    for (int i = 0; i < 256; ++i) ASSERT_NEAR(results.imgs[0].ppu8Plane[0][i], i, 2) << device;
  }
}

// The zero points are the smallest and largest 32-bit integers, where a difference taken in 32
// bits can overflow. The result has to stop at 0 or 255 instead of wrapping; the picture itself
// holds 100 at the byte that is checked.
TEST(SkinTexture, takesPackedPicturesWithoutAPitchAndEveryZeroPoint) {
  const TestModels models(0);
  for (const auto& [zeroPoint, expected] : {std::pair("-2147483648", 0), {"2147483647", 255}}) {
    models.write("AISkin_config.json", R"({"version_model": "1", "version_platform": "1", "release data": "x",
      "power_mode": 0, "supp_resolution": [256], "device": 2,
      "model01": {"net_size": 256, "model_name": "skin256.model", "node_info":
        {"input_node": "in", "output_node": "out", "out_scales": 7843138, "out_zeps": )" +
                                           std::string(zeroPoint) + "}}}");
    const Handle engine(models.path());
    Picture picture(256);
    // With 0 the engine has to work out the pitch of packed rows itself, 3 * 256 = 768.
    picture.list.imgs[0].pi32Pitch[0] = 0;
    AISkinImageList results;
    ASSERT_EQ(keloAISkinTextureInit(engine.handle), 0);
    ASSERT_EQ(keloAISkinTextureProcess(engine.handle, &picture.list, &results, nullptr), 0);
    EXPECT_EQ(results.imgs[0].pi32Pitch[0], 3 * 256);
    EXPECT_EQ(results.imgs[0].ppu8Plane[0][100], expected);
  }
}

TEST(SkinTexture, refusesWhatItHasNoNetworkFor) {
  const TestModels models;
  const Handle engine(models.path());
  ASSERT_EQ(keloAISkinTextureInit(engine.handle), 0);
  AISkinImageList results;
  const Picture odd(300), other(512);
  EXPECT_EQ(keloAISkinTextureProcess(engine.handle, &odd.list, &results, nullptr), 2);
  EXPECT_EQ(keloAISkinTextureProcess(engine.handle, &other.list, &results, nullptr), 5);
  const Picture known(256);
  // The entries share the pixels of known and other, so both must outlive the call. The good
  // picture comes first, to show what becomes of a finished result when the next one fails.
  const AISkinImageList both = {2, {known.list.imgs[0], other.list.imgs[0]}};
  EXPECT_EQ(keloAISkinTextureProcess(engine.handle, &both, &results, nullptr), 5);
  EXPECT_EQ(results.imgsNum, 2);
  EXPECT_NE(results.imgs[0].ppu8Plane[0], nullptr) << "what was done before the failure stays";
  EXPECT_EQ(results.imgs[1].ppu8Plane[0], nullptr);
  AISkinImageList many = other.list;
  // This 512 picture on its own gives 5, so the 2 shows that the count is judged first.
  many.imgsNum = 6;
  EXPECT_EQ(keloAISkinTextureProcess(engine.handle, &many, &results, nullptr), 2);
}

TEST(SkinTexture, everyFailureOfTheRuntimeIsReportedAndNothingIsLeft) {
  const TestModels models;
  const int before = livingZorpObjects();
  for (const char* function :
       {"zorpNetCreate", "zorpNetLoadModelFromPath", "zorpNetCreateSession", "zorpSessionGetInputTensor",
        "zorpSessionWarmup", "zorpSessionGetOutputTensor", "zorpTensorCreate"}) {
    failZorpAt(function);
    const Handle engine(models.path());
    EXPECT_EQ(keloAISkinTextureInit(engine.handle), 1) << function;
    // The handle is still alive here, so Init itself must have released what it made before the
    // failing step.
    EXPECT_EQ(livingZorpObjects(), before) << function;
  }
  // The number counts the calls let through before one fails: with 1, the second request for a
  // host buffer fails.
  const std::pair<const char*, int> calls[] = {{"zorpTensorGetHostBuffer", 0},
                                               {"zorpTensorUpload", 0},
                                               {"zorpSessionRun", 0},
                                               {"zorpTensorDownload", 0},
                                               {"zorpTensorGetHostBuffer", 1}};  // that of the output
  for (const auto& [function, after] : calls) {
    // Disarms the last failure so that Init gets through. The next one is armed only after Init,
    // which keeps Init's own calls out of the count.
    failZorpAt(nullptr);
    const Handle engine(models.path());
    ASSERT_EQ(keloAISkinTextureInit(engine.handle), 0);
    failZorpAt(function, after);
    const Picture picture(256);
    AISkinImageList results;
    const testing::LogCapture log;
    EXPECT_EQ(keloAISkinTextureProcess(engine.handle, &picture.list, &results, nullptr), 5) << function;
    EXPECT_EQ(results.imgs[0].ppu8Plane[0], nullptr);
    // All these failures share the status 5, so the log line is what tells them apart.
    EXPECT_EQ(log.count(function), 1);
  }
  failZorpAt(nullptr);
  EXPECT_EQ(livingZorpObjects(), before);
}

TEST(SkinTexture, aLackOfMemoryIsReported) {
  const TestModels models;
  const Picture picture(256);
  const int before = livingZorpObjects();
  for (testing::FailingMemory memory; memory.nextRound();) {
    AISkinImageList results = {};
    // Calls the interface directly, because Handle expects each step to succeed and here any may
    // fail. A step runs only if the one before was kOk, but Destroy follows whenever there is a
    // handle. The checks stay outside, so that their own allocations aren't made to fail.
    const int64_t result = memory.during([&]() -> int64_t {
      AISkinTextureHandle* handle = keloAISkinTextureCreate();
      if (!handle) return kOutOfMemory;
      int64_t status = keloAISkinTextureSetParam(handle, KELO_AISKIN_KEY_MODLE_STORE_DIR, models.path());
      if (status == kOk) status = keloAISkinTextureSetParam(handle, KELO_AISKIN_KEY_MODEL256_ENABLE, &kOn);
      if (status == kOk) status = keloAISkinTextureInit(handle);
      if (status == kOk) status = keloAISkinTextureProcess(handle, &picture.list, &results, nullptr);
      keloAISkinTextureDestroy(&handle);
      return status;
    });
    EXPECT_EQ(result == kOk, !memory.hasFailed()) << result;
    // The handle is gone by now, so the plane is only compared with null, never read.
    EXPECT_EQ(results.imgs[0].ppu8Plane[0] != nullptr, result == kOk);
  }
  EXPECT_EQ(livingZorpObjects(), before);
}

// Versions compare number by number, not as text: 1.0.9 is older than 1.0.10 although it sorts
// after it. 1.1 needs no third number, since its second already decides.
TEST(SkinTexture, needsARuntimeThatIsNewEnough) {
  for (const auto& [version, isEnough] : {std::pair("1.0.9", false),
                                          {"0.9.99", false},
                                          {"1.0", false},
                                          {"", false},
                                          {"1.0.10", true},
                                          {"1.0.11", true},
                                          {"1.1", true},
                                          {"2.0", true}}) {
    setZorpVersion(version);
    AISkinTextureHandle* handle = keloAISkinTextureCreate();
    EXPECT_EQ(handle != nullptr, isEnough) << version;
    // Runs for refused versions too, so Destroy has to accept a null handle.
    keloAISkinTextureDestroy(&handle);
  }
  setZorpVersion("1.0.10");
}

TEST(SkinTexture, damagedFilesAreRefused) {
  // The object is left open, so that each case adds its own rest and closing brace.
  const std::string start = R"({"version_model": "1", "version_platform": "1", "release data": "x", "device": 2,
    "power_mode": 0, )";
  const std::string nodes = R"("node_info": {"input_node": "i", "output_node": "o", "out_scales": 1, "out_zeps": 0}})";
  // The cases get further one by one: no JSON, no keys, an unknown size, a size without its
  // model01, an empty node_info, a scale of 1e99 that no 64-bit integer holds, and a full
  // description with mode_type 1.
  const std::string damaged[] = {
      "",
      "{",
      "{}",
      start + R"("supp_resolution": [300]})",
      start + R"("supp_resolution": [256]})",
      start + R"("supp_resolution": [256], "model01": {"net_size": 256, "model_name": "x", "node_info": {}}})",
      start + R"("supp_resolution": [256], "model01": {"net_size": 256, "model_name": "x", "node_info":
        {"input_node": "i", "output_node": "o", "out_scales": 1e99, "out_zeps": 0}}})",
      start + R"("mode_type": 1, "supp_resolution": [256], "model01": {"net_size": 256, "model_name": "x", )" + nodes +
          "}",
  };
  for (const std::string& text : damaged) {
    const TestModels models;
    models.write("AISkin_config.json", text);
    const Handle engine(models.path());
    EXPECT_EQ(keloAISkinTextureInit(engine.handle), 2) << text;
  }
  const TestModels models;  // networks that aren't what their description says
  // The description stays as it was and only the network changes: empty, foreign, of size 512, or
  // with an output of another name. Hence 1 and not 2.
  for (const char* model : {"", "another file", "zorp model 1\ninput in output out size 512 scale 1 zero 0",
                            "zorp model 1\ninput in output other size 256 scale 1 zero 0"}) {
    models.write("skin256.model", model);
    const Handle engine(models.path());
    EXPECT_EQ(keloAISkinTextureInit(engine.handle), 1) << model;
  }
  const Handle nowhere("/does/not/exist");
  EXPECT_EQ(keloAISkinTextureInit(nowhere.handle), 2);

  models.write("AISkin_config.json", start + R"("supp_resolution": []})");
  // Starts at 1, so the 0 below must have been written by the call although it fails.
  AISkinModelSizes sizes = {.count = 1};
  EXPECT_EQ(keloAISkinTextureGetModelSize(models.path(), &sizes), -1);
  EXPECT_EQ(sizes.count, 0);
}

TEST(SkinTexture, modelsLieInTheFolderOfTheirDescriptionOrBelow) {
  const TestModels models;
  const std::filesystem::path folder = models.path();
  // Must exist before the copy, or nets would become the file itself instead of the folder around
  // it.
  std::filesystem::create_directory(folder / "nets");
  std::filesystem::copy(folder / "skin256.model", folder / "nets");
  // Followed on disk, link/.. is the root, and link/../nets would be /nets. As text it is just
  // nets. The 0 expected below shows that names are resolved as text.
  std::filesystem::create_directory_symlink("/", folder / "link");
  // nets/../../x leaves nets and then the folder, so it is refused like ../x.
  for (const auto& [name, result] : {std::pair("nets/skin256.model", 0),
                                     {"link/../nets/skin256.model", 0},
                                     {"", 2},
                                     {"../x", 2},
                                     {"nets/../../x", 2},
                                     {"/x", 2}}) {
    models.write("AISkin_config.json", R"({"version_model": "", "version_platform": "", "release data": 0,
      "device": 2, "power_mode": 0, "supp_resolution": [256], "model01": {"net_size": 256, "model_name": ")" +
                                           std::string(name) + R"(",
      "node_info": {"input_node": "in", "output_node": "out", "out_scales": 7843138, "out_zeps": 0}}})");
    EXPECT_EQ(keloAISkinTextureInit(Handle(models.path()).handle), result) << name;
  }
}

// Four of the five sizes count. Merging the repeats would give 2, and the fifth, 300, does no harm
// here although it is refused when it stands alone.
TEST(SkinTexture, readsNoMoreThanItNeeds) {
  const TestModels models;
  models.write("AISkin_config.json", R"({"version_model": "", "version_platform": "", "release data": 0,
    "device": 2, "power_mode": 0, "supp_resolution": [256, 512, 256, 512, 300],
    "model01": {"net_size": 256, "model_name": "skin256.model", "node_info":
      {"input_node": "in", "output_node": "out", "out_scales": 1, "out_zeps": 0}},
    "model02": {"net_size": 512, "model_name": "skin512.model", "node_info":
      {"input_node": "in", "output_node": "out", "out_scales": 1, "out_zeps": 0}}})");
  const Handle engine(models.path());
  EXPECT_EQ(keloAISkinTextureInit(engine.handle), 0);
  AISkinModelSizes sizes;
  EXPECT_EQ(keloAISkinTextureGetModelSize(models.path(), &sizes), 0);
  EXPECT_EQ(sizes.count, 4);
}

TEST(SkinTexture, readsOlderDescriptions) {
  const TestModels models;
  std::filesystem::remove(std::string(models.path()) + "/AISkin_config.json");
  // The older form goes by position: names, scales, then zero points, each for input and output.
  // So 7843138 is the output's scale.
  const auto describe = [&](const std::string& name) {
    models.write("FaceBeautyAISkinConfig.json", R"({"version": "3.0.7", "release data": "x", "device": 2,
      "supp_resolution": [256], "model01": {"net_size": 256, "model_name": ")" +
                                                    name + R"(",
      "node_info": [["in", "out"], [0, 7843138], [0, 0]]}})");
  };
  // A valid name joins the version without dots and a number for the size: 3.0.7 gives 307, and .1
  // goes with 256. So skinmodel307.1 passes the checks on names and fails only for want of its
  // file, with 1 instead of 2.
  const struct {
    const char* name;
    int result;
    const char* message;
  } cases[] = {{"skinmodel307.1", 1, "Model file not found"},
               {"skinmodel306.1", 2, "The version number of model01 does not match"},
               {"skinmodel307.2", 2, "The model(skinmodel307.2) does not match the network input size!"},
               {"skinmodel307.7", 2, "The model name skinmodel307.7 is invalid!"},
               {"skin", 2, "The model name skin is invalid!"}};
  setEngineLogLevel(0);  // which this engine's lines don't heed
  for (const auto& c : cases) {
    describe(c.name);
    const Handle engine(models.path());
    const testing::LogCapture log;
    EXPECT_EQ(keloAISkinTextureInit(engine.handle), c.result) << c.name;
    EXPECT_EQ(log.count(c.message), 1) << c.name;
  }
  setEngineLogLevel(1);
  AISkinModelSizes sizes;
  // The folder still holds the last case, whose model name Init refused. The sizes can be read all
  // the same.
  EXPECT_EQ(keloAISkinTextureGetModelSize(models.path(), &sizes), 0);
  EXPECT_EQ(sizes.count, 1);
  EXPECT_EQ(sizes.sizes[0], 256);
}

}  // namespace
}  // namespace kelo
