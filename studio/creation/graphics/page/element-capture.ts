/** What browsers that draw HTML into a canvas add; the DOM types lack it. */
interface ElementContext extends CanvasRenderingContext2D {
  drawElementImage(element: Element, x: number, y: number): unknown
}

interface PaintedCanvas extends HTMLCanvasElement {
  /** Without it an element can be drawn at any time. */
  requestPaint?(): void
}

export interface ElementCapture {
  canvas: HTMLCanvasElement
  /**
   * Settles once the canvas is laid out, which a page is not before the one around it, and takes in what is drawn:
   * after the GPU process began anew, none does for a while.
   */
  ready(): Promise<void>
  /** The root on a clear canvas. */
  frame(fill?: string): Promise<ImageBitmap>
  /** Runs a drawing step while elements can be drawn; it must not wait. */
  pass(draw: (context: CanvasRenderingContext2D, drawRoot: () => void) => void): Promise<void>
  /**
   * Whether the browser ever lost the canvas: what the scene drew on others then is blank for good. Answers once
   * canvases hold pictures again.
   */
  wasLost(): Promise<boolean>
}

export class PaintTimeoutError extends Error {
  override name = 'PaintTimeoutError'
  constructor() {
    super('The browser did not paint the scene in time.')
  }
}

const PAINT_ATTEMPTS = 4
const PAINT_TIMEOUT_MS = 2000
const RESTORE_PROBE_MS = 50
const LONGEST_RESTORE_MS = 10_000

const afterProbeTime = () => new Promise((resolve) => setTimeout(resolve, RESTORE_PROBE_MS))

export function createElementCapture(canvas: PaintedCanvas, root: Element): ElementCapture {
  const context = canvas.getContext('2d') as ElementContext | null
  if (typeof context?.drawElementImage !== 'function') {
    throw new Error('This browser cannot draw HTML into a canvas (CanvasDrawElement is off).')
  }
  let wasLost = false
  canvas.addEventListener('contextlost', () => {
    wasLost = true
  })
  const drawRoot = () => {
    context.drawElementImage(root, 0, 0)
  }
  const pass: ElementCapture['pass'] = async (draw) => {
    const step = () => {
      context.reset()
      draw(context, drawRoot)
    }
    if (!canvas.requestPaint) return step()
    for (let attempt = 1; ; attempt++) {
      try {
        return await atNextPaint(canvas, step)
      } catch (error) {
        if (attempt === PAINT_ATTEMPTS) throw error
      }
    }
  }
  return {
    canvas,
    pass,
    async ready() {
      const end = performance.now() + LONGEST_RESTORE_MS
      while (performance.now() < end) {
        context.fillRect(0, 0, 1, 1)
        if (canvas.offsetWidth > 0 && context.getImageData(0, 0, 1, 1).data[3] !== 0) return
        await afterProbeTime()
      }
    },
    async frame(fill) {
      await pass(() => {
        if (fill) {
          context.fillStyle = fill
          context.fillRect(0, 0, canvas.width, canvas.height)
        }
        drawRoot()
      })
      return createImageBitmap(canvas)
    },
    async wasLost() {
      while (context.isContextLost()) {
        wasLost = true
        await afterProbeTime()
      }
      return wasLost
    },
  }
}

function atNextPaint(canvas: PaintedCanvas, step: () => void): Promise<void> {
  return new Promise((resolve, reject) => {
    const end = () => {
      clearTimeout(timer)
      canvas.removeEventListener('paint', paint)
    }
    const paint = () => {
      end()
      try {
        resolve(step())
      } catch (error) {
        reject(error)
      }
    }
    const timer = setTimeout(() => {
      end()
      reject(new PaintTimeoutError())
    }, PAINT_TIMEOUT_MS)
    canvas.addEventListener('paint', paint)
    canvas.requestPaint?.()
  })
}
