import { execFileSync } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, bench } from 'vitest'
import { runEngineCli } from '@/headless/engine'
import { closeBrowser } from '@/headless/lib/browser-close'
import { chromeLaunchArgs, launchChrome, useSharedBrowser } from '@/headless/lib/page-session'
import { QUOBRIX_PROGRAM } from '@/headless/paths'

/** The render service opens the page of the next command ahead. */
const PAGE_OPENS_MS = 5000
const FEW = { iterations: 5, time: 0, warmupIterations: 1, warmupTime: 0 }

process.env.QUOBRIX_STUDIO_SOFTWARE_GPU = '1'
const folder = mkdtempSync(join(tmpdir(), 'quobrix-bench-'))
const film = join(folder, 'film.json')
const runtimeFolder = join(folder, 'runtime')

const start = () => launchChrome({ args: chromeLaunchArgs() })
const browser = await start()
useSharedBrowser(async () => browser)

const title = { op: 'addText', text: 'Harbour', from: 0, durationInFrames: 60, fontSize: 300 }
await engine('project', 'create', '--out', film)
await engine('edit', JSON.stringify([title]), '--project', film, '--in-place')

afterAll(async () => {
  await closeBrowser(browser)
  const record = readdirSync(runtimeFolder).find((name) => name.endsWith('.json'))!
  process.kill(JSON.parse(readFileSync(join(runtimeFolder, record), 'utf8')).pid)
  rmSync(folder, { recursive: true, force: true })
})

bench('start: a browser', async () => void (await closeBrowser(await start())), FEW)

bench('load: the page of the studio in a running browser', () => engine('project', 'create'), FEW)

bench(
  'look: load and one frame at 640 × 360',
  () => engine('look', film, '--width', '640', '--out', `${film}.png`),
  FEW,
)

bench(
  'render: load and 2 s at 320 × 180',
  () => engine('render', film, '--resolution', '320x180', '--out', `${film}.mp4`),
  FEW,
)

/** The pauses don't count. */
let pausedMs = 0

bench(
  'a command from the terminal that finds browser and page warm',
  async () => {
    const env = { ...process.env, QUOBRIX_RUNTIME_DIR: runtimeFolder }
    execFileSync(process.execPath, [QUOBRIX_PROGRAM, 'engine', 'project', 'create'], { env })
    const answeredAt = performance.now()
    await delay(PAGE_OPENS_MS)
    pausedMs += performance.now() - answeredAt
  },
  { ...FEW, now: () => performance.now() - pausedMs },
)

async function engine(...words: string[]): Promise<void> {
  const { text, exitCode } = await runEngineCli(words)
  if (exitCode !== 0) throw new Error(text)
}
