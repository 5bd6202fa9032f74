/*
 * Starts the work that reads a clip's footage: motion tracking, steadying, reframing, zooming on
 * clicks and splitting at scene changes. Each action hands workOnClip a title, a find that does
 * the slow part, and an apply that writes the result into the document. The vision and scene code
 * is imported inside find, so it loads only when it is first needed. Values that must belong to
 * the moment of the call, such as the playhead, are read before the first await, while apply reads
 * the stores again because the person may have edited meanwhile.
 */
import { storeMotionTrack } from '@/animation/follow/track-follow'
import { itemPictureTimeAt } from '@/animation/values/source-time'
import { firstPlace } from '@/base/binary-search'
import type { Point, Rect } from '@/base/geometry'
import { firstOf, lookUp } from '@/base/known-entries'
import { notices } from '@/base/notices'
import { newReason, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import { HistoryStore } from '@/document/core/history'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { clipSourceSeconds } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { MotionTrack, TimelineItem } from '@/document/records'
import { splitItemMulti } from '@/editing/clips/split'
import { hasTimeRemapKeys } from '@/editing/clips/time-lanes'
import type { ReframeClipRequest, ReframedClip } from '@/executor/core/ports'
import { keyCursorZoom, keyReframing } from '@/executor/tracking/framing-commands'
import { measureCameraPath, steadyPatch, USUAL_STEADINESS } from '@/executor/tracking/steady-clip'
import { openCanvas } from '@/executor/tracking/timeline-shape'
import type { SceneMethod } from '@/local-ai/scenes/scene-cuts'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { commitPatch } from '../inspector/property-edits'
import { workOnClip } from './clip-work'

/** Ids of clips. */
const lookingForScenes = new Set<string>()

/** Tracks what was drawn on the picture at the playhead, or the clip's cut-out, through the whole clip. */
export function trackOnClip(
  clipId: string,
  kind: MotionTrack['kind'],
  /** From the middle of the canvas. */
  region?: Point | Rect,
): Promise<void> {
  // Read before the vision code loads, so that moving the playhead meanwhile does not change which
  // frame the region was drawn on.
  const { fps } = useTimelineStore.getState()
  const { currentFrame } = PlaybackStore.getState()
  const label = newTrackLabel(kind, ItemsStore.getState().itemById.get(clipId)?.motionTracks)
  return workOnClip(clipId, {
    title: translate('tracking.task', { name: label }),
    async find(clip, options) {
      const { regionToTrackTarget, trackMotion } = await import('@/local-ai/vision/tracks')
      const lastFrame = clip.from + clip.durationInFrames - 1
      // The playhead may be outside the clip. For a clip from frame 100 that lasts 50 frames, a
      // playhead at 200 gives 149 and one at 20 gives 100.
      const regionFrame = Math.min(lastFrame, Math.max(clip.from, currentFrame))
      // The region and its frame go together: without a region neither is passed.
      return trackMotion({
        clip,
        kind,
        fps,
        label,
        ...options,
        ...(region && { region: regionToTrackTarget(clip, kind, region, regionFrame), regionFrame }),
      })
    },
    apply(track) {
      storeMotionTrack(clipId, track)
      notices.success(translate('tracking.done', { name: label }), {
        description: translate('tracking.doneHint'),
      })
    },
  })
}

/** Measures how the camera moved, and takes the shaking out. */
export function stabilizeClip(clipId: string): Promise<void> {
  const name = ItemsStore.getState().itemById.get(clipId)?.label
  return workOnClip(clipId, {
    title: translate('tracking.steady.task', { name }),
    async find(clip, { signal, onProgress }) {
      // A clip whose camera was solved into a camera item is refused, unless it already has a
      // stabilization; then it can be measured again.
      if (clip.cameraSolve?.cameraItemId && !clip.stabilization) {
        throw new TextError(newReason('errors.steadySolved'))
      }
      // The measuring counts in percent, the task in shares: 40 becomes 0.4.
      return measureCameraPath(clip, { signal, onPercent: (percent) => onProgress(percent / 100) })
    },
    // Settings the clip already has are kept, and the new path is laid over them. A clip without
    // any starts from the usual ones.
    apply: (path) =>
      commitPatch(
        [clipId],
        (clip) => steadyPatch(clip, { ...(clip.stabilization ?? USUAL_STEADINESS), ...path }),
        'STABILIZE_CLIP',
      ),
  })
}

/** The clips cover the canvas, whatever its shape, and their subject stays in view. */
export function reframeOnCanvas(
  clips: readonly TimelineItem[],
  subject: ReframeClipRequest['subject'],
): Promise<void> {
  // The first clip stands for the whole task: its label is in the title, and it is the one that
  // workOnClip looks up and compares.
  const { id } = firstOf(clips)
  return workOnClip(id, {
    title: reframeTitle(id),
    async find(_clip, { signal, onProgress }) {
      const { reframeClip } = await import('@/local-ai/vision/reframe')
      const canvas = openCanvas()
      const framings: { id: string; framing: ReframedClip }[] = []
      // The clips are worked through one after the other, which keeps the progress rising.
      for (const [at, clip] of clips.entries()) {
        // Each clip gets an equal part of the progress. With 4 clips, half of the third gives (2 +
        // 0.5) / 4 = 0.625.
        const report = (share: number) => onProgress((at + share) / clips.length)
        const request = { clip, subject, canvas, signal, onProgress: report }
        framings.push({ id: clip.id, framing: await reframeClip(request) })
      }
      return framings
    },
    apply: (framings) =>
      HistoryStore.getState().group({ type: 'REFRAME_CLIP' }, () => {
        // Read once the search is over, so that clips removed in the meantime are skipped and the
        // others are still keyed.
        const { itemById } = ItemsStore.getState()
        for (const entry of framings) if (itemById.has(entry.id)) keyReframing(entry.id, entry.framing)
      }),
  })
}

/** What is found in its film then has one place on the timeline. */
export function playsFilmForwards({ id, type, mediaId, isReversed }: TimelineItem): boolean {
  // Reversed clips and those with time remap keys are excluded, since the same moment of the film
  // could show at several frames or in falling order.
  return type === 'video' && mediaId !== undefined && !isReversed && !hasTimeRemapKeys(id)
}

/** For a screen recording. */
export function zoomOnClicks(clipId: string): Promise<void> {
  return workOnClip(clipId, {
    title: reframeTitle(clipId),
    async find(clip, options) {
      const { zoomOnCursor } = await import('@/local-ai/vision/cursor-zoom')
      return zoomOnCursor({ clip, canvas: openCanvas(), ...options })
    },
    apply(zoom) {
      // Without a zoom the clip stays as it is and the person is only told so.
      if (zoom.zooms > 0) keyCursorZoom(clipId, zoom)
      else notices.info(translate('tracking.noClicks'))
    },
  })
}

export function isLookingForScenes(clipId: string): boolean {
  return lookingForScenes.has(clipId)
}

/** Cuts a clip wherever it shows another shot. */
export async function splitAtSceneChanges(clipId: string, method: SceneMethod): Promise<void> {
  const { fps } = useTimelineStore.getState()
  // A plain set that notifies nobody: a menu learns of the search when it renders and asks
  // isLookingForScenes.
  lookingForScenes.add(clipId)
  await workOnClip(clipId, {
    title: translate('timeline.contextMenu.detectingScenes'),
    async find(clip, options) {
      const media = getMediaMetadataById(clip.mediaId)
      if (!media) throw new TextError(newReason('errors.clipFileMissing'))
      const { findSceneCuts } = await import('@/local-ai/scenes/scene-cuts')
      // The window is in seconds of the source. If it ends at 10 but the last frame shows second
      // 12, the search runs to 12, or cuts in those two seconds would be missed.
      const { start, end } = clipSourceSeconds(clip, fps)
      // Speed keys may take it further.
      const range = { start, end: Math.max(end, pictureTimesOf(clip, fps)(itemEnd(clip) - 1)) }
      return findSceneCuts(media, range, { method, ...options })
    },
    apply(cuts) {
      // Looked up again, since the clip may have been moved during the search and the cuts must be
      // counted from where it starts now.
      const clip = lookUp(ItemsStore.getState().itemById, clipId)
      // The binary search below needs picture times that never fall from one frame to the next. If
      // a clip starts at frame 100 and shows second at / 30 at offset at, a cut at second 2 is
      // first reached at offset 60 and becomes frame 160.
      const shownAt = pictureTimesOf(clip, fps)
      // The first that show another shot, whatever the clip's rate and speed.
      const frames = cuts.map(
        ({ time }) => clip.from + firstPlace(clip.durationInFrames, (at) => shownAt(clip.from + at) >= time),
      )
      // When nothing was split, the notice says so instead of leaving the command without an
      // answer.
      if (splitItemMulti(clipId, frames) > 0) return
      notices.info(translate('tracking.noScenes'))
    },
  })
  // Also reached when the search failed or was cancelled, because workOnClip catches what find and
  // apply throw.
  lookingForScenes.delete(clipId)
}

/** Seconds of the source whose picture shows at a frame of the timeline. */
function pictureTimesOf(clip: TimelineItem, fps: number): (frame: number) => number {
  // The keyframes are fetched once here, so the returned function can be called for many frames
  // without asking the store again.
  const keyframes = KeyframesStore.getState().getKeyframesForItem(clip.id)
  return (frame) => itemPictureTimeAt(clip, frame, fps, { keyframes })
}

/** Tracks of one kind are numbered from the second on. */
function newTrackLabel(kind: MotionTrack['kind'], tracks: readonly MotionTrack[] = []): string {
  const name = translate(`tracking.kinds.${kind}`)
  // With no earlier track of the kind the bare name is used; with two, the new one gets the number
  // 3.
  const count = tracks.filter((track) => track.kind === kind).length
  return count > 0 ? `${name} ${count + 1}` : name
}

function reframeTitle(clipId: string): string {
  // For a clip that is gone the name is undefined, but workOnClip then returns before the title is
  // used.
  const name = ItemsStore.getState().itemById.get(clipId)?.label
  return translate('tracking.reframe.task', { name })
}
