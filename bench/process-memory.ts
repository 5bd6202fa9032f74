/*
 * Asks the browser for its processes anew at each call, as they come and go, and reads the
 * resident memory of each from `/proc`.
 */
import { readFileSync } from 'node:fs'
import type { Browser } from 'playwright-core'

/** Measures the largest process of each type in megabytes; needs Linux. */
export async function watchMemory(browser: Browser): Promise<(type: 'renderer' | 'GPU') => Promise<number>> {
  const machine = await browser.newBrowserCDPSession()
  return async (type) => {
    const { processInfo } = await machine.send('SystemInfo.getProcessInfo')
    const processes = processInfo.filter((process) => process.type === type)
    // Without a process of that type the answer is 0.
    return Math.max(0, ...processes.map(({ id }) => residentMegabytes(id)))
  }
}

function residentMegabytes(processId: number): number {
  const status = readFileSync(`/proc/${processId}/status`, 'utf8')
  // The kernel gives kB: 204,800 become 200.
  return Math.round(Number(/VmRSS:\s+(\d+)/.exec(status)![1]) / 1024)
}
