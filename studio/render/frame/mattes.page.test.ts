/*
 * Checks masking at two levels, each time boiled down to a short string of letters that can be
 * compared at a glance. The matte tests render whole compositions and sample four places of a row
 * for red. The subject tests skip the renderer: they hand two canvases straight to
 * `applyOcclusion` and sample the alpha left on the layer.
 */
import { afterEach, describe, expect, it } from 'vitest'
import { CanvasPool } from '@/base/canvas-pool'
import type { Occlusion, TimelineItem } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { applyOcclusion } from '../layers/subject-occlusion'
import { makeComposition, makeSolid, makeTransition } from './frame-fixture'
import { openTestRenderer, type TestRenderer } from './renderer-fixture'

const open: TestRenderer[] = []

afterEach(() => {
  // `splice(0)` empties the shared list as it goes, so no renderer is disposed twice, and those of
  // a failed test go as well.
  for (const { orchestrator } of open.splice(0)) orchestrator.dispose()
})

/** A row of the frame: `R` where the red layer shows, `.` where the blue one below it does. */
async function rowOf(
  items: readonly TimelineItem[],
  { frame = 0, ...fields }: Partial<ExportComposition> & { frame?: number } = {},
): Promise<string> {
  const renderer = await openTestRenderer(makeComposition(items, fields))
  open.push(renderer)
  // The middle of each quarter of a row 320 wide, away from the edges at 80 and 160 where colours
  // blend.
  const places = [40, 120, 200, 280].map((x): [number, number] => [x, 90])
  return (await renderer.pixelsAt(frame, ...places)).map(([red]) => (red > 128 ? 'R' : '.')).join('')
}

const below = makeSolid('below', '#0000ff')
const red = (mode: string, fields = {}) =>
  makeSolid('red', '#ff0000', { trackId: 'V2', trackMatte: { itemId: 'matte', mode }, ...fields })
/** Over the left half: white on its left quarter and black beside it. */
const matte = (fields = {}) =>
  makeSolid('matte', '#ffffff', {
    trackId: 'V3',
    transform: { width: 160, x: -80 },
    fillType: 'linear',
    gradientStops: [
      { position: 49, color: '#ffffff' },
      { position: 51, color: '#000000' },
    ],
    ...fields,
  })

describe('a track matte', () => {
  // The matte is opaque up to x = 160, so alpha keeps 40 and 120. Only 40 lies on white, so luma
  // keeps that alone. Where the matte is empty its luma counts as zero, so the inverted one shows
  // 120, 200 and 280.
  it.each([
    ['alpha', 'RR..'],
    ['alpha-inverted', '..RR'],
    ['luma', 'R...'],
    ['luma-inverted', '.RRR'],
  ])('shows a layer by its %s, and is no layer itself', async (mode, expected) => {
    const layers = [below, red(mode), matte()]
    expect(await rowOf(layers)).toBe(expected)
    expect(await rowOf(layers, { colorBlending: 'srgb' })).toBe(expected)
  })

  it('hides the layer while it shows nothing, or shows all of it when inverted', async () => {
    const late = matte({ from: 30 })
    expect(await rowOf([below, red('alpha'), late])).toBe('....')
    expect(await rowOf([below, red('luma-inverted'), late])).toBe('RRRR')
  })

  it('changes with the transition between its pieces, and leaves a circle of mattes alone', async () => {
    // The layer names only `matte` as its source; the shared `originId` lets `next` take over from
    // frame 30.
    const pieces = [
      matte({ durationInFrames: 30, originId: 'm' }),
      matte({ id: 'next', from: 30, durationInFrames: 30, originId: 'm', transform: { width: 160, x: 80 } }),
    ]
    const wipe = makeTransition('matte', 'next', {
      trackId: 'V3',
      presentation: 'wipe',
      direction: 'from-left',
    })
    const layers = [below, red('alpha'), ...pieces]
    expect(await rowOf(layers, { frame: 30 })).toBe('..RR')
    // Half way the wipe shows the next piece on the left, where it is empty, and the first one on the right.
    expect(await rowOf(layers, { frame: 30, transitions: [wipe] })).toBe('....')
    const circle = [below, red('alpha'), matte({ trackMatte: { itemId: 'red', mode: 'alpha' } })]
    // Either colour will do at each place: what counts is that drawing ends and gives a row.
    expect(await rowOf(circle)).toMatch(/^[R.]{4}$/)
  })
})

describe('the subject of a clip', () => {
  /** Over the middle half of the frame. */
  const cut = (occlusion: Occlusion, hasSubject = true) => {
    const pool = new CanvasPool(320, 180, { initial: 0 })
    const [layer, subject] = [pool.acquire(), pool.acquire()]
    layer.ctx.fillRect(0, 0, 320, 180)
    subject.ctx.fillRect(80, 0, 160, 180)
    applyOcclusion(layer.ctx, hasSubject ? subject.canvas : null, occlusion, 1, pool)
    // Only the two canvases taken here are still out, so `applyOcclusion` gave back whatever it
    // borrowed.
    expect(pool.getStats().inUse).toBe(2)
    const shows = (x: number, y: number) => (layer.ctx.getImageData(x, y, 1, 1).data[3]! > 128 ? 'L' : '.')
    // The subject covers x from 80 to 240. 70 lies just outside, within reach of a 20 pixel
    // `expand` or `width`; the fifth letter, lower down at y = 140, tells the halves of `partial`
    // apart.
    return [40, 70, 160, 280].map((x) => shows(x, 40)).join('') + shows(160, 140)
  }

  it.each<[Occlusion, string, string]>([
    [{ mode: 'behind' }, 'LL.L.', 'LLLLL'],
    [{ mode: 'behind', expand: 20 }, 'L..L.', 'LLLLL'],
    [{ mode: 'inside' }, '..L.L', '.....'],
    [{ mode: 'around', width: 20 }, '.L...', '.....'],
    [{ mode: 'partial' }, 'LLLL.', 'LLLLL'],
    [{ mode: 'partial', part: 'upper' }, 'LL.LL', 'LLLLL'],
    [{ mode: 'front' }, 'LLLLL', 'LLLLL'],
  ])('%j', (occlusion, withSubject, without) => {
    expect(cut(occlusion)).toBe(withSubject)
    // Without a subject, modes that hide the layer behind it show all, and those that need it to
    // show anything show nothing.
    expect(cut(occlusion, false)).toBe(without)
  })
})
