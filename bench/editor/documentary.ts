/*
 * Builds a large film from constants and indexes, with nothing random, so that runs can be
 * compared. `makeDocumentary` makes the media first, lays pairs of picture and sound clips over
 * them, and adds one transcript as long as the film. Ids hold the parts together: clips name their
 * track and medium, and both halves of a pair share a group id, so an id pattern has to change in
 * each place that spells it.
 */
import type { CaptionCue, TimelineItem, Track } from '@/document/records'
import type { MediaMetadata } from '@/storage/records'
import { describeFilm, type StoredProject } from './stored-project'

/** That of a new project. */
export const FPS = 30
/** Each medium is a copy of one short film. */
export const FILM = { seconds: 10, width: 320, height: 180 }
/**
 * Arguments for ffmpeg with two generated inputs, a test picture and a 440 Hz tone, both as long
 * as `FILM` says.
 */
export const FILM_SOURCES = [
  ...['-f', 'lavfi', '-i', `testsrc2=s=${FILM.width}x${FILM.height}:r=${FPS}:d=${FILM.seconds}`],
  ...['-f', 'lavfi', '-i', `sine=f=440:d=${FILM.seconds}`],
]

const HOURS = 2
const CLIPS = 5000
const MEDIA = 1500
const WORDS = 10_000
const WORDS_A_LINE = 6
const PICTURE_TRACKS = 10
const SOUND_TRACKS = 10

/** Two hours: pictures with their sounds on twenty tracks, and one long transcript above them. */
export function makeDocumentary(fileSize: number): StoredProject {
  const frames = HOURS * 3600 * FPS
  const media = Array.from({ length: MEDIA }, (_, at) => makeMedium(at, fileSize))
  const pairs = CLIPS / 2
  // The slot of one pair: 216,000 frames on ten tracks, divided among 2500 pairs, make 864 frames.
  const length = Math.floor((frames * PICTURE_TRACKS) / pairs)
  const clips = Array.from({ length: pairs }, (_, at): TimelineItem[] => {
    // Pairs go round the tracks, and the media start over after 1500. Pair 1503 gets lane 3,
    // medium 3 and slot 150, which starts at frame 129,600.
    const lane = at % PICTURE_TRACKS
    const { id: mediaId, fileName: label } = media[at % MEDIA]!
    // A clip may neither outlast its medium of 300 frames nor touch the last five frames of its
    // slot. Here 300 is the smaller, which leaves 564 frames free behind each clip.
    const clip = {
      mediaId,
      label,
      linkedGroupId: `pair-${at}`,
      from: Math.floor(at / PICTURE_TRACKS) * length,
      durationInFrames: Math.min(length - 5, FILM.seconds * FPS),
      sourceStart: 0,
      sourceEnd: Math.min(length - 5, FILM.seconds * FPS),
      sourceDuration: FILM.seconds * FPS,
      sourceFps: FPS,
    }
    return [
      { ...clip, id: `picture-${at}`, type: 'video', trackId: `V${lane + 1}` } as TimelineItem,
      { ...clip, id: `sound-${at}`, type: 'audio', trackId: `A${lane + 1}` } as TimelineItem,
    ]
  }).flat()
  const tracks = [
    makeTrack('captions', 'video', 0),
    ...Array.from({ length: PICTURE_TRACKS }, (_, at) => makeTrack(`V${at + 1}`, 'video', at + 1)),
    ...Array.from({ length: SOUND_TRACKS }, (_, at) => makeTrack(`A${at + 1}`, 'audio', at + 20)),
  ]
  const captions = {
    id: 'captions',
    type: 'subtitle',
    trackId: 'captions',
    from: 0,
    durationInFrames: frames,
    label: 'Interview',
    source: { type: 'subtitle-import' },
    cues: makeCues(HOURS * 3600),
  } as TimelineItem
  return { project: { timeline: { tracks, items: [captions, ...clips] } }, media }
}

function makeMedium(at: number, fileSize: number): MediaMetadata {
  const { seconds: duration, width, height } = FILM
  const film = { id: `medium-${at}`, fileName: `shot ${at}.mp4`, fileSize, width, height, fps: FPS, duration }
  // Each medium gets a time one millisecond after the one before, so no two are equal.
  return describeFilm(film, Date.UTC(2026, 0, 1) + at)
}

export function makeTrack(id: string, kind: Track['kind'], order: number): Track {
  const state = { locked: false, syncLock: true, visible: true, muted: false, solo: false }
  return { id, name: id, kind, order, height: 48, volume: 0, items: [], ...state }
}

function makeCues(seconds: number): CaptionCue[] {
  const wordSeconds = seconds / WORDS
  return Array.from({ length: Math.ceil(WORDS / WORDS_A_LINE) }, (_, line) => {
    const words = Array.from({ length: WORDS_A_LINE }, (_, at) => {
      const startSeconds = (line * WORDS_A_LINE + at) * wordSeconds
      return { id: `w${line}-${at}`, text: `word${at}`, startSeconds, endSeconds: startSeconds + wordSeconds }
    })
    const { startSeconds } = words[0]!
    const { endSeconds } = words.at(-1)!
    return {
      id: `line-${line}`,
      text: words.map(({ text }) => text).join(' '),
      startSeconds,
      endSeconds,
      words,
    }
  })
}
