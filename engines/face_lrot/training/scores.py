"""Learns what the light around a found rim or fold looks like, from gradients as the engine's `gradients.cpp` has them."""
import numpy as np
import torch

from canvas import FINE, SIZE
from drawn_eyes import DrawnEye, patch_of

DIRECTIONS, CELLS, CELL = 8, 4, 8
WINDOW = CELLS * CELL
EYES, FIRST_SEED = 6000, 10**6


def _cell_shares():
    """How much each pixel of a window counts for each cell."""
    middles = CELL * np.arange(CELLS) + CELL / 2
    line = np.clip(1 - abs(np.arange(WINDOW) + 0.5 - middles[:, None]) / CELL, 0, 1)
    return np.einsum("ay,bx->abyx", line, line).reshape(CELLS * CELLS, -1)


SHARES = _cell_shares().astype(np.float32)


class Gradients:
    def __init__(self, pixels):
        light = np.rint(pixels @ np.array([0.299, 0.587, 0.114])).astype(np.float32)
        right, down = np.zeros_like(light), np.zeros_like(light)
        right[1:-1, 1:-1] = light[1:-1, 2:] - light[1:-1, :-2]
        down[1:-1, 1:-1] = light[2:, 1:-1] - light[:-2, 1:-1]
        turn = np.arctan2(down, right) * (DIRECTIONS / 2 / np.pi) - 0.5
        self._planes = np.zeros((DIRECTIONS, SIZE + 2 * WINDOW, SIZE + 2 * WINDOW), np.float32)
        inner = slice(WINDOW, WINDOW + SIZE)
        for direction in range(DIRECTIONS):
            apart = abs((turn - direction + DIRECTIONS / 2) % DIRECTIONS - DIRECTIONS / 2)
            self._planes[direction, inner, inner] = np.hypot(right, down) * np.clip(1 - apart, 0, 1)

    def around(self, point):
        x, y = (np.clip(point, 0, SIZE / FINE) * FINE).astype(int) + WINDOW // 2
        window = self._planes[:, y : y + WINDOW, x : x + WINDOW].reshape(DIRECTIONS, -1)
        sums = (SHARES @ window.T).ravel()
        sums = np.minimum(sums / max(np.linalg.norm(sums), 1e-6), 0.2)
        return sums / max(np.linalg.norm(sums), 1e-6)


@torch.no_grad()
def _measure(arguments):
    """Gradients around the points that the network finds on an eye, and whether there is a fold and a rim."""
    seed, network = arguments
    eye = DrawnEye(seed)
    patch = patch_of(eye.pixels).transpose(2, 0, 1)[::-1].astype(np.float32)
    found = network(torch.from_numpy(patch[None]))
    gradients = Gradients(eye.pixels)

    def around(name):
        points = (found[name].numpy().reshape(-1, 2) + 1) * 32
        return np.concatenate([gradients.around(point) for point in points])

    return around("fold"), float(eye.has_fold), around("rim"), float(eye.glasses > 0)


def _fit(name, gradients, is_there):
    values, wanted = np.stack(gradients).astype(np.float64), np.array(is_there)
    weights = np.linalg.solve(values.T @ values + 3 * np.eye(values.shape[1]), values.T @ wanted)
    scores = values @ weights
    print(f"score of {name}: {scores[wanted == 1].mean():.2f}, without {scores[wanted == 0].mean():.2f}, "
          f"of which {(scores[wanted == 0] > 0.85).mean():.1%} above 0.85")
    return np.clip(np.rint(1024 * weights), -32768, 32767).astype("<i2").tobytes()


def scoring_weights(network, processes):
    """What gradients around a fold and a rim sum up to 1, and around nothing to 0, as the engine reads them."""
    with torch.multiprocessing.Pool(processes) as pool:
        rows = pool.map(_measure, [(seed, network) for seed in range(FIRST_SEED, FIRST_SEED + EYES)], chunksize=100)
    folds, has_fold, rims, has_rim = zip(*rows)
    return _fit("folds", folds, has_fold) + _fit("rims", rims, has_rim)
