import { itemSourceFrameAt } from '@/animation/values/source-time'
import { scheduleIdleTask } from '@/base/background-work'
import { createRenderCanvasContext } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { allCompositions } from '@/document/compositions/compositions'
import { ItemsStore } from '@/document/core/items-store'
import { resolveDrawnClip } from '@/document/core/linked-clips'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { Composition, CompositionItem } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { compositionContentVersion, compositionRenderData } from '../frame/composition-data'
import { createCompositionRenderer, type RenderOrchestrator } from '../frame/orchestrator'
import { PreviewCaptureStore } from './preview-capture-store'

interface PrerenderRequest {
  /** Another text whenever the picture is another one. */
  key: string
  compositionId: string
  input: ExportComposition
  width: number
  height: number
  useProxyMedia: boolean
  priorityFrame: number
}

interface Prerender {
  compositionId: string
  frame: number
  picture: OffscreenCanvas | null
  holders: number
  /** The picture is there, or can't be had. */
  done: Promise<void>
}

const IDLE_DELAY_MS = 250
const IDLE_TIMEOUT_MS = 2000

const log = createLogger('PreviewRenderer')
const prerenders = new Map<string, Prerender>()

/** Draws a frame of a compound clip before it is needed, and keeps it until it is released. */
export function prerenderCompositionFrame(request: PrerenderRequest): {
  done: Promise<void>
  release(): void
} {
  const { compositionId, priorityFrame: frame } = request
  const key = `${request.key}@${frame}`
  let prerender = prerenders.get(key)
  if (!prerender) {
    prerender = { compositionId, frame, picture: null, holders: 0, done: Promise.resolve() }
    prerenders.set(key, prerender)
    prerender.done = drawAhead(request, prerender)
  }
  const held = prerender
  held.holders++
  let isHeld = true
  return {
    done: held.done,
    release() {
      if (isHeld && --held.holders === 0) prerenders.delete(key)
      isHeld = false
    },
  }
}

export function prerenderedPicture(compositionId: string, frame: number): OffscreenCanvas | null {
  for (const prerender of prerenders.values()) {
    if (prerender.compositionId === compositionId && prerender.frame === frame) return prerender.picture
  }
  return null
}

/** While a compound clip is selected, the ends of what it plays are drawn ahead: it opens without a gap. */
export function prerenderSelectedCompound(): () => void {
  let release = () => {}
  let drawn: Pick<PrerenderRequest, 'key' | 'compositionId'> | undefined
  const isEntered = () =>
    drawn !== undefined && CompositionNavigationStore.getState().activeCompositionId === drawn.compositionId
  const letGo = () => {
    release()
    release = () => {}
    drawn = undefined
  }
  const follow = () => {
    const clip = selectedCompound()
    const request = clip && compoundFrameRequest(clip)
    if (request?.key === drawn?.key) return
    // Opening a clip ends its selection, and only then are its pictures shown.
    if (!request && isEntered()) return
    letGo()
    if (!request || !clip) return
    drawn = request
    const held: { release(): void }[] = []
    const cancel = scheduleIdleTask(
      () => {
        if (PlaybackStore.getState().isPlaying) return
        for (const priorityFrame of endFramesOf(clip, request.input)) {
          held.push(prerenderCompositionFrame({ ...request, priorityFrame }))
        }
      },
      IDLE_DELAY_MS,
      IDLE_TIMEOUT_MS,
    )
    release = () => {
      cancel()
      for (const prerender of held) prerender.release()
    }
  }
  const unsubscribe = [
    SelectionStore.subscribe(follow),
    PreviewCaptureStore.subscribe(() => {
      if (isEntered()) letGo()
    }),
  ]
  follow()
  return () => {
    for (const end of unsubscribe) end()
    release()
  }
}

/**
 * The frames of a compound clip on its way through a panel, drawn no larger than `box` by one renderer. Of those that are
 * asked for while it draws only the newest counts.
 */
export class CompoundFrames {
  private wanted: number | null = null
  private isDrawing = false
  private isDisposed = false
  private renderer: Promise<RenderOrchestrator> | null = null

  constructor(
    private readonly request: Omit<PrerenderRequest, 'priorityFrame'>,
    private readonly box: Size,
    private readonly show: (picture: OffscreenCanvas) => void,
  ) {}

  async draw(frame: number): Promise<void> {
    this.wanted = Math.max(0, Math.min(frame, this.request.input.durationInFrames - 1))
    if (this.isDrawing) return
    this.isDrawing = true
    try {
      this.renderer ??= this.open()
      const renderer = await this.renderer
      while (this.wanted !== null && !this.isDisposed) {
        const priorityFrame = this.wanted
        this.wanted = null
        await renderer.preload({ priorityFrame })
        // Meanwhile the drag may have gone on.
        if (this.wanted !== null || this.isDisposed) continue
        await renderer.renderFrame(priorityFrame)
        if (!this.isDisposed) this.show(renderer.getCanvas())
      }
    } catch (error) {
      log.warn('A compound clip could not be drawn', { compositionId: this.request.compositionId }, error)
    } finally {
      this.isDrawing = false
      if (this.isDisposed) this.close()
    }
  }

  dispose(): void {
    this.isDisposed = true
    if (!this.isDrawing) this.close()
  }

  private open(): Promise<RenderOrchestrator> {
    const { width, height } = this.request
    const scale = Math.min(1, this.box.width / width, this.box.height / height)
    const side = (length: number) => Math.max(1, Math.round(length * scale))
    return openRenderer(this.request, { width: side(width), height: side(height) })
  }

  private close(): void {
    this.renderer?.then(
      (renderer) => renderer.dispose(),
      () => {},
    )
    this.renderer = null
  }
}

function openRenderer(
  { input, useProxyMedia }: Omit<PrerenderRequest, 'priorityFrame'>,
  { width, height }: Size,
): Promise<RenderOrchestrator> {
  const canvas = new OffscreenCanvas(width, height)
  const context = createRenderCanvasContext(canvas, { colorSpace: input.colorSpace })
  return createCompositionRenderer(input, canvas, context, { mode: 'preview', useProxyMedia })
}

async function drawAhead(request: PrerenderRequest, prerender: Prerender): Promise<void> {
  const { priorityFrame } = request
  try {
    const renderer = await openRenderer(request, request)
    try {
      await renderer.preload({ priorityFrame })
      if (prerender.holders === 0) return
      await renderer.renderFrame(priorityFrame)
      prerender.picture = renderer.getCanvas()
    } finally {
      renderer.dispose()
    }
  } catch (error) {
    log.warn('A compound clip could not be drawn ahead', { compositionId: request.compositionId }, error)
  }
}

function selectedCompound(): CompositionItem | undefined {
  const { items, itemById } = ItemsStore.getState()
  for (const id of SelectionStore.getState().selectedItemIds) {
    const item = itemById.get(id)
    const clip = item && resolveDrawnClip(items, item)
    if (clip?.type === 'composition') return clip
  }
  return undefined
}

/** All but the frame; undefined for a clip whose composition is gone. */
export function compoundFrameRequest({
  compositionId,
}: CompositionItem): Omit<PrerenderRequest, 'priorityFrame'> | undefined {
  const compositions = new Map(allCompositions().map((entry): [string, Composition] => [entry.id, entry]))
  const composition = compositions.get(compositionId)
  const version = compositionContentVersion(compositionId, compositions)
  if (!composition || version === undefined) return undefined
  const { width, height } = composition
  const { textParentScale = 'scale', scene3d } = CurrentProjectStore.getState().currentProject?.metadata ?? {}
  return {
    key: [compositionId, version, 'proxy', mediaBlobUrls.version, `${width}x${height}`].join(' '),
    compositionId,
    input: compositionRenderData(composition, textParentScale, scene3d),
    width,
    height,
    useProxyMedia: true,
  }
}

function endFramesOf(clip: CompositionItem, { fps, durationInFrames }: ExportComposition): number[] {
  const timelineFps = useTimelineStore.getState().fps
  const last = clip.from + Math.max(0, clip.durationInFrames - 1)
  const frames = [clip.from, last].map((frame) => {
    const inner = itemSourceFrameAt(clip, frame, timelineFps, fps)
    return Math.max(0, Math.min(durationInFrames - 1, Math.round(inner)))
  })
  return [...new Set(frames)]
}
