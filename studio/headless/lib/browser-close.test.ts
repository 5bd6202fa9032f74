/*
 * Tries closeBrowser on a browser whose close never settles and on one whose close fails. The
 * first holds a real child process, so the test can see the signal that ended it.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { expect, it, vi } from 'vitest'
import { closeBrowser, killProcess } from './browser-close'

it('kills a browser that does not close in time', async () => {
  const child = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'])
  // Listens before the kill, as an exit that came earlier would be missed.
  const ended = once(child, 'exit')
  const told = vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  const hanging = { close: () => new Promise<void>(() => {}), process: () => child }
  expect(await closeBrowser(hanging, { timeoutMs: 20 })).toBe('killed')
  expect(told).toHaveBeenCalledWith('  browser did not close within 20 ms: killed\n')
  told.mockRestore()
  expect(await ended).toEqual([null, 'SIGKILL'])
  // Killing a process that has ended, or none at all, must not throw.
  killProcess(child)
  killProcess()
})

it('takes a browser whose close fails for closed', async () => {
  const gone = { close: () => Promise.reject(new Error('gone')), process: () => undefined }
  expect(await closeBrowser(gone)).toBe('closed')
})
