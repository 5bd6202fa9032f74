import { setTimeout as delay } from 'node:timers/promises'
import { afterAll } from 'vitest'
import { runOnce } from '../run-once'
import { openFilmProject } from './film-project'
import { takeLog } from './page-log'

/**
 * Aim: playing forward and scrubbing decode each frame once, none of them in the page. Where software draws, the number
 * of pictures tells more of the machine than of the studio. It needs a build.
 */
const SETTLED_MS = 5000
const SEEN_MS = 2000

const rows: string[] = []
const { page, scrub, seek, close } = await openFilmProject()
const readWork = await openMetrics('threadTicks')
const readHeld = await openMetrics('timeTicks')
await seek(2)
await delay(SETTLED_MS)

measure('play 6 s', () => play('Space'))
measure('play 6 s backwards', () => play('j'))
measure('scrub from 1 to 7 s', () => scrub(1, 7))
measure('scrub back', () => scrub(7, 1))
measure('seek five times', async () => {
  const waits: string[] = []
  for (const seconds of [6.5, 3, 7.2, 4.1, 1]) {
    const pressedAt = await page.evaluate(() => performance.now())
    await seek(seconds)
    await delay(SEEN_MS)
    const pictures = await page.evaluate(readPictures)
    const seen = pictures.filter((time) => time > pressedAt).map((time) => Math.round(time - pressedAt))
    waits.push(`${seen[0]} to ${seen.at(-1)}`)
  }
  // The first may be a stand-in; the last is the frame itself.
  return `pictures after ${waits.join(', ')} ms`
})

afterAll(async () => {
  console.info(rows.join('\n'))
  await close()
})

function readPictures(): number[] {
  return (globalThis as unknown as { pageLog: { pictures: number[] } }).pageLog.pictures
}

async function play(key: string): Promise<void> {
  await page.keyboard.press(key)
  await delay(6000)
  await page.keyboard.press('k')
}

/** What `act` answers stands for the waits between pictures. */
function measure(name: string, act: () => Promise<unknown>): void {
  runOnce(name, async () => {
    await takeLog(page)
    const before = await threadMs()
    const waits = await act()
    const after = await threadMs()
    const { packets, pictures } = await takeLog(page)
    const frames = new Set(packets.map(({ packet }) => packet)).size
    const decoders = [...new Set(packets.map(({ decoder }) => decoder))].map(
      (name) => `${name} ${packets.filter(({ decoder }) => decoder === name).length}`,
    )
    const gaps = pictures.slice(1).map((time, at) => time - pictures[at]!)
    const longest = Math.round(Math.max(0, ...gaps))
    const task = after.task - before.task
    const perPicture = (ms: number) => (ms / Math.max(1, pictures.length)).toFixed(1)
    rows.push(
      `${name}: ${waits ?? `${pictures.length} pictures, longest wait ${longest} ms`}`,
      `  decodes: ${packets.length} of ${frames} frames (${decoders.join(', ')})`,
      `  main thread: ${task} ms, ${perPicture(task)} for each picture, of these ${after.script - before.script} ms script`,
      `  held with its waits: ${after.held - before.held} ms, ${perPicture(after.held - before.held)} for each picture`,
    )
    await delay(SETTLED_MS)
  })
}

/** `task` and `script` are time at work; `held` also counts what the thread waited for, and nobody could click. */
async function threadMs(): Promise<{ task: number; script: number; held: number }> {
  const [work, held] = await Promise.all([readWork(), readHeld()])
  return { task: work('TaskDuration'), script: work('ScriptDuration'), held: held('TaskDuration') }
}

async function openMetrics(timeDomain: 'threadTicks' | 'timeTicks') {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain })
  return async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return (name: string) => Math.round(metrics.find((metric) => metric.name === name)!.value * 1000)
  }
}
