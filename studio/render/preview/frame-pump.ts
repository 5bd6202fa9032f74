import { createLogger } from '@/base/logger'

interface Wish {
  frame: number
  /** Else it is only drawn ahead. */
  isShown: boolean
}

const log = createLogger('PreviewRenderer')

/** Draws one frame after the other. Of those that are asked for meanwhile only the newest counts. */
export class FramePump {
  private wish: Wish | null = null
  private isDrawing = false
  /** What was drawn last, while it is good. */
  private drawn: { frame: number; picture: OffscreenCanvas } | null = null
  private edits = 0

  constructor(
    /** Null: the frame can't be drawn now. */
    private readonly draw: (frame: number) => Promise<OffscreenCanvas | null>,
    private readonly present: (frame: number, picture: OffscreenCanvas) => void,
  ) {}

  /** Shows the frame as soon as it can be drawn. */
  request(frame: number): void {
    this.take({ frame, isShown: true })
  }

  /** Draws the frame ahead, unless there is something to show. */
  prepare(frame: number): void {
    if (!this.wish) this.take({ frame, isShown: false })
  }

  /** The frame is drawn already. */
  has(frame: number): boolean {
    return this.drawn?.frame === frame
  }

  /** What has been drawn looks different now. */
  invalidate(): void {
    this.edits++
    this.drawn = null
  }

  private take(wish: Wish): void {
    this.wish = wish
    if (!this.isDrawing) void this.run()
  }

  private async run(): Promise<void> {
    this.isDrawing = true
    while (this.wish) {
      const { frame, isShown } = this.wish
      this.wish = null
      const picture = await this.pictureOf(frame)
      if (picture && isShown) this.present(frame, picture)
    }
    this.isDrawing = false
  }

  private async pictureOf(frame: number): Promise<OffscreenCanvas | null> {
    if (this.drawn && this.has(frame)) return this.drawn.picture
    this.drawn = null
    const { edits } = this
    try {
      const picture = await this.draw(frame)
      if (picture && edits === this.edits) this.drawn = { frame, picture }
      return picture
    } catch (error) {
      log.warn('A frame could not be drawn', { frame }, error)
      return null
    }
  }
}
