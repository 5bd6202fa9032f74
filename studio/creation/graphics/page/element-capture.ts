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
  /** The root on a clear canvas. */
  frame(fill?: string): Promise<ImageBitmap>
  /** Runs a drawing step while elements can be drawn; it must not wait. */
  pass(draw: (context: CanvasRenderingContext2D, drawRoot: () => void) => void): Promise<void>
}

export class PaintTimeoutError extends Error {
  override name = 'PaintTimeoutError'
  constructor() {
    super('The browser did not paint the scene in time.')
  }
}

const PAINT_ATTEMPTS = 4
const PAINT_TIMEOUT_MS = 2000

export function createElementCapture(canvas: PaintedCanvas, root: Element): ElementCapture {
  const context = canvas.getContext('2d') as ElementContext | null
  if (typeof context?.drawElementImage !== 'function') {
    throw new Error('This browser cannot draw HTML into a canvas (CanvasDrawElement is off).')
  }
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
