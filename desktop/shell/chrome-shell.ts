/*
 * Joins one visible studio window and a headless browser, started on demand, into a single shell.
 * The window, the promise of the hidden browser and the page permissions live in the closure. The
 * engine name, notices and the badge go through the current window and throw until `openWindow`
 * has finished. Permissions are read when the window opens, so `allowPages` has to be called
 * first.
 */
import { mkdirSync } from 'node:fs'
import { findApplicationBundle } from './application-bundle'
import type { DesktopShell, PagePermission } from './desktop-shell'
import { watchForHang } from './hang-watch'
import { type HiddenPages, startHiddenPages } from './hidden-pages'
import { openInSystem, showInFiles } from './open-outside'
import { pickPaths } from './pick-paths'
import { askPerson } from './question'
import { openStudioWindow, type ShownWindow, type WindowHome } from './studio-window'

/** The windows of an installed Chrome or Chromium, in a profile of their own. */
export function openChromeShell(home: WindowHome): DesktopShell {
  let window: ShownWindow | undefined
  let hidden: Promise<HiddenPages> | undefined
  let permissions: readonly PagePermission[] = []
  mkdirSync(home.folder, { recursive: true, mode: 0o700 })

  const shown = () => {
    if (!window) throw new Error('The studio has no window yet.')
    return window
  }

  /** Started by the first page, and again when it broke. */
  function hiddenPages(): Promise<HiddenPages> {
    if (hidden) return hidden
    const started = startHiddenPages(home.folder)
    const forget = () => {
      if (hidden === started) hidden = undefined
    }
    // A failed start and an ended browser both empty the slot, so the next hidden page starts a
    // new browser instead of getting the promise of a dead one.
    started.then(({ ended }) => ended).then(forget, forget)
    hidden = started
    return started
  }

  return {
    get engine() {
      return shown().browser.name
    },
    application: findApplicationBundle(),
    async openWindow(options) {
      window = await openStudioWindow(home, options, permissions)
      window.onLink(openInSystem)
      watchForHang(window)
      return window
    },
    allowPages(allowed) {
      permissions = allowed
    },
    openHiddenPage: async (options) => (await hiddenPages()).openHiddenPage(options),
    pickPaths: (options) =>
      pickPaths(options, (question) => askPerson(shown(), question), { hasScreen: !home.isHeadless }),
    // `type` is dropped here, and `signal` travels as an argument of its own.
    ask: ({ signal, type: _type, ...question }) => askPerson(shown(), question, signal),
    notify: (notification) => shown().notify(notification),
    setBadge: (text) => shown().setBadge(text),
    openLink: openInSystem,
    showPath: showInFiles,
    async close() {
      // Either half may not have been started; its entry is then undefined, which `Promise.all`
      // takes as done.
      await Promise.all([window?.close(), hidden?.then((pages) => pages.close())])
    },
  }
}
