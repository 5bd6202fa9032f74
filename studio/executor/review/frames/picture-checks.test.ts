import { describe, expect, it } from 'vitest'
import type { ReviewFinding } from '../../records'
import { makeComposition, makeLayer, makeView } from '../../review-fixture'
import type { FrameMeasure } from './frame-measures'
import { backdropComposition, edgeFrames, handoffFindings } from './handoffs'
import {
  emptyRunFindings,
  flashFindings,
  greyCrossfadeFindings,
  type StillContext,
  stillRunFindings,
} from './picture-checks'

const FPS = 30

/** One measure a frame. */
function film(length: number, look: (frame: number) => Partial<FrameMeasure> = () => ({})): FrameMeasure[] {
  return Array.from({ length }, (_, frame) => ({ frame, luma: 100, spread: 40, change: 1, ...look(frame) }))
}

function told(findings: readonly ReviewFinding[]): string[] {
  return findings.map(
    ({ code, severity, frame, toFrame = frame }) => `${severity} ${code} ${frame}–${toFrame}`,
  )
}

describe('still stretches', () => {
  const still = (from: number, until: number) =>
    film(400, (frame) => (frame >= from && frame < until ? { change: 0 } : {}))
  const context: StillContext = { fps: FPS, kind: 'social', lastFrame: 399, activity: [] }

  it.each<[string, FrameMeasure[], Partial<StillContext>, string[]]>([
    ['2.4 s', still(100, 172), {}, []],
    ['2.6 s', still(100, 178), {}, ['fail dead_air 100–177']],
    ['3.9 s of an explainer', still(100, 217), { kind: 'explainer' }, []],
    ['4.1 s of an explainer', still(100, 223), { kind: 'explainer' }, ['warn dead_air 100–222']],
    ['3 s at the end', still(310, 400), {}, []],
    ['a frame more at the end', still(309, 400), {}, ['fail long_final_hold 309–399']],
    ['4 s around an entrance', still(100, 220), { activity: [[160, 161]] }, []],
  ])('judges %s', (_, measures, fields, expected) => {
    expect(told(stillRunFindings(measures, { ...context, ...fields }))).toEqual(expected)
  })
})

it('tells where a video shows nothing', () => {
  const plain = { spread: 0 }
  const judge = (look: (frame: number) => Partial<FrameMeasure>) => told(emptyRunFindings(film(60, look), 59))
  expect(judge((frame) => (frame === 0 ? plain : {}))).toEqual(['fail empty_first_frame 0–0'])
  expect(judge((frame) => (frame > 55 ? { ...plain, luma: 0 } : {}))).toEqual(['fail black_end 56–59'])
  expect(judge((frame) => (frame > 57 ? plain : {}))).toEqual(['warn empty_frames 58–59'])
  expect(judge((frame) => (frame > 20 && frame < 30 ? plain : {}))).toEqual(['fail empty_frames 21–29'])
})

it('counts flashes and dips, too many a second most of all', () => {
  const flashing = (count: number) =>
    film(90, (frame) => (frame % 6 === 3 && frame < 6 * count ? { luma: frame % 12 === 3 ? 230 : 10 } : {}))
  expect(flashFindings(flashing(3), FPS).map(({ code }) => code)).toEqual(['flash', 'flash', 'flash'])
  expect(told(flashFindings(flashing(4), FPS)).at(-1)).toBe('fail flashing 3–3')
  expect(
    flashFindings(
      film(60, (frame) => ({ luma: frame < 30 ? 40 : 200 })),
      FPS,
    ),
  ).toEqual([])
})

it('finds crossfades that turn muddy, not cuts or fades from a plain picture', () => {
  const fade = (middle: number, start = 50) =>
    film(60, (frame) => {
      const share = Math.min(1, Math.max(0, (frame - 20) / 16))
      const ends = frame <= 20 ? start : 50
      return { luma: 220 - 180 * share, spread: share > 0 && share < 1 ? middle : ends }
    })
  expect(told(greyCrossfadeFindings(fade(20), FPS))).toEqual(['warn grey_crossfade 20–36'])
  expect(greyCrossfadeFindings(fade(80), FPS)).toEqual([])
  expect(greyCrossfadeFindings(fade(20, 2), FPS)).toEqual([])
  expect(
    greyCrossfadeFindings(
      film(60, (frame) => ({ luma: frame < 30 ? 40 : 200 })),
      FPS,
    ),
  ).toEqual([])
})

describe('hand-offs', () => {
  const full = { transform: { x: 0, y: 0, width: 320, height: 180, rotation: 0, opacity: 1 } }
  const back = makeLayer('back', 'shape', { ...full, trackId: 'V2', durationInFrames: 120 })

  it('looks around the edges of layers, at no more frames than it may', () => {
    const view = makeView([back, makeLayer('a', 'text', { from: 30, durationInFrames: 30 })])
    expect(edgeFrames(view, 120, 1)).toEqual([29, 30, 31, 59, 60, 61])
    expect(edgeFrames(view, 120, 1, 2)).toEqual([29, 59])
  })

  it('joins the frames that look like their background', () => {
    const measures = film(60, (frame) => (frame > 19 && frame < 24 ? { luma: 80 } : {}))
    const backdrops = new Map(film(60, () => ({ luma: 80 })).map((measure) => [measure.frame, measure]))
    const [finding, ...others] = handoffFindings(measures, backdrops, 'promo')
    expect(others).toEqual([])
    expect(finding).toMatchObject({ severity: 'fail', frame: 20, toFrame: 23 })
    expect(finding!.message).toMatch(/^frames 20–23 show only the background/)
  })

  it('draws backgrounds alone, also inside compound clips', () => {
    const inner = makeComposition('c', [back, makeLayer('words', 'text')])
    const clip = makeLayer('clip', 'composition', { compositionId: 'c' })
    const view = backdropComposition(
      makeView([clip, makeLayer('title', 'text')], { compositionById: new Map([['c', inner]]) }),
    )
    expect(view.items.map(({ id }) => id)).toEqual(['clip'])
    expect(view.compositionById.get('c')!.items.map(({ id }) => id)).toEqual(['back'])
  })
})
