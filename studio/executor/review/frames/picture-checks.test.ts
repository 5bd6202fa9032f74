/*
 * Feeds made-up frame measures to the picture checks and compares what they tell, then runs the
 * whole review on a made-up film. `film` builds one measure a frame and `told` shortens a finding
 * to severity, code and frames, so that a case reads as a list. For the review, drawn pictures and
 * watched levels come from the same `pointsAt`, so both ways of looking must lead to the same
 * findings at lengths from 20 s to two hours.
 */
import { describe, expect, it } from 'vitest'
import type { Picture, RenderFrames } from '../../perception/backdrops'
import type { ReviewFinding } from '../../records'
import { makeComposition, makeLayer, makeView } from '../../review-fixture'
import type { FrameMeasure } from './frame-measures'
import { backdropComposition, edgeFrames, handoffFindings } from './handoffs'
import type { WatchFilm } from './long-film'
import {
  emptyRunFindings,
  flashFindings,
  greyCrossfadeFindings,
  type StillContext,
  stillRunFindings,
} from './picture-checks'
import { reviewRenderedFrames } from './rendered-review'

const FPS = 30

/** One measure a frame. */
function film(length: number, look: (frame: number) => Partial<FrameMeasure> = () => ({})): FrameMeasure[] {
  // These defaults trip no check: steady light, clear contrast and a change well above stillness.
  // `look` is spread last so that it overrides them.
  return Array.from({ length }, (_, frame) => ({ frame, luma: 100, spread: 40, change: 1, ...look(frame) }))
}

function told(findings: readonly ReviewFinding[]): string[] {
  return findings.map(
    ({ code, severity, frame, toFrame = frame }) => `${severity} ${code} ${frame}–${toFrame}`,
  )
}

describe('still stretches', () => {
  // `until` is left out: 100 to 178 freezes frames 100–177, which is 78 frames or 2.6 s.
  const still = (from: number, until: number) =>
    film(400, (frame) => (frame >= from && frame < until ? { change: 0 } : {}))
  const context: StillContext = { fps: FPS, kind: 'social', lastFrame: 399, activity: [] }

  // Cases sit close to both sides of a limit: at the end 90 frames, or 3 s, may stay and 91 are
  // told. The entrance at frame 160 leaves runs of 60 and 59 frames, both too short.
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
  // Flashes stand at 3, 9, 15 and 21, by turns 230 and 10 on a ground of 100. As they alternate,
  // the step back to the ground doesn't count: after a fall from 230 the next change goes darker
  // still, not back up.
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

it('tells strobing whose flashes are longer than a frame or two', () => {
  // Each phase lasts `frames` frames, and rises count as well as falls. Phases of 4 frames turn
  // back within the longest pulse at 30 fps; phases of 5 take a full sixth of a second, which is
  // three cycles a second and still allowed.
  const strobe = (frames: number) =>
    film(90, (frame) => ({ luma: Math.floor(frame / frames) % 2 ? 230 : 10 }))
  const isTold = (frames: number) =>
    flashFindings(strobe(frames), FPS).some(({ code }) => code === 'flashing')
  expect([1, 3, 4, 5, 15].map(isTold)).toEqual([true, true, true, false, false])
})

describe('a film', () => {
  /** Somebody talks; seconds 4 to 10 are frozen, 12 to 12.5 black, and two frames at 15 s white. */
  const FROZEN = [120, 301] as const
  // `contrast` is what half of the points add to `level`, and `shift` picks which half. Moving
  // frames swap the two halves one after the other while their mean stays at 90, so they change
  // without a change of light.
  const lookAt = (frame: number) => {
    if (frame === 450 || frame === 451) return { level: 255, shift: 0, contrast: 0 }
    if (frame >= 360 && frame < 375) return { level: 0, shift: 0, contrast: 0 }
    // Frame 120 still differs from 119, so the first frame without change is 121, as the expected
    // dead air shows.
    const isFrozen = frame >= FROZEN[0] && frame < FROZEN[1]
    return { level: 60, shift: isFrozen ? FROZEN[0] : frame, contrast: 60 }
  }
  const pointsAt = (frame: number) => {
    const { level, shift, contrast } = lookAt(frame)
    return Array.from({ length: 64 }, (_, at) => level + ((at + shift) % 2) * contrast)
  }
  const renderFrames: RenderFrames = async (frames, _, view, visit) => {
    for (const frame of frames) {
      const points = view.items.length > 0 ? pointsAt(frame) : Array.from({ length: 64 }, () => 0)
      const data = Uint8ClampedArray.from(points.flatMap((level) => [level, level, level, 255]))
      visit(frame, { data, width: 8, height: 8 } as Picture)
    }
  }
  const watch: WatchFilm = async (_, { start, end }) => {
    const frames = Array.from(
      { length: Math.round((end - start) * FPS) },
      (_, at) => Math.round(start * FPS) + at,
    )
    const points = frames.map(pointsAt)
    return {
      times: Float64Array.from(frames, (frame) => frame / FPS),
      luma: Float32Array.from(points, (levels) => levels.reduce((sum, level) => sum + level, 0) / 64),
      range: Float32Array.from(points, (levels) => Math.max(...levels) - Math.min(...levels)),
      change: Float32Array.from(points, (levels, at) =>
        Math.abs(levels[0]! - (points[at - 1] ?? levels)[0]!),
      ),
    }
  }

  it.each([20, 60, 7200])('of %d s is judged by every frame', async (seconds) => {
    const durationInFrames = seconds * FPS
    const source = { mediaId: 'film', sourceStart: 0, sourceEnd: durationInFrames, sourceFps: FPS }
    const transform = { x: 0, y: 0, width: 320, height: 180, rotation: 0, opacity: 1 }
    const talk = makeLayer('talk', 'video', { durationInFrames, transform, ...source })
    let drawn = 0
    const counted: RenderFrames = (frames, ...rest) => {
      drawn += frames.length
      return renderFrames(frames, ...rest)
    }
    const { findings, unseen } = await reviewRenderedFrames(makeView([talk]), 'other', counted, watch)
    expect(told(findings).sort()).toEqual([
      'fail empty_frames 360–374',
      'fail flash 450–450',
      'warn dead_air 121–300',
      'warn empty_frames 450–451',
    ])
    expect(unseen).toEqual([])
    // 7200 s are 216,000 frames, so this fails if the long film is drawn in full.
    expect(drawn).toBeLessThan(1000)
  })

  it('names what nobody looked at', async () => {
    const graphic = makeLayer('graphic', 'lottie', {
      durationInFrames: 60_000,
      transform: { x: 0, y: 0, width: 320, height: 180, rotation: 0, opacity: 1 },
    })
    const { unseen } = await reviewRenderedFrames(makeView([graphic]), 'other', renderFrames, watch)
    expect(unseen).toEqual([[expect.closeTo(9000, -2), 60_000]])
  })
})

it('finds crossfades that turn muddy, not cuts or fades from a plain picture', () => {
  // Light falls from 220 to 40 between frames 20 and 36; `middle` is the spread on the way,
  // `start` the spread up to frame 20.
  const fade = (middle: number, start = 50) =>
    film(60, (frame) => {
      const share = Math.min(1, Math.max(0, (frame - 20) / 16))
      const ends = frame <= 20 ? start : 50
      return { luma: 220 - 180 * share, spread: share > 0 && share < 1 ? middle : ends }
    })
  // A middle of 20 is under three quarters of 50, or 37.5; one of 80 isn't.
  expect(told(greyCrossfadeFindings(fade(20), FPS))).toEqual(['warn grey_crossfade 20–36'])
  expect(greyCrossfadeFindings(fade(80), FPS)).toEqual([])
  // A start as flat as 2 is no fade between two pictures. From frame 21 on, the lesser end already
  // has a spread of 20, so the middle is no dip.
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
    // Both the first frame of `a` and the frame after its last have a neighbour on either side
    // here; `back` spans the 120 frames and adds none.
    expect(edgeFrames(view, 120, 1)).toEqual([29, 30, 31, 59, 60, 61])
    expect(edgeFrames(view, 120, 1, 2)).toEqual([29, 59])
  })

  it('joins the frames that look like their background', () => {
    const measures = film(60, (frame) => (frame > 19 && frame < 24 ? { luma: 80 } : {}))
    // Light matches the background at 20–23 alone, so those four frames must come out as one
    // finding.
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
