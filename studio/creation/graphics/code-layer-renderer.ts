import { pixelBuffersOf } from '@/media/export/graphic-frames'
import type { FrameAsker } from '@/media/records'
import type { PartBox } from '@/render/records'
import { GraphicSceneError } from './graphic-errors'
import type { PageAnswer, PageFrameRequest, SessionInput } from './page-messages'

/** Of a frame of the scene, as one layer shows it. */
export type ReportBoxes = (boxes: PartBox[], frame: number, asker?: FrameAsker) => void

interface Waiting {
  resolve(answer: Exclude<PageAnswer, { type: 'failed' }>): void
  reject(error: Error): void
}

/** A browser lets a page that is quite clear draw but once a second, which is right only for one at rest. */
const UNSEEN = '0.0001'
const REST_AFTER_MS = 1000

/** One sandboxed page with a scene in it, which draws one frame at a time. */
export class CodeLayerRenderer {
  private readonly frame = document.createElement('iframe')
  private readonly channel = new MessageChannel()
  private waiting: Waiting | null = null
  private resting: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly input: SessionInput,
    private readonly pageUrl: string,
    private readonly onBoxes?: ReportBoxes,
  ) {
    this.channel.port1.onmessage = ({ data }: MessageEvent<PageAnswer>) => this.take(data)
  }

  async start(timeoutMs: number): Promise<void> {
    const { frame, input } = this
    frame.setAttribute('sandbox', 'allow-scripts')
    frame.tabIndex = -1
    // As large as the scene: its units of the viewport and its media queries go by it.
    frame.style.cssText = `position: absolute; border: 0; width: ${input.width}px; height: ${input.height}px;`
    frame.src = this.pageUrl
    let isLoaded = false
    frame.addEventListener('load', () => {
      if (isLoaded) this.fail(new GraphicSceneError('The scene left its page.'))
      else frame.contentWindow?.postMessage(input, '*', [this.channel.port2])
      isLoaded = true
    })
    const started = this.awaitAnswer()
    codeLayerHostElement().append(frame)
    // Until it is laid out its page can draw nothing, and a tab in the background lays out nothing by itself.
    frame.getBoundingClientRect()
    const timer = setTimeout(() => this.fail(new Error('The scene did not start in time.')), timeoutMs)
    await started.finally(() => clearTimeout(timer))
  }

  /** Takes the pixels of the request along. Null once the browser lost the canvases of the page. */
  async draw(request: PageFrameRequest, asker?: FrameAsker): Promise<ImageBitmap | null> {
    const answered = this.awaitAnswer()
    this.channel.port1.postMessage(request, pixelBuffersOf(request))
    const answer = await answered
    if (answer.type === 'lost') return null
    if (answer.type !== 'drawn' || !(answer.image instanceof ImageBitmap)) {
      throw new GraphicSceneError('The scene answered without a picture.')
    }
    if (answer.boxes) this.onBoxes?.(answer.boxes, request.frame, asker)
    return answer.image
  }

  dispose(): void {
    this.fail(new Error('The graphic scene is closed.'))
    this.channel.port1.close()
    this.frame.remove()
  }

  private awaitAnswer(): Promise<Exclude<PageAnswer, { type: 'failed' }>> {
    clearTimeout(this.resting)
    this.frame.style.opacity = UNSEEN
    return new Promise((resolve, reject) => {
      this.waiting = { resolve, reject }
    })
  }

  private take(answer: PageAnswer): void {
    if (answer.type === 'failed') {
      const { isSceneFault, message } = answer
      this.fail(isSceneFault ? new GraphicSceneError(message) : new Error(message))
    } else {
      this.waiting?.resolve(answer)
      this.rest()
    }
  }

  private fail(error: Error): void {
    this.waiting?.reject(error)
    this.rest()
  }

  private rest(): void {
    this.waiting = null
    clearTimeout(this.resting)
    this.resting = setTimeout(() => {
      this.frame.style.opacity = '0'
    }, REST_AFTER_MS)
  }
}

/** Holds every code-layer page of the window; outside the view a browser would stop painting them. */
function codeLayerHostElement(): HTMLElement {
  const present = document.querySelector<HTMLElement>('[data-quobrix-code-layers]')
  if (present) return present
  const host = document.createElement('div')
  host.dataset.quobrixCodeLayers = ''
  host.ariaHidden = 'true'
  host.style.cssText =
    'position: fixed; top: 0; left: 0; width: 0; height: 0; overflow: visible; pointer-events: none; z-index: 2147483647;'
  document.documentElement.append(host)
  document.removeEventListener('fullscreenchange', followFullScreen)
  document.addEventListener('fullscreenchange', followFullScreen)
  followFullScreen()
  return host
}

/** Only what lies in the element that fills the screen is painted. Moved any other way, the pages would load anew. */
function followFullScreen(): void {
  const host = document.querySelector('[data-quobrix-code-layers]')
  const home = document.fullscreenElement ?? document.documentElement
  if (host && host.parentElement !== home && 'moveBefore' in home) {
    ;(home as { moveBefore(node: Node, before: null): void }).moveBefore(host, null)
  }
}
