import type { Size } from '@/base/geometry'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { MarkersStore } from '@/document/core/markers-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { ShadersStore } from '@/document/core/shaders-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { subscribeFontFamiliesLoaded } from '@/text/fonts/load-notices'
import { prerenderedPicture } from './compound-prerender'
import { type DrawnTimeline, drawnTimeline } from './drawn-timeline'
import { FrameDecodes } from './frame-decodes'
import { FramePump } from './frame-pump'
import { type InteractionMode, interactionModeOf, shownFrameOf } from './interaction'
import { framesToPreload, lookAhead } from './look-ahead'
import { hasSameFrame } from './planned-fields'
import { awaitsPlaybackFrames, PlaybackFrames } from './playback-frames'
import { PreviewCaptureStore } from './preview-capture-store'
import { PreviewOverrideStore } from './preview-override-store'
import { notePreviewReadiness, previewReadiness } from './preview-readiness'
import { ReverseRefill } from './reverse-refill'
import { shownSourcesAt } from './shown-videos'
import { staleFrameRanges } from './stale-frames'
import { TimelineRenderer } from './timeline-renderer'

/** While playing, media of the next seconds are opened this often. */
const PRELOAD_INTERVAL_MS = 1000
/** More frames at once are a jump. */
const LARGEST_STEP = 4
/** After that, frames are shown without a video that does not come. */
const LONGEST_HOLD_MS = 3000

/** What the picture is made of. */
const FOLLOWED: readonly { subscribe(listener: () => void): () => void }[] = [
  PlaybackStore,
  ItemsStore,
  KeyframesStore,
  TransitionsStore,
  MarkersStore,
  CompositionsStore,
  CompositionNavigationStore,
  CurrentProjectStore,
  mediaBlobUrls,
]

interface ShownState {
  timeline: DrawnTimeline
  frame: number
  mode: InteractionMode
}

/** Keeps the picture on a screen in step with the open timeline and its playhead. */
export class PreviewSession {
  private readonly renderer: TimelineRenderer
  private readonly pump: FramePump
  private readonly decodes = new FrameDecodes()
  private readonly playback = new PlaybackFrames()
  private readonly reverse = new ReverseRefill()
  private readonly unsubscribe: (() => void)[]
  private update = 0
  private shown: ShownState | null = null
  /** Something that no comparison of the timeline tells. */
  private isOutdated = false
  /** The frame on screen waits for a video. */
  private isWaiting = false
  private pendingSince: number | null = null
  private cancelLookahead = () => {}
  private preloadAt = 0

  constructor(
    private readonly screen: CanvasRenderingContext2D,
    surfaceSize: (canvas: Size) => Size,
  ) {
    this.renderer = new TimelineRenderer(surfaceSize, { useProxyMedia: true })
    this.pump = new FramePump(
      (frame) => this.draw(frame),
      (frame, picture) => this.present(frame, picture),
    )
    const follow = () => this.schedule()
    const redraw = () => this.redraw()
    this.unsubscribe = [
      ...FOLLOWED.map((source) => source.subscribe(follow)),
      ShadersStore.subscribe(redraw),
      subscribeFontFamiliesLoaded(redraw),
      PreviewOverrideStore.subscribe(({ preview }, previous) => {
        if (preview !== previous.preview) redraw()
      }),
    ]
    this.schedule()
  }

  /** Draws the frame again, whatever has changed. */
  redraw(): void {
    this.isOutdated = true
    this.schedule()
  }

  dispose(): void {
    for (const end of this.unsubscribe) end()
    cancelAnimationFrame(this.update)
    this.cancelLookahead()
    this.decodes.cancel()
    this.endPlaying()
    this.renderer.dispose()
    PreviewCaptureStore.setState({ displayedFrame: null })
  }

  /** However much happens at once, the preview looks at it once an animation frame. */
  private schedule(): void {
    if (this.update === 0) this.update = requestAnimationFrame(() => this.followTimeline())
  }

  private followTimeline(): void {
    this.update = 0
    const playhead = PlaybackStore.getState()
    const timeline = drawnTimeline()
    const frame = shownFrameOf(playhead)
    const mode = interactionModeOf(playhead)
    const previous = this.shown
    const isStale = this.dropStaleFrames(previous?.timeline, timeline, frame)
    this.shown = { timeline, frame, mode }
    const isSameShot = previous?.timeline === timeline && previous.frame === frame && previous.mode === mode
    if (!isSameShot && (isStale || previous?.frame !== frame || previous.mode !== mode)) this.show(previous)
    else if (isStale || this.isWaiting) this.drawAgain()
  }

  /** True when the frame looks different now. */
  private dropStaleFrames(before: DrawnTimeline | undefined, now: DrawnTimeline, frame: number): boolean {
    const isAllStale = this.isOutdated || !before || (before !== now && !hasSameFrame(before, now))
    this.isOutdated = false
    if (!isAllStale && before === now) return false
    const ranges = isAllStale
      ? null
      : staleFrameRanges({ ...before, compositions: before.compositionById }, now, now.compositionById)
    if (ranges?.length === 0) return false
    this.pump.invalidate()
    return !ranges || ranges.some(({ startFrame, endFrame }) => frame >= startFrame && frame < endFrame)
  }

  private show(previous: ShownState | null): void {
    const { timeline, frame, mode } = this.shown!
    this.isWaiting = false
    this.cancelLookahead()
    if (previous && previous.timeline.compositionId !== timeline.compositionId) this.showPrerendered()
    if (mode === 'playing') this.playFrame(previous)
    else {
      this.endPlaying()
      this.standFrame(frame - (previous?.frame ?? frame))
    }
  }

  /** The frame and its videos are the same. Those that are still to come show it themselves. */
  private drawAgain(): void {
    const { frame, mode } = this.shown!
    if (mode !== 'playing') this.endPlaying()
    if (!this.decodes.isWaiting) this.pump.request(frame)
  }

  private endPlaying(): void {
    this.reverse.cancel()
    this.playback.end()
  }

  private playFrame(previous: ShownState | null): void {
    const { timeline, frame } = this.shown!
    const direction = PlaybackStore.getState().playbackRate < 0 ? -1 : 1
    const step = (frame - (previous?.frame ?? frame)) * direction
    // What was made ready while the picture stood is what plays first.
    const reset = step < 0 || step > LARGEST_STEP || (direction < 0 && previous?.mode !== 'playing')
    this.decodes.cancel()
    this.playback.plan(timeline, frame, { direction, reset, surface: this.screen.canvas })
    void this.reverse.refill(timeline, frame)
    this.pump.request(frame)
    if (performance.now() < this.preloadAt) return
    this.preloadAt = performance.now() + PRELOAD_INTERVAL_MS
    void this.renderer.preload(framesToPreload(timeline, frame, direction))
  }

  private standFrame(motion: number): void {
    const { timeline, frame } = this.shown!
    const isDrawn = this.pump.has(frame)
    if (isDrawn) this.pump.request(frame)
    let hasStandIn = false
    void this.decodes.request({
      frame,
      sources: shownSourcesAt(timeline, frame),
      fps: timeline.fps,
      direction: Math.sign(motion),
      colorSpace: timeline.colorSpace ?? 'srgb',
      show: (isStandIn) => {
        if (isDrawn) return
        if (hasStandIn) this.pump.invalidate()
        hasStandIn = isStandIn
        this.pump.request(frame)
      },
    })
  }

  private async draw(frame: number): Promise<OffscreenCanvas | null> {
    if (awaitsPlaybackFrames(drawnTimeline(), frame)) {
      this.isWaiting = true
      this.schedule()
      return null
    }
    const { compositionId } = drawnTimeline()
    const picture = await this.renderer.draw(frame)
    if (!this.renderer.isPending) this.pendingSince = null
    else if (this.holdsFor(frame)) return null
    if (previewReadiness.lookaheadFrame === frame && previewReadiness.lookaheadReadyMs === null) {
      notePreviewReadiness({ lookaheadReadyMs: performance.now() })
      const { timeline, mode } = this.shown!
      if (mode === 'paused') this.playback.keepReady(timeline, frame, this.screen.canvas)
    }
    return drawnTimeline().compositionId === compositionId ? picture : null
  }

  /** The picture on screen stays until the frame is whole. */
  private holdsFor(frame: number): boolean {
    if (frame !== this.shown?.frame) return true
    this.pendingSince ??= performance.now()
    if (performance.now() - this.pendingSince > LONGEST_HOLD_MS) return false
    this.isWaiting = true
    this.schedule()
    return true
  }

  private present(frame: number, picture: OffscreenCanvas): void {
    this.isWaiting = false
    this.paint(picture)
    PreviewCaptureStore.setState({ displayedFrame: frame })
    const isUpToDate = this.update === 0
    if (isUpToDate && PreviewOverrideStore.getState().presentationHandoff) {
      PreviewOverrideStore.setState({ presentationHandoff: null })
    }
    const { timeline, mode } = this.shown!
    this.cancelLookahead()
    if (mode === 'paused') this.cancelLookahead = lookAhead(timeline, frame, this.pump, this.renderer)
  }

  private paint(picture: OffscreenCanvas): void {
    const { canvas } = this.screen
    if (canvas.width !== picture.width || canvas.height !== picture.height) {
      canvas.width = picture.width
      canvas.height = picture.height
    }
    this.screen.clearRect(0, 0, canvas.width, canvas.height)
    this.screen.drawImage(picture, 0, 0)
  }

  /** A compound clip that was just entered shows what was drawn of it ahead, until it is drawn anew. */
  private showPrerendered(): void {
    const { timeline, frame } = this.shown!
    const picture = timeline.compositionId && prerenderedPicture(timeline.compositionId, frame)
    if (picture) this.paint(picture)
  }
}
