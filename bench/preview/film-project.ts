/*
 * Encodes two short films, starts the studio and builds a project from them by mouse and keyboard,
 * as a user would. The steps rest on each other: the films must be in the library before they can
 * be dragged, the first clip is shortened before the second is put behind it, and the crossfade
 * needs both. The caller gets the page with ways to scrub and seek on the ruler, and has to call
 * `close`, which stops the studio and deletes the films.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import type { Locator, Page } from 'playwright-core'
import { startStudio } from '../../e2e/studio'
import { logPage } from './page-log'

interface Place {
  x: number
  y: number
}

const FILMS = { 'one.mp4': 'testsrc2', 'two.mp4': 'smptehdbars' }
const FILM_SECONDS = 8
const CUT_SECONDS = 5
/**
 * Has to match the scale at which the timeline opens, as `xOf` turns seconds into places by it: 5
 * s lie 500 px from the ruler's left edge.
 */
const PIXELS_PER_SECOND = 100

/** The built studio with two films that a crossfade joins at 5 s, and a title above them. */
export async function openFilmProject(log = { packets: true }) {
  const folder = mkdtempSync(join(tmpdir(), 'preview-bench-'))
  for (const [name, picture] of Object.entries(FILMS)) makeFilm(join(folder, name), picture)
  const studio = await startStudio()
  // An image loads first, because the scripts that `logPage` adds reach just the pages loaded
  // after it.
  const { page } = await studio.open('/favicon.svg', { viewport: { width: 1600, height: 900 } })
  await logPage(page.context(), log)
  await page.goto('/')
  await page.getByRole('button', { name: 'Widescreen 1920 × 1080' }).click()
  await page.getByRole('button', { name: 'Create project' }).click()

  const library = page.getByRole('listbox', { name: 'Assets' })
  await dropFiles(
    page,
    library,
    Object.keys(FILMS).map((name) => join(folder, name)),
  )
  // Measured once; `scrub` and `seek` use these places too, so the ruler must not move or scroll
  // afterwards.
  const { x, y, height } = (await page.locator('[data-timeline-ruler]').boundingBox())!
  const xOf = (seconds: number) => x + seconds * PIXELS_PER_SECOND
  const rulerY = y + height / 2
  const laneY = y + height + 32
  const clips = page.locator('[data-timeline-item]')
  await drag(page, await middleOf(library.getByRole('option', { name: 'one.mp4' })), {
    x: xOf(0) + 5,
    y: laneY,
  })
  await clips.first().waitFor()
  // Takes the clip 8 px inside its end, 792 px along, and pulls that end back to 500, where the
  // second film is to start.
  await drag(page, { x: xOf(FILM_SECONDS) - 8, y: laneY }, { x: xOf(CUT_SECONDS), y: laneY })
  const second = await middleOf(library.getByRole('option', { name: 'two.mp4' }))
  await drag(page, second, { x: xOf(CUT_SECONDS) + 4, y: laneY })
  await clips.filter({ hasText: 'two.mp4' }).first().waitFor()
  await clips.filter({ hasText: 'one.mp4' }).first().click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Crossfade with next clip' }).click()
  await page.keyboard.press('Home')
  await page.getByRole('button', { name: 'Inspector' }).click()
  await page.getByRole('button', { name: 'Add a layer' }).click()
  await page.getByRole('menuitem', { name: 'Text' }).click()
  await page.getByRole('textbox', { name: 'Text' }).fill('Harbour at dawn')
  // Until then the keys write.
  await page.keyboard.press('Escape')

  return {
    page,
    /** Moves over the ruler from one second to the other in steps of 50 ms, 30 ms apart. */
    async scrub(from: number, to: number): Promise<void> {
      // From 1 to 7 s takes 120 steps, of which step 60 stands at 4 s; `Math.abs` lets it go
      // backwards as well.
      const steps = Math.round(Math.abs(to - from) * 20)
      await page.mouse.move(xOf(from), rulerY)
      await page.mouse.down()
      for (let step = 1; step <= steps; step++) {
        await page.mouse.move(xOf(from + ((to - from) * step) / steps), rulerY)
        await delay(30)
      }
      await page.mouse.up()
    },
    seek: (seconds: number) => page.mouse.click(xOf(seconds), rulerY),
    async close(): Promise<void> {
      await studio.close()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

/** H.264 as it comes from the encoder's own settings: a key frame every 250 frames at most. */
function makeFilm(file: string, picture: string): void {
  // 8 s at 30 frames a second make 240 frames, fewer than may lie between two key frames, so a
  // seek may have to decode from the first one.
  const source = ['-f', 'lavfi', '-i', `${picture}=s=1280x720:r=30:d=${FILM_SECONDS}`]
  const sound = ['-f', 'lavfi', '-i', `sine=f=440:d=${FILM_SECONDS}`, '-c:a', 'aac']
  const codec = ['-c:v', 'libx264', '-pix_fmt', 'yuv420p']
  // ffmpeg applies an option to the file named after it: `-c:a` counts for the output because
  // `sound` is the last input.
  execFileSync(ffmpeg.path, ['-v', 'error', ...source, ...sound, ...codec, file])
}

async function dropFiles(page: Page, library: Locator, files: string[]): Promise<void> {
  // An empty list may have no area and so not count as visible; its presence is enough here, and
  // the region around it gives the place.
  await library.waitFor({ state: 'attached' })
  const { x, y, width } = (await page.getByRole('region', { name: 'Assets' }).first().boundingBox())!
  const devtools = await page.context().newCDPSession(page)
  const data = { items: [], files, dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await devtools.send('Input.dispatchDragEvent', { type, x: x + width / 2, y: y + 200, data })
  }
  await library
    .getByRole('option')
    .nth(files.length - 1)
    .waitFor()
}

async function drag(page: Page, from: Place, to: Place): Promise<void> {
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  // The moves on the way let the page see a drag before the button is released.
  await page.mouse.move((from.x + to.x) / 2, (from.y + to.y) / 2, { steps: 4 })
  await page.mouse.move(to.x, to.y, { steps: 4 })
  await page.mouse.up()
}

async function middleOf(target: Locator): Promise<Place> {
  const { x, y, width, height } = (await target.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}
