import { scheduleIdleTask } from '@/base/background-work'
import { itemEnd } from '@/document/core/item-rules'
import { PlaybackStore } from '@/document/core/playback-store'
import { clearActivePreviewTarget } from '@/media/frames/predecoded-frames'
import { submitDecoderPrewarm } from '@/media/frames/preview-decodes'
import type { DrawnTimeline } from './drawn-timeline'
import type { FramePump } from './frame-pump'
import { interactionModeOf } from './interaction'
import { notePreviewReadiness } from './preview-readiness'
import { boundaryPrefetchFrames, preloadWindowForMode } from './scrub-lookahead'
import { shownSourcesAt } from './shown-videos'
import type { TimelineRenderer } from './timeline-renderer'

const DELAY_MS = 120
const TIMEOUT_MS = 600
const PRELOAD_SECONDS = 3
const PRELOAD_STEPS_A_SECOND = 2

/**
 * While a picture stands, what may be wanted next is made ready in idle time: the frame behind it, the frames around
 * the cuts beside it, and the media of the next seconds. The answer calls it off.
 */
export function lookAhead(
  timeline: DrawnTimeline,
  frame: number,
  pump: FramePump,
  renderer: TimelineRenderer,
): () => void {
  return scheduleIdleTask(
    () => {
      const playhead = PlaybackStore.getState()
      if (interactionModeOf(playhead) !== 'paused' || playhead.currentFrame !== frame) return
      clearActivePreviewTarget()
      notePreviewReadiness({ lookaheadFrame: frame + 1, lookaheadReadyMs: null })
      pump.prepare(frame + 1)
      prefetchCuts(timeline, frame)
      void renderer.preload(framesToPreload(timeline, frame))
    },
    DELAY_MS,
    TIMEOUT_MS,
  )
}

/** A few frames of the next seconds, enough to meet all that shows in them. */
export function framesToPreload({ fps }: DrawnTimeline, frame: number, direction = 1): number[] {
  const { startFrame, endFrame } = preloadWindowForMode({
    fps,
    aheadSeconds: PRELOAD_SECONDS,
    mode: direction < 0 ? 'scrubbing' : 'playing',
    scrubDirection: direction,
    anchorFrame: frame,
  })
  const count = PRELOAD_SECONDS * PRELOAD_STEPS_A_SECOND
  const frames = Array.from({ length: count + 1 }, (_, step) =>
    Math.round(startFrame + ((endFrame - startFrame) * step) / count),
  )
  return frames.filter((wanted) => wanted >= 0)
}

function prefetchCuts(timeline: DrawnTimeline, targetFrame: number): void {
  const { fps, colorSpace: workingColorSpace } = timeline
  const frames = boundaryPrefetchFrames({ boundaryFrames: cutsOf(timeline), targetFrame, direction: 0, fps })
  const sources = frames.flatMap((frame) => shownSourcesAt(timeline, frame))
  submitDecoderPrewarm(
    sources.flatMap(({ src, times }) => times.map((timestamp) => ({ src, timestamp, workingColorSpace }))),
  )
}

const cutsByTimeline = new WeakMap<DrawnTimeline, readonly number[]>()

/** Where clips begin and end. */
function cutsOf(timeline: DrawnTimeline): readonly number[] {
  let cuts = cutsByTimeline.get(timeline)
  if (!cuts) {
    const clips = timeline.tracks.flatMap(({ items }) => items.filter(({ type }) => type !== 'audio'))
    cuts = [...new Set(clips.flatMap((clip) => [clip.from, itemEnd(clip)]))]
    cutsByTimeline.set(timeline, cuts)
  }
  return cuts
}
