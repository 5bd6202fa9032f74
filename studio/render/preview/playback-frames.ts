import type { Size } from '@/base/geometry'
import type { LaneTimes } from '@/media/frames/engine-frames'
import {
  buildPlaybackFramesPlan,
  FRAME_ENGINE_WINDOW,
  frameEngineHas,
  isFrameEngineInUse,
  readyVideoFrameAt,
  sendPlaybackFramesPlan,
} from '@/media/frames/frame-engine'
import { visibleVideosAt } from '@/media/frames/source-times'
import type { DrawnTimeline } from './drawn-timeline'
import { videoLookup } from './shown-videos'

/** First frames of clips that start behind the window. */
const WARM_FRAMES = 3
const LARGEST_BOX: Size = { width: 1280, height: 720 }

/** Where decoding is slower than playing, pictures show up to this much later. */
const MAX_LATE_FRAMES = 150

/** The frame engine ends when it hears nothing for longer. */
const REPLAN_MS = 4000

/** Has the videos of the next frames decoded, in the size that playing needs. */
export class PlaybackFrames {
  private hasPlan = false
  private needed = new Map<string, LaneTimes>()
  private replanTimer: ReturnType<typeof setTimeout> | undefined

  /** After a jump what is on its way is outdated. */
  plan(
    timeline: DrawnTimeline,
    frame: number,
    { direction, reset, surface }: { direction: number; reset: boolean; surface: Size },
  ): void {
    clearTimeout(this.replanTimer)
    if (!isFrameEngineInUse()) return
    this.hasPlan = true
    if (reset) this.needed.clear()
    const plan = buildPlaybackFramesPlan(
      timeline.tracks,
      { frame, ...FRAME_ENGINE_WINDOW, warmFrames: WARM_FRAMES, direction },
      {
        ...videoLookup(timeline, { useProxy: true }),
        box: withinBox(surface),
        colorSpace: timeline.colorSpace,
        have: frameEngineHas,
      },
    )
    const needed = plan.needed.map((lane) => this.withLateTimes(lane))
    this.needed = new Map(needed.map((lane) => [lane.lane, lane]))
    sendPlaybackFramesPlan({ ...plan, needed }, { reset })
  }

  /** Keeps what follows a standing frame ready until playing starts there or the playhead goes elsewhere. */
  keepReady(timeline: DrawnTimeline, frame: number, surface: Size): void {
    if (!document.hidden) this.plan(timeline, frame, { direction: 1, reset: !this.hasPlan, surface })
    this.replanTimer = setTimeout(() => this.keepReady(timeline, frame, surface), REPLAN_MS)
  }

  /** Makes way for a picture that is wanted now. What is there may stand in for it. */
  halt(): void {
    if (!this.hasPlan) return
    const there = [...this.needed.values()].map(({ lane, src, times }) => ({
      lane,
      src,
      times: times.filter((time) => frameEngineHas(src, time)),
    }))
    this.keepOnly(there)
  }

  /** A standing picture is drawn from the files themselves, in full size. */
  end(): void {
    if (this.hasPlan || this.needed.size > 0) this.keepOnly([])
  }

  private keepOnly(needed: LaneTimes[]): void {
    clearTimeout(this.replanTimer)
    this.hasPlan = false
    this.needed = new Map(needed.map((lane) => [lane.lane, lane]))
    sendPlaybackFramesPlan({ needed, missing: [], box: LARGEST_BOX, colorSpace: 'srgb' }, { reset: true })
  }

  /** A picture that comes after its moment is still newer than the one on screen. */
  private withLateTimes({ lane, src, times }: LaneTimes): LaneTimes {
    const before = this.needed.get(lane)
    const past = before?.src === src ? before.times.filter((time) => !times.includes(time)) : []
    const newest = past.findLastIndex((time) => frameEngineHas(src, time))
    const late = past.slice(Math.max(0, newest)).slice(-MAX_LATE_FRAMES)
    return { lane, src, times: [...late, ...times] }
  }
}

/** The newest frame since the one on screen whose videos are there; null without any. */
export function latestReadyFrame(
  timeline: DrawnTimeline,
  playhead: number,
  displayedFrame: number | null,
): number | null {
  const step = Math.sign((displayedFrame ?? playhead) - playhead)
  for (let late = 0; late < MAX_LATE_FRAMES; late++) {
    const frame = playhead + late * step
    if (frame === displayedFrame) return null
    if (playbackFramesAt(timeline, frame) === 'ready') return frame
  }
  return null
}

/** Awaited: a video of this frame is still being decoded, and what shows now is better than a gap. */
export function playbackFramesAt(timeline: DrawnTimeline, frame: number): 'ready' | 'awaited' | 'missing' {
  const lookup = videoLookup(timeline, { useProxy: true })
  const frames = visibleVideosAt(timeline.tracks, frame, timeline.fps, lookup).map(({ item, seconds }) =>
    readyVideoFrameAt(item, seconds),
  )
  if (frames.some((ready) => ready === 'hold' || ready === 'skip')) return 'awaited'
  return frames.includes(null) ? 'missing' : 'ready'
}

/** The shape of the canvas with no more pixels than the largest box. */
function withinBox({ width, height }: Size): Size {
  const scale = Math.min(1, Math.sqrt((LARGEST_BOX.width * LARGEST_BOX.height) / (width * height)))
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}
