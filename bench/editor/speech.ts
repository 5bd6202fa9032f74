/*
 * Makes a talk of one hour for benchmarks: the ffmpeg inputs for its film, and the project, media
 * record and transcript that go with it. makeTalk lays the film on the timeline as one picture and
 * one sound clip. makeInterview takes that result and splits both clips into pieces, while media
 * and transcript stay as they are. Both need the size of the finished film, so it has to be made
 * first.
 */
import { clampAudioEffectParams } from '@quobrix/agent-core/catalogue/audio-effects'
import type { TimelineItem } from '@/document/records'
import type { TranscriptEnvelope, TranscriptWord } from '@/storage/records'
import { FPS, makeTrack } from './documentary'
import { describeFilm, type StoredProject } from './stored-project'

/** A word every 0.4 s but for one second in five, where nobody speaks. */
const TALK = { seconds: 3600, fps: 5 }
/**
 * The tone sounds while t modulo 5 is below 4, so four seconds in each five. The commas are
 * escaped, since ffmpeg would otherwise end the filter there.
 */
export const TALK_SOURCES = [
  ...['-f', 'lavfi', '-i', `color=gray:s=64x36:r=5:d=${TALK.seconds}`],
  ...['-f', 'lavfi', '-i', `aevalsrc=0.3*sin(1400*t)*lt(mod(t\\,5)\\,4):s=16000:d=${TALK.seconds}`],
]

/**
 * These have to agree with the tone above: ten words of 0.4 s fill the 4 s in which it sounds.
 */
const PHRASE_SECONDS = 5
const WORDS_A_PHRASE = 10
const WORD_SECONDS = 0.4
const MEDIUM = 'talk'

/** A film of one person who says "um" in every other phrase, and what was heard of it. */
export function makeTalk(fileSize: number): StoredProject {
  // The place on the timeline counts in FPS, the place in the film in the film's own 5 frames a
  // second: the hour is 18,000 source frames.
  const clip = {
    mediaId: MEDIUM,
    label: 'talk.mp4',
    linkedGroupId: 'talk',
    originId: 'talk',
    from: 0,
    durationInFrames: TALK.seconds * FPS,
    sourceStart: 0,
    sourceEnd: TALK.seconds * TALK.fps,
    sourceDuration: TALK.seconds * TALK.fps,
    sourceFps: TALK.fps,
  }
  const items = [
    { ...clip, id: 'picture', type: 'video', trackId: 'V1' },
    { ...clip, id: 'sound', type: 'audio', trackId: 'A1' },
  ] as TimelineItem[]
  const tracks = [makeTrack('V1', 'video', 0), makeTrack('A1', 'audio', 1)]
  const now = Date.UTC(2026, 0, 1)
  const film = { id: MEDIUM, fileName: 'talk.mp4', fileSize, width: 64, height: 36, fps: TALK.fps }
  const medium = describeFilm({ ...film, duration: TALK.seconds }, now)
  return { project: { timeline: { tracks, items } }, media: [medium], transcripts: [makeTranscript(now)] }
}

const INTERVIEW = { pieces: 501, pauseFrames: 20 }

/** The same talk with a pause taken out at each of 500 cuts, and three effects on its sound. */
export function makeInterview(fileSize: number): StoredProject {
  const talk = makeTalk(fileSize)
  const { tracks, items } = talk.project.timeline!
  const frames = Math.floor((TALK.seconds * FPS) / INTERVIEW.pieces)
  const audioEffects = (['noise-reduction', 'compressor', 'reverb'] as const).map((type) => {
    return { id: type, type, params: clampAudioEffectParams(type, {}) }
  })
  const pieces = Array.from({ length: INTERVIEW.pieces }, (_, at) =>
    items.map((item) => {
      // The source moves on by a full piece and the timeline by 20 frames less, so the pieces
      // touch and the pause is left out. Piece 3 starts 60 frames earlier than its part did in the
      // whole talk.
      const sourceStart = Math.round((at * frames * TALK.fps) / FPS)
      const length = frames - INTERVIEW.pauseFrames
      return {
        ...item,
        id: `${item.id}-${at}`,
        linkedGroupId: `talk-${at}`,
        from: at * length,
        durationInFrames: length,
        sourceStart,
        sourceEnd: sourceStart + Math.round((length * TALK.fps) / FPS),
        ...(item.type === 'audio' && { audioEffects }),
      } as TimelineItem
    }),
  )
  return { ...talk, project: { timeline: { tracks, items: pieces.flat() } } }
}

function makeTranscript(now: number): TranscriptEnvelope {
  const segments = Array.from({ length: TALK.seconds / PHRASE_SECONDS }, (_, phrase) => {
    const words = Array.from({ length: WORDS_A_PHRASE }, (_, at): TranscriptWord => {
      // Word 4 of phrase 2 starts at 10 + 1.6 = 11.6 s and is an "um"; in phrase 3 the same place
      // holds "word4".
      const start = phrase * PHRASE_SECONDS + at * WORD_SECONDS
      const text = at === 4 && phrase % 2 === 0 ? 'um' : `word${at}`
      return { text, start, end: start + WORD_SECONDS }
    })
    const text = words.map((word) => word.text).join(' ')
    return { text, start: words[0]!.start, end: words.at(-1)!.end, words }
  })
  return {
    schemaVersion: 1,
    kind: 'transcript',
    mediaId: MEDIUM,
    createdAt: now,
    updatedAt: now,
    service: 'local-captioning',
    model: 'whisper-base',
    params: {},
    data: {
      language: 'en',
      quantization: 'hybrid',
      modelVariant: 'whisper-base',
      segments,
      text: segments.map(({ text }) => text).join(' '),
    },
  }
}
