import { spawn } from 'node:child_process'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as delay } from 'node:timers/promises'
import { killProcess } from '@/headless/lib/browser-close'
import { type ChromeBinary, findChrome } from '@/headless/lib/chrome-binary'
import { programEnvironment } from '@/headless/lib/outside-programs'
import { chromeArgsOfEnvironment } from '@/headless/lib/page-session'
import { type DevTools, speakDevTools } from './devtools'

export interface BrowserProcess extends DevTools {
  /** Its name and major version, as in "Chromium 143". */
  readonly name: string
  readonly isHeadless: boolean
  /** Answers the exit code; none when the process was killed or broke. */
  readonly ended: Promise<number | null>
  /** Asks nobody; a browser that doesn't follow is killed. */
  close(): Promise<void>
}

const CLOSE_MS = 10_000
/** A browser that lost its host needs a moment to leave the profile. */
const BUSY_PROFILE_RETRIES = 8
const BUSY_PROFILE_WAIT_MS = 500

const QUIET_START = [
  '--no-default-browser-check',
  '--test-type=', // takes the bar away that warns of unusual flags
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-features=Translate,MediaRouter,GlobalMediaControls', // in place of those that the engine turns off
  '--password-store=basic', // no page keeps a password, and the system's store would ask the person to open it
  '--use-mock-keychain',
]

/** A film goes on rendering and playing while its window is covered. */
const WORK_IN_BACKGROUND = [
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
]

const NO_SCREEN = 'there is no screen to open a window on: neither DISPLAY nor WAYLAND_DISPLAY is set'

/** Where the browser leaves what it was doing when it or a page of it broke. */
export function crashFolder(profile: string): string {
  return join(profile, 'Crash Reports')
}

/** Starts a browser of its own in the profile folder and speaks with it. */
export async function startBrowser(profile: string, args: readonly string[]): Promise<BrowserProcess> {
  const chrome = await findChrome()
  for (let retry = 0; ; retry++) {
    const { child, ended, devTools } = launch(chrome, profile, args)
    try {
      const { product, userAgent } = await devTools.browser.send('Browser.getVersion')
      return {
        ...devTools,
        name: productName(product),
        isHeadless: userAgent.includes('Headless'),
        ended,
        async close() {
          const timer = setTimeout(killProcess, CLOSE_MS, child)
          await devTools.browser.send('Browser.close').catch(() => {}) // it goes before it answers
          await ended
          clearTimeout(timer)
        },
      }
    } catch (error) {
      const exitCode = await ended
      // It handed over to the browser that still has the profile.
      if (exitCode === 0 && retry < BUSY_PROFILE_RETRIES) await delay(BUSY_PROFILE_WAIT_MS)
      else {
        const reason = lacksScreen(args) ? NO_SCREEN : `exit code ${exitCode}`
        throw new Error(`${chrome.path} did not start (${reason}).`, { cause: error })
      }
    }
  }
}

/** Lets the browser that has the profile open one more app window. */
export async function openAnotherWindow(profile: string, url: string): Promise<void> {
  const { path, env } = await findChrome()
  spawn(path, [...ownFlags(profile), `--app=${url}`], {
    env: { ...programEnvironment(), ...env },
    stdio: 'ignore',
  })
    .on('error', () => {})
    .unref()
}

function lacksScreen(args: readonly string[]): boolean {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  const isHeadless = args.some((arg) => arg.startsWith('--headless'))
  return process.platform === 'linux' && !isHeadless && !DISPLAY && !WAYLAND_DISPLAY
}

function launch({ path, env }: ChromeBinary, profile: string, args: readonly string[]) {
  const child = spawn(path, [...ownFlags(profile), '--remote-debugging-pipe', ...args], {
    env: { ...programEnvironment(), ...env, BREAKPAD_DUMP_LOCATION: crashFolder(profile) },
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    // Ctrl+C in the terminal is for the host, which saves before it closes the browser.
    detached: process.platform !== 'win32',
  })
  const ended = new Promise<number | null>((end) => {
    child.once('exit', end).once('error', () => end(null))
  })
  const [, , , write, read] = child.stdio as [null, null, null, Writable, Readable]
  return { child, ended, devTools: speakDevTools(read, write) }
}

function ownFlags(profile: string): string[] {
  const flags = [
    ...chromeArgsOfEnvironment(),
    ...QUIET_START,
    ...WORK_IN_BACKGROUND,
    `--user-data-dir=${profile}`,
  ]
  // The browser refuses to isolate its pages as root.
  return process.getuid?.() === 0 ? [...flags, '--no-sandbox'] : flags
}

function productName(product: string): string {
  const [name = '', version = ''] = product.split('/')
  return `${name.replace('Headless', '')} ${Number.parseInt(version, 10)}`
}
