/*
 * Checks the tile arithmetic with small numbers that can be followed by hand: the window of tiles,
 * the frame in each tile, the frames to ask for, the span in view and the fitting of a picture.
 */
import { expect, it } from 'vitest'
import {
  collectTileFrameIndices,
  computeFilmstripTileWindow,
  computeFilmstripVisibleSpan,
  fitPictureInTile,
  layoutFilmstripTiles,
} from './tiles'

it.each([
  ['a clip narrower than a tile', { renderWidth: 30, tileWidth: 80 }, [0, 30, 0, 1]],
  [
    'the visible part with room on both sides',
    {
      renderWidth: 1_000,
      tileWidth: 100,
      visibleStartRatio: 0.4,
      visibleEndRatio: 0.5,
      minimumPadTiles: 2,
    },
    [200, 700, 2, 7],
  ],
  [
    'no more than the largest window, inside the clip',
    { renderWidth: 1_000, tileWidth: 100, visibleEndRatio: 0.3, minimumPadPx: 400, maxWindowWidth: 500 },
    [0, 500, 0, 5],
  ],
  ['nothing of an empty clip', { renderWidth: 0, tileWidth: 80 }, [0, 0, 0, 0]],
])('has tiles for %s', (_case, view, expected) => {
  // In the second case 400 to 500 px are visible and two tiles of padding make it 200 to 700. In
  // the third, 0 to 700 is wider than 500; centring would start at -100, so the window is pushed
  // to 0.
  const { paddedStartX, paddedEndX, startTile, endTile } = computeFilmstripTileWindow(view)
  expect([paddedStartX, paddedEndX, startTile, endTile]).toEqual(expected)
})

const clip = { pixelsPerSecond: 10, effectiveStart: 5, effectiveEnd: 25, speed: 1, isReversed: false }
const frames = [0, 5, 10, 20].map((index) => ({ index, url: '', picture: new Blob() }))
const row = { ...clip, frames, renderWidth: 200, visibleStartPx: 0, visibleEndPx: 200, tileWidth: 50 }

it('shows the nearest frame in each tile, the earlier one of two', () => {
  const shown = (strip: typeof row) => layoutFilmstripTiles(strip).map(({ frame }) => frame.index)
  // A tile covers 5 s, so the middles lie at 7.5, 12.5, 17.5 and 22.5 s. The first is as near to 5
  // as to 10 and takes 5.
  expect(shown(row)).toEqual([5, 10, 20, 20])
  expect(shown({ ...row, isReversed: true })).toEqual([20, 20, 10, 5])
  expect(shown({ ...row, visibleStartPx: 60, visibleEndPx: 90 })).toEqual([10])
  // A tenth of a second later the first middle is 7.6, which is nearer to 10.
  expect(shown({ ...row, effectiveStart: 5.1 })).toEqual([10, 10, 20, 20])
  expect(shown({ ...row, speed: 0 })).toEqual([])
})

it('paints again without new records', () => {
  const tiles = layoutFilmstripTiles(row)
  const [first] = tiles
  // Only one tile is left, with its middle at 20.5 s; the list shrinks from four records to one
  // and the first record is reused.
  expect(layoutFilmstripTiles({ ...row, visibleEndPx: 50, effectiveStart: 18 }, tiles)).toBe(tiles)
  expect(tiles).toEqual([{ slot: 0, frame: frames[3], x: 0, width: 50 }])
  expect(tiles[0]).toBe(first)
})

it('asks for the frames that the tiles show', () => {
  const tiles = { ...clip, startTile: 0, endTile: 4, tileWidth: 50, sourceDuration: 20 }
  // The last middle, 22.5 s, lies past the source and is held at its last frame, 19; the 1 was in
  // the set before.
  expect([...collectTileFrameIndices(tiles, new Set([1]))]).toEqual([1, 7, 12, 17, 19])
  const fast = { ...tiles, speed: 2, isReversed: true, effectiveEnd: 15 }
  // At double speed a tile covers 10 s, counted back from 15: 10, 0, and then times below zero
  // that are held at 0.
  expect([...collectTileFrameIndices(fast, new Set())]).toEqual([10, 0])
  const wide = { ...tiles, endTile: 1_000, tileWidth: 1, sourceDuration: 9_999 }
  expect(collectTileFrameIndices(wide, new Set()).size).toBeLessThanOrEqual(120)
})

it('knows which part of a clip is in view', () => {
  const view = { startFrame: 30, durationFrames: 300, fps: 30, pixelsPerSecond: 100 }
  const port = { scrollLeft: 350.5, viewportWidth: 200, overscanPx: 10 }
  // The clip starts at 100 px and its content at 102, so the view spans 238.5 to 458.5, rounded
  // outwards.
  expect(computeFilmstripVisibleSpan({ ...view, ...port, contentInsetStartPx: 2 })).toEqual({
    renderWidth: 998,
    visibleStartPx: 238,
    visibleEndPx: 459,
  })
  for (const fault of [{ fps: 0 }, { contentInsetEndPx: -1 }, { scrollLeft: Number.NaN }]) {
    expect(computeFilmstripVisibleSpan({ ...view, ...port, ...fault })).toBeNull()
  }
})

it('fits a picture into its tile', () => {
  expect(fitPictureInTile(160, 90, 80, 60)).toEqual({ x: 0, y: 7.5, width: 80, height: 45 })
  expect(fitPictureInTile(45, 90, 80, 60)).toEqual({ x: 25, y: 0, width: 30, height: 60 })
})
