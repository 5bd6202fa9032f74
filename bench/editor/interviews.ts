/*
 * Builds a dense film from a single medium, repeating one pattern of overlapping clips for each
 * interview. `startOf` sets the place of each interview, and the other clips of the pattern are
 * offsets from it. Layers that span the whole film are added last, since they need its end.
 */
import type { TimelineItem } from '@/document/records'
import { FILM, FPS, makeTrack } from './documentary'
import { describeFilm, type StoredProject } from './stored-project'

/** Frames of each interview, by which its sound comes before the picture, and without a shot before every fifth. */
const SHOT = 60
const LEAD = 8
const GAP = 20

/** A film of interviews: on twelve tracks five clips for each, with all that lies over and under them. */
export function makeInterviews(fileSize: number, count: number): StoredProject {
  const file = { id: 'talk', fileName: 'talk.mp4', fileSize, fps: FPS, duration: FILM.seconds }
  const medium = describeFilm({ ...file, width: FILM.width, height: FILM.height }, Date.UTC(2026, 0, 1))
  const items: TimelineItem[] = []
  const add = (id: string, trackId: string, from: number, end: number, fields: object) =>
    items.push({ id, trackId, from, durationInFrames: end - from, label: id, ...fields } as TimelineItem)
  const plays = (type: string, start: number, length: number, fields: object = {}) => ({
    ...{ type, mediaId: medium.id, sourceStart: start, sourceEnd: start + length, sourceFps: FPS },
    ...{ sourceDuration: FILM.seconds * FPS, ...fields },
  })
  const transform = { x: 0, y: 60, width: 200, height: 40, rotation: 0, opacity: 1 }
  // A gap follows each group of five: interview 4 starts at 240 and ends at 300, interview 5
  // starts at 320.
  const startOf = (at: number) => at * SHOT + Math.floor(at / 5) * GAP
  for (let at = 0; at < count; at++) {
    const from = startOf(at)
    const [hasGapBefore, hasGapBehind] = [at % 5 === 0, at % 5 === 4]
    // Sound cuts come 8 frames before picture cuts, except next to a gap, where both meet.
    // Interview 0 sounds from 0 to 52, interview 1 from 52 to 112, interview 4 from 232 to 300.
    const sound = [from - (hasGapBefore ? 0 : LEAD), from + SHOT - (hasGapBehind ? 0 : LEAD)] as const
    const link = { linkedGroupId: `pair-${at}`, originId: `talk-${at}` }
    add(`shot-${at}`, 'V1', from, from + SHOT, plays('video', 20, SHOT, link))
    // The source start moves with the early cut and keeps sound and picture in step: sound that
    // begins 8 frames early starts at source frame 12, the picture at 20.
    add(`sound-${at}`, 'A1', ...sound, plays('audio', 20 + sound[0] - from, sound[1] - sound[0], link))
    add(`name-${at}`, 'V3', from + 5, from + 45, { type: 'text', text: `Person ${at}`, transform })
    if (at % 2 === 0)
      add(`sign-${at}`, 'V4', from + 10, from + 30, { type: 'shape', shapeType: 'rectangle', transform })
    else
      add(`insert-${at}`, 'V2', from + 20, from + 40, plays('video', 100, 20, { embeddedAudioMuted: true }))
    add(`step-${at}`, `A${3 + (at % 2)}`, from + 15, from + 35, plays('audio', 0, 20))
  }
  const end = startOf(count)
  add('logo', 'V5', 0, end, {
    type: 'shape',
    shapeType: 'ellipse',
    transform: { ...transform, x: 100, y: -60 },
  })
  add('grade', 'V6', 0, end, { type: 'adjustment', effects: [] })
  const scene = FILM.seconds * FPS
  // The medium lasts 300 frames, so the ambience is laid in pieces of that length and the last is
  // cut to fit. Seven interviews end at 440, which gives pieces of 300 and 140.
  for (let from = 0; from < end; from += scene) {
    add(
      `ambience-${from}`,
      'A2',
      from,
      Math.min(end, from + scene),
      plays('audio', 0, Math.min(scene, end - from)),
    )
  }
  const tracks = ['V6', 'V5', 'V4', 'V3', 'V2', 'V1', 'A1', 'A2', 'A3', 'A4', 'A5', 'A6'].map((id, order) =>
    makeTrack(id, id.startsWith('V') ? 'video' : 'audio', order),
  )
  return { project: { timeline: { tracks, items } }, media: [medium] }
}
