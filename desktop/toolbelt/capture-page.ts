import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Provenance, TEXT_MAP_FILE, type TextMap } from '@quobrix/desktop-bridge/toolbelt'
import type { CaptureWindow } from './capture-window'
import { FetchRefusal, ToolbeltError } from './errors'
import { refusalFor, siteOf } from './link-refusals'
import { readTextMapSchema, TEXT_MAP_SCRIPT } from './text-map-script'

export interface CaptureOptions {
  url: string
  /** The folder to write into. */
  out: string
  maxScreens: number
  /** Length of the ride through the page; 0 makes none. */
  scrollSeconds: number
  signal?: AbortSignal
}

const SCROLL_FOLDER = 'scroll'
const SCROLL_FPS = 30
const MAX_SCROLL_FRAMES = 900

const MOST_SCREENS = 40

const NEXT_FRAMES = 'new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))'

/** Waits for fonts and pictures, but not for ever. Many pages load and show things only as somebody comes near. */
const SETTLE_SCRIPT = `(async () => {
  const within = (ms, wait) =>
    Promise.race([wait.catch(() => {}), new Promise((late) => setTimeout(late, ms))])
  const drawn = () => ${NEXT_FRAMES}
  await within(3000, document.fonts.ready)
  for (let screen = 1; screen < ${MOST_SCREENS}; screen++) {
    const before = scrollY
    scrollTo({ top: screen * innerHeight, behavior: 'instant' })
    await drawn()
    if (scrollY === before) break
  }
  scrollTo({ top: 0, behavior: 'instant' })
  const missing = [...document.images].filter((image) => !image.complete && image.getClientRects().length > 0)
  await within(5000, Promise.allSettled(missing.map((image) => image.decode())))
  await drawn()
})()`

/** Answers the offset that the page has reached. */
const scrollScript = (y: number) => `(async () => {
  scrollTo({ left: 0, top: ${Math.max(0, Math.round(y))}, behavior: 'instant' })
  await ${NEXT_FRAMES}
  return scrollY
})()`

/** Turns a web page into pictures and a record of its texts. The window is closed in every case. */
export async function capturePage(
  window: CaptureWindow,
  options: CaptureOptions,
): Promise<{ textMap: TextMap; provenance: Provenance }> {
  const { url, signal } = options
  // What waits for the page then fails at once.
  const stop = () => void window.close().catch(() => {})
  signal?.addEventListener('abort', stop)
  try {
    signal?.throwIfAborted()
    assertAllowed(url)
    await window.load(url)
    await window.evaluate(SETTLE_SCRIPT)
    const textMap = await readTextMap(window)
    assertAllowed(textMap.url)
    await takeScreens(window, textMap, options)
    await filmScroll(window, textMap, options)
    await writeFile(join(options.out, TEXT_MAP_FILE), `${JSON.stringify(textMap, null, 2)}\n`)
    return { textMap, provenance: provenanceOf(url, textMap, window.engine) }
  } catch (error) {
    throw signal?.aborted ? new ToolbeltError('The capture was stopped.') : error
  } finally {
    signal?.removeEventListener('abort', stop)
    await window.close()
  }
}

function assertAllowed(url: string): void {
  const refusal = refusalFor(url)
  if (refusal) throw new FetchRefusal(refusal)
}

async function readTextMap(window: CaptureWindow): Promise<TextMap> {
  const read = readTextMapSchema.safeParse(await window.evaluate(TEXT_MAP_SCRIPT))
  if (!read.success) throw new ToolbeltError('The page could not be read.')
  return read.data
}

/** How far the page can be scrolled. */
function reachOf({ page, viewport }: TextMap): number {
  return Math.max(0, page.height - viewport.height)
}

/** One screenful after the other; the last one shows the end of the page. */
async function takeScreens(
  window: CaptureWindow,
  textMap: TextMap,
  { out, maxScreens, signal }: CaptureOptions,
): Promise<void> {
  const reach = reachOf(textMap)
  for (let index = 0; index < maxScreens; index++) {
    signal?.throwIfAborted()
    const target = Math.min(index * textMap.viewport.height, reach)
    const scrollY = await scrollTo(window, target)
    const file = `screen-${String(index + 1).padStart(2, '0')}.png`
    await writeFile(join(out, file), await window.screenshot('png'))
    textMap.screens.push({ file, scrollY })
    if (target === reach) break
  }
}

/** Pictures of one ride from the top of the page to its end, which begins and ends at rest. */
async function filmScroll(
  window: CaptureWindow,
  textMap: TextMap,
  { out, scrollSeconds, signal }: CaptureOptions,
): Promise<void> {
  const frames = Math.min(MAX_SCROLL_FRAMES, Math.round(scrollSeconds * SCROLL_FPS))
  const reach = reachOf(textMap)
  if (frames < 2 || reach === 0) return
  await mkdir(join(out, SCROLL_FOLDER), { recursive: true })
  for (let frame = 0; frame < frames; frame++) {
    signal?.throwIfAborted()
    await scrollTo(window, easeInOut(frame / (frames - 1)) * reach)
    const file = `frame-${String(frame + 1).padStart(5, '0')}.jpg`
    await writeFile(join(out, SCROLL_FOLDER, file), await window.screenshot('jpeg'))
  }
  textMap.scroll = { folder: SCROLL_FOLDER, fps: SCROLL_FPS, frames }
}

async function scrollTo(window: CaptureWindow, y: number): Promise<number> {
  const reached = await window.evaluate(scrollScript(y))
  return Math.round(typeof reached === 'number' ? reached : y)
}

function easeInOut(time: number): number {
  return time < 0.5 ? 2 * time ** 2 : 1 - (2 - 2 * time) ** 2 / 2
}

function provenanceOf(url: string, { title, meta, url: finalUrl }: TextMap, engine: string): Provenance {
  const details = {
    title: title.slice(0, 300),
    author: meta.author?.slice(0, 200),
    license: meta.license?.slice(0, 300),
  }
  const known = Object.fromEntries(Object.entries(details).filter(([, value]) => value))
  return {
    sourceUrl: url,
    site: siteOf(finalUrl),
    ...known,
    fetchedAt: new Date().toISOString(),
    via: `Quobrix capture (${engine})`,
  }
}
