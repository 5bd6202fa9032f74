/*
 * Starts the desktop program in a temporary home and gives tests the means to steer it: more
 * starts, its command line, and a Playwright connection to its window. The environment ties these
 * together, since the host and the commands find each other through the same home and runtime
 * folder. The browser picks its own debugging port and writes it into the profile, where lookInto
 * reads it. At the end all started hosts are stopped before the home is removed.
 */
import { type ChildProcess, execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { type Browser, chromium, type Page } from 'playwright-core'
import { onTestFinished } from 'vitest'
import { installStandIn } from '../agent-host/stand-in-fixture'
import { supportFolder } from '../cli/engine-options'
import type { AtEnd } from './desktop-host'

const QUOBRIX = fileURLToPath(new URL('../cli/quobrix.mjs', import.meta.url))
const STARTED_MS = 20_000
const LOOK_AGAIN_MS = 100

/** A home of its own, with a coding agent on the path. */
export async function openStudioWindow(atEnd: AtEnd = onTestFinished) {
  const home = await mkdtemp(join(tmpdir(), 'quobrix-desktop-'))
  installStandIn(home)
  const env = {
    ...process.env,
    HOME: home,
    XDG_CONFIG_HOME: join(home, 'config'),
    QUOBRIX_RUNTIME_DIR: join(home, 'runtime'),
    PATH: [home, process.env.PATH].join(delimiter),
    // The same window as a person's, with a second way in for the test.
    QUOBRIX_STUDIO_CHROME_ARGS: '--remote-debugging-port=0',
  }
  const started: ChildProcess[] = []
  const start = () => {
    const host = spawn(process.execPath, [QUOBRIX, 'studio', '--headless'], { env, stdio: 'inherit' })
    started.push(host)
    return host
  }
  const host = start()
  atEnd(async () => {
    for (const each of started) {
      // A host that was ended by a signal has no exit code either. For it kill answers false, and
      // the wait for an exit that has already happened is skipped.
      if (each.exitCode === null && each.kill('SIGKILL')) await once(each, 'exit')
    }
    // Processes of the browser may still write here for a moment, so the removal is tried again
    // when the folder is busy.
    await rm(home, { recursive: true, force: true, maxRetries: 20 })
  })
  return {
    home,
    host,
    start,
    profile: join(supportFolder('Quobrix Studio', env, home), 'window', 'browser'),
    /** What the command answers in a terminal. */
    quobrix: (...words: string[]) =>
      new Promise<string>((answer) => {
        // The error is dropped on purpose of the promise: a command that fails still resolves with
        // what it printed, so tests can check its message.
        execFile(process.execPath, [QUOBRIX, ...words], { env }, (_, text) => answer(text))
      }),
  }
}

export async function chooseFolder(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Choose a folder' }).click()
  await page.getByRole('dialog', { name: 'Where your projects are kept' }).waitFor()
  await page.getByRole('button', { name: 'Choose', exact: true }).click()
  await page.getByRole('dialog', { name: 'Local AI' }).getByRole('button', { name: 'Close' }).click()
  await page.getByText('What do you want to create today?').waitFor()
}

export async function exitCode(program: ChildProcess): Promise<number | null> {
  // A program that has already exited sends no second event, so its code is read directly. The
  // answer is null when a signal ended it.
  if (program.exitCode === null) await once(program, 'exit')
  return program.exitCode
}

/** The window's page, once the studio has started in it. */
export async function lookInto(profile: string): Promise<{ browser: Browser; page: Page }> {
  const look = async () => {
    // The first line of the file is the port, the second the path of the browser's socket. Reading
    // throws while the file is absent, which the loop below takes as "not yet".
    const [port] = (await readFile(join(profile, 'DevToolsActivePort'), 'utf8')).split('\n')
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
    const page = browser
      .contexts()[0]
      ?.pages()
      .find((each) => each.url().startsWith('http://quobrix.localhost'))
    if (page) {
      await page.locator('#root > *').first().waitFor()
      return { browser, page }
    }
    // Each failed look gives its connection back, or they would pile up with every new try.
    await browser.close()
    throw new Error('The window does not show the studio.')
  }
  // Tries for 20 seconds with a pause of 100 ms. The time is checked only after a failure, so
  // there is at least one look, and the last error is the one that is thrown.
  for (const latest = Date.now() + STARTED_MS; ; await delay(LOOK_AGAIN_MS)) {
    try {
      return await look()
    } catch (error) {
      if (Date.now() > latest) throw error
    }
  }
}
