/*
 * Wraps the session of one page in an object that loads addresses, runs expressions and takes
 * screenshots. A single promise, `stop`, rejects when the page closes or crashes, and the methods
 * race their long waits against it, so they end with the page. Dialogs are dismissed as they open.
 */
import type { HiddenPage } from './desktop-shell'
import type { DevToolsSession } from './devtools'

const ISOLATED_WORLD = 'quobrix'

/** Drives a page of a headless browser. No dialog of the page holds it up. */
export async function driveHiddenPage(
  page: DevToolsSession,
  {
    frameId,
    width,
    height,
    close,
  }: { frameId: string; width: number; height: number; close(): Promise<void> },
): Promise<HiddenPage> {
  let stopped: Error | undefined
  let refuse = (_: Error) => {}
  const stop = new Promise<never>((_, reject) => {
    refuse = reject
  })
  // A page may end while nobody races against `stop`; without this handler that would be an
  // unhandled rejection, which by default ends a Node process.
  stop.catch(() => {})

  const end = (reason: string) => {
    // The first reason stays: a close that follows a crash doesn't replace it.
    stopped ??= new Error(reason)
    refuse(stopped)
  }

  page.on('close', () => end('The page has closed.'))
  page.on('Inspector.targetCrashed', () => end('The page stopped (crashed).'))
  page.on('Page.javascriptDialogOpening', () => {
    page.send('Page.handleJavaScriptDialog', { accept: false }).catch(() => {})
  })
  await Promise.all([
    page.send('Page.enable'),
    page.send('Page.setLifecycleEventsEnabled', { enabled: true }),
    page.send('Inspector.enable'),
    page.send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false }),
  ])

  return {
    async load(url) {
      const { frameTree } = await page.send('Page.getFrameTree')
      const loaded = new Promise<void>((done) => {
        const watch = ({ name, loaderId, ...event }: { name: string; loaderId: string; frameId: string }) => {
          // Only the `load` of a new document in the page's main frame counts. An iframe has
          // another `frameId`, and a late event of the document shown before carries the old
          // `loaderId`.
          if (name !== 'load' || event.frameId !== frameId || loaderId === frameTree.frame.loaderId) return
          page.off('Page.lifecycleEvent', watch)
          done()
        }
        // Listens before navigating, or a fast page could fire `load` unheard.
        page.on('Page.lifecycleEvent', watch)
      })
      const { errorText } = await Promise.race([stop, page.send('Page.navigate', { url })])
      if (errorText) throw new Error(errorText)
      await Promise.race([stop, loaded])
    },
    async evaluate(expression, { isolated } = {}) {
      if (stopped) throw stopped
      // Without `isolated`, `contextId` stays undefined and the expression runs in the same world
      // as the page's own scripts.
      const world = isolated
        ? await page.send('Page.createIsolatedWorld', { frameId, worldName: ISOLATED_WORLD })
        : undefined
      const { result, exceptionDetails } = await Promise.race([
        stop,
        page.send('Runtime.evaluate', {
          expression,
          awaitPromise: true,
          returnByValue: true,
          userGesture: !isolated, // a foreign page would be free to open windows for a while
          contextId: world?.executionContextId,
        }),
      ])
      if (!exceptionDetails) return result.value
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    },
    async screenshot(format, quality) {
      const { data } = await Promise.race([stop, page.send('Page.captureScreenshot', { format, quality })])
      return Buffer.from(data, 'base64')
    },
    close,
  }
}
