/*
 * Works a real page without pause for MINUTES and notes after each minute what the renderer and
 * the GPU process hold. The setup leaves two projects open as tabs, and one long run then repeats
 * the same round of playing, scrubbing, editing and switching between them. Each minute adds a
 * line to `rows` and a pair to `held`, from which the closing hook works out the growth. The
 * growth is printed, not asserted.
 */
import { setTimeout as delay } from 'node:timers/promises'
import { afterAll } from 'vitest'
import { startProject } from '../../e2e/studio'
import { openFilmProject } from '../preview/film-project'
import { takeLog } from '../preview/page-log'
import { watchMemory } from '../process-memory'
import { runOnce } from '../run-once'

/**
 * Aim: after the last minute the page and the GPU process hold at most 1.2 times the memory that they held after the
 * second one, and no more of the page's nodes and listeners. It needs a build, and Linux to read the memory.
 */
const MINUTES = Number(process.env.ENDURANCE_MINUTES ?? 10)
const PLAYED_MS = 7000
const FILM = 'Untitled project'
const OTHER = 'Other'

const { page, scrub, seek, close } = await openFilmProject({ packets: false })
const devtools = await page.context().newCDPSession(page)
const memoryOf = await watchMemory(page.context().browser()!)
const clip = page.locator('[data-timeline-item]').filter({ hasText: 'one.mp4' }).first()
await page.getByRole('tab', { name: 'Home' }).click()
await startProject(page, OTHER)
await openProject(FILM)
// From then on the section stays open.
await clip.click()
await page.locator('section[aria-label="Effects"] button[aria-expanded]').first().click()
const rows: string[] = []
const held: { page: number; gpu: number }[] = []

runOnce(`work for ${MINUTES} minutes`, async () => {
  for (let minute = 1; minute <= MINUTES; minute++) {
    // The deadline is looked at only between rounds. A round waits 8 s at the least (7000 + 1000
    // ms), so a minute may last that much longer than 60 s.
    const end = performance.now() + 60_000
    await takeLog(page)
    while (performance.now() < end) await workAWhile()
    await noteMinute(minute)
  }
})

afterAll(async () => {
  // Index 1 is the second minute. A run of one minute has none, so no growth is reported.
  const [second, last] = [held[1], held.at(-1)]
  if (second && last) {
    const growth = (process: 'page' | 'gpu') => (last[process] / second[process]).toFixed(2)
    rows.push(`from the second minute to the last: page × ${growth('page')}, GPU process × ${growth('gpu')}`)
  }
  console.info(rows.join('\n'))
  await close()
})

async function workAWhile(): Promise<void> {
  await seek(0.5)
  await page.keyboard.press('Space')
  await delay(PLAYED_MS)
  await page.keyboard.press('k')
  await scrub(1, 7)
  await scrub(7, 3)

  await clip.click()
  await page.getByRole('button', { name: 'Add effect' }).click()
  await page.getByRole('menuitem', { name: 'Blur', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Gaussian Blur' }).click()
  await delay(1000)
  // Takes the effect back, so that effects don't pile up from round to round and pass for a leak.
  await page.keyboard.press('Control+z')

  // Ends on the film again, as the next round seeks and clicks there.
  await openProject(OTHER)
  await openProject(FILM)
}

async function openProject(name: string): Promise<void> {
  await page.getByRole('tab', { name }).click()
  await page.getByRole('tab', { name, selected: true }).waitFor()
  if (name === FILM) await clip.waitFor()
}

async function noteMinute(minute: number): Promise<void> {
  const { pictures } = await takeLog(page)
  // Without this, garbage that merely awaits collection would count as held.
  await devtools.send('HeapProfiler.collectGarbage')
  const { nodes, jsEventListeners: listeners } = await devtools.send('Memory.getDOMCounters')
  const memory = { page: await memoryOf('renderer'), gpu: await memoryOf('GPU') }
  held.push(memory)
  rows.push(
    `minute ${minute}: page ${memory.page} MB, GPU process ${memory.gpu} MB, ` +
      `${nodes} nodes, ${listeners} listeners, ${pictures.length} pictures`,
  )
}
