/*
 * Checks the text form of the timeline: its header and legends, its paging and the flags at the
 * end of a layer's line, and also the short handles that stand for layer ids. The first helper
 * turns a fixture view into a snapshot request with real layer bounds, and the second takes a
 * single layer's line from the resulting text. Most expectations look at only one end of a line,
 * so a case shows just the part it is about.
 */
import { describe, expect, it } from 'vitest'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { normalizeCamera } from '@/document/records/scene-3d'
import type { ReviewTimeline } from '../records'
import { makeLayer, makeView } from '../review-fixture'
import { snapshotBounds } from './layer-geometry'
import { layerHandles } from './layer-handles'
import { timelineSnapshotText } from './timeline-snapshot'

/**
 * Revision 4 and a length of 60 frames are fixed for all cases. Options left out stay absent from
 * the request, so the snapshot's own defaults for paging apply.
 */
function snapshot(view: ReviewTimeline, options: { atFrame?: number; offset?: number; limit?: number } = {}) {
  const { tracks, items, keyframes, width, height, fps } = view
  const { atFrame = 0, ...page } = options
  return timelineSnapshotText({
    revision: 4,
    canvas: { width, height, fps },
    durationFrames: 60,
    atFrame,
    tracks,
    items,
    keyframes,
    ...page,
    // Bounds are taken at the same frame as the snapshot, as the request demands.
    boundsOf: (item) => snapshotBounds(item, atFrame, view),
  })
}

function layerLine(layer: TimelineItem, view = makeView([layer]), atFrame = 0): string {
  // The last line is a layer's only because no limit is set; with a further page, the "more" line
  // would come last.
  return snapshot(view, { atFrame }).text.split('\n').at(-1)!
}

it('describes an empty timeline by its header and legends', () => {
  const { text, ...rest } = snapshot(makeView([]))
  // Exactly three lines: with no tracks there is no line of track notes either.
  expect(text.split('\n')).toEqual([
    'rev 4 · 320x180 30fps · 60f · 0 layers · 0 tracks (T1 top) · at frame 0',
    expect.stringMatching(/^id type "name" x,y wxh/),
    expect.stringMatching(/^flags: r\/sk\/sa deg/),
  ])
  expect(rest).toEqual({ layerCount: 0, listed: 0, nextOffset: null })
})

it('pages through the layers with the same handles on each page', () => {
  // The ids run from layer-10 to layer-21, all of equal length and alike up to the final digits.
  const layers = Array.from({ length: 12 }, (_, index) => makeLayer(`layer-${index + 10}`, 'shape'))
  const view = makeView(layers)
  const first = snapshot(view, { limit: 5 })
  // Five of twelve are listed, so the next page starts at 5 and 12 - 5 = 7 remain.
  expect(first).toMatchObject({ layerCount: 12, listed: 5, nextOffset: 5 })
  expect(first.text).toMatch(/\n… 7 more \(offset 5\)$/)
  const last = snapshot(view, { offset: 10, limit: 5 })
  expect(last).toMatchObject({ listed: 2, nextOffset: null })
  // Skips the header and the two legends. Offset 10 leaves only the eleventh and twelfth layers,
  // though the limit is 5.
  expect(last.text.split('\n').slice(3)).toEqual([
    expect.stringMatching(/^layer-20 shp/),
    expect.stringMatching(/^layer-21 shp/),
  ])
})

describe('a layer line', () => {
  // The first layer covers frames 10 to 29 and the snapshot is at frame 0, so it ends in "off" and
  // its opacity of 0.5 isn't told. Its x of 12.4 is rounded to 12, and the quotes and line break
  // in its label are escaped.
  it.each<[string, TimelineItem, string]>([
    [
      'place, timing and transform',
      makeLayer('title1', 'text', {
        text: 'Hi',
        label: 'Say "hi"\nnow',
        from: 10,
        durationInFrames: 20,
        transform: { x: 12.4, y: -8, width: 100, height: 50, rotation: 5, opacity: 0.5 },
      }),
      '"Say \\"hi\\"\\nnow" 12,-8 100x50 [10+20] T1 r5 off',
    ],
    ['sound stands nowhere', makeLayer('voice1', 'audio', { from: 30, durationInFrames: 5 }), '[30+5] T1'],
    [
      'what a layer is and has',
      makeLayer('plate1', 'shape', {
        threeD: true,
        blendMode: 'screen',
        constraints: { horizontal: 'stretch' },
        trackMatte: { itemId: 'matte1', mode: 'luma-inverted' },
        ownership: { madeByAgent: { callId: 'call' }, manual: { transform: {} }, protected: true },
      }),
      '3d cs b:screen tm:matte1:li a p u:transform C:s,-',
    ],
  ])('tells %s', (_, layer, end) => {
    expect(layerLine(layer).endsWith(end)).toBe(true)
  })

  it('names keyed properties once and what drives the layer', () => {
    const key = { id: 'k', frame: 0, value: 1, easing: 'linear' as const }
    const lane = (property: string) => ({ property, keyframes: [key] })
    // Two blur effects have a keyed radius, but `fx.radius` is expected only once; the enabled
    // expression adds "ex".
    const keyframes: ItemKeyframes = {
      itemId: 'shape1',
      properties: [lane('opacity'), lane('effect:gpu-blur:a:radius'), lane('effect:gpu-blur:b:radius')],
      expressions: [{ type: 'expression', targetProperty: 'rotation', source: '0', enabled: true }],
    }
    const layer = makeLayer('shape1', 'shape')
    expect(layerLine(layer, makeView([layer], { keyframes: [keyframes] }))).toMatch(/k:op,fx\.radius ex$/)
  })

  it('marks the camera that sees the frame and a track that is gone', () => {
    const camera = makeLayer('camera', 'camera', { camera: normalizeCamera({ kind: 'one-node' }) })
    const view = makeView([camera])
    expect(layerLine(camera, view)).toMatch(/^camera cam\* /)
    // The layer still names its track, but the view has none, so the number gives way to a
    // question mark.
    expect(layerLine(camera, { ...view, tracks: [] })).toContain(' T?')
  })
})

// Six characters are enough for "zzzzzzzzzz", while the first two ids agree up to the seventh and
// need eight. "title" gets no handle, and the snapshot then prints the full id.
it.each([
  [
    ['abcdefg1-x', 'abcdefg2-x', 'zzzzzzzzzz'],
    ['abcdefg1', 'abcdefg2', 'zzzzzz'],
  ],
  [
    ['title', 'title-2'],
    [undefined, 'title-'],
  ],
])('gives %j the shortest handles that tell them apart', (ids, handles) => {
  const known = layerHandles(ids)
  expect(ids.map((id) => known.get(id))).toEqual(handles)
})
