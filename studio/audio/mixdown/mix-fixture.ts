/*
 * Builds the timelines that the mixdown tests play. soundClip gives a clip a track id of its own,
 * compositionOf gathers clips into tracks by that id, and cutUp splits one clip into successive
 * pieces. The builders spread `fields` last, so a test can override what they derive.
 */
import { splitClip } from '@/document/core/clip-pieces'
import { makeTrack } from '@/document/core/timeline-fixture'
import type { AudioItem, Composition, TimelineItem, Track } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { soundFileUrl } from '../signals-fixture'

export const FIXTURE_FPS = 30

/** For tests: a clip on a track of its own name, with a file that holds its sound. */
export function soundClip(
  id: string,
  sound: Float32Array | Float32Array[],
  fields: Partial<AudioItem> & { sampleRate?: number } = {},
): AudioItem {
  const { sampleRate = 48_000, ...rest } = fields
  const channels = Array.isArray(sound) ? sound : [sound]
  // The length comes from the first channel: 48,000 samples at 48 kHz give 30 frames. A single
  // sample rounds to 0 frames, so such a clip needs its own `durationInFrames`.
  return {
    id,
    type: 'audio',
    trackId: `track-${id}`,
    from: 0,
    durationInFrames: Math.round((channels[0]!.length / sampleRate) * FIXTURE_FPS),
    label: id,
    mediaId: `media-${id}`,
    src: soundFileUrl(channels, sampleRate),
    sourceStart: 0,
    sourceFps: FIXTURE_FPS,
    ...rest,
  }
}

export function soundTrack(id: string, fields: Partial<Track> = {}): Track {
  return makeTrack(id, 0, { kind: 'audio', ...fields })
}

/** As long as its last clip, unless `fields` tell otherwise. */
export function compositionOf(
  items: TimelineItem[],
  fields: Partial<ExportComposition> = {},
): ExportComposition {
  const trackIds = [...new Set(items.map((item) => item.trackId))]
  return {
    fps: FIXTURE_FPS,
    width: 320,
    height: 180,
    durationInFrames: Math.max(...items.map((item) => item.from + item.durationInFrames)),
    tracks: trackIds.map((id) => soundTrack(id, { items: items.filter((item) => item.trackId === id) })),
    transitions: [],
    keyframes: [],
    compositionById: new Map<string, Composition>(),
    ...fields,
  }
}

/** The clip in 50 pieces of uneven lengths. */
export function cutUp(clip: TimelineItem, fps: number): TimelineItem[] {
  const pieces: TimelineItem[] = []
  let rest = clip
  for (let cut = 1; cut < 50; cut++) {
    // The pieces last 4, 5, 6, 7 and 3 frames in turn. The 49 cuts use up 247 frames, so the clip
    // must be longer for a last piece to remain.
    const parts = splitClip(rest, rest.from + 3 + (cut % 5), fps)!
    pieces.push(parts.left)
    rest = parts.right
  }
  return [...pieces, rest]
}
