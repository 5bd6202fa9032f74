import type { HiddenPage } from '../shell/desktop-shell'
import { FetchRefusal, ToolbeltError } from './errors'
import { type GuardedProxy, startGuardedProxy } from './guarded-proxy'
import { type AddressRule, isPublicAddress } from './public-addresses'

/** A hidden page for one foreign web page. Whatever that page does, every call here ends. */
export interface CaptureWindow {
  /** Name and major version, as in "Chromium 143". */
  readonly engine: string
  load(url: string): Promise<void>
  /** Runs apart from the scripts of the page, which can't change what it sees. */
  evaluate(script: string): Promise<unknown>
  /** The visible area, in the size of the window. */
  screenshot(format: 'png' | 'jpeg'): Promise<Uint8Array>
  close(): Promise<void>
}

/** Opens a window of that size for a page. */
export type OpenCaptureWindow = (width: number, height: number) => Promise<CaptureWindow>

/** The part of the desktop's shell that captures use. */
export interface HiddenPages {
  readonly engine: string
  /** Every request of the page goes through the HTTP proxy, also those to this computer. */
  openHiddenPage(options: { width: number; height: number; proxy: string }): Promise<HiddenPage>
}

const LOAD_MS = 30_000
const ANSWER_MS = 30_000
/** To tell where it is; a page that still waits for its server doesn't. */
const ADDRESS_MS = 2000
const JPEG_QUALITY = 88
const EMPTY_PAGE = 'about:blank'

export async function openCaptureWindow(
  pages: HiddenPages,
  width: number,
  height: number,
  isAllowed: AddressRule = isPublicAddress,
): Promise<CaptureWindow> {
  const proxy = await startGuardedProxy(isAllowed)
  try {
    const page = await pages.openHiddenPage({ width, height, proxy: proxy.url })
    const ask = <T>(answer: Promise<T>) =>
      within(ANSWER_MS, answer, () => new ToolbeltError('The page did not answer within 30 seconds.'))
    const evaluate = (script: string) => ask(page.evaluate(script, { isolated: true }))
    let closing: Promise<unknown> | undefined
    return {
      engine: pages.engine,
      load: (url) => loadPage(page, proxy, url),
      evaluate,
      screenshot: (format) => ask(page.screenshot(format, format === 'jpeg' ? JPEG_QUALITY : undefined)),
      async close() {
        closing ??= Promise.all([page.close(), proxy.close()])
        await closing
      },
    }
  } catch (error) {
    await proxy.close()
    throw error
  }
}

/** A page that never stops loading is taken as it stands once there is something of it. */
async function loadPage(page: HiddenPage, proxy: GuardedProxy, url: string): Promise<void> {
  const late = new ToolbeltError(`${url} did not load within 30 seconds.`)
  try {
    await within(LOAD_MS, page.load(url), () => late)
  } catch (error) {
    if (error === late) {
      const address = page.evaluate('location.href', { isolated: true })
      if ((await within(ADDRESS_MS, address, () => late)) === EMPTY_PAGE) throw late
    } else {
      const reason = proxy.failureFor(new URL(url).hostname) ?? (error as Error)
      if (reason instanceof FetchRefusal) throw reason
      throw new ToolbeltError(`${url} did not load: ${reason.message}`)
    }
  }
  if (!proxy.isUsed)
    throw new Error('The hidden page did not take the way that its addresses are checked on.')
}

async function within<T>(limitMs: number, answer: Promise<T>, failure: () => Error): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(failure()), limitMs)
  })
  answer.catch(() => {}) // it may fail long after nobody waits any more
  return Promise.race([answer, late]).finally(() => clearTimeout(timer))
}
