// What all kernels share. Planes hold whole numbers from 0 to 255 and are worked on in whole numbers, so that the
// result is the processor's. One work item makes one pixel.
#pragma OPENCL FP_CONTRACT OFF

constant sampler_t kEdgeGoesOn = CLK_NORMALIZED_COORDS_FALSE | CLK_ADDRESS_CLAMP_TO_EDGE | CLK_FILTER_NEAREST;

// The work items are in whole groups, so some have no pixel.
#define PIXEL_OF(image)                                              \
  const int2 pixel = (int2)(get_global_id(0), get_global_id(1));     \
  if (pixel.x >= get_image_width(image) || pixel.y >= get_image_height(image)) return

int at(read_only image2d_t plane, int2 pixel) { return (int)read_imageui(plane, kEdgeGoesOn, pixel).x; }

uint4 sample(int value) { return (uint4)(clamp(value, 0, 255)); }
