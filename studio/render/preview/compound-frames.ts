/*
 * Turns a compound clip into a render request and draws frames of its composition with a preview
 * renderer that uses proxy media. compoundRequestOf gathers the input and a key that tells
 * versions of the content apart. CompoundFrames keeps one renderer for a series of frames and
 * skips those overtaken by newer ones; openCompoundRenderer can also be used alone for a canvas of
 * a chosen size.
 */
import { createRenderCanvasContext } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { allCompositions } from '@/document/compositions/compositions'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { Composition, CompositionItem } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { compositionContentVersion, compositionRenderData } from '../frame/composition-data'
import { createCompositionRenderer, type RenderOrchestrator } from '../frame/orchestrator'

/**
 * The size is the composition's own; a renderer may be opened with a smaller one.
 */
export interface CompoundRequest extends Size {
  /** Another text whenever the pictures are others. */
  key: string
  compositionId: string
  input: ExportComposition
}

const log = createLogger('PreviewRenderer')

/** Undefined for a clip whose composition is gone. */
export function compoundRequestOf({ compositionId }: CompositionItem): CompoundRequest | undefined {
  const compositions = new Map(allCompositions().map((entry): [string, Composition] => [entry.id, entry]))
  const composition = compositions.get(compositionId)
  const version = compositionContentVersion(compositionId, compositions)
  if (!composition || version === undefined) return undefined
  const { width, height } = composition
  // Without an open project or its metadata, text follows the 'scale' way and there is no 3D
  // scene.
  const { textParentScale = 'scale', scene3d } = CurrentProjectStore.getState().currentProject?.metadata ?? {}
  return {
    key: [compositionId, version, 'proxy', mediaBlobUrls.version, `${width}x${height}`].join(' '),
    compositionId,
    input: compositionRenderData(composition, textParentScale, scene3d),
    width,
    height,
  }
}

/**
 * The frames of a compound clip on its way through a panel, drawn no larger than `box` by one renderer. Of those that are
 * asked for while it draws only the newest counts.
 */
export class CompoundFrames {
  /**
   * The frame to draw next, or null once the loop has taken it. A newer call overwrites it.
   */
  private wanted: number | null = null
  private isDrawing = false
  private isDisposed = false
  private renderer: Promise<RenderOrchestrator> | null = null

  constructor(
    private readonly request: CompoundRequest,
    private readonly box: Size,
    private readonly show: (picture: OffscreenCanvas) => void,
  ) {}

  async draw(frame: number): Promise<void> {
    // Kept within the composition: of 100 frames, a request for 120 gives 99 and one for -5 gives
    // 0.
    this.wanted = Math.max(0, Math.min(frame, this.request.input.durationInFrames - 1))
    // The running loop will pick up the new frame. This call then resolves at once, before its
    // picture has been shown.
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
      // A dispose during the drawing left the closing to this place, so the renderer isn't taken
      // away in the middle of a frame.
      if (this.isDisposed) this.close()
    }
  }

  dispose(): void {
    this.isDisposed = true
    if (!this.isDrawing) this.close()
  }

  private open(): Promise<RenderOrchestrator> {
    const { width, height } = this.request
    // The tighter side decides, and nothing is enlarged: 1920 × 1080 in a box of 320 × 320 gives
    // 320 × 180. Very flat pictures keep at least 1 px a side.
    const scale = Math.min(1, this.box.width / width, this.box.height / height)
    const side = (length: number) => Math.max(1, Math.round(length * scale))
    return openCompoundRenderer(this.request, { width: side(width), height: side(height) })
  }

  private close(): void {
    // The renderer may still be opening, so disposal waits for it. A failed opening leaves nothing
    // to dispose and is ignored here.
    this.renderer?.then(
      (renderer) => renderer.dispose(),
      () => {},
    )
    this.renderer = null
  }
}

export function openCompoundRenderer(
  { input }: CompoundRequest,
  { width, height }: Size,
): Promise<RenderOrchestrator> {
  const canvas = new OffscreenCanvas(width, height)
  const context = createRenderCanvasContext(canvas, { colorSpace: input.colorSpace })
  return createCompositionRenderer(input, canvas, context, { mode: 'preview', useProxyMedia: true })
}
