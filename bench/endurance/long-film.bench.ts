/*
 * Makes a film of MINUTES, takes it through import, waveform, captions and three exports in a real
 * page, and notes the time and memory of each step. The steps build on one another: the import
 * leaves the film chosen, the waveform step puts it on the timeline, and the later ones work on
 * that clip. The page's speech worker is swapped for a bundle of the scripted one before a project
 * is started. Each step adds a row, and the closing hook prints them.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import { build, type Rolldown } from 'vite'
import { afterAll, expect } from 'vitest'
import { dropFiles, middleOf, startProject, startStudio } from '../../e2e/studio'
import { resolve } from '../../vite.config'
import { watchMemory } from '../process-memory'
import { runOnce } from '../run-once'

/**
 * Aim: what page and GPU process hold while a film is imported, heard and exported depends on its length only by the
 * index of its file, some 15 MB an hour for each reader. It needs a build, and Linux to read the memory.
 */
const MINUTES = Number(process.env.FILM_MINUTES ?? 120)
const FILM = 'film.mp4'
const SAMPLED_MS = 500
const SPEECH = fileURLToPath(new URL('./scripted-speech.worker.ts', import.meta.url))

const folder = mkdtempSync(join(tmpdir(), 'long-film-'))
makeFilm()
const studio = await startStudio()
const { page } = await studio.open('/', {
  viewport: { width: 1600, height: 900 },
  profile: join(folder, 'profile'),
})
// Grows with the film, 10 s for each of its minutes: 120 minutes allow a wait of 20. The waits for
// the waveform, the captions and the exports rely on it.
page.setDefaultTimeout(MINUTES * 10_000)
/**
 * The fulfilled answer replaces the server's, headers included. A page under an embedder policy
 * refuses a worker script that comes without one.
 */
const headers = { 'Content-Type': 'text/javascript', 'Cross-Origin-Embedder-Policy': 'credentialless' }
const speech = { headers, body: await bundleSpeech() }
await page.route(/\/whisper\.worker-[^/]*\.js$/, (route) => route.fulfill(speech))
const memoryOf = await watchMemory(page.context().browser()!)
const clip = page.locator('[data-timeline-item]', { hasText: FILM }).first()
const rows: string[] = []

await startProject(page, 'Long film')

measure('import', async () => {
  const assets = await middleOf(page.getByRole('region', { name: 'Assets' }).first())
  await dropFiles(page, assets, [join(folder, FILM)])
  await page.getByRole('button', { name: 'Match project' }).click()
  await page.getByRole('option', { name: FILM }).click()
})
measure('waveform', async () => {
  await page.keyboard.press('Enter')
  await clip.waitFor()
  await page.keyboard.press('Shift+Z')
  await page.waitForFunction(showsSoundAtEnd, null, { polling: SAMPLED_MS })
})
measure('captions', async () => {
  await clip.click({ button: 'right', position: { x: 20, y: 8 } })
  await page.getByRole('menuitem', { name: 'Generate captions…' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Generate captions' }).click()
  await dialog.waitFor({ state: 'detached' })
  const captions = page.locator('[data-timeline-item]', { hasText: 'Captions' })
  await captions.waitFor()
  // The exports that follow get the film alone, without a captions layer.
  await page.getByRole('button', { name: 'Undo' }).click()
  await captions.waitFor({ state: 'detached' })
})
for (const format of ['MP3', 'WAV', 'MP4 · H.264']) {
  measure(`export as ${format}`, async () => {
    await page.keyboard.press('Control+e')
    const dialog = page.getByRole('dialog', { name: 'Export' })
    await dialog.getByLabel('Format').click()
    await page.getByRole('option', { name: format }).click()
    await dialog.getByRole('button', { name: 'Export', exact: true }).click()
    // Waits for either outcome, so that a failed export shows at once in the line below and not
    // only when the long timeout is over.
    const end = dialog.getByRole('button', { name: /^(Save a copy…|Retry)$/ })
    await end.waitFor()
    expect(await end.textContent()).toBe('Save a copy…')
    // Takes the finished export off the list, as its button would otherwise answer the next
    // format's wait.
    await dialog.getByRole('button', { name: 'Remove' }).click()
    await page.keyboard.press('Escape')
    await dialog.waitFor({ state: 'detached' })
  })
}

afterAll(async () => {
  console.info([`${MINUTES} minutes`, ...rows].join('\n'))
  await page.context().close()
  await studio.close()
  // Comes last, since the browser's profile lies in this folder too.
  rmSync(folder, { recursive: true })
})

/** Tells how long a piece of work takes, and the most that is held meanwhile. */
function measure(name: string, work: () => Promise<unknown>): void {
  runOnce(name, async () => {
    const startedAt = performance.now()
    const most = { renderer: 0, GPU: 0 }
    const watch = setInterval(async () => {
      for (const type of ['renderer', 'GPU'] as const) most[type] = Math.max(most[type], await memoryOf(type))
    }, SAMPLED_MS)
    // The timer stops after a failure as well, and the error still reaches the run. Left alone, it
    // would go on sampling through the later steps.
    await work().finally(() => clearInterval(watch))
    const seconds = Math.round((performance.now() - startedAt) / 1000)
    rows.push(`${name}: ${seconds} s, page ${most.renderer} MB, GPU process ${most.GPU} MB`)
  })
}

/**
 * Runs inside the page, so it can't use anything from this module. It reads a strip of 50 × 1
 * pixels near the right edge, a quarter of the way down: on a canvas 1500 wide, x from 1440 up to
 * 1490. Until something is drawn there it gives false and is asked again.
 */
function showsSoundAtEnd(): boolean {
  const canvas = document.querySelector<HTMLCanvasElement>('canvas.quobrix-clip-waveform')
  if (!canvas?.width) return false
  const end = canvas.getContext('2d')!.getImageData(canvas.width - 60, canvas.height / 4, 50, 1)
  return end.data.some((value) => value > 0)
}

/** The film is a minute that comes again and again, with a voice that swells and pauses. */
function makeFilm(): void {
  const run = (...args: string[]) => execFileSync(ffmpeg.path, ['-v', 'error', ...args])
  const minute = join(folder, 'minute.mp4')
  // The factor in the middle swings between 0.1 and 2.1, so the level runs from 0.03 to 0.63. The
  // last one lets 4 s of each 7.3 s through. At the end of the minute 60 mod 7.3 is 1.6, so there
  // is sound. The backslashes keep ffmpeg from reading the commas as breaks between filters.
  const voice = '0.3*sin(900*t)*(1.1+sin(t/3))*lt(mod(t\\,7.3)\\,4)'
  run(
    ...['-f', 'lavfi', '-i', 'testsrc2=s=640x360:r=25:d=60'],
    ...['-f', 'lavfi', '-i', `aevalsrc=${voice}|${voice}:s=48000:d=60`],
    ...['-c:v', 'libx264', '-g', '50', '-pix_fmt', 'yuv420p', '-c:a', 'aac', minute],
  )
  // `-stream_loop` counts the repeats after the first pass, hence 119 for 120 minutes. The streams
  // are copied, not encoded again.
  run('-stream_loop', String(MINUTES - 1), '-i', minute, '-c', 'copy', join(folder, FILM))
}

/** Stands in for the speech model, which would have to be fetched. */
async function bundleSpeech(): Promise<string> {
  // The route can answer with one body only, so everything has to be in one chunk. The app's own
  // `resolve` lets the worker's `@/` imports be found.
  const bundled = await build({
    configFile: false,
    logLevel: 'error',
    resolve,
    build: { write: false, rolldownOptions: { input: SPEECH, output: { codeSplitting: false } } },
  })
  return (bundled as Rolldown.RolldownOutput).output[0].code
}
