import type { CDPSession, Page } from 'playwright-core'

/** Tells the longest tasks of the page's own thread during a piece of work, in ms. */
export async function watchTasks(page: Page): Promise<(work: () => Promise<unknown>) => Promise<number[]>> {
  const devtools = await page.context().newCDPSession(page)
  return (work) => longestTasks(devtools, work)
}

/** Processor time of the page's own thread, so that what else the machine does stays out of it. */
async function longestTasks(devtools: CDPSession, work: () => Promise<unknown>): Promise<number[]> {
  const events: { name: string; tdur?: number; tid: number; pid: number; args: { name?: string } }[] = []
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
    .map(({ tdur = 0 }) => tdur / 1000)
    .toSorted((a, b) => b - a)
    .slice(0, 3)
}
