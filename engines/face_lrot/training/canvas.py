"""A small canvas for drawings that are to look like photos. All places and lengths are pixels of the network's patch."""
import ctypes
import math

import cairo
import numpy as np
from PIL import Image, ImageFilter

PATCH = 64
FINE = 3  # the engine cuts eyes out three times as finely as the network sees them
SIZE = PATCH * FINE

# Keeps the memory of large arrays instead of fetching it anew each time, which takes longer than to paint.
for option in (-1, -3):  # M_TRIM_THRESHOLD, M_MMAP_THRESHOLD
    ctypes.CDLL(None).mallopt(option, 1 << 30)


def _trace(context, points, closed):
    """A smooth curve through the points."""
    points = [tuple(point) for point in points]
    count = len(points)
    context.move_to(*points[0])
    for i in range(count if closed else count - 1):
        at = [points[k % count if closed else min(max(k, 0), count - 1)] for k in range(i - 1, i + 3)]
        (x0, y0), (x1, y1), (x2, y2), (x3, y3) = at
        context.curve_to(x1 + (x2 - x0) / 6, y1 + (y2 - y0) / 6, x2 - (x3 - x1) / 6, y2 - (y3 - y1) / 6, x2, y2)


class Canvas:
    def __init__(self, colour, place, hard_edges=False):
        """`place` is the cairo matrix that leads from the places of a drawing to those of the patch."""
        self.pixels = np.empty((3, SIZE, SIZE), np.float32)
        self.pixels[:] = np.reshape(colour, (3, 1, 1))
        self._place = place.multiply(cairo.Matrix(FINE, 0, 0, FINE, 0, 0))
        self._antialias = cairo.ANTIALIAS_NONE if hard_edges else cairo.ANTIALIAS_FAST

    def _cover(self, draw, soft):
        surface = cairo.ImageSurface(cairo.FORMAT_A8, SIZE, SIZE)
        context = cairo.Context(surface)
        context.set_antialias(self._antialias)
        context.set_matrix(self._place)
        context.set_line_cap(cairo.LINE_CAP_ROUND)
        draw(context)
        surface.flush()
        cover = np.frombuffer(surface.get_data(), np.uint8).reshape(SIZE, SIZE)
        if soft * FINE > 0.3:
            cover = np.asarray(Image.fromarray(cover).filter(ImageFilter.GaussianBlur(soft * FINE)))
        return cover.astype(np.float32) / 255

    def shape(self, points, soft=0.0, smooth=True):
        """How much of each pixel a closed shape covers."""

        def draw(context):
            if smooth:
                _trace(context, points, True)
            else:
                for point in points:
                    context.line_to(*point)
            context.fill()

        return self._cover(draw, soft)

    def line(self, points, width, soft=0.0, closed=False):
        def draw(context):
            _trace(context, points, closed)
            context.set_line_width(width)
            context.stroke()

        return self._cover(draw, soft)

    def strokes(self, lines, width, soft=0.0):
        """Many straight lines at once: ((x, y), (x, y)) each."""

        def draw(context):
            context.set_line_width(width)
            for start, end in lines:
                context.move_to(*start)
                context.line_to(*end)
            context.stroke()

        return self._cover(draw, soft)

    def ellipse(self, x, y, radius_x, radius_y, soft=0.0):
        angles = [k * math.pi / 4 for k in range(8)]
        return self.shape([(x + radius_x * math.cos(a), y + radius_y * math.sin(a)) for a in angles], soft)

    def paint(self, cover, colour, opacity=1.0):
        self.pixels += (np.reshape(colour, (3, 1, 1)).astype(np.float32) - self.pixels) * (cover * np.float32(opacity))

    def shade(self, cover, light):
        """Multiplies the light where the cover is; `light` is one number or one for each colour."""
        self.pixels *= 1 + cover * (np.reshape(light, (-1, 1, 1)).astype(np.float32) - 1)
