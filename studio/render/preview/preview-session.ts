import { yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import { onCanvasesLost } from '@/base/canvas-loss'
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
import type { TimelineItem } from '@/document/records'
import { onDeviceLost, requestCachedDevice } from '@/gpu/device'
import { subscribeShaderStatus } from '@/gpu/shaders/shader-status'
import { isPageDecoded } from '@/media/frames/engine-frames'
import { releasePredecodedBitmaps } from '@/media/frames/predecoded-frames'
import { subscribeNewMattes } from '@/media/frames/stored-mattes'
import { subscribeLateSolids } from '@/scene3d/extrusion/extrusion-cache'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { subscribeFontFamiliesLoaded } from '@/text/fonts/load-notices'
import { editorViewCamera } from '../frame/editor-view'
import { subscribeLateLotties } from '../frame/lottie-players'
import { previewCounters } from '../frame/preview-counters'
import { View3DStore } from '../frame/view-3d-store'
import { prerenderedPicture } from './compound-prerender'
import { type DrawnTimeline, drawnTimeline } from './drawn-timeline'
import { FrameDecodes } from './frame-decodes'
import { type DrawnFrame, FramePump } from './frame-pump'
import { type InteractionMode, interactionModeOf, shownFrameOf } from './interaction'
import { framesToPreload, lookAhead } from './look-ahead'
import { hasSameFrame } from './planned-fields'
import { latestReadyFrame, PlaybackFrames, playbackFramesAt } from './playback-frames'
import { type LeftOutLayer, PreviewCaptureStore } from './preview-capture-store'
import { PreviewOverrideStore } from './preview-override-store'
import { notePreviewReadiness, previewReadiness } from './preview-readiness'
import { ReverseRefill } from './reverse-refill'
import { scrubStepStats } from './scrub-lookahead'
import { shownSourcesAt } from './shown-videos'
import { staleFrameRanges } from './stale-frames'
import { openTimelineMedia, timelineMedia } from './timeline-media'
import { TimelineRenderer } from './timeline-renderer'
import { transitionAhead } from './transition-plan'
import { TransitionSessions } from './transition-sessions'

const NOTHING: readonly LeftOutLayer[] = []
/** While playing, media of the next seconds are opened this often. */
const PRELOAD_INTERVAL_MS = 1000
/** The picture on screen is sharper than a stand-in, and hardly older. */
const NEAR_SECONDS = 0.5
const KEEP_NEAR_PICTURE_MS = 500
/** Beyond the time since the last look: more is a jump. A busy page looks late, and what is being decoded still counts. */
const LARGEST_LAG_SECONDS = 1
/** After that, frames are shown without a video that nothing here can decode. */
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
  timelineMedia,
]

interface ShownState {
  timeline: DrawnTimeline
  frame: number
  previewFrame: number | null
  mode: InteractionMode
  /** `performance.now()` when the preview looked. */
  time: number
}

/** Keeps the picture on a screen in step with the open timeline and its playhead. */
export class PreviewSession {
  private readonly renderer: TimelineRenderer
  private readonly pump: FramePump
  private readonly decodes = new FrameDecodes()
  private readonly playback = new PlaybackFrames()
  private readonly reverse = new ReverseRefill()
  private readonly transitions = new TransitionSessions()
  private readonly unsubscribe: (() => void)[]
  private update = 0
  private followedItems: readonly TimelineItem[] = []
  private latest: ShownState | null = null
  /** Something that no comparison of the timeline tells. */
  private isOutdated = false
  /** By frame, as it was drawn last. */
  private readonly leftOut = new Map<number, readonly LeftOutLayer[]>()
  /** The frame on screen waits for a video. */
  private isWaiting = false
  private pendingSince: number | null = null
  private cancelLookahead = () => {}
  private preloadAt = 0
  private isDisposed = false

  constructor(
    private readonly screen: CanvasRenderingContext2D,
    surfaceSize: (canvas: Size) => Size,
  ) {
    this.renderer = new TimelineRenderer(surfaceSize, {
      useProxyMedia: true,
      getRevision: () => this.pump.edits,
      getFrameSignal: () => this.pump.signal,
      getViewCamera: editorViewCamera,
      isHurried: () => this.latest?.mode === 'scrubbing',
    })
    this.pump = new FramePump(
      (frame) => this.draw(frame),
      (frame, picture) => this.present(frame, picture),
    )
    const follow = () => this.schedule()
    const redraw = () => this.redraw()
    this.unsubscribe = [
      ...FOLLOWED.map((source) => source.subscribe(follow)),
      ShadersStore.subscribe(redraw),
      subscribeShaderStatus(redraw),
      View3DStore.subscribe(({ viewports }, previous) => {
        if (viewports !== previous.viewports) redraw()
      }),
      subscribeFontFamiliesLoaded(redraw),
      subscribeNewMattes(redraw),
      subscribeLateSolids(redraw),
      subscribeLateLotties(redraw),
      PreviewOverrideStore.subscribe(({ preview }, previous) => {
        if (preview !== previous.preview) redraw()
      }),
    ]
    this.followGpu()
    this.schedule()
  }

  /** Draws the frame again, whatever has changed. */
  redraw(): void {
    this.isOutdated = true
    this.schedule()
  }

  dispose(): void {
    this.isDisposed = true
    for (const end of this.unsubscribe) end()
    cancelAnimationFrame(this.update)
    this.cancelLookahead()
    this.decodes.cancel(Number.NaN)
    this.endPlaying()
    this.transitions.end()
    this.pump.dispose()
    this.renderer.dispose()
    PreviewCaptureStore.setState({ displayedFrame: null, leftOut: NOTHING })
  }

  /** Nobody else draws a standing picture again when it has gone with the GPU. */
  private followGpu(): void {
    this.unsubscribe.push(
      onCanvasesLost(() => {
        releasePredecodedBitmaps()
        this.redraw()
      }),
    )
    void this.followDevice()
  }

  private async followDevice(): Promise<void> {
    // The first request waits for the GPU process.
    await yieldToBrowserEventLoop()
    const device = await requestCachedDevice()
    if (!device || this.isDisposed) return
    const release = onDeviceLost(device, () => {
      this.redraw()
      void this.followDevice()
    })
    this.unsubscribe.push(release)
  }

  /** However much happens at once, the preview looks at it once an animation frame. */
  private schedule(): void {
    if (this.update === 0 && !this.isDisposed) this.update = requestAnimationFrame(() => this.follow())
  }

  /** The views paint in the same frame: what a large edit changed is compared in a task of its own. */
  private follow(): void {
    const { items } = ItemsStore.getState()
    if (items === this.followedItems) {
      this.followTimeline()
      return
    }
    this.followedItems = items
    setTimeout(() => this.followTimeline())
  }

  private followTimeline(): void {
    this.update = 0
    if (this.isDisposed) return
    const timeline = drawnTimeline()
    const playhead = PlaybackStore.getState()
    const frame = shownFrameOf(playhead)
    // The session is told once the media are there.
    if (openTimelineMedia(timeline, frame)) return
    const mode = interactionModeOf(playhead)
    const previous = this.latest
    const isStale = this.dropStaleFrames(previous?.timeline, timeline, frame)
    const { previewFrame } = playhead
    this.latest = { timeline, frame, previewFrame, mode, time: performance.now() }
    this.transitions.follow(this.latest, (wanted) => this.pump.has(wanted))
    if (isStale || previous?.frame !== frame || previous.mode !== mode) this.show(previous, isStale)
    else if (this.isWaiting) this.drawAgain()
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
    this.pump.invalidate(ranges ?? undefined)
    return !ranges || ranges.some(({ startFrame, endFrame }) => frame >= startFrame && frame < endFrame)
  }

  /** Nothing is drawn before the first frame is known. */
  private get shown(): ShownState {
    return this.latest!
  }

  private show(previous: ShownState | null, isStale: boolean): void {
    const { timeline, frame, mode } = this.shown
    const { displayedFrame } = PreviewCaptureStore.getState()
    const isOnScreen = displayedFrame === frame && !isStale && !this.isWaiting && !this.decodes.isWaiting
    this.isWaiting = false
    this.cancelLookahead()
    if (previous && previous.timeline.compositionId !== timeline.compositionId) this.showPrerendered()
    if (mode === 'playing') this.playFrame(previous, isOnScreen)
    else {
      this.reverse.cancel()
      // Playing draws with smaller pictures, and scrubbing in haste.
      if (previous && previous.mode !== 'paused' && previous.mode !== mode) this.pump.invalidate([])
      this.standFrame(previous && previous.frame !== frame ? this.countStep(previous) : 0)
    }
  }

  /** It was not whole. A video that was decoded may have had to make room since. */
  private drawAgain(): void {
    if (this.shown.mode === 'playing') this.requestPlayed()
    else if (!this.decodes.isWaiting) this.standFrame(0)
  }

  private requestPlayed(): void {
    const { timeline, frame } = this.shown
    const { displayedFrame } = PreviewCaptureStore.getState()
    const isDrawn = this.pump.has(frame)
    const ready = isDrawn ? frame : latestReadyFrame(timeline, frame, displayedFrame)
    this.pump.request(ready ?? frame, Math.sign(PlaybackStore.getState().playbackRate))
  }

  private endPlaying(): void {
    this.reverse.cancel()
    this.playback.end()
  }

  private playFrame(previous: ShownState | null, isOnScreen: boolean): void {
    const { timeline, frame, time } = this.shown
    const { playbackRate } = PlaybackStore.getState()
    const direction = playbackRate < 0 ? -1 : 1
    const step = (frame - (previous?.frame ?? frame)) * direction
    const playedFrames = ((time - (previous?.time ?? time)) / 1000) * timeline.fps * Math.abs(playbackRate)
    // What was made ready while the picture stood is what plays first.
    const reset =
      step < 0 ||
      step > playedFrames + timeline.fps * LARGEST_LAG_SECONDS ||
      (direction < 0 && previous?.mode !== 'playing')
    if (reset || previous?.mode !== 'playing') this.decodes.cancel(frame)
    // Playing begins with the frame behind the one on screen, which is drawn already.
    const firstFrame = isOnScreen ? frame + direction : frame
    this.playback.plan(timeline, firstFrame, { direction, reset, surface: this.screen.canvas })
    void this.reverse.refill(timeline, frame)
    if (!isOnScreen) this.requestPlayed()
    if (performance.now() < this.preloadAt) return
    this.preloadAt = performance.now() + PRELOAD_INTERVAL_MS
    void this.renderer.preload(framesToPreload(timeline, frame, direction))
    const next = direction > 0 ? transitionAhead(timeline, frame) : undefined
    // All others come from the frame engine.
    const clips = next ? [next.leftClip, next.rightClip] : []
    const ids = clips.flatMap(({ id, src }) => (src && isPageDecoded(src) ? id : []))
    if (next && ids.length > 0) void this.renderer.prewarmItems(ids, next.startFrame)
  }

  /** Answers its direction. */
  private countStep(prev: ShownState): number {
    const state = this.shown
    const step = scrubStepStats({ state, prev, targetFrame: state.frame, prevTargetFrame: prev.frame })
    previewCounters.scrubUpdates += step.scrubUpdates
    previewCounters.scrubDroppedFrames += step.scrubDroppedFrames
    previewCounters.preloadScrubDirection = step.direction
    return step.direction
  }

  private standFrame(direction: number): void {
    const { timeline, frame } = this.shown
    const show = () => {
      // Until its own pictures are there, those that were decoded for playing stand in.
      if (!this.decodes.isWaiting) this.playback.end()
      this.pump.request(frame, direction)
    }
    if (this.pump.has(frame)) {
      this.decodes.cancel(frame)
      show()
      return
    }
    const { displayedFrame } = PreviewCaptureStore.getState()
    const distance = Math.abs((displayedFrame ?? Number.POSITIVE_INFINITY) - frame)
    // An edit has changed the very frame on screen.
    const isNearScreen = distance > 0 && distance < timeline.fps * NEAR_SECONDS
    void this.decodes.request({
      frame,
      sources: shownSourcesAt(timeline, frame),
      fps: timeline.fps,
      direction,
      colorSpace: timeline.colorSpace ?? 'srgb',
      standInsAfterMs: isNearScreen ? KEEP_NEAR_PICTURE_MS : 0,
      show,
    })
    if (!this.decodes.isWaiting) return
    this.playback.halt()
    if (playbackFramesAt(timeline, frame) === 'ready') show()
  }

  private async draw(frame: number): Promise<DrawnFrame | null> {
    if (openTimelineMedia(drawnTimeline(), frame)) {
      this.isWaiting = true
      return null
    }
    // While a standing frame is decoded, other pictures stand in.
    if (!this.decodes.isWaiting && playbackFramesAt(drawnTimeline(), frame) === 'awaited') {
      // Waiting for a frame that is drawn ahead would draw the standing one over and over.
      if (this.shown.mode === 'paused' && frame !== this.shown.frame) return null
      this.isWaiting = true
      this.schedule()
      return null
    }
    const { compositionId } = drawnTimeline()
    const isAwaited = this.decodes.isWaiting
    const startedAt = performance.now()
    const picture = await this.decodes.whileDrawing(frame, () => this.renderer.draw(frame))
    this.transitions.noteDrawn(frame, performance.now() - startedAt)
    if (this.renderer.leftOut.length > 0) this.leftOut.set(frame, this.renderer.leftOut)
    else this.leftOut.delete(frame)
    // Its own pictures are still to come, so it will be drawn again.
    if (isAwaited) this.pump.invalidate([])
    if (!this.renderer.isPending) this.pendingSince = null
    else if (this.holdsFor(frame)) return null
    this.noteLookahead(frame)
    if (!picture || drawnTimeline().compositionId !== compositionId) return null
    const hasStandIns = isAwaited || this.renderer.hasStandIns
    const isFinal = !hasStandIns && !this.renderer.isPending && this.latest?.mode !== 'playing'
    return { picture, isFinal, hasStandIns }
  }

  /** Once the frame behind a standing one is there, playing may begin at any time. */
  private noteLookahead(frame: number): void {
    if (previewReadiness.lookaheadFrame !== frame || previewReadiness.lookaheadReadyMs !== null) return
    notePreviewReadiness({ lookaheadReadyMs: performance.now() })
    const { timeline, mode } = this.shown
    if (mode === 'paused') this.playback.keepReady(timeline, frame, this.screen.canvas)
  }

  /** The picture on screen stays until the frame is whole: a slow video is waited for, however long it takes. */
  private holdsFor(frame: number): boolean {
    const { timeline, mode, frame: wanted } = this.shown
    if (frame !== wanted || this.decodes.isWaiting) return true
    this.pendingSince ??= performance.now()
    const mayNeverCome =
      mode !== 'playing' ||
      shownSourcesAt(timeline, frame, { useProxy: true }).some(({ src }) => isPageDecoded(src))
    if (mayNeverCome && performance.now() - this.pendingSince > LONGEST_HOLD_MS) return false
    this.isWaiting = true
    this.schedule()
    return true
  }

  private present(frame: number, picture: OffscreenCanvas | ImageBitmap): void {
    this.isWaiting = false
    this.paint(picture)
    PreviewCaptureStore.setState({ displayedFrame: frame, leftOut: this.leftOut.get(frame) ?? NOTHING })
    const isUpToDate = this.update === 0
    if (isUpToDate && PreviewOverrideStore.getState().presentationHandoff) {
      PreviewOverrideStore.setState({ presentationHandoff: null })
    }
    const { timeline, mode } = this.shown
    this.cancelLookahead()
    if (mode === 'paused' && !this.decodes.isWaiting) {
      this.cancelLookahead = lookAhead(timeline, frame, this.pump, this.renderer, () =>
        this.noteLookahead(frame + 1),
      )
    }
  }

  private paint(picture: OffscreenCanvas | ImageBitmap): void {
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
    const { timeline, frame } = this.shown
    const picture = timeline.compositionId && prerenderedPicture(timeline.compositionId, frame)
    if (picture) this.paint(picture)
  }
}
