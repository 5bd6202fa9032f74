import { setTimeout as delay } from 'node:timers/promises'
import type { CDPSession, Page } from 'playwright-core'
import { runOnce } from '../run-once'

export const SETTLED_MS = 1500

/** Each piece of work is a benchmark that adds its longest tasks to the rows. */
export async function startTable(page: Page) {
  const longestTasks = await watchTasks(page)
  const rows: string[] = []
  return {
    rows,
    measure(name: string, act: () => Promise<unknown>): void {
      runOnce(name, async () => {
        const longest = await longestTasks(async () => {
          await act().catch((error: Error) => rows.push(`${name}: ${error.message.split('\n')[0]}`))
          await delay(SETTLED_MS)
        })
        rows.push(`${name.padEnd(40)}longest tasks ${longest.map((ms) => Math.round(ms)).join(', ')} ms`)
      })
    },
  }
}

/** Tells the longest tasks of the page's own thread during a piece of work, in ms. */
export async function watchTasks(page: Page): Promise<(work: () => Promise<unknown>) => Promise<number[]>> {
  const devtools = await page.context().newCDPSession(page)
  return (work) => longestTasks(devtools, work)
}

/**
 * Processor time of the page's own thread, so that what else the machine does stays out of it. Its clock is coarse, and
 * at times tells more than has passed.
 */
async function longestTasks(devtools: CDPSession, work: () => Promise<unknown>): Promise<number[]> {
  const events: {
    name: string
    dur?: number
    tdur?: number
    tid: number
    pid: number
    args: { name?: string }
  }[] = []
  const collect = ({ value }: { value: object[] }) => events.push(...(value as typeof events))
  devtools.on('Tracing.dataCollected', collect)
  await devtools.send('Tracing.start', {
    transferMode: 'ReportEvents',
    traceConfig: { includedCategories: ['toplevel', 'disabled-by-default-devtools.timeline', '__metadata'] },
  })
  await work()
  const complete = new Promise((resolve) => devtools.once('Tracing.tracingComplete', resolve))
  await devtools.send('Tracing.end')
  await complete
  devtools.off('Tracing.dataCollected', collect)
  const threads = new Set(
    events
      .filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain')
      .map(({ pid, tid }) => `${pid} ${tid}`),
  )
  return events
    .filter(({ name, pid, tid }) => name === 'RunTask' && threads.has(`${pid} ${tid}`))
    .map(({ dur = 0, tdur = 0 }) => Math.min(dur, tdur) / 1000)
    .toSorted((a, b) => b - a)
    .slice(0, 3)
}
