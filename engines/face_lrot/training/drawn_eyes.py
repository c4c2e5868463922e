"""Draws eyes as the engine cuts them out of photos: the outer corner on the left, the nose on the right."""
import io
import math

import cairo
import numpy as np
from PIL import Image, ImageFilter

from canvas import FINE, PATCH, SIZE, Canvas

OUTER, INNER, LEVEL = 23.36, 40.64, 32.0  # the corners of the eye
FOLD_POINTS, RIM_POINTS = 5, 12
NONE, CLEAR, DARK = range(3)  # glasses

SKINS = np.array(
    [(250, 220, 200), (238, 198, 170), (226, 178, 146), (205, 150, 116), (172, 118, 84), (128, 82, 56), (80, 50, 36)]
)
HAIRS = np.array([(20, 16, 16), (45, 30, 22), (85, 55, 35), (150, 110, 65), (205, 170, 115), (125, 55, 30), (170,) * 3])
IRISES = np.array([(50, 30, 20), (85, 55, 30), (110, 90, 50), (80, 105, 80), (95, 125, 150), (120, 130, 135)])
FRAMES = np.array([(12, 12, 14), (25, 20, 18), (70, 40, 25), (150, 130, 90), (170, 170, 175), (60, 60, 70), (120, 25, 30)])


class DrawnEye:
    """`pixels` is the picture; `fold` and `rim` are points on it where `has_fold` and `glasses` say so."""

    def __init__(self, seed):
        self.rng = np.random.default_rng(seed)
        self.skin = self.one_of(SKINS) * self.rng.uniform(0.9, 1.1, 3)
        self.hair = self.one_of(HAIRS)
        self.glasses = int(self.rng.choice([NONE, CLEAR, DARK], p=[0.55, 0.3, 0.15]))
        self.has_fold = self.glasses != DARK and self.chance(0.45)
        place = self.place()
        self.canvas = Canvas(self.skin, place, hard_edges=self.chance(0.5))

        self.face()
        self.under_eye()
        self.eye()
        self.brow()
        self.fold = self.fold_points()
        if self.has_fold:
            self.draw_fold()
        if self.chance(0.25):
            self.hard_shadow()
        self.rim = self.rim_points()
        if self.glasses != NONE:
            self.draw_glasses()
        self.head_hair()
        self.pixels = self.photo()
        self.fold = np.array([place.transform_point(*point) for point in self.fold], np.float32)
        self.rim = np.array([place.transform_point(*point) for point in self.rim], np.float32)

    def between(self, low, high):
        return float(self.rng.uniform(low, high))

    def chance(self, probability):
        return self.rng.random() < probability

    def one_of(self, colours):
        """A colour between two neighbours of a list."""
        at = self.between(0, len(colours) - 1)
        i = min(int(at), len(colours) - 2)
        return colours[i] + (colours[i + 1] - colours[i]) * (at - i)

    def any_colour(self):
        return self.rng.uniform(0, 255, 3)

    def darker(self, share):
        """The skin in shadow, which is redder."""
        return self.skin * np.array([share**0.8, share, share**1.1])

    def place(self):
        """Landmarks miss the corners of an eye by a little."""
        angle, scale = self.rng.normal(0, 0.06), math.exp(self.rng.normal(0, 0.07))
        matrix = cairo.Matrix()
        matrix.translate(32 + self.rng.normal(0, 0.9), LEVEL + self.rng.normal(0, 0.9))
        matrix.rotate(angle)
        matrix.scale(scale * math.exp(self.rng.normal(0, 0.05)), scale)
        matrix.translate(-32, -LEVEL)
        return matrix

    # The face around the eye.

    def face(self):
        canvas, between = self.canvas, self.between
        for _ in range(self.rng.integers(2, 7)):
            canvas.shade(canvas.ellipse(between(0, 64), between(0, 64), between(5, 25), between(5, 25), between(3, 8)),
                         between(0.75, 1.2))
        # The hollows beside the nose and over the eye, the nose itself, its wing and nostril.
        canvas.shade(canvas.ellipse(between(42, 48), between(23, 30), between(3, 6), between(5, 9), 2.5),
                     between(0.5, 1))
        canvas.shade(canvas.ellipse(between(28, 36), between(25, 29), between(8, 14), between(3, 5), 2), between(0.6, 1.05))
        ridge = between(50, 62)
        canvas.shade(canvas.line([(ridge, 20), (ridge - 1, 35), (ridge + between(0, 4), 55)], between(2, 5), 1.5),
                     between(0.95, 1.3))
        if self.chance(0.7):
            side = ridge - between(3, 6)
            canvas.shade(canvas.line([(side - 2, 24), (side, 36), (side + 1, 50)], between(1, 4), between(1, 2.5)),
                         between(0.5, 0.95))
        if self.chance(0.7):
            x, y = between(50, 60), between(51, 62)
            canvas.shade(canvas.line([(x, y - 4), (x - 2, y), (x + 1, y + 3)], between(0.5, 1.5), 0.5), between(0.4, 0.9))
            canvas.paint(canvas.ellipse(x + 4, y + 2, 2.5, 1.2, 0.4), self.darker(0.25), between(0, 0.9))
        if self.chance(0.3):
            canvas.paint(canvas.ellipse(between(20, 35), between(48, 58), 10, 7, 4), (230, 90, 90), between(0, 0.3))
        if self.chance(0.25):
            spots = [((x, y), (x, y)) for x, y in self.rng.uniform(0, 64, (self.rng.integers(5, 120), 2))]
            canvas.paint(canvas.strokes(spots, between(0.4, 1.1), 0.2), self.darker(0.55), between(0.2, 0.8))
        # What lies beyond the face.
        if self.chance(0.45):
            edge = between(2, 18)
            beyond = [(-9, -9), (edge + between(0, 9), -9), (edge, 20), (edge + between(-1, 4), 40),
                      (edge + between(3, 18), 75), (-9, 75)]
            colour = self.hair if self.chance(0.5) else self.any_colour()
            canvas.paint(canvas.shape(beyond, between(0, 0.8)), colour)

    def under_eye(self):
        """Rings, bags and wrinkles, none of which is a fold."""
        canvas, between = self.canvas, self.between
        if self.chance(0.5):
            tint = self.darker(between(0.5, 0.9)) * self.rng.uniform(0.85, 1.1, 3)
            canvas.paint(canvas.ellipse(between(32, 38), between(36, 40), between(5, 10), between(2, 4.5), 1.5), tint,
                         between(0.1, 0.7))
        if self.chance(0.45):
            depth, at_ends = between(7.5, 13), between(0.2, 0.8)
            crease = self.hanging(depth, at_ends, between(0.4, 0.9))
            bulge = self.hanging(depth * 0.6, at_ends, 0.6)
            canvas.shade(canvas.line(bulge, depth * 0.5, 1.2), between(1, 1.2))
            canvas.shade(canvas.line(crease, between(0.8, 2.5), between(0.4, 1.5)), between(0.5, 0.9))
        if self.chance(0.3):
            slope = [(INNER + 1, 34), (between(38, 42), between(39, 42)), (between(28, 36), between(43, 50))]
            canvas.shade(canvas.line(slope, between(0.6, 2), between(0.4, 1.2)), between(0.6, 0.95))
        if self.chance(0.25):  # of a smile
            for _ in range(self.rng.integers(2, 5)):
                y = between(28, 42)
                canvas.shade(canvas.line([(OUTER - between(1, 3), 32 + (y - 32) * 0.4), (OUTER - between(5, 9), y)],
                                         between(0.2, 0.6), 0.2), between(0.5, 0.9))

    # The eye itself.

    def hanging(self, depth, at_ends, bend=1.0):
        """Five points below the eye, as deep in the middle as said and less at its ends; flat with a small bend."""
        start, end = OUTER + self.between(-1, 2), INNER - self.between(-1, 2.5)
        lid, points = self.between(1.2, 2.4), []
        for t in np.linspace(0, 1, FOLD_POINTS):
            arch = 4 * t * (1 - t)
            points.append((start + (end - start) * t, LEVEL + lid * arch + depth * (at_ends + (1 - at_ends) * arch**bend)))
        return points

    def eye(self):
        canvas, between = self.canvas, self.between
        is_closed = self.chance(0.1)
        low = between(1.2, 2.6)
        high = -low + 0.3 if is_closed else between(1.5, 4.5)
        peak = between(30, 35)
        upper = [(OUTER, LEVEL + between(-0.7, 0.7)), (peak - 5, LEVEL - high * 0.75), (peak, LEVEL - high),
                 (peak + 5, LEVEL - high * 0.7), (INNER, LEVEL + between(-0.4, 0.8))]
        lower = [(INNER - 3, LEVEL + low * 0.5), (34, LEVEL + low), (28, LEVEL + low * 0.9)]
        if self.chance(0.45):  # make-up
            colour = self.any_colour() * between(0, 1)
            canvas.paint(canvas.shape(upper[:1] + [(x, y - between(1, 6)) for x, y in upper[1:4]] + upper[4:] + lower,
                                      between(0.3, 1.5)), colour, between(0.1, 0.9))
            if self.chance(0.15):
                tip = (between(28, 36), between(40, 52))
                canvas.paint(canvas.shape([(28, 34), tip, (36, 34)], between(0, 0.5), smooth=False), colour, 0.9)
        if self.chance(0.75):  # the crease of the lid
            rise = between(0.8, 3)
            canvas.shade(canvas.line([(x, y - rise) for x, y in upper], between(0.3, 0.8), between(0.1, 0.5)),
                         between(0.3, 0.85))
        if not is_closed:
            opening = canvas.shape(upper + lower, 0.1)
            light = np.clip(self.skin.mean() / 255 + 0.3, 0.5, 1) * between(0.7, 1)
            canvas.paint(opening, np.array([235, 228, 225]) * light)
            x, y, radius = between(29, 35), LEVEL - between(-0.5, 1.5), between(3.3, 4.2)
            iris = self.one_of(IRISES)
            canvas.paint(canvas.ellipse(x, y, radius, radius, 0.1) * opening, iris * between(0.4, 1.2))
            canvas.paint(canvas.ellipse(x, y, radius * 0.45, radius * 0.45, 0.1) * opening, (12, 10, 10))
            if self.chance(0.8):
                canvas.paint(canvas.ellipse(x + between(-2, 2), y - between(0, 2), between(0.3, 0.9), between(0.3, 0.9)),
                             (255, 255, 255) if self.chance(0.9) else (255, 60, 40), between(0.5, 1))
            canvas.shade(canvas.line(upper, 1.2, 0.5) * opening, 0.6)
            canvas.paint(canvas.line([upper[0], *lower[::-1], upper[4]], between(0.2, 0.7), 0.2), self.darker(0.4),
                         between(0.1, 0.9))
        lashes = self.hair * between(0.1, 0.7)
        line = upper if self.chance(0.7) else [(OUTER - between(1, 5), LEVEL - between(0, 4))] + upper
        canvas.paint(canvas.line(line, between(0.4, 1.5), between(0, 0.25)), lashes, between(0.5, 1))
        if self.chance(0.5):
            length, lean = between(0.5, 2.5), between(0.5, 2)
            roots = [upper[0]] * 2 + upper + [((a + c) / 2, (b + d) / 2) for (a, b), (c, d) in zip(upper, upper[1:])]
            ends = [(x + (x - 35) * 0.1 * lean + between(-0.3, 0.3), y - length * between(0.6, 1.2)) for x, y in roots]
            canvas.paint(canvas.strokes(list(zip(roots, ends)), between(0.15, 0.4)), lashes, 0.8)

    def brow(self):
        canvas, between = self.canvas, self.between
        if self.chance(0.05):
            return
        rise, thick = between(6, 13), between(0.8, 3)
        arch = [(OUTER - between(1, 5), LEVEL - rise + between(-1, 3)), (27, LEVEL - rise - between(0, 3)),
                (35, LEVEL - rise - between(0, 2)), (INNER + between(0, 4), LEVEL - rise + between(-1, 2))]
        colour = self.hair * between(0.3, 1)
        if self.chance(0.6):
            outline = arch[:1] + [(x, y - thick / 2) for x, y in arch[1:]] + [(x, y + thick / 2) for x, y in arch[:0:-1]]
            canvas.paint(canvas.shape(outline, between(0.1, 0.6)), colour, between(0.3, 1))
        else:
            places = np.linspace(0, 2.999, 60)
            hairs = []
            for at in places:
                i, t = int(at), at % 1
                x = arch[i][0] * (1 - t) + arch[i + 1][0] * t
                y = arch[i][1] * (1 - t) + arch[i + 1][1] * t + between(-thick, thick) / 2
                hairs.append(((x, y), (x - between(0.5, 2), y - between(-0.3, 1.2))))
            canvas.paint(canvas.strokes(hairs, between(0.2, 0.7), 0.1), colour, between(0.4, 1))

    def fold_points(self):
        return self.hanging(self.between(2.6, 5.2), self.between(0.5, 0.8))

    def draw_fold(self):
        """A roll of skin right under the lashes: light on it, a crease below."""
        canvas, between = self.canvas, self.between
        middle = [(x, LEVEL + 1.5 + (y - LEVEL - 1.5) * 0.55) for x, y in self.fold]
        canvas.shade(canvas.line(middle, between(1, 2), 0.5), between(1.03, 1.3))
        crease = canvas.line(self.fold, between(0.5, 1.2), between(0.15, 0.5))
        canvas.shade(crease, [between(0.4, 0.78)] * 3 * self.rng.uniform(0.95, 1.05, 3))
        if self.chance(0.6):
            below = [(x, y + 0.9) for x, y in self.fold[1:4]]
            canvas.shade(canvas.line(below, 1.5, 0.8), between(0.7, 1))

    # What lies over the face.

    def hard_shadow(self):
        canvas, between = self.canvas, self.between
        angle, x, y = between(0, 2 * math.pi), between(10, 54), between(10, 54)
        along, across = np.array([math.cos(angle), math.sin(angle)]), np.array([-math.sin(angle), math.cos(angle)])
        bend, depth = between(-12, 12), between(4, 60)
        start = np.array([x, y])
        edge = [start - 60 * along, start + bend * across, start + 60 * along]
        canvas.shade(canvas.shape(edge + [point + depth * across for point in edge[::-1]], between(0, 0.8)),
                     between(0.3, 0.8))

    def rim_points(self):
        """Clockwise from the left end, one every 30 degrees of an ellipse that the lens fills more or less."""
        between = self.between
        self.radii = np.array([between(13, 24), 0.0])
        self.radii[1] = min(self.radii[0] * between(0.55, 0.98), 19)
        self.middle = np.array([between(28, 34), between(32, 39)])
        self.squareness = {-1: between(2, 4.5), 1: between(1.9, 4)}  # of the upper and the lower half
        self.lean, self.tilt = between(-0.15, 0.15), between(-0.1, 0.1)
        return [self.on_rim(math.radians(30 * k)) for k in range(RIM_POINTS)]

    def on_rim(self, angle, grow=0.0):
        x, y = -math.cos(angle), -math.sin(angle)
        power = self.squareness[1 if y > 0 else -1]
        reach = (abs(x) ** power + abs(y) ** power) ** (-1 / power)
        x, y = reach * x * (self.radii[0] + grow), reach * y * (self.radii[1] + grow)
        x, y = x + self.lean * y, y + self.tilt * x
        return tuple(self.middle + (x, y))

    def draw_glasses(self):
        canvas, between = self.canvas, self.between
        angles = np.linspace(0, 2 * math.pi, 40, endpoint=False)
        rim = [self.on_rim(angle) for angle in angles]
        # The other lens, whose middle lies as far from the nose.
        nose = max(between(48, 54), self.middle[0] + self.radii[0] + between(1, 4))
        other = [(2 * nose - x, y) for x, y in rim]
        bridge_rise = between(2, 9)
        bridge = [self.on_rim(math.pi - bridge_rise / 20), (nose, self.middle[1] - bridge_rise - between(0, 2)),
                  (2 * nose - self.on_rim(math.pi - bridge_rise / 20)[0], self.middle[1] - bridge_rise)]
        hinge = self.on_rim(between(0, 0.7))
        arm = [hinge, (hinge[0] - between(2, 6), hinge[1] + between(-1, 1)), (-5, hinge[1] + between(-4, 6))]

        colour = self.one_of(FRAMES) if self.chance(0.85) else self.any_colour()
        thickness = between(0.45, 1.2) if self.chance(0.5) else between(1, 3.2)
        opacity = 1.0 if self.chance(0.85) else between(0.35, 0.8)
        lenses = np.maximum(canvas.shape(rim), canvas.shape(other))
        if self.glasses == CLEAR:
            canvas.shade(canvas.line([(x + between(0, 1), y + 1.5) for x, y in rim], thickness, 0.6, closed=True),
                         between(0.65, 1))
            canvas.paint(lenses, self.any_colour(), between(0, 0.12))
            if self.chance(0.45):
                for _ in range(self.rng.integers(1, 4)):
                    x, y, width, slant = between(15, 45), between(20, 45), between(1, 7), between(-8, 8)
                    glare = [(x, y), (x + width, y), (x + width + slant, y + between(4, 16)), (x + slant, y + 12)]
                    canvas.paint(canvas.shape(glare, between(0, 0.8), smooth=self.chance(0.5)) * lenses,
                                 self.rng.uniform(150, 255, 3), between(0.1, 0.8))
        else:
            tint = self.any_colour() * between(0, 0.35)
            strength = between(0.65, 1) - np.linspace(0, between(0, 0.4), SIZE, dtype=np.float32)[:, None]
            canvas.paint(lenses * strength, tint)
            for _ in range(self.rng.integers(0, 4)):
                canvas.paint(canvas.ellipse(between(15, 50), between(20, 48), between(1, 10), between(1, 8), between(0, 2))
                             * lenses, self.any_colour(), between(0.05, 0.5))
        kind = self.rng.choice(["full", "half", "rimless"], p=[0.75, 0.15, 0.1])
        frame = canvas.line(bridge, max(thickness * between(0.7, 1.5), 0.5))
        frame = np.maximum(frame, canvas.line(arm, thickness * between(0.8, 2)))
        if self.chance(0.2):  # a second bar over the nose
            bar = [self.on_rim(2.2), (nose, self.on_rim(2.2)[1] - between(0, 2)), (2 * nose - self.on_rim(2.2)[0],
                                                                                 self.on_rim(2.2)[1])]
            frame = np.maximum(frame, canvas.line(bar, max(thickness * 0.8, 0.5)))
        for outline in (rim, other):
            upper = outline[:21]
            if kind == "full":
                frame = np.maximum(frame, canvas.line(outline, thickness, closed=True))
                if self.chance(0.3):
                    frame = np.maximum(frame, canvas.line(upper, thickness * between(1.2, 2)))
            else:
                edge = canvas.line(outline, between(0.3, 0.6), closed=True)
                canvas.shade(edge, between(0.45, 0.8) if self.chance(0.6) else between(1.2, 1.6))
                if kind == "half":
                    frame = np.maximum(frame, canvas.line(upper, thickness))
        canvas.paint(frame, colour, opacity)
        if self.chance(0.5):
            shine = [(x, y - thickness * 0.25) for x, y in rim]
            canvas.paint(canvas.line(shine, thickness * 0.25, 0.1, closed=True) * frame, (255, 255, 255), between(0, 0.6))

    def head_hair(self):
        canvas, between = self.canvas, self.between
        if not self.chance(0.35):
            return
        from_top = self.chance(0.5)
        for _ in range(self.rng.integers(1, 14)):
            if from_top:
                x = between(-5, 64)
                curve = [(x, -5), (x + between(-8, 8), between(5, 18)), (x + between(-15, 15), between(12, 40))]
            else:
                x = between(-8, 16)
                curve = [(x + between(0, 25), -5), (x + between(-2, 6), 20), (x + between(-4, 8), 42), (x, 70)]
            if self.chance(0.2):  # a curl
                a, b, r = between(0, 64), between(0, 64), between(2, 12)
                curve = [(a + r * math.cos(t), b + r * math.sin(t)) for t in np.linspace(0, between(2, 6), 7)]
            canvas.paint(canvas.line(curve, between(0.15, 0.8) if self.chance(0.7) else between(1, 7), between(0, 0.3)),
                         self.hair * between(0.5, 1.5), between(0.3, 1))

    # Light and camera.

    def photo(self):
        rng, between = self.rng, self.between
        pixels = self.canvas.pixels
        across, down = np.meshgrid(np.linspace(-1, 1, SIZE, dtype=np.float32), np.linspace(-1, 1, SIZE, dtype=np.float32))
        slope = rng.normal(0, 0.25, 2).astype(np.float32)
        colour = np.exp(rng.normal(0, 0.08 if self.chance(0.8) else 0.3, 3)).astype(np.float32)
        pixels = pixels * (np.exp(slope[0] * across + slope[1] * down) * math.exp(rng.normal(-0.1, 0.25)))
        pixels *= colour[:, None, None]
        grey = pixels.mean(0)
        pixels = grey + (pixels - grey) * np.float32(0 if self.chance(0.08) else between(0.6, 1.3))
        pixels = (pixels - 110) * np.float32(between(0.75, 1.3)) + 110

        if self.chance(0.5):  # skin and grain, coarse and fine
            cells = int(rng.integers(8, SIZE))
            grain = Image.fromarray(rng.normal(0, 1, (cells, cells)).astype(np.float32)).resize((SIZE, SIZE), Image.BILINEAR)
            pixels = pixels * (1 + np.asarray(grain) * np.float32(between(0, 0.08)))
        pixels = np.clip(pixels, 0, 255).transpose(1, 2, 0).astype(np.uint8)
        picture = Image.fromarray(pixels)
        if self.chance(0.6):
            picture = picture.filter(ImageFilter.GaussianBlur(between(0.3, 1.2 if self.chance(0.6) else 3.5)))
        if self.chance(0.4):  # small in its photo
            size = int(between(40, 150))
            picture = picture.resize((size, size), Image.BILINEAR).resize((SIZE, SIZE), Image.BILINEAR)
        if self.chance(0.3):
            file = io.BytesIO()
            picture.save(file, "JPEG", quality=int(between(25, 90)))
            picture = Image.open(file)
        pixels = np.asarray(picture).astype(np.float32)
        if self.chance(0.6):
            pixels = pixels + rng.standard_normal(pixels.shape, np.float32) * np.float32(between(1, 14))
        if self.chance(0.04):  # the photo ends here
            edge = int(between(5, 50))
            side = rng.integers(3)
            if side == 0:
                pixels[:, :edge] = 0
            elif side == 1:
                pixels[:, -edge:] = 0
            else:
                pixels[:edge] = 0
        return np.clip(pixels + 0.5, 0, 255).astype(np.uint8)


def patch_of(pixels):
    """What the network sees of a picture: the means of its cells."""
    return np.rint(pixels.reshape(PATCH, FINE, PATCH, FINE, 3).mean((1, 3), dtype=np.float32)).astype(np.uint8)
