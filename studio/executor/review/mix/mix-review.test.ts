import { describe, expect, it } from 'vitest'
import { findClicks, findDropOuts } from '@/audio/analysis/sound-faults'
import { LoudnessMeter, MOMENTARY_BLOCKS } from '@/audio/loudness/loudness-meter'
import { hitOf } from '@/audio/signals-fixture'
import type { ItemPatch } from '@/document/core/item-patch'
import type { TimelineItem } from '@/document/records'
import { makeLayer, makeView } from '../../review-fixture'
import { reviewMix } from '../mix'
import { mixLoudnessFindings, mixSummary } from './mix-findings'
import type { MixedSounds } from './placed-effects'

const RATE = 48_000
const SOCIAL = { name: 'social', integratedLufs: -14, truePeakDbtp: -1 }

/** A sine between two moments, in seconds. */
function tone(seconds: number, from: number, to: number, level = 0.3): Float32Array<ArrayBuffer> {
  // The sine runs at 440 Hz; outside the two moments the samples are zero, and the end moment
  // itself is already silent.
  return Float32Array.from({ length: seconds * RATE }, (_, at) =>
    at >= from * RATE && at < to * RATE ? level * Math.sin((at / RATE) * 2 * Math.PI * 440) : 0,
  )
}

/**
 * No effect can be measured, no recording read and no music metered until a test overrides the
 * function for it.
 */
const SOUNDS: Omit<MixedSounds, 'items' | 'tracks'> = {
  fps: 30,
  fromFrame: 0,
  toFrame: 90,
  roleOf: ({ soundRole }) => soundRole,
  landings: { all: [], alignedFrame: () => undefined },
  measureHit: async () => null,
  played: async () => null,
  meterMusic: async () => [],
}

function sound(id: string, fields: ItemPatch): TimelineItem {
  // The id doubles as media id, and the source runs at the timeline's 30 fps, so frames of both
  // match one to one.
  return makeLayer(id, 'audio', { trackId: 'A1', mediaId: id, sourceStart: 0, sourceFps: 30, ...fields })
}

describe('loudness', () => {
  // Lies on the target in every respect, so each row below shows the effect of the fields it
  // changes.
  const measured = {
    durationSeconds: 20,
    integratedLufs: -14,
    loudnessRangeLu: 4,
    truePeakDbtp: -1,
    target: SOCIAL,
  }

  // Only codes are compared here; how severe a finding is depends on the target and is checked
  // further down.
  it.each<[Partial<Parameters<typeof mixLoudnessFindings>[0]>, string[]]>([
    [{}, []],
    [{ integratedLufs: -14.9 }, []],
    [{ integratedLufs: -15.2 }, ['loudness_off_target']],
    [{ truePeakDbtp: -0.96 }, []],
    [{ truePeakDbtp: -0.94 }, ['true_peak_over']],
    [{ masterGainDb: 24, premasterLufs: -45 }, ['master_gain_capped']],
    [{ loudnessRangeLu: 9 }, ['lra_high']],
    [{ loudnessRangeLu: 9, durationSeconds: 30 }, []],
    [{ integratedLufs: null, truePeakDbtp: null, loudnessRangeLu: null }, ['no_audio']],
  ])('judges %j', (fields, codes) => {
    expect(mixLoudnessFindings({ ...measured, ...fields }).map(({ code }) => code)).toEqual(codes)
  })

  it('tells how far off a mix is, and how an export brings it there', () => {
    const [finding] = mixLoudnessFindings({ ...measured, integratedLufs: -15.2, target: null })
    expect(finding!.message).toBe(
      'The mix measures -15.2 LUFS, 1.2 LU under the social target of -14 LUFS. Export with a loudness target (social −14, web −16) to master it.',
    )
    // The same shortfall with a target set is a mere warning in other words, since the sound is
    // then taken as already mastered.
    const [mastered] = mixLoudnessFindings({ ...measured, integratedLufs: -15.2 })
    expect(mastered).toMatchObject({
      severity: 'warn',
      message: expect.stringMatching(/^The sound reaches -15.2/),
    })
  })
})

it('hears clicks, those close together as one', () => {
  const samples = tone(1, 0, 1)
  // The first two jumps are 3 ms apart and count as one click; the last lies in the skipped
  // stretch from 0.69 to 0.71 s. That leaves 0.20 and 0.50.
  for (const [seconds, jump] of [
    [0.2, 0.6],
    [0.203, 0.5],
    [0.5, 0.6],
    [0.7, 0.6],
  ] as const) {
    // Raising a single sample breaks the smooth curve, which is what a click is.
    samples[Math.round(seconds * RATE)]! += jump
  }
  const clicks = findClicks([samples], RATE, { skip: [[0.69, 0.71]] })
  expect(clicks.map(({ seconds }) => seconds.toFixed(2))).toEqual(['0.20', '0.50'])
  // A loud but smooth sine must not pass for clicks.
  expect(findClicks([tone(1, 0, 1, 0.9)], RATE)).toEqual([])
})

it('hears music drop out', () => {
  const samples = tone(6, 0, 6)
  // Silence from second 3 to 4, with music on both sides.
  samples.fill(0, 3 * RATE, 4 * RATE)
  const meter = new LoudnessMeter(RATE, 1)
  meter.push([samples])
  const { dropOuts } = findDropOuts(meter.windowLoudness(MOMENTARY_BLOCKS), [[0, 6]])
  expect(dropOuts).toHaveLength(1)
  // With 0 digits the match allows half a second either way, as the measuring windows blur the
  // edge of the gap.
  expect(dropOuts[0]!.startSeconds).toBeCloseTo(2.9, 0)
  // Neither a span that ends before the gap nor one that ends inside it gives a drop-out: the
  // music has to come back within the span.
  expect(findDropOuts(meter.windowLoudness(MOMENTARY_BLOCKS), [[0, 2.5]]).dropOuts).toEqual([])
  expect(findDropOuts(meter.windowLoudness(MOMENTARY_BLOCKS), [[0, 3.8]]).dropOuts).toEqual([])
})

it('follows the music alone, over a short gap between two pieces as well', async () => {
  const voice = sound('voice', { durationInFrames: 150, soundRole: 'voice' })
  // Places a second piece of music at the given frame, after a first that ends at frame 150, and
  // returns the frames of the drop-outs found.
  const review = async (from: number, fields: ItemPatch = {}) => {
    const bed = sound('bed', { durationInFrames: 150, soundRole: 'bed', ...fields })
    const more = sound('more', { from, durationInFrames: 150, soundRole: 'bed' })
    const items = [voice, bed, more]
    const { findings } = await reviewMix({
      ...SOUNDS,
      items,
      tracks: makeView(items).tracks,
      toFrame: from + 150,
      target: null,
      mix: { samples: [tone(from / 30 + 5, 0, 2)], sampleRate: RATE },
      // The voice must not reach the meter, or it would hide gaps in the music. The mix above goes
      // silent after 2 s, yet that alone gives no drop-out, since the music is followed on its
      // own.
      async meterMusic(music) {
        expect(music).toEqual([bed, more])
        const meter = new LoudnessMeter(RATE, 1)
        const seconds = from / 30
        const samples = tone(seconds + 5, 0, seconds + 5, 0.03)
        // Silences the stretch between the pieces; when the second starts at frame 150, the
        // stretch is empty and nothing is cleared.
        meter.push([samples.fill(0, 5 * RATE, seconds * RATE)])
        return meter.windowLoudness(MOMENTARY_BLOCKS)
      },
    })
    return findings.filter(({ code }) => code === 'dropout').map(({ frame }) => frame)
  }
  expect(await review(150)).toEqual([])
  // A gap of 60 frames, or 2 s, is reported where the first piece ends. A fade-out makes the same
  // gap pass, and so does a longer one of 5 s.
  expect(await review(210)).toEqual([150])
  expect(await review(210, { audioFadeOut: 1 })).toEqual([])
  expect(await review(300)).toEqual([])
})

describe('effects', () => {
  /** A hit 0.5 s into its clip, which lands on frame 45 with the layer. */
  async function review(from: number, landing: number, fields: ItemPatch = {}) {
    const hit = sound('hit', { from, durationInFrames: 30, soundRole: 'impact', ...fields })
    const { tracks } = makeView([hit])
    return reviewMix({
      ...SOUNDS,
      items: [hit],
      tracks,
      target: SOCIAL,
      mix: {
        samples: [tone(3, 1.5, 2), tone(3, 1.5, 2)],
        sampleRate: RATE,
        master: { inputLufs: -20, gainDb: 6 },
      },
      landings: { all: [{ itemId: 'title', frame: landing }], alignedFrame: () => landing },
      // The attack sits 0.5 s into the clip, so a clip placed at frame 30 hits at 1.5 s, which is
      // frame 45.
      measureHit: async (_, stretch) => hitOf(tone(1, 0.5, 1), stretch),
    })
  }

  // One frame off is within tolerance; frame 48 is three frames, or 100 ms, away and is not.
  it.each([
    [45, []],
    [44, []],
    [48, ['sfx_off_landing']],
    [200, ['sfx_off_landing']],
  ])('are held against what lands on frame %d', async (frame, codes) => {
    const { findings } = await review(30, frame)
    // The short test tone may raise findings about the whole mix, so only those on effects are
    // compared.
    expect(findings.map(({ code }) => code).filter((code) => code.startsWith('sfx'))).toEqual(codes)
  })

  it('are told from the layer that they were placed with', async () => {
    // The effect was placed when the layer landed on frame 45, and the layer now lands on 200,
    // which is 6.67 s. The finding still points at frame 45, where the hit is heard.
    const alignedTo = { itemId: 'title', event: 'land', offsetFrames: 0, frame: 45 } as const
    const { findings, report } = await review(30, 200, { alignedTo })
    const late = findings.find(({ code }) => code === 'sfx_off_landing')
    expect(late).toMatchObject({ itemId: 'hit', frame: 45 })
    expect(late!.message).toMatch(
      /^"hit" hits \d+ ms before “title”, the layer it is aligned to, lands at 6.67 s/,
    )
    expect(mixSummary(report!, findings)).toMatch(
      /^Mix .* \(master \+6.0 dB\); 0 drop-outs, 0 clicks; \d failing check/,
    )
  })

  // The hit lands on time here, so the clip's volume alone moves it out of its role's range.
  it.each([
    [12, 'sfx_too_loud'],
    [-30, 'sfx_too_quiet'],
  ])('are held to their place in the mix at %d dB', async (volume, code) => {
    const { findings } = await review(30, 45, { volume })
    expect(findings.map((finding) => finding.code)).toContain(code)
  })
})

it('leaves clicks to the recording that holds them', async () => {
  const recording = tone(3, 0, 3)
  // This jump at 1 s is in the recording and so in the mix as well; the one at 2 s below is added
  // to the mix alone.
  recording[RATE]! += 0.6
  const mixed = recording.slice()
  mixed[2 * RATE]! += 0.6
  const talk = sound('talk', { durationInFrames: 90, soundRole: 'voice' })
  const { report, findings } = await reviewMix({
    ...SOUNDS,
    items: [talk],
    tracks: makeView([talk]).tracks,
    target: null,
    mix: { samples: [mixed], sampleRate: RATE },
    // Serves just the stretch asked for, so click times come back relative to its start and have
    // to be shifted to match the mix.
    played: async (_, start, length) => ({
      rate: RATE,
      samples: recording.subarray(Math.round(start * RATE), Math.round((start + length) * RATE)),
    }),
  })
  expect(report).toMatchObject({ discontinuityCount: 1, sourceDiscontinuityCount: 1 })
  // Frame 60 is 2 s at 30 fps, the mix's own click; the recording's click at frame 30 is counted
  // but not reported as a finding.
  expect(findings.find(({ code }) => code === 'discontinuity')).toMatchObject({ frame: 60 })
})
