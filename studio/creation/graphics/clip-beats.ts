/*
 * Works out at which frame of its clip each beat of a graphic scene plays. A beat's time in the
 * scene is shifted by the source window, then scaled by the clip's speed and the two frame rates.
 * A beat on a marker skips all this and takes the marker's place on the timeline.
 */
import { MarkersStore } from '@/document/core/markers-store'
import { clipSourceTiming, sourceFramesToTimelineFrames } from '@/document/core/source-window'
import type { GraphicItem } from '@/document/records'
import { lookupSceneBeats, markerBeatTriggers } from './scene-beats'
import type { SceneBeat } from './scene-content'

/** A beat of a scene as its clip plays it. */
export interface ClipBeat {
  id: string
  title: string
  clipFrame: number
  /** A marker decides when it plays. */
  onMarker?: true
}

export function clipBeats(clip: GraphicItem, declared: readonly SceneBeat[], fps: number): ClipBeat[] {
  const { scene, retime } = clip
  const { sourceStart, sourceEnd = scene.durationFrames, speed } = clipSourceTiming(clip)
  const triggers = markerBeatTriggers(MarkersStore.getState().markers, clip)
  const titles = new Map(declared.map(({ id, title }) => [id, title]))
  return lookupSceneBeats(scene, declared, { ...(retime && { retime }), triggers }).map(
    ({ id, at, marker }) => {
      // For a window of 30 to 120, a beat at 50 comes after 20 source frames, or after 70 when
      // reversed.
      const played = clip.isReversed ? sourceEnd - at : at - sourceStart
      return {
        id,
        title: titles.get(id) ?? id,
        clipFrame:
          marker === undefined
            ? Math.round(sourceFramesToTimelineFrames(played, speed, scene.fps, fps))
            : marker - clip.from,
        ...(marker !== undefined && { onMarker: true as const }),
      }
    },
  )
}
