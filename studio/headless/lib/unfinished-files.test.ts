/*
 * Sends end signals to the test's own process through `process.emit`, which runs the listeners at
 * once, and checks what is removed, when the process would end, and that no listener stays behind.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { finishBeforeEnd, markUnfinished, settleUnfinished } from './unfinished-files'
import { makeFolder } from './workspace-fixture'

it('takes away what is unfinished when the process is told to end, and then lets it end', () => {
  const folder = makeFolder({ 'half/clip.mp4': 'fi', 'whole.mp4': 'film' })
  const kill = vi.spyOn(process, 'kill').mockReturnValue(true)
  const listeners = process.listenerCount('SIGTERM')
  markUnfinished(join(folder, 'whole.mp4'))
  markUnfinished(join(folder, 'half'))
  settleUnfinished(join(folder, 'whole.mp4'))

  process.emit('SIGTERM', 'SIGTERM')
  expect([existsSync(join(folder, 'half')), existsSync(join(folder, 'whole.mp4'))]).toEqual([false, true])
  expect(process.listenerCount('SIGTERM')).toBe(listeners)
  // The handler sends the signal again only when it is the sole listener.
  if (listeners === 0) expect(kill).toHaveBeenCalledWith(process.pid, 'SIGTERM')
  kill.mockRestore()
})

it('ends only after a task that must not be cut off', async () => {
  const kill = vi.spyOn(process, 'kill').mockReturnValue(true)
  onTestFinished(() => kill.mockRestore())
  const listeners = process.listenerCount('SIGTERM')
  const task = finishBeforeEnd(async () => {
    // The signal arrives while the task runs, so it must be held back until the task has settled.
    process.emit('SIGTERM', 'SIGTERM')
    expect(kill).not.toHaveBeenCalled()
    return 'done'
  })
  expect(await task).toBe('done')
  expect(kill).toHaveBeenCalledExactlyOnceWith(process.pid, 'SIGTERM')
  expect(process.listenerCount('SIGTERM')).toBe(listeners)
})
