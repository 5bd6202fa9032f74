/*
 * Mends the tracks of a loaded project in two steps: linked audio lanes are added in the main
 * timeline and its compositions, then surplus audio tracks leave the main timeline. A project that
 * needed neither comes back as the same object.
 */
import { addLinkedAudioLanes } from '../core/linked-clips'
import type { Project, StoredTimeline, Track } from '../records'
import type { ProjectMedia } from './ports'
import { changeTimelines } from './stored-timelines'

const NUMBERED_AUDIO_TRACK = /^A(\d+)$/i

/** Gives videos that sound their linked clips, and drops empty audio tracks below the last one in use. */
export function repairStoredTracks(
  project: Project,
  media: readonly ProjectMedia[],
): { project: Project; repaired: boolean } {
  let repaired = false
  const videoHasAudioByMediaId = new Map(media.map(({ id, audioCodec }) => [id, Boolean(audioCodec)]))
  const withSound = changeTimelines(project, ({ tracks, items, keyframes }) => {
    const { changed, ...lists } = addLinkedAudioLanes({ tracks, items, keyframes, videoHasAudioByMediaId })
    repaired ||= changed
    return changed ? lists : {}
  })
  const { timeline } = withSound
  if (!timeline) return { project, repaired }
  const tracks = withoutSurplusAudioTracks(timeline)
  // Compares identity: `withoutSurplusAudioTracks` must return the same array when it drops
  // nothing.
  repaired ||= tracks !== timeline.tracks
  return { project: repaired ? { ...withSound, timeline: { ...timeline, tracks } } : project, repaired }
}

function withoutSurplusAudioTracks({ tracks, items }: Pick<StoredTimeline, 'tracks' | 'items'>): Track[] {
  const used = new Set(items.map((item) => item.trackId))
  const numberOf = (track: Track) =>
    track.kind === 'audio' ? Number(NUMBERED_AUDIO_TRACK.exec(track.name)?.[1] ?? 0) : 0
  // With A1 and A3 in use and A2 and A4 empty this is 3, so A4 goes and A2 stays. It is 0 when no
  // numbered audio track is in use, and then nothing is dropped.
  const last = Math.max(0, ...tracks.filter((track) => used.has(track.id)).map(numberOf))
  const isSurplus = (track: Track) => last > 0 && numberOf(track) > last && !used.has(track.id)
  return tracks.some(isSurplus) ? tracks.filter((track) => !isSurplus(track)) : tracks
}
