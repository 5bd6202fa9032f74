import type { GraphicBackgroundFrame } from '@quobrix/agent-core/graphics/frame-inputs'
import { newReason } from '@/base/text-error'
import type { FrameAsker } from '@/media/records'
import type { CodeLayerRenderer } from './code-layer-renderer'
import { FrameDeadlineError } from './graphic-errors'
import type { PageFrameRequest } from './page-messages'

interface PoolOptions {
  deadlineMs: number
  idleMs: number
  maxWorkers: number
  /** What was drawn until then is blank. */
  onPagesLost(): void
}

/** All but the last page of a scene make room for those of the next one soon. */
const SPARE_IDLE_MS = 3000

/** Of all scenes. */
let openPages = 0

/** Keeps as many pages of a scene as there is work for, and replaces those that hang or lost their canvases. */
export class CodeLayerFramePool {
  /** With what closes them, the last used at the end. */
  private readonly idle = new Map<CodeLayerRenderer, ReturnType<typeof setTimeout>>()
  private readonly pages = new Set<CodeLayerRenderer>()
  private starting = 0
  private readonly waiting: (() => void)[] = []
  private isClosed = false

  constructor(
    first: CodeLayerRenderer,
    private readonly start: () => Promise<CodeLayerRenderer>,
    private readonly options: PoolOptions,
  ) {
    this.keep(first)
    this.rest(first)
  }

  async render(request: PageFrameRequest, asker?: FrameAsker): Promise<ImageBitmap> {
    const first = withCopiedPixels(request)
    return (await this.drawInTime(first, asker)) ?? (await this.drawInTime(request, asker)) ?? this.giveUp()
  }

  close(): void {
    this.isClosed = true
    for (const page of this.pages) this.drop(page)
    for (const wake of this.waiting.splice(0)) wake()
  }

  /** Null when the page was given up, as it missed the deadline or lost its canvases. */
  private async drawInTime(request: PageFrameRequest, asker?: FrameAsker): Promise<ImageBitmap | null> {
    const signal = asker?.signal
    signal?.throwIfAborted()
    const page = await this.freePage()
    let timer: ReturnType<typeof setTimeout> | undefined
    const missed = new Promise<'missed'>((resolve) => {
      timer = setTimeout(() => resolve('missed'), this.options.deadlineMs)
      signal?.addEventListener('abort', () => resolve('missed'), { once: true })
    })
    try {
      signal?.throwIfAborted()
      const drawing = page.draw(request, asker)
      const image = await Promise.race([drawing, missed])
      if (image instanceof ImageBitmap) return image
      drawing.catch(() => {}) // rejected as the page goes
      this.drop(page)
      signal?.throwIfAborted()
      if (image === null) this.dropLost()
      return null
    } finally {
      clearTimeout(timer)
      this.rest(page)
    }
  }

  /** Pages at work tell it themselves. */
  private dropLost(): void {
    for (const page of this.idle.keys()) this.drop(page)
    this.options.onPagesLost()
  }

  private giveUp(): never {
    throw new FrameDeadlineError(newReason('errors.slowScript'))
  }

  private async freePage(): Promise<CodeLayerRenderer> {
    for (;;) {
      this.assertOpen()
      const [page] = [...this.idle.keys()].slice(-1)
      if (page) {
        clearTimeout(this.idle.get(page))
        this.idle.delete(page)
        return page
      }
      const own = this.pages.size + this.starting
      // Each page is a process: more than there are cores only take each other's time.
      const hasRoom = own < this.options.maxWorkers && openPages < navigator.hardwareConcurrency
      if (own === 0 || hasRoom) return this.startPage()
      await new Promise<void>((resolve) => this.waiting.push(resolve))
    }
  }

  private async startPage(): Promise<CodeLayerRenderer> {
    this.starting++
    try {
      const page = await this.start()
      this.keep(page)
      if (this.isClosed) this.drop(page)
      this.assertOpen()
      return page
    } catch (error) {
      this.waiting.shift()?.()
      throw error
    } finally {
      this.starting--
    }
  }

  private assertOpen(): void {
    if (this.isClosed) throw new Error('The graphic scene is closed.')
  }

  private keep(page: CodeLayerRenderer): void {
    this.pages.add(page)
    openPages++
  }

  private rest(page: CodeLayerRenderer): void {
    if (this.pages.has(page)) {
      const isSpare = this.pages.size > 1
      const close = () => (isSpare && this.pages.size === 1 ? this.rest(page) : this.drop(page))
      this.idle.set(page, setTimeout(close, isSpare ? SPARE_IDLE_MS : this.options.idleMs))
    }
    this.waiting.shift()?.()
  }

  private drop(page: CodeLayerRenderer): void {
    if (!this.pages.delete(page)) return
    clearTimeout(this.idle.get(page))
    this.idle.delete(page)
    openPages--
    page.dispose()
  }
}

/** A page that hangs keeps what it was sent; copying here and handing over costs less than a message that copies. */
function withCopiedPixels({ background, inputs, ...request }: PageFrameRequest): PageFrameRequest {
  const copy = (picture: GraphicBackgroundFrame) => ({ ...picture, data: picture.data.slice(0) })
  return {
    ...request,
    ...(background && { background: copy(background) }),
    ...(inputs && { inputs: { ...inputs, ...(inputs.matte && { matte: copy(inputs.matte) }) } }),
  }
}
