/*
 * Runs the studio's window: a browser with its own profile whose page is steered over the DevTools
 * protocol. The start sets cookies, permissions and listeners before it loads the studio, and what
 * the page and browser report afterwards becomes events for the rest of the shell. Browser, page
 * and target are held in one variable that recovery replaces, while address, badge and place live
 * beside it and carry over to the next browser. A crashed page is reloaded and a crashed browser
 * started again, within a shared limit; when that fails, the window counts as closed.
 */
import { EventEmitter } from 'node:events'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { createLogger } from '@/base/logger'
import { findCrashDump } from '../diagnostics/crash-dumps'
import { type BrowserProcess, crashFolder, startBrowser } from './browser-process'
import type { PagePermission, StudioWindow, StudioWindowOptions } from './desktop-shell'
import type { DevToolsSession } from './devtools'
import { callInPage, OWN_WORLD } from './page-call'
import { pageFilesOf } from './page-files'
import { emptyPage, syncWindowBackground } from './window-background'
import { readWindowPlace, type WindowPlace, writeWindowPlace } from './window-place'
import { markTitle, type PageReport, REPORT, showNotification, watchPage } from './window-script'

export interface WindowHome {
  /** Keeps the browser's profile and the window's place. */
  folder: string
  /** Of this machine; it answers for every address of `*.localhost`. */
  port: number
  isHeadless: boolean
}

/** The window as the other parts of the shell use it. It outlives its page and its browser when these break. */
export interface ShownWindow extends StudioWindow {
  readonly browser: BrowserProcess
  readonly profile: string
  readonly place: WindowPlace
  /**
   * Stays false while a crashed browser is being started again, and turns true once no recovery
   * follows.
   */
  readonly isClosed: boolean
  /** As `callInPage`, in the page that the window shows at this moment. */
  call<Argument, Result>(
    call: (argument: Argument) => Result | Promise<Result>,
    argument: Argument,
  ): Promise<Result>
  /** Loads the page anew, even one that hangs. */
  reload(): void
  onLink(listener: (url: string) => void): void
  /**
   * The text stays through reloads and restarts; an empty one takes the mark away.
   */
  setBadge(text: string): void
  notify(notification: { title: string; body: string; onClick(): void }): void
}

/**
 * The three belong to one browser process and are replaced together, so nobody should keep one of
 * them across a restart.
 */
interface Shown {
  browser: BrowserProcess
  page: DevToolsSession
  targetId: string
}

/**
 * A move or resize reaches the file with up to about this much delay; close looks once more, so
 * the last change isn't lost.
 */
const PLACE_CHECK_MS = 2_000
/** From a page's wish for another document to the browser's question whether to leave this one. */
const LEAVING_MS = 2_000
/** What breaks again and again is not started for ever. */
const RECOVERIES_A_MINUTE = 3

const log = createLogger('Desktop')

export async function openStudioWindow(
  home: WindowHome,
  options: StudioWindowOptions,
  permissions: readonly PagePermission[],
): Promise<ShownWindow> {
  // The border of the studio: cookies and permissions are given to this origin, and a document of
  // another one is sent out of the window.
  const { origin } = new URL(options.url)
  const profile = join(home.folder, 'browser')
  // Has to come before start, as the browser reads these settings when it first opens the profile.
  prepareProfile(profile)
  const placeFile = join(home.folder, 'window.json')
  let place = readWindowPlace(placeFile, options)
  const events = new EventEmitter()
  // The position in this list is the id that the page reports on a click. Entries are not removed,
  // so ids stay valid after the page has loaded again.
  const notifications: (() => void)[] = []
  let recoveries: number[] = []
  /** Where in the studio the person is. */
  let address = options.url
  let badge = ''
  let isFocused = false
  let isClosing = false
  let isClosed = false
  /** When the page itself asked for another document. */
  let leftAt = 0
  let shown = await start()
  // A failed look is ignored, since the browser may be gone or restarting at that moment; the next
  // tick tries again.
  const placeTimer = setInterval(() => lookAtPlace().catch(() => {}), PLACE_CHECK_MS)

  async function start(): Promise<Shown> {
    const browser = await startBrowser(profile, windowFlags(home, place))
    // A browser without windows would run unseen, so it is accepted only where headless was asked
    // for.
    if (browser.isHeadless && !home.isHeadless) {
      await browser.close()
      throw new Error('No browser with windows was found. Install Chrome or Chromium, or set QUOBRIX_CHROME.')
    }
    const { browser: control } = browser
    const cookies = Object.entries(options.cookies ?? {}).map(([name, value]) => ({
      name,
      value,
      url: origin,
      httpOnly: true,
      sameSite: 'Strict' as const,
    }))
    // Cookies and permissions are set before the navigation below, so the studio's first request
    // already carries them.
    await control.send('Storage.setCookies', { cookies })
    await control.send('Browser.grantPermissions', { origin, permissions: [...permissions] })
    const targetId = await firstPage(control)
    const page = await browser.attach(targetId)
    // Listeners are attached before the domains are enabled, so that no early event is missed. The
    // target's id is also the id of the page's main frame, which is why followPage can compare it
    // with frame ids.
    followPage(page, targetId)
    syncWindowBackground(page, place.isLight)
    followTargets(browser, targetId)
    // These must be done before the navigation: a script added for new documents doesn't run in
    // one that has already loaded.
    await Promise.all([
      page.send('Page.enable'),
      page.send('Inspector.enable'),
      page.send('Runtime.enable'), // without it no world gets the way to report
      page.send('Runtime.addBinding', { name: REPORT, executionContextName: OWN_WORLD }),
      page.send('Page.addScriptToEvaluateOnNewDocument', {
        source: `(${watchPage})()`,
        worldName: OWN_WORLD,
      }),
    ])
    // The flags give the normal size and position, and the window is maximized on top of that, so
    // restoring it leads back to the normal place.
    if (place.isMaximized) {
      const { windowId } = await control.send('Browser.getWindowForTarget', { targetId })
      await control.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'maximized' } })
    }
    // After a restart this is the last known address and not the first, so the person comes back
    // to where they were.
    await page.send('Page.navigate', { url: address })
    void browser.ended.then(recoverBrowser)
    return { browser, page, targetId }
  }

  function followPage(page: DevToolsSession, frameId: string): void {
    // Remembers when the page asked to go elsewhere. The dialog handler below needs it to tell
    // leaving from closing.
    page.on('Page.frameRequestedNavigation', (event) => {
      if (event.frameId === frameId && event.disposition === 'currentTab') leftAt = Date.now()
    })
    page.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== frameId) return
      leftAt = 0
      // The address is left as it was for a foreign document, so returnFrom still knows the way
      // back.
      if (new URL(frame.url).origin !== origin) return returnFrom(frame.url)
      address = frame.url
      events.emit('document')
    })
    // Moves within one document load nothing, so without this a restart would lead back to an
    // older place.
    page.on('Page.navigatedWithinDocument', (event) => {
      if (event.frameId === frameId) address = event.url
    })
    // A new document begins with a title without the mark, so the badge is put on again once its
    // title can be there.
    page.on('Page.domContentEventFired', () => {
      if (badge) void callInPage(page, frameId, markTitle, badge).catch(() => {})
    })
    page.on('Page.loadEventFired', () => {
      // The browser asks before it closes a page only if the person has touched it.
      page.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {})
    })
    // The same dialog appears for a reload and for a closed window. If the page asked to leave at
    // 10,000 ms and the dialog opens at 10,300, the gap of 300 is under LEAVING_MS and the page
    // may go. Without such a wish leftAt is 0 and the gap is huge: the close is held back and
    // passed on as close-request, provided that someone listens and close has not been called.
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return
      const isLeaving = Date.now() - leftAt < LEAVING_MS
      const isAskedToClose = !isLeaving && !isClosing && events.listenerCount('close-request') > 0
      page.send('Page.handleJavaScriptDialog', { accept: !isAskedToClose }).catch(() => {})
      if (isAskedToClose) events.emit('close-request')
    })
    page.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === REPORT) receive(JSON.parse(payload))
    })
    page.on('Inspector.targetCrashed', () => {
      void noteCrash('desktop.window.page-crashed', profile)
      if (mayRecover()) page.send('Page.reload').catch(() => {})
    })
  }

  /** Nothing foreign stays in the window. */
  function returnFrom(url: string): void {
    // Other schemes pass, among them the empty data: page with which the window starts.
    if (!/^https?:/.test(url)) return
    events.emit('link', url)
    shown.page.send('Page.navigate', { url: address }).catch(() => {})
  }

  /** Whatever else opens as a window belongs into the person's own browser. */
  function followTargets({ browser, close }: BrowserProcess, targetId: string): void {
    // One target can be reported several times, on creation and on each change; the set keeps its
    // link from being opened twice.
    const sentAway = new Set<string>()
    const sendAway = ({ targetInfo }: { targetInfo: { targetId: string; type: string; url: string } }) => {
      const { url, type } = targetInfo
      // A new window often begins without a web address and is looked at again when its address
      // changes. The drawn question's own window has a data: address, so it is left alone.
      if (type !== 'page' || targetInfo.targetId === targetId || !/^https?:/.test(url)) return
      if (sentAway.has(targetInfo.targetId)) return
      sentAway.add(targetInfo.targetId)
      browser.send('Target.closeTarget', { targetId: targetInfo.targetId }).catch(() => {})
      // A second window of the studio itself is closed without a link, because the person's own
      // browser has neither its cookies nor its host mapping.
      if (new URL(url).origin !== origin) events.emit('link', url)
    }
    browser.on('Target.targetCreated', sendAway)
    browser.on('Target.targetInfoChanged', sendAway)
    // When the studio's own page is gone, the browser is closed with it, and the end of the
    // process leads to recoverBrowser.
    browser.on('Target.targetDestroyed', (event) => {
      if (event.targetId === targetId) void close()
    })
    browser.send('Target.setDiscoverTargets', { discover: true }).catch(() => {})
  }

  function receive(report: PageReport): void {
    if (report.kind === 'link') events.emit('link', report.url)
    else if (report.kind === 'notification-click') notifications[report.id]?.()
    else if (report.kind === 'theme') {
      keepPlace({ isLight: report.isLight })
      syncWindowBackground(shown.page, report.isLight)
    } else {
      isFocused = report.isFocused
      if (isFocused) events.emit('focus')
    }
  }

  // Exit code 0 is an ordinary end; another code, or null, counts as a crash unless close was
  // called. When the limit is reached or the new start fails, the code falls through to the end,
  // stops the timer and tells of the closing.
  async function recoverBrowser(exitCode: number | null): Promise<void> {
    if (!isClosing && exitCode !== 0 && mayRecover()) {
      void noteCrash('desktop.window.browser-crashed', profile)
      try {
        shown = await start()
        return
      } catch (error) {
        log.error('desktop.window.restart-failed', error)
      }
    }
    clearInterval(placeTimer)
    isClosed = true
    events.emit('closed')
  }

  // Each call is counted, even one that is refused, and page and browser share the count. Calls at
  // 0, 10 and 20 seconds are allowed; a fourth at 30 finds four entries within the minute and is
  // refused.
  function mayRecover(): boolean {
    const now = Date.now()
    recoveries = [...recoveries.filter((time) => now - time < 60_000), now]
    return recoveries.length <= RECOVERIES_A_MINUTE
  }

  async function lookAtPlace(): Promise<void> {
    const { browser, targetId } = shown
    const { bounds } = await browser.browser.send('Browser.getWindowForTarget', { targetId })
    // The bounds are taken over in the normal state alone. A maximized window changes just the
    // flag and keeps its earlier size for later; a minimized or fullscreen one changes nothing.
    const { windowState, ...normal } = bounds
    if (windowState === 'normal') keepPlace({ ...normal, isMaximized: false })
    if (windowState === 'maximized') keepPlace({ isMaximized: true })
  }

  function keepPlace(changes: Partial<WindowPlace>): void {
    const next = { ...place, ...changes }
    // The place is looked at every two seconds, so without this check the file would be written
    // each time.
    if (isDeepStrictEqual(next, place)) return
    place = next
    writeWindowPlace(placeFile, place)
  }

  // Browser, place and the rest are getters because their variables are replaced over time; plain
  // values would go on showing the first browser after a restart.
  return {
    get browser() {
      return shown.browser
    },
    profile,
    get place() {
      return place
    },
    get isClosed() {
      return isClosed
    },
    get isFocused() {
      return isFocused
    },
    get files() {
      return pageFilesOf(shown.page)
    },
    call: (call, argument) => callInPage(shown.page, shown.targetId, call, argument),
    show() {
      shown.page.send('Page.bringToFront').catch(() => {})
    },
    async close() {
      // Set first: from here on the page's leave dialog is accepted and the browser's end starts
      // no recovery. The place is read before the browser closes, as it can't be asked afterwards.
      isClosing = true
      await lookAtPlace().catch(() => {})
      await shown.browser.close()
    },
    onCloseRequest: (listener) => void events.on('close-request', listener),
    // Returns a function that takes the listener off again.
    onFocus(listener) {
      events.on('focus', listener)
      return () => void events.off('focus', listener)
    },
    onDocument: (listener) => void events.on('document', listener),
    onClosed: (listener) => void events.on('closed', listener),
    // Counts as a crash, so it draws on the same limit of three recoveries a minute.
    reload() {
      // This reaches even a page that hangs, and recovery loads it again.
      shown.page.send('Page.crash').catch(() => {})
    },
    onLink: (listener) => void events.on('link', listener),
    async allowMicrophone(isAllowed) {
      await shown.browser.browser.send('Browser.setPermission', {
        origin,
        permission: { name: 'microphone' },
        setting: isAllowed ? 'granted' : 'denied',
      })
    },
    setBadge(text) {
      // Kept even if the call below fails, so the next document gets the mark.
      badge = text
      callInPage(shown.page, shown.targetId, markTitle, text).catch(() => {})
    },
    notify({ title, body, onClick }) {
      // push returns the new length, so the first notification gets id 0, which is its index in
      // the list.
      const id = notifications.push(onClick) - 1
      callInPage(shown.page, shown.targetId, showNotification, { id, title, body }).catch(() => {})
    },
  }
}

/** The dump stays on this computer, for whoever looks into the crash. */
async function noteCrash(event: string, profile: string): Promise<void> {
  const dump = await findCrashDump(crashFolder(profile), Date.now())
  log.warn(event, ...(dump ? [{ dump }] : []))
}

/**
 * Requests to any name under localhost on port 80 go to the host's port on this machine. The
 * position is left to the browser unless both left and top are known.
 */
function windowFlags({ port, isHeadless }: WindowHome, place: WindowPlace): string[] {
  const { left, top, width, height, isLight } = place
  return [
    `--app=${emptyPage(isLight)}`,
    `--host-resolver-rules=MAP *.localhost:80 127.0.0.1:${port}`,
    `--window-size=${width},${height}`,
    ...(left === undefined || top === undefined ? [] : [`--window-position=${left},${top}`]),
    ...(isHeadless ? ['--headless=new'] : []),
  ]
}

const ALLOWED = 1
const REFUSED = 2
const SETTINGS = {
  automatic_downloads: ALLOWED, // else the browser saves the first film, and refuses the next
  // The studio reaches folders through the host, which remembers what the person picked.
  file_system_read_guard: REFUSED,
  file_system_write_guard: REFUSED,
}

/** The browser goes on with the settings that it finds at its first start. */
function prepareProfile(profile: string): void {
  // An existing file is left untouched, so settings changed later in the browser survive the next
  // start.
  const preferences = join(profile, 'Default', 'Preferences')
  if (existsSync(preferences)) return
  mkdirSync(dirname(preferences), { recursive: true, mode: 0o700 })
  writeFileSync(preferences, JSON.stringify({ profile: { default_content_setting_values: SETTINGS } }))
}

/** A headless browser may begin without one. */
async function firstPage(browser: DevToolsSession): Promise<string> {
  const { targetInfos } = await browser.send('Target.getTargets')
  const first = targetInfos.find(({ type }) => type === 'page')
  return first?.targetId ?? (await browser.send('Target.createTarget', { url: 'about:blank' })).targetId
}
