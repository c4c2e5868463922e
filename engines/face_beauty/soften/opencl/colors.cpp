/*
 * Runs the OpenCL kernels that work on colours: conversion between YUV and Lab, flare, blotches,
 * and carrying a change over to another picture. toLab and toYuv fill new images, while
 * removeFlare, evenBlotches and applyChange write into those they are given. evenBlotches works on
 * Lab, so its place is between the two conversions.
 */
#include "engines/face_beauty/soften/opencl/colors.h"

namespace kelo {
namespace {

// Each plane guides itself.
void smooth(CommandsCL& commands, const ImageCL& plane, const ImageCL& weights, const GuidedFilter& filter) {
  const int width = plane.width / filter.factor, height = plane.height / filter.factor;
  // The kernel gets half of the window. A side of 8 becomes 7, with 3 pixels on both sides of the
  // middle; 9 stays and gives 4. A side of 0 gives -1 / 2 = 0, the middle alone.
  const int side = filter.radius / filter.factor;  // of the windows at the reduced size, made odd
  const ImageCL small = commands.create(SamplesCL::kFloats, width, height);
  const ImageCL lines = commands.create(SamplesCL::kFloatLines, width, height);
  commands.run("float_reduce", small, plane, small);
  commands.run("float_lines", lines, small, lines, (side - (side % 2 == 0)) / 2, filter.eps);
  commands.run("float_guided", plane, plane, lines, weights);
}

}  // namespace

YuvCL createYuv(CommandsCL& commands, int width, int height) {
  const auto create = [&] { return commands.create(SamplesCL::kBytes, width, height); };
  return {create(), create(), create()};
}

LabCL toLab(CommandsCL& commands, const YuvCL& yuv) {
  const auto create = [&] { return commands.create(SamplesCL::kFloats, yuv.y.width, yuv.y.height); };
  LabCL lab = {create(), create(), create()};
  commands.run("color_yuv2lab", lab.l, yuv.y, yuv.u, yuv.v, lab.l, lab.a, lab.b);
  return lab;
}

YuvCL toYuv(CommandsCL& commands, const LabCL& lab) {
  YuvCL yuv = createYuv(commands, lab.l.width, lab.l.height);
  commands.run("color_lab2yuv", yuv.y, lab.l, lab.a, lab.b, yuv.y, yuv.u, yuv.v);
  return yuv;
}

void removeFlare(CommandsCL& commands, const Flare& flare, const YuvCL& yuv) {
  const auto curve = [&](float strength) { return commands.upload(tableOf(curveOf(strength))); };
  commands.run("pro_flare", yuv.y, yuv.y, yuv.u, yuv.v, curve(flare.red), curve(flare.green), curve(flare.blue));
}

void evenBlotches(CommandsCL& commands, const ImageCL& weights, const BlotchFilter& filter, const LabCL& lab) {
  // Shared by the passes below, which fill it, smooth it and apply it before the next one begins.
  const ImageCL distances = commands.create(SamplesCL::kFloats, lab.l.width, lab.l.height);
  for (const ImageCL* channel : {&lab.a, &lab.b}) {
    commands.run("deblock_ab_pre", distances, *channel, distances, BlotchFilter::kLargest);
    smooth(commands, distances, weights, filter.ofMagnitudes());
    commands.run("deblock_ab_post", distances, *channel, distances, BlotchFilter::kLargest);
  }
  // The pass over the three channels comes last and so reads a and b as already evened.
  if (!filter.withLight) return;
  commands.run("deblock_lab_pre", distances, lab.l, lab.a, lab.b, distances, BlotchFilter::kFarthest);
  smooth(commands, distances, weights, filter.ofDistances());
  commands.run("deblock_lab_post", distances, lab.l, lab.a, lab.b, distances, BlotchFilter::kFarthest);
}

void applyChange(CommandsCL& commands, const YuvCL& before, const YuvCL& after, const YuvCL& yuv) {
  // Reads and writes the same plane of yuv, which takes on what changed from before to after.
  for (const auto plane : {&YuvCL::y, &YuvCL::u, &YuvCL::v})
    commands.run("color_change", yuv.*plane, before.*plane, after.*plane, yuv.*plane);
}

}  // namespace kelo
