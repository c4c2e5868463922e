// make_makeup_samples OUTDIR: writes drawn makeup as template files, under the names by which a phone knows its own.
#include <filesystem>
#include <fstream>
#include <initializer_list>
#include <stdexcept>
#include <string>

#include "engines/face_makeup/samples/drawn_makeup.h"
#include "engines/face_makeup/samples/drawn_makeup_3d.h"
#include "engines/face_makeup/samples/template_writer.h"

namespace kelo {
namespace {

// Writes each set of templates to a file of its own in one folder. Both forms of add draw the
// makeup, keep it alive while write encodes it, and then drop it.
class SampleFolder {
 public:
  // Creates missing parents too and accepts a folder that is already there.
  explicit SampleFolder(const char* path) : path_(path) { std::filesystem::create_directories(path_); }

  // For three dimensions.
  void add(const std::string& name, MakeupTemplateType type) const {
    const DrawnMakeup3D drawn(type);
    write(name, {&drawn.record(), 1});
  }

  void add(const std::string& name, const MakeupLook& look, std::initializer_list<MakeupTemplateType> types) const {
    std::vector<DrawnMakeup> drawn;
    std::vector<MakeupTemplate> templates;
    for (const MakeupTemplateType type : types) {
      // `more` points into an element of `drawn`, which the next emplace_back may move, so its
      // records are copied within the same turn. The copies still point at the drawn images, which
      // is why `drawn` has to live until write is done.
      const std::vector<MakeupTemplate>& more = drawn.emplace_back(type, look).templates();
      templates.insert(templates.end(), more.begin(), more.end());
    }
    write(name, templates);
  }

 private:
  void write(const std::string& name, std::span<const MakeupTemplate> templates) const {
    const std::vector<uint8_t> bytes = writeTemplates(templates, ArtworkCoding::kPng);
    const std::filesystem::path path = path_ / ("kelo_fmTemplate_" + name + ".fmd");
    // An existing file of that name is replaced.
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    // Flushing brings out errors that buffering would hide. A file that couldn't be opened ends up
    // here as well.
    if (!file.flush()) throw std::runtime_error("can't write " + path.string());
  }

  const std::filesystem::path path_;
};

void writeSamples(const SampleFolder& folder) {
  for (const MakeupLook& look : makeupLooks()) {
    const std::string name = look.name;
    folder.add("eyebrow_" + name, look, {kMakeupEyebrow});
    folder.add("eyeline_" + name, look, {kMakeupEyeline});
    folder.add("eyelash_" + name, look, {kMakeupEyelash});
    folder.add("eyeshadow_" + name, look, {kMakeupEyeshadow});
    // Both types go into one file, in this order.
    folder.add("iris_" + name, look, {kMakeupIris, kMakeupIrisClip});
    folder.add("blush_" + name, look, {kMakeupBlush});
    folder.add("faceshadow_" + name, look, {kMakeupFaceshadow});
    folder.add("lipcolor_" + name, look, {kMakeupLipColor});
  }
  // A copy of the first look in which only the eyelight changes from file to file.
  MakeupLook look = makeupLooks()[0];
  for (const char* eyelight :
       {"window", "twoPoints", "stars", "spotLight", "ring", "rainbow", "peachHeart", "clusterStars"}) {
    look.eyelight = eyelight;
    folder.add(std::string("eyelight_") + eyelight, look, {kMakeupEyelight});
  }
  folder.add("bling_qingxin", makeupLooks()[0], {kMakeupBling});
  folder.add("lightLip3D_gloss", kMakeup3DLightPBRLip);
  folder.add("lightLip3D_satin", kMakeup3DLightLip);
  folder.add("lightFaceWhole3D_glow", kMakeup3DLightFaceWhole);
  folder.add("lightFaceWhole3D_silk", kMakeup3DLightPBRFaceWhole);
  // The name doesn't follow from the type: this file and the next hold makeup for the lids.
  folder.add("lightFaceWhole3D_shimmer", kMakeup3DLightEye);
  folder.add("lightFaceWhole3D_copper", kMakeup3DLightPBREye);
  folder.add("eyelash3D_long", kMakeup3DEyelash);
  folder.add("warp3D_leaves", kMakeup3DWarp);
}

}  // namespace
}  // namespace kelo

// Without exactly one argument it returns 2 and writes nothing.
int main(int argc, char** argv) {
  if (argc != 2) return 2;
  kelo::writeSamples(kelo::SampleFolder(argv[1]));
}
