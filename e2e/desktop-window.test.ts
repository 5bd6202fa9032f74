import { type ChildProcess, execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { access, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { type Browser, chromium, type Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { installStandIn } from '../agent-host/stand-in-fixture'
import { supportFolder } from '../cli/engine-options'

const QUOBRIX = fileURLToPath(new URL('../cli/quobrix.mjs', import.meta.url))

const DOT = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

test('the studio keeps its projects from a window of its own, which comes back when page or browser die', async () => {
  const { home, profile, host, start } = await openStudio()
  let { browser, page } = await lookInto(profile)
  const abilities = await page.evaluate(async () => ({
    isIsolated: crossOriginIsolated,
    hasGpu: (await navigator.gpu.requestAdapter()) !== null,
    encodes: (await VideoEncoder.isConfigSupported({ codec: 'avc1.42001f', width: 640, height: 360 }))
      .supported,
  }))
  expect(abilities).toEqual({ isIsolated: true, hasGpu: true, encodes: true })

  const microphone = () =>
    page.evaluate(async () => (await navigator.permissions.query({ name: 'microphone' })).state)
  expect(await microphone()).toBe('denied')
  const record = () =>
    page.evaluate(() => navigator.mediaDevices.getUserMedia({ audio: true }).catch(() => {}))
  for (const [answer, state] of [
    ['Allow', 'granted'],
    ['Cancel', 'denied'],
  ] as const) {
    const recording = record()
    await page.getByRole('dialog', { name: 'Allow microphone recording?' }).waitFor()
    await page.getByRole('button', { name: answer }).click()
    await recording
    expect(await microphone()).toBe(state)
  }

  await chooseFolder(page)
  await access(join(home, 'Quobrix Studio', 'accounts'))

  expect(await exitCode(start())).toBe(0) // a second start only shows the window of the first

  const devtools = await page.context().newCDPSession(page)
  const crash = page.waitForEvent('crash')
  devtools.send('Page.crash').catch(() => {})
  await crash
  await browser.close()
  ;({ browser, page } = await lookInto(profile))
  expect(await page.evaluate(() => typeof quobrixDesktop?.storage)).toBe('function')

  const control = await browser.newBrowserCDPSession()
  const { processInfo } = await control.send('SystemInfo.getProcessInfo')
  await rm(join(profile, 'DevToolsActivePort'))
  process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL')
  ;({ browser, page } = await lookInto(profile))
  await page.getByText('What do you want to create today?').waitFor()

  host.kill('SIGTERM')
  expect(await exitCode(host)).toBe(0)
})

test('agent and terminal edit the project that is open in the window', async () => {
  const { home, profile, host, start, quobrix } = await openStudio()
  let { page } = await lookInto(profile)
  await chooseFolder(page)
  expect(await quobrix('project', 'read')).toMatch(/^No project is open/)
  await page.getByRole('main').getByRole('button', { name: 'New project' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Create project' }).click()
  const request = page.getByRole('textbox', { name: 'Message to the assistant' })
  await request.waitFor()
  expect(await quobrix('track', 'add', '--kind', 'video', '--name', 'Titles')).toMatch(/"ok": true/)
  await page.getByText('Titles', { exact: true }).waitFor()
  expect(await quobrix('sequence', 'new', '--name', 'Teaser')).toMatch(/work in \\"Teaser\\"/)
  expect(await quobrix('run_script', '--source', "text('Soon', { name: 'Soon' })")).toMatch(/"ok": true/)
  expect(await quobrix('clip', 'list')).toMatch(/"label": "Soon"/)
  expect(await quobrix('clip', 'list', '--sequence', 'Main')).toMatch(/"total": 0/)
  expect(await quobrix('clip', 'list')).toMatch(/"label": "Soon"/)
  const picture = join(home, 'my dot.png')
  await writeFile(picture, DOT, 'base64')
  expect(await quobrix('media', 'import', '--project-files', picture)).toMatch(/"status": "imported"/)

  await request.fill('edit')
  await request.press('Enter')
  await page.getByText('rm -rf media', { exact: true }).waitFor()
  await page.getByRole('button', { name: 'Decline' }).click()
  await page.getByText('"command": "project save"').waitFor()

  await page.reload()
  await expect.poll(() => quobrix('project', 'read')).toMatch(/ 1 track/)
  expect(await quobrix('track', 'add', '--kind', 'audio')).toMatch(/"ok": true/)
  host.kill('SIGKILL') // what was told as done is kept
  await once(host, 'exit')
  await rm(join(profile, 'DevToolsActivePort'))
  const next = start()
  ;({ page } = await lookInto(profile))
  await page.getByText('Untitled project').first().click()
  await expect.poll(() => quobrix('project', 'read')).toMatch(/ 2 tracks/)
  next.kill('SIGTERM')
  expect(await exitCode(next)).toBe(0)
  expect(await quobrix('project', 'read')).toMatch(/^Quobrix is not open/)
})

/** A home of its own, with a coding agent on the path. */
async function openStudio() {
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
  onTestFinished(async () => {
    for (const each of started) {
      if (each.exitCode === null && each.kill('SIGKILL')) await once(each, 'exit')
    }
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
        execFile(process.execPath, [QUOBRIX, ...words], { env }, (_, text) => answer(text))
      }),
  }
}

async function chooseFolder(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Choose a folder' }).click()
  await page.getByRole('dialog', { name: 'Where your projects are kept' }).waitFor()
  await page.getByRole('button', { name: 'Choose', exact: true }).click()
  await page.getByRole('dialog', { name: 'Local AI' }).getByRole('button', { name: 'Close' }).click()
  await page.getByText('What do you want to create today?').waitFor()
}

async function exitCode(program: ChildProcess): Promise<number | null> {
  if (program.exitCode === null) await once(program, 'exit')
  return program.exitCode
}

/** The window's page, once the studio has started in it. */
async function lookInto(profile: string): Promise<{ browser: Browser; page: Page }> {
  let found: { browser: Browser; page: Page } | undefined
  const look = async () => {
    const [port] = (await readFile(join(profile, 'DevToolsActivePort'), 'utf8')).split('\n')
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
    const page = browser
      .contexts()[0]
      ?.pages()
      .find((each) => each.url().startsWith('http://quobrix.localhost'))
    if (!page) return browser.close()
    await page.locator('#root > *').first().waitFor()
    found = { browser, page }
  }
  await expect
    .poll(() =>
      look().then(
        () => found !== undefined,
        () => false,
      ),
    )
    .toBe(true)
  return found!
}
