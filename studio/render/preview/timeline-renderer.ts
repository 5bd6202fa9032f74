import { yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import type { Composition, TimelineItem } from '@/document/records'
import { registerCompositionFonts } from '@/text/fonts/composition-fonts'
import { openFrameContext } from '../frame/frame-context'
import { createCompositionRenderer, type RenderOptions, type RenderOrchestrator } from '../frame/orchestrator'
import { type DrawnTimeline, drawnTimeline } from './drawn-timeline'
import { openLiveLayers } from './live-layers'
import { canReplacePlan } from './planned-fields'
import type { LeftOutLayer } from './preview-capture-store'
import { notePreviewReadiness } from './preview-readiness'
import { openTimelineMedia } from './timeline-media'

interface OpenedRenderer {
  orchestrator: RenderOrchestrator
  timeline: DrawnTimeline
  /** The renderer's own; what it plays is renewed in place. */
  compositions: Map<string, Composition>
}

const log = createLogger('PreviewRenderer')

/** Draws frames of the open timeline as it is now, in the size that is wanted now. One call at a time. */
export class TimelineRenderer {
  /** The last frame lacks a video whose picture is still to come. */
  isPending = false
  /** The last frame shows a near or a small picture of a video in place of its own, or a rough 3D scene. */
  hasStandIns = false
  /** What the last frame lacks. */
  leftOut: LeftOutLayer[] = []
  private opened: OpenedRenderer | null = null
  private isDisposed = false
  private texts: readonly TimelineItem[] = []

  constructor(
    private readonly sizeOf: (canvas: Size) => Size,
    private readonly options: Pick<
      RenderOptions,
      'useProxyMedia' | 'getRevision' | 'getFrameSignal' | 'getViewCamera' | 'isHurried'
    >,
  ) {}

  /** The picture stays the renderer's and is good until the next frame. Null once it is disposed. */
  async draw(frame: number): Promise<OffscreenCanvas | null> {
    await openTimelineMedia(drawnTimeline(), frame)
    // The page has just been drawn anew for the same edit.
    if (this.opened && this.opened.timeline !== drawnTimeline()) await yieldToBrowserEventLoop()
    const timeline = drawnTimeline()
    const previous = this.opened
    try {
      const { orchestrator } = await this.openFor(timeline)
      if (this.isDisposed) return null
      this.isPending = false
      this.hasStandIns = false
      this.leftOut = []
      await orchestrator.renderFrame(frame)
      return this.isDisposed ? null : orchestrator.getCanvas()
    } finally {
      // Until now the decoders of both were in use, so that none had to start anew.
      if (previous && previous !== this.opened) disposeQuietly(previous)
      if (this.isDisposed) this.close()
    }
  }

  /** Opens the pictures and decoders that these frames need, beside the drawing. */
  async preload(frames: readonly number[]): Promise<void> {
    try {
      await this.opened?.orchestrator.preload({ priorityFrames: frames })
    } catch (error) {
      if (!this.isDisposed) log.warn('Media could not be opened ahead', error)
    }
  }

  /** Has the decoders of these layers stand at a frame. */
  async prewarmItems(itemIds: readonly string[], frame: number): Promise<void> {
    try {
      await this.opened?.orchestrator.prewarmItems(itemIds, frame)
    } catch (error) {
      if (!this.isDisposed) log.warn('Videos could not be decoded ahead', error)
    }
  }

  /** A frame that is being drawn is let go when it is done. */
  dispose(): void {
    this.isDisposed = true
    this.close()
  }

  private async openFor(timeline: DrawnTimeline): Promise<OpenedRenderer> {
    this.registerFonts(timeline)
    const size = this.sizeOf(timeline)
    if (this.opened && fits(this.opened, timeline, size)) {
      const { orchestrator, timeline: before, compositions } = this.opened
      renew(compositions, timeline.compositionById)
      if (before !== timeline) {
        orchestrator.replaceComposition({ ...timeline, compositionById: compositions })
      }
      this.opened.timeline = timeline
      return this.opened
    }
    notePreviewReadiness({ rendererInitStartedMs: performance.now() })
    const compositions = new Map(timeline.compositionById)
    const canvas = new OffscreenCanvas(size.width, size.height)
    const context = await openFrameContext(canvas, timeline.colorSpace)
    const orchestrator = await createCompositionRenderer(
      { ...timeline, compositionById: compositions },
      canvas,
      context,
      {
        ...openLiveLayers(),
        mode: 'preview',
        useProxyMedia: this.options.useProxyMedia,
        markActivePreviewFramePending: () => {
          this.isPending = true
        },
        markActivePreviewFallbackUsed: () => {
          this.hasStandIns = true
        },
        getRevision: this.options.getRevision,
        getFrameSignal: this.options.getFrameSignal,
        noteLeftOut: (itemId, reason) => {
          this.leftOut.push({ itemId, reason })
        },
        getViewCamera: this.options.getViewCamera,
        isHurried: this.options.isHurried,
      },
    )
    notePreviewReadiness({ rendererReadyMs: performance.now(), rendererPreloadStartedMs: performance.now() })
    const opened = { orchestrator, timeline, compositions }
    this.opened = opened
    void warmGpu(orchestrator)
    await orchestrator.preload({
      onPriorityMediaReady: () => notePreviewReadiness({ rendererPriorityMediaReadyMs: performance.now() }),
    })
    notePreviewReadiness({ rendererPreloadFinishedMs: performance.now() })
    // The heads of its films have just been read.
    await yieldToBrowserEventLoop()
    return opened
  }

  /** Text is drawn with what is there, and again when its faces have come. */
  private registerFonts(timeline: DrawnTimeline): void {
    const texts = textsOf(timeline)
    const isSame = texts.length === this.texts.length && texts.every((item, at) => item === this.texts[at])
    const known = new Set(this.texts)
    this.texts = texts
    if (!isSame) void registerCompositionFonts(timeline, { known })
  }

  private close(): void {
    if (this.opened) disposeQuietly(this.opened)
    this.opened = null
  }
}

const textsByTimeline = new WeakMap<DrawnTimeline, TimelineItem[]>()

function textsOf(timeline: DrawnTimeline): TimelineItem[] {
  let texts = textsByTimeline.get(timeline)
  if (!texts) {
    const lists = [...timeline.tracks, ...timeline.compositionById.values()]
    texts = lists.flatMap(({ items }) => items.filter(({ type }) => type === 'text' || type === 'subtitle'))
    textsByTimeline.set(timeline, texts)
  }
  return texts
}

function fits(
  { orchestrator, timeline: opened }: OpenedRenderer,
  timeline: DrawnTimeline,
  size: Size,
): boolean {
  const canvas = orchestrator.getCanvas()
  return canvas.width === size.width && canvas.height === size.height && canReplacePlan(opened, timeline)
}

async function warmGpu(orchestrator: RenderOrchestrator): Promise<void> {
  notePreviewReadiness({ gpuWarmStartedMs: performance.now() })
  try {
    await orchestrator.warmGpuPipeline()
    notePreviewReadiness({ gpuWarmAvailable: true, gpuWarmFinishedMs: performance.now() })
  } catch (error) {
    log.warn('The GPU could not be made ready', error)
  }
}

function renew(compositions: Map<string, Composition>, now: ReadonlyMap<string, Composition>): void {
  for (const id of compositions.keys()) if (!now.has(id)) compositions.delete(id)
  for (const [id, composition] of now) compositions.set(id, composition)
}

function disposeQuietly({ orchestrator }: OpenedRenderer): void {
  try {
    orchestrator.dispose()
  } catch (error) {
    log.warn('A renderer could not be closed', error)
  }
}
