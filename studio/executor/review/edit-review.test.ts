/*
 * Runs the review of cuts on small made-up timelines and compares codes, frames and severities.
 * Clips are given in frames at 30 fps and sources in seconds, so an expected frame can be worked
 * out by hand from the two. The review is a generator and is run through at once. Caption sync is
 * tested here as well, called directly because reviewEdits does not include it.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import type { VideoKind } from '@quobrix/agent-core/records'
import { expect, it } from 'vitest'
import type { ItemPatch } from '@/document/core/item-patch'
import type { ShotRecord } from '../records'
import { makeLayer, makeView } from '../review-fixture'
import { checkCaptionSync } from './captions/caption-sync'
import type { EditReviewContext, ReviewSource } from './clip-sources'
import { reviewEdits } from './edit-review'

/**
 * The space before “hello” must be gone from the message, which quotes the trimmed word.
 */
const WORDS = [
  { text: ' hello', start: 0.9, end: 1.3 },
  { text: 'world', start: 2.1, end: 2.6 },
]

/** Frames of the source at 30 fps. */
function clip(from: number, sourceStart: number, frames: number, fields: ItemPatch = {}) {
  return makeLayer(`clip-${from}`, 'audio', {
    trackId: 'A1',
    mediaId: 'talk',
    from,
    durationInFrames: frames,
    sourceFps: 30,
    sourceStart,
    sourceEnd: sourceStart + frames,
    ...fields,
  })
}

function review(context: EditReviewContext) {
  return runAtOnce(reviewEdits(context))
}

/**
 * Words are empty unless given, so neither cut words nor dead air can turn up among the codes.
 */
function codesOf(items: ReturnType<typeof clip>[], source: Partial<ReviewSource>): string[] {
  const found = review({ view: makeView(items), sourceOf: () => ({ words: [], ...source }) })
  return found.map(({ code, frame }) => `${code} ${frame}`)
}

/**
 * Six seconds at an even -12 dB, well above the level at which a cut is said to click.
 */
const loud = { hopSeconds: 0.01, db: new Float32Array(600).fill(-12) }

it('finds cuts inside words, which are no clicks besides', () => {
  // Source frames 33 to 78 are 1.1 s to 2.6 s. The start falls inside “hello”; the end meets the
  // end of “world” and so cuts nothing.
  const view = makeView([clip(0, 33, 45)])
  const findings = review({ view, sourceOf: () => ({ words: WORDS, level: loud }) })
  expect(findings).toEqual([
    expect.objectContaining({
      code: 'cut_mid_word',
      frame: 0,
      itemId: 'clip-0',
      message:
        'the clip starts inside “hello” (source 0.90 s–1.30 s): the word is clipped. Move the in point to source 0.90 s to keep the word or 1.30 s to drop it, or cut in the pause next to it',
    }),
  ])
})

it('hears cuts that click, but none at the ends of the video, under a fade or where the source runs on', () => {
  const first = clip(0, 0, 30, { originId: 'talk' })
  // The source jumps from 1.0 s to 3.0 s at frame 30, so the end of one clip and the start of the
  // other are both reported there. The outer edges are the ends of the video.
  expect(codesOf([first, clip(30, 90, 30)], { level: loud })).toEqual(['audio_pop 30', 'audio_pop 30'])
  // A shared originId and a source that goes on at frame 30 make these two pieces of one take,
  // without a jump.
  expect(codesOf([first, clip(30, 30, 30, { originId: 'talk' })], { level: loud })).toEqual([])
  const faded = [clip(0, 0, 30, { audioFadeOut: 0.02 }), clip(30, 90, 30, { audioFadeIn: 0.02 })]
  expect(codesOf(faded, { level: loud })).toEqual([])
  // The middle clip plays its recording from 0 s to its full 30 frames and has no cut edge. The
  // first stops at 1.0 s of a source of unknown length, and the last starts at 2.0 s, so those two
  // edges click.
  const whole = [clip(0, 0, 30), clip(60, 0, 30, { sourceDuration: 30 }), clip(120, 60, 30)]
  expect(codesOf(whole, { level: loud })).toEqual(['audio_pop 30', 'audio_pop 120'])
})

it('finds frames of another shot, blown-out picture and soft shots', () => {
  const shot = (n: number, start: number, end: number, fields: Partial<ShotRecord> = {}) =>
    ({
      n,
      start,
      end,
      soft: false,
      clipped: { highlights: 0, shadows: 0, audio: null },
      ...fields,
    }) as ShotRecord
  // The film plays 0.97 s to 2.97 s of its source, so one frame of the first shot comes before the
  // cut at 1 s.
  const shots = [
    shot(1, 0, 1, { soft: true }),
    shot(2, 1, 4, { soft: true, clipped: { highlights: 0.2, shadows: 0, audio: null } }),
  ]
  const film = clip(10, 29, 60, { type: 'video', trackId: 'V1', embeddedAudioMuted: true })
  // The blown-out shot comes in after that one stray frame, at 11. The softness concerns the whole
  // clip and stands at its start.
  expect(codesOf([film], { shots })).toEqual(['flash_frame 10', 'clipped_picture 11', 'soft_shot 10'])
  const reversed = { ...film, isReversed: true } as typeof film
  // Played backwards, the stray frame comes last: the clip ends at 70, so it is frame 69. The
  // blown-out shot is now on screen from the start.
  expect(codesOf([reversed], { shots })).toEqual(['flash_frame 69', 'clipped_picture 10', 'soft_shot 10'])
})

it('counts whole frames of another shot, though shots are logged to the millisecond', () => {
  const sharp = { soft: false, clipped: { highlights: 0, shadows: 0, audio: null } }
  const judge = (cutFrame: number, from: number, to: number) => {
    // At 30 fps, frame 36 is 1.2 s exactly, frame 37 is rounded down to 1.233 and frame 38 up to
    // 1.267, so the cuts tried below cover each case.
    const cut = Math.round((cutFrame / 30) * 1000) / 1000
    const blownOut = { ...sharp, clipped: { ...sharp.clipped, highlights: 0.2 } }
    // Where the clip starts or ends on the cut, the shot it does not play is the blown-out one. A
    // rounding error that let that shot in would show as clipped_picture.
    const shots = [
      { ...(from === cutFrame ? blownOut : sharp), start: 0, end: cut },
      { ...(to === cutFrame ? blownOut : sharp), start: cut, end: 9 },
    ] as ShotRecord[]
    const film = clip(0, from, to - from, { type: 'video', trackId: 'V1', embeddedAudioMuted: true })
    return codesOf([film], { shots })
  }
  for (const cut of [36, 37, 38]) {
    expect(judge(cut, cut, cut + 60)).toEqual([])
    expect(judge(cut, 0, cut)).toEqual([])
    // Six frames are long enough to stand as a shot of their own; five are a flash.
    expect(judge(cut, cut - 6, cut + 60)).toEqual([])
    expect(judge(cut, cut - 5, cut + 60)).toEqual(['flash_frame 0'])
  }
})

/** Speech of -12 dB in a room of -60 dB. */
function spoken(words: readonly { start: number; end: number }[], seconds: number) {
  // One value for each hundredth of a second, to match hopSeconds.
  const db = new Float32Array(seconds * 100).fill(-60)
  for (const { start, end } of words) db.fill(-12, Math.round(start * 100), Math.round(end * 100))
  return { words: words.map((word) => ({ text: 'word', ...word })), level: { hopSeconds: 0.01, db } }
}

it('finds the silence that a viewer of this kind of video would not wait through', () => {
  const source = spoken(
    [
      { start: 1, end: 2 },
      { start: 3, end: 4 },
    ],
    5,
  )
  const music = { words: [], level: { ...source.level, db: new Float32Array(500).fill(-30) } }
  // The speech clip starts at 1 s of the timeline, which puts its words at 2–3 s and 4–5 s. Music
  // plays under all of it at -30 dB.
  const view = makeView([clip(0, 0, 180, { mediaId: 'music' }), clip(30, 0, 150)])
  const pauses = (kind?: VideoKind) =>
    review({ view, sourceOf: (id) => (id === 'music' ? music : source), kind })
      .filter(({ code }) => code === 'dead_air')
      .map(({ frame, toFrame, severity }) => [frame, toFrame, severity])
  // For an impatient kind the wait from the start of the speech clip to its first word counts too,
  // frames 30 to 60. The second before that clip has music alone and is not reported.
  expect(pauses('social')).toEqual([
    [30, 60, 'fail'],
    [90, 120, 'fail'],
  ])
  // Recognisers let words end too early.
  source.level.db.fill(-12, 200, 210)
  // The voice now sounds for 0.1 s past the end of the first word. The 0.9 s left are still over
  // the limit of 0.8.
  expect(pauses('social')).toHaveLength(2)
  expect(pauses('explainer')).toEqual([])
  // With the pauses as loud as the words, a gap in the transcript is no silence.
  source.level.db.fill(-20)
  expect(pauses('promo')).toEqual([])
})

it('holds captions against the voice, but not those of a subtitle file', () => {
  // A word starts every 0.7 s and lasts 0.3 s or 0.5 s in turn. The last one ends at 11.0 s,
  // inside the 12 s of sound.
  const words = Array.from({ length: 16 }, (_, at) => ({
    start: at * 0.7,
    end: at * 0.7 + [0.3, 0.5][at % 2]!,
  }))
  const source = spoken(words, 12)
  // Shifts each caption word by the same time against the voice; a negative value makes the
  // captions early.
  const findings = (lateness: number, type = 'transcript') => {
    const cue = { id: 'c', text: '', startSeconds: 0, endSeconds: 12 }
    const cues = [
      {
        ...cue,
        words: words.map(({ start, end }, at) => ({
          id: `w${at}`,
          text: 'word',
          startSeconds: start + lateness,
          endSeconds: end + lateness,
        })),
      },
    ]
    const captions = { trackId: 'V1', durationInFrames: 360, source: { type, clipId: 'clip-0' }, cues }
    const view = makeView([clip(0, 0, 360), makeLayer('captions', 'subtitle', captions as ItemPatch)])
    return runAtOnce(checkCaptionSync({ view, sourceOf: () => source })).map(({ message }) => message)
  }
  expect(findings(0.3)).toEqual([expect.stringContaining('the captions run 0.30 s late against the voice')])
  expect(findings(-0.24)).toEqual([expect.stringContaining('0.24 s early')])
  expect(findings(0.1)).toEqual([])
  expect(findings(0.3, 'subtitle-import')).toEqual([])
})
