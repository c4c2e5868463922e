// Small bright or dark spots are marked by how they differ from the mean of the skin around them: marks[difference +
// 128] says how much.
kernel void cf_gen_mask(read_only image2d_t luma, read_only image2d_t skin, read_only image2d_t marks,
                        write_only image2d_t spots, int reach) {
  PIXEL_OF(spots);
  const int2 first = max(pixel - reach, 0), end = min(pixel + reach + 1, get_image_dim(luma));
  const int own = at(skin, pixel), value = at(luma, pixel);
  if (own == 0) {
    write_imageui(spots, pixel, sample(0));
    return;
  }
  int sum = 0, total = 0;
  for (int y = first.y; y < end.y; ++y)
    for (int x = first.x; x < end.x; ++x) {
      const int weight = at(skin, (int2)(x, y));
      sum += weight * at(luma, (int2)(x, y));
      total += weight;
    }
  const int difference = value - (sum + total / 2) / total;
  write_imageui(spots, pixel, sample(own * at(marks, (int2)(clamp(difference, -128, 127) + 128, 0)) / 128));
}

// Pulls marked pixels towards a light curve, the less the calmer their neighbours are. `strength` counts where a mask is
// 255; bright spots have direction 1, dark ones -1.
kernel void cf_process(read_only image2d_t luma, read_only image2d_t skin, read_only image2d_t spots,
                       read_only image2d_t strengths, read_only image2d_t curve, write_only image2d_t changed,
                       int reach, int leastMark, float strength, int direction) {
  PIXEL_OF(changed);
  const int value = at(luma, pixel), mark = at(spots, pixel), weight = at(strengths, pixel);
  if (mark < leastMark || weight == 0) {
    write_imageui(changed, pixel, sample(value));
    return;
  }
  const int2 first = max(pixel - reach, 0), end = min(pixel + reach + 1, get_image_dim(luma));
  int sum = 0, total = 0;
  for (int y = first.y; y < end.y; ++y)
    for (int x = first.x; x < end.x; ++x) {
      const int other = at(luma, (int2)(x, y));
      if (direction * other > direction * value) continue;
      const int counted = at(skin, (int2)(x, y));
      sum += counted * other;
      total += counted;
    }
  const float calmer = total ? (float)sum / (float)total : (float)value;
  const float towards = read_imagef(curve, kEdgeGoesOn, (int2)(value, 0)).x - (float)value;
  const float share = (float)mark / 255;
  const float most = share * strength * (float)weight / 255;
  const float least = min(share * fabs(calmer - (float)value) / (fabs(towards) + 1.0f / 16), 1.0f);
  const float result = (float)value + towards * min((least + most) / 2, most) + 0.5f;
  write_imageui(changed, pixel, sample((int)clamp(result, 0.0f, 255.0f)));
}
