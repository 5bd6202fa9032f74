/*
 * Drives a drag with made-up events on the window and logs which callbacks run, and in which
 * order. Moves wait for an animation frame, so the tests let one pass where a waiting move should
 * have run or been dropped.
 */
import { expect, it, vi } from 'vitest'
import { startPointerDrag } from './pointer-drag'

/**
 * No test gives a holder: the drag then listens on the window, and no capture is asked for a
 * pointer that is not really down.
 */
const PRESS = { pointerId: 1, clientX: 0, clientY: 0 }
const send = (type: string, clientX: number, pointerId = 1) =>
  window.dispatchEvent(new PointerEvent(type, { pointerId, clientX }))
/**
 * Frame callbacks run in the order they were requested, so a move that already waits runs before
 * this resolves.
 */
const frame = () => new Promise(requestAnimationFrame)
/**
 * False when a listener has prevented the event, that is, while a drag blocks selection.
 */
const canSelectText = () =>
  document.body.dispatchEvent(new Event('selectstart', { bubbles: true, cancelable: true }))

it('moves once a frame, commits once with the last position and clears up', async () => {
  const log: unknown[] = []
  startPointerDrag(PRESS, {
    move: (event) => log.push(event.clientX),
    end: () => log.push('end'),
    leave: () => log.push('leave'),
  })
  expect(canSelectText()).toBe(false)
  for (const x of [1, 2, 3]) send('pointermove', x)
  send('pointermove', 99, 2)
  await frame()
  send('pointermove', 4)
  send('pointerup', 5)
  send('pointermove', 6)
  await frame()
  // 3 is the last of the first frame; 5, the release, takes the place of the waiting 4. 99 is of
  // another pointer, and 6 comes when the listeners are gone.
  expect(log).toEqual([3, 5, 'end', 'leave'])
  expect(canSelectText()).toBe(true)
})

it.each([
  ['Escape', () => window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))],
  ['the answered function', (stop: () => void) => stop()],
])('ends without a commit by %s', async (_, breakOff) => {
  const drag = { move: vi.fn(), end: vi.fn(), cancel: vi.fn(), leave: vi.fn() }
  const stop = startPointerDrag(PRESS, drag)
  send('pointermove', 1)
  breakOff(stop)
  // A move left in the queue would run in this frame.
  await frame()
  send('pointerup', 2)
  expect(drag.move).not.toHaveBeenCalled()
  expect(drag.end).not.toHaveBeenCalled()
  expect(drag.cancel).toHaveBeenCalledOnce()
  expect(drag.leave).toHaveBeenCalledOnce()
})

it.each([
  ['a click', 2, ['click', 'leave']],
  ['a drag', 3, ['every move', 3, 'end', 'leave']],
])('takes for %s a way of %i px', (_, way, told) => {
  const log: unknown[] = []
  startPointerDrag(PRESS, {
    threshold: 3,
    everyMove: () => log.push('every move'),
    move: (event) => log.push(event.clientX),
    end: () => log.push('end'),
    click: () => log.push('click'),
    leave: () => log.push('leave'),
  })
  // The threshold itself counts as a drag: 3 >= 3 starts it, 2 does not. The release replaces the
  // waiting move, so 3 is logged once.
  send('pointermove', way)
  send('pointerup', way)
  expect(log).toEqual(told)
})
