/*
 * Builds a project of two HD films and a title through the studio's own controls, plays it for six
 * seconds and counts the pictures that reach the preview. The log has to be set up before the
 * studio loads, and is emptied right before playback starts, so that it holds the played pictures
 * alone. The rate and the main thread's time for each picture are printed, but just a rate below
 * LEAST_PICTURES is a fault. The folder and the studio are shared with `afterAll`, which clears
 * them away.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import { afterAll } from 'vitest'
import { addText, dropFiles, middleOf, startProject, startStudio } from '../../e2e/studio'
import { faults, runOnce } from '../run-once'
import { logPage, takeLog } from './page-log'

/**
 * Aim: two layers of video in HD with a title play at 25 frames a second or more where software draws. On a busy machine
 * only the time of the main thread tells. It needs a build.
 */
const LEAST_PICTURES = 25
const FILMS = { 'below.mp4': 'testsrc2', 'above.mp4': 'mandelbrot' }
const FILM_SECONDS = 12
const PLAYED_SECONDS = 6
const SETTLED_MS = 4000

const folder = mkdtempSync(join(tmpdir(), 'layers-bench-'))
const studio = await startStudio()
afterAll(async () => {
  await studio.close()
  rmSync(folder, { recursive: true, force: true })
})

runOnce('play two videos and a title', async () => {
  const { page } = await studio.open('/favicon.svg', { viewport: { width: 1600, height: 900 } })
  await logPage(page.context(), { packets: false })
  await page.goto('/')
  await startProject(page, 'Layers')
  const files = Object.entries(FILMS).map(([name, picture]) => makeFilm(join(folder, name), picture))
  await dropFiles(page, await middleOf(page.getByRole('region', { name: 'Assets' }).first()), files)
  const library = page.getByRole('listbox', { name: 'Assets' })
  await library.getByRole('option').nth(1).waitFor()
  const { x, y, height } = (await page.locator('[data-timeline-ruler]').boundingBox())!
  const clips = page.locator('[data-timeline-item]')
  for (const [at, name] of Object.keys(FILMS).entries()) {
    const asset = await middleOf(library.getByRole('option', { name }))
    await page.mouse.move(asset.x, asset.y)
    await page.mouse.down()
    await page.mouse.move(x + 5, y + height + 32 + 90 * at, { steps: 8 })
    await page.mouse.up()
    await clips.filter({ hasText: name }).first().waitFor()
  }
  // What is pasted where another clip lies gets a track above it.
  for (const key of ['Control+x', 'Home', 'Control+v']) {
    // Cut, go to the start, paste: in this order the paste lands over the other film. The half
    // seconds let each key take effect.
    await page.keyboard.press(key)
    await delay(500)
  }
  await page.getByRole('button', { name: 'Inspector' }).click()
  // A smaller upper film leaves the lower one in view.
  await page.getByLabel('Scale', { exact: true }).first().fill('50')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Escape')
  await addText(page, 'Harbour at dawn')
  await delay(SETTLED_MS)

  const devtools = await page.context().newCDPSession(page)
  // `threadTicks` counts the time that the thread really ran, so waits and other programs don't
  // add to it.
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const workSeconds = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')!.value
  }
  // Drops the pictures drawn while the project was built.
  await takeLog(page)
  const before = await workSeconds()
  await page.keyboard.press('Space')
  await delay(PLAYED_SECONDS * 1000)
  const { pictures } = await takeLog(page)
  // TaskDuration is a running total in seconds, so the difference counts: 3.6 s over 180 pictures
  // are 20 ms for each.
  const work = ((await workSeconds()) - before) / pictures.length
  const rate = pictures.length / PLAYED_SECONDS
  console.info(
    `${rate.toFixed(1)} pictures a second, ${(work * 1000).toFixed(1)} ms of the main thread for each`,
  )
  if (rate < LEAST_PICTURES) faults.push(`${rate.toFixed(1)} pictures a second, at least ${LEAST_PICTURES}`)
})

function makeFilm(file: string, picture: string): string {
  // The sources have no end of their own; `-t` stops the output at 12 s, twice what is played.
  const source = ['-f', 'lavfi', '-i', `${picture}=s=1920x1080:r=30`, '-t', `${FILM_SECONDS}`]
  execFileSync(ffmpeg.path, ['-v', 'error', ...source, '-pix_fmt', 'yuv420p', '-preset', 'veryfast', file])
  return file
}
