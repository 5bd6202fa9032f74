/*
 * Checks the order in which renderInOrder starts, composes and discards renders, by comparing the
 * log that fake handlers write.
 */
import { expect, it } from 'vitest'
import { renderInOrder } from './ordered-renders'

function recorder(direct: string[] = [], fail?: string) {
  const log: string[] = []
  const handlers = {
    isDirect: (task: string) => direct.includes(task),
    drawDirect: async (task: string) => {
      log.push(`direct ${task}`)
    },
    renderIsolated: async (task: string) => {
      log.push(`start ${task}`)
      // The first task takes longest, so b is ready before a and would be composed first if order
      // followed readiness.
      await new Promise((resolve) => setTimeout(resolve, task === 'a' ? 5 : 0))
      if (task === fail) throw new Error(task)
      return task.toUpperCase()
    },
    composite: (_: string, result: string) => {
      log.push(`compose ${result}`)
    },
    discard: (result: string) => {
      log.push(`discard ${result}`)
    },
  }
  return { log, handlers }
}

it('composes in order whatever is ready first, and looks no further ahead than it may', async () => {
  const { log, handlers } = recorder(['c'])
  expect(await renderInOrder(['a', 'b', 'c', 'd'], 2, handlers)).toBe(true)
  // With two renders allowed in flight, d starts only once A has left its place; c is direct, so
  // it takes none and is passed over.
  expect(log).toEqual(['start a', 'start b', 'compose A', 'start d', 'compose B', 'direct c', 'compose D'])
  const strict = recorder()
  await renderInOrder(['a', 'b'], 0, strict.handlers)
  // Without look-ahead each render starts only when its turn comes.
  expect(strict.log).toEqual(['start a', 'compose A', 'start b', 'compose B'])
})

it('discards what is on its way when it is stopped or fails', async () => {
  const stopped = recorder()
  const shouldStop = () => stopped.log.includes('compose A')
  expect(await renderInOrder(['a', 'b', 'c'], 3, { ...stopped.handlers, shouldStop })).toBe(false)
  expect(stopped.log.slice(-2)).toEqual(['discard B', 'discard C'])
  const failing = recorder([], 'b')
  await expect(renderInOrder(['a', 'b', 'c'], 3, failing.handlers)).rejects.toThrow('b')
  // The failed b has no result to discard, but c was already under way and has one.
  expect(failing.log.at(-1)).toBe('discard C')
})
