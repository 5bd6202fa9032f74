import { firstOf } from '@/base/known-entries'
import { lengthInFrames } from '@/base/seconds-to-frames'
import type { CaptionItem, CaptionWord, GraphicItem, Marker, MarkerTrigger } from '../records'

/** How long a zoom takes to arrive and to leave. */
const ZOOM_EDGE_SECONDS = 0.25
const DEFAULT_TRIGGER_SECONDS = 0.5
const DEFAULT_ZOOM = 1.2

/** The triggers of one kind on a layer or on another piece of it, with their markers. */
export function markerTriggersFor(
  markers: readonly Marker[],
  itemId: string,
  kind: MarkerTrigger['kind'],
  originId = itemId,
): { marker: Marker; trigger: MarkerTrigger }[] {
  return markers.flatMap((marker) =>
    (marker.triggers ?? [])
      .filter(
        (trigger) =>
          trigger.kind === kind &&
          (trigger.itemId === itemId || (trigger.originId ?? trigger.itemId) === originId),
      )
      .map((trigger) => ({ marker, trigger })),
  )
}

/** The marker's length, else the trigger's, else half a second. */
export function triggerDurationFrames(marker: Marker, trigger: MarkerTrigger, fps: number): number {
  return marker.durationInFrames ?? trigger.durationInFrames ?? lengthInFrames(DEFAULT_TRIGGER_SECONDS, fps)
}

/** The factor by which markers enlarge a layer at a timeline frame; 1 without a zoom. */
export function markerZoomAt(
  markers: readonly Marker[],
  itemId: string,
  timelineFrame: number,
  fps: number,
  originId?: string,
): number {
  return markerTriggersFor(markers, itemId, 'zoom', originId).reduce((zoom, { marker, trigger }) => {
    const duration = triggerDurationFrames(marker, trigger, fps)
    const elapsed = timelineFrame - marker.frame
    if (elapsed < 0 || elapsed >= duration) return zoom
    const edge = Math.min(duration / 2, ZOOM_EDGE_SECONDS * fps)
    const reached = Math.min(1, Math.min(elapsed, duration - elapsed) / edge)
    const eased = reached * reached * (3 - 2 * reached)
    return zoom * (1 + ((trigger.scale ?? DEFAULT_ZOOM) - 1) * eased)
  }, 1)
}

/**
 * The scene frame of a graphic whose beats hang on markers: it runs at its pace from each beat and waits before the
 * next one. `plainSceneFrame` is what it shows without beats.
 */
export function beatSceneFrame(
  graphic: GraphicItem,
  frame: number,
  fps: number,
  markers: readonly Marker[],
  plainSceneFrame: number,
  mapSceneFrame: (sceneFrame: number) => number = (sceneFrame) => sceneFrame,
): number {
  if (graphic.isReversed) return plainSceneFrame
  const beats = markerTriggersFor(markers, graphic.id, 'beat', graphic.originId)
    .flatMap(({ marker, trigger }) =>
      trigger.sceneFrame === undefined
        ? []
        : [{ at: marker.frame, scene: mapSceneFrame(trigger.sceneFrame) }],
    )
    .sort((a, b) => a.at - b.at || a.scene - b.scene)
  if (beats.length === 0) return plainSceneFrame

  const pace = ((graphic.speed ?? 1) * graphic.scene.fps) / fps
  const step = Math.min(1, pace)
  const last = graphic.scene.durationFrames - step
  const holdBefore = (value: number, beat: number) => (value < beat ? value : Math.max(0, beat - step))
  const current = beats.findLast((beat) => beat.at <= frame)
  if (!current) return Math.min(last, holdBefore(plainSceneFrame, firstOf(beats).scene))
  const later = beats.map((beat) => beat.scene).filter((scene) => scene > current.scene)
  const running = current.scene + (frame - current.at) * pace
  return Math.min(last, Math.max(0, holdBefore(running, Math.min(...later, Number.POSITIVE_INFINITY))))
}

/** Caption words with the tier that markers give them; the same list when none changes. */
export function applyMarkerEmphasis<
  Word extends Pick<CaptionWord, 'startSeconds' | 'endSeconds' | 'emphasis'>,
>(
  words: readonly Word[],
  captionItem: Pick<CaptionItem, 'id' | 'from' | 'originId'>,
  markers: readonly Marker[],
  fps: number,
): readonly Word[] {
  const windows = markerTriggersFor(markers, captionItem.id, 'emphasis', captionItem.originId).map(
    ({ marker, trigger }) => {
      const start = (marker.frame - captionItem.from) / fps
      const end = start + triggerDurationFrames(marker, trigger, fps) / fps
      return { start, end, tier: trigger.emphasis ?? 'primary' }
    },
  )
  if (windows.length === 0) return words
  const emphasised = words.map((word) => {
    const hit = windows.find(({ start, end }) => word.startSeconds < end && start < word.endSeconds)
    return !hit || word.emphasis === hit.tier ? word : { ...word, emphasis: hit.tier }
  })
  return emphasised.every((word, at) => word === words[at]) ? words : emphasised
}
