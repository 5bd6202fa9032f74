/*
 * Times the headless engine in two ways. The first benches call a browser, a harness and a page
 * that are opened here, which shows what each stage costs; the last two run whole commands as
 * child processes. Those commands leave a process running that has its record in `runtimeFolder`,
 * so the closing hook has to end that one as well as the browser and the servers.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, bench } from 'vitest'
import { closeBrowser } from '@/headless/lib/browser-close'
import { startHarness } from '@/headless/lib/engine-input'
import { chromeArgsOfEnvironment, launchChrome, openHarnessPage } from '@/headless/lib/page-session'
import { QUOBRIX_PROGRAM } from '@/headless/paths'
import type { EngineRenderSettings } from '@/headless/records'

/** The render service opens the page of the next command ahead. */
const PAGE_OPENS_MS = 5000
/**
 * With a time of 0 the number of iterations alone decides when a bench ends.
 */
const FEW = { iterations: 5, time: 0, warmupIterations: 1, warmupTime: 0 }

const CANVAS = { width: 1920, height: 1080 }
const SETTINGS: EngineRenderSettings = {
  mode: 'video',
  codec: 'avc',
  audioCodec: 'aac',
  container: 'mp4',
  quality: 'medium',
  resolution: { width: 320, height: 180 },
  fps: 30,
  audioBitrate: 192_000,
}

// Has to be set before the first launch: the browser's arguments are taken from the environment,
// and runCommand passes it on to its children.
process.env.QUOBRIX_STUDIO_SOFTWARE_GPU = '1'
const runtimeFolder = mkdtempSync(join(tmpdir(), 'quobrix-bench-'))
const harness = await startHarness({})
const start = () => launchChrome({ args: chromeArgsOfEnvironment() })
const browser = await start()
const open = () => openHarnessPage(browser, harness)

const { page } = await open()
/**
 * The inner function runs in the page and sees only what is handed over as its argument. If the
 * edits yield no project, the one without a title is returned.
 */
const makeTitle = (durationInFrames: number) =>
  page.evaluate(
    async ({ canvas, ...span }) => {
      const created = window.quobrix.createProject({ name: 'Harbour', ...canvas })
      const title = { op: 'addText', text: 'Harbour', from: 0, fontSize: 300, ...span }
      const edited = await window.quobrix.applyEdits({ project: created, ops: [title] })
      return 'project' in edited ? edited.project : created
    },
    { canvas: CANVAS, durationInFrames },
  )
/**
 * At 30 frames a second these are 2 s and 15 s, the lengths that the benches name.
 */
const project = await makeTitle(60)
const film = await makeTitle(450)

afterAll(async () => {
  await closeBrowser(browser)
  await harness.closeServers()
  const record = readdirSync(runtimeFolder).find((name) => name.endsWith('.json'))!
  // The commands' process isn't a child of this one and would outlive it. Its record has to be
  // read before the folder goes.
  process.kill(JSON.parse(readFileSync(join(runtimeFolder, record), 'utf8')).pid)
  rmSync(runtimeFolder, { recursive: true, force: true })
})

// Closing is part of the time; otherwise browsers would pile up from one iteration to the next.
bench('start: a browser', async () => void (await closeBrowser(await start())), FEW)

bench('load: a page that takes edits', async () => void (await (await open()).context.close()), FEW)

bench(
  'look: one frame at 640 × 360 in an open page',
  async () =>
    void (await page.evaluate((film) => window.quobrix.frameImage({ project: film, width: 640 }), project)),
  FEW,
)

bench(
  'verify: 15 s in an open page',
  async () =>
    void (await page.evaluate(
      (checked) => window.quobrix.verifyProject({ project: checked, brief: {} }),
      film,
    )),
  FEW,
)

bench(
  'render: 2 s at 320 × 180 in an open page',
  async () =>
    void (await page.evaluate((request) => window.quobrix.renderProject(request), {
      project,
      settings: SETTINGS,
    })),
  FEW,
)

bench('a command from the terminal, straight after another', () => runCommand(), FEW)

/** The pauses don't count. */
let pausedMs = 0

bench(
  'a command from the terminal that finds browser and page warm',
  async () => {
    runCommand()
    const answeredAt = performance.now()
    // Comes after the command, so that the next iteration finds its page open; the warm-up does
    // this for the first.
    await delay(PAGE_OPENS_MS)
    // The bench's clock is put back by what the pause really took. A command of 0.4 s with a pause
    // of 5 s moves it by 0.4 s.
    pausedMs += performance.now() - answeredAt
  },
  { ...FEW, now: () => performance.now() - pausedMs },
)

function runCommand(): void {
  const env = { ...process.env, QUOBRIX_RUNTIME_DIR: runtimeFolder }
  // Throws when the command fails, so a quick failure can't pass for a good time.
  execFileSync(process.execPath, [QUOBRIX_PROGRAM, 'engine', 'project', 'create'], { env })
}
