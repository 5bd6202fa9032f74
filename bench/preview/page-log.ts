import type { BrowserContext, Page } from 'playwright-core'

interface PageLog {
  /** A frame that a decoder was given; the same one twice has the same name. */
  packets: { decoder: string; packet: string }[]
  /** When each picture came onto the preview's canvas, ms. */
  pictures: number[]
}

/** Runs in the page and at the end of each of its workers. */
const NOTE_PACKETS = `{
  const decoder = 'document' in globalThis ? 'page' : self.name || 'import'
  const channel = new BroadcastChannel('decoded-packets')
  const { decode } = VideoDecoder.prototype
  VideoDecoder.prototype.decode = function (chunk) {
    channel.postMessage({ decoder, packet: chunk.timestamp + ':' + chunk.byteLength })
    return decode.call(this, chunk)
  }
}`

const COLLECT_PACKETS = `
  new BroadcastChannel('decoded-packets').onmessage = ({ data }) => pageLog.packets.push(data)
`

const COLLECT = `
  globalThis.pageLog = { packets: [], pictures: [] }
  const { drawImage } = CanvasRenderingContext2D.prototype
  CanvasRenderingContext2D.prototype.drawImage = function (...request) {
    if (this.canvas.dataset?.previewScreen !== undefined) pageLog.pictures.push(performance.now())
    return drawImage.apply(this, request)
  }
`

/**
 * Counts what the pages of this context show and decode from now on. Packets are told to every worker, which adds up over
 * minutes: whoever measures memory does without them.
 */
export async function logPage(context: BrowserContext, { packets }: { packets: boolean }): Promise<void> {
  await context.addInitScript(packets ? COLLECT + COLLECT_PACKETS + NOTE_PACKETS : COLLECT)
  if (!packets) return
  await context.route(/\.worker-[^/]*\.js$/, async (route) => {
    const response = await route.fetch()
    await route.fulfill({ response, body: `${await response.text()}\n;${NOTE_PACKETS}` })
  })
}

/** What was noted since the last call. */
export function takeLog(page: Page): Promise<PageLog> {
  return page.evaluate(() => {
    const { pageLog } = globalThis as unknown as { pageLog: PageLog }
    return { packets: pageLog.packets.splice(0), pictures: pageLog.pictures.splice(0) }
  })
}
