import type { CodeLayerRenderer } from './code-layer-renderer'
import { FrameDeadlineError } from './graphic-errors'
import type { PageFrameRequest } from './page-messages'

/** Keeps a scene's page while there is work for it, and replaces one that hangs. */
export class CodeLayerFramePool {
  private renderer: Promise<CodeLayerRenderer> | null
  private idleTimer: ReturnType<typeof setTimeout> | undefined
  private isClosed = false

  constructor(
    first: CodeLayerRenderer,
    private readonly restart: () => Promise<CodeLayerRenderer>,
    private readonly options: { deadlineMs: number; idleMs: number },
  ) {
    this.renderer = Promise.resolve(first)
    this.rest()
  }

  /** One frame at a time. */
  async render(request: PageFrameRequest): Promise<ImageBitmap> {
    clearTimeout(this.idleTimer)
    try {
      return (await this.drawInTime(request)) ?? (await this.drawInTime(request)) ?? this.giveUp()
    } finally {
      this.rest()
    }
  }

  /** Starts the page again when it had been closed. */
  async warm(): Promise<void> {
    await this.running()
  }

  close(): void {
    this.isClosed = true
    clearTimeout(this.idleTimer)
    this.drop()
  }

  /** Null when the page missed the deadline and was given up. */
  private async drawInTime(request: PageFrameRequest): Promise<ImageBitmap | null> {
    const renderer = await this.running()
    let timer: ReturnType<typeof setTimeout> | undefined
    const missed = new Promise<null>((resolve) => {
      timer = setTimeout(() => resolve(null), this.options.deadlineMs)
    })
    const drawing = renderer.draw(request)
    const image = await Promise.race([drawing, missed]).finally(() => clearTimeout(timer))
    if (!image) {
      drawing.catch(() => {}) // rejected as the page goes
      this.drop()
    }
    return image
  }

  private giveUp(): never {
    throw new FrameDeadlineError('The frame missed its deadline twice.')
  }

  private running(): Promise<CodeLayerRenderer> {
    if (this.isClosed) throw new Error('The graphic scene is closed.')
    if (this.renderer) return this.renderer
    const starting = this.restart()
    this.renderer = starting
    starting.catch(() => {
      if (this.renderer === starting) this.renderer = null
    })
    return starting
  }

  private rest(): void {
    if (!this.isClosed) this.idleTimer = setTimeout(() => this.drop(), this.options.idleMs)
  }

  private drop(): void {
    this.renderer?.then((renderer) => renderer.dispose()).catch(() => {})
    this.renderer = null
  }
}
