/*
 * Checks which frames FramePump keeps, draws again, draws ahead or gives up, using real canvases
 * and bitmaps. openPump records what was drawn and what was shown, and its show waits for the next
 * picture to be presented. The last two tests build their own pumps, as they need a draw that
 * hangs or a present that throws.
 */
import { expect, it, vi } from 'vitest'
import { FramePump } from './frame-pump'

const SIZE = { width: 32, height: 18 }

function openPump({ isFinal = true } = {}) {
  const canvas = new OffscreenCanvas(SIZE.width, SIZE.height)
  const context = canvas.getContext('2d')!
  const drawn: number[] = []
  const shown: [frame: number, red: number][] = []
  let idle = () => {}
  const pump = new FramePump(
    async (frame) => {
      drawn.push(frame)
      // The frame number becomes the red value, so a pixel tells whose picture was shown. All
      // frames share this canvas, so an older one can only come from a copy. Numbers must stay
      // below 256.
      context.fillStyle = `rgb(${frame} 0 0)`
      context.fillRect(0, 0, SIZE.width, SIZE.height)
      return { picture: canvas, isFinal }
    },
    (frame, picture) => {
      const screen = new OffscreenCanvas(1, 1).getContext('2d')!
      screen.drawImage(picture, 0, 0)
      shown.push([frame, screen.getImageData(0, 0, 1, 1).data[0]!])
      idle()
    },
  )
  const show = (frame: number) =>
    new Promise<void>((resolve) => {
      // Must be set before the request, as a kept frame can be presented while request is still
      // running.
      idle = resolve
      pump.request(frame)
    })
  return { pump, show, drawn, shown }
}

it('shows what it has drawn again without drawing it, until it looks different', async () => {
  const { pump, show, drawn, shown } = openPump()
  for (const frame of [10, 20, 30, 20, 10]) await show(frame)
  expect(drawn).toEqual([10, 20, 30])
  expect(shown.slice(-2)).toEqual([
    [20, 20],
    [10, 10],
  ])
  // The end is exclusive. Frame 20 lies in the range and is drawn again; 30 comes from the kept
  // copies.
  pump.invalidate([{ startFrame: 15, endFrame: 25 }])
  for (const frame of [20, 30]) await show(frame)
  expect(drawn).toEqual([10, 20, 30, 20])
  pump.dispose()
})

it('keeps no frame that was drawn in haste, and draws ahead only while nothing is asked for', async () => {
  // Only the latest picture is remembered here, and 20 has replaced 10 by the time 10 is wanted
  // again.
  const hasty = openPump({ isFinal: false })
  for (const frame of [10, 20, 10]) await hasty.show(frame)
  expect(hasty.drawn).toEqual([10, 20, 10])

  const { pump, show, drawn, shown } = openPump()
  pump.prepare([1, 2, 3])
  await show(50)
  // Frame 1 has begun before 50 is requested; 50 then goes before 2 and 3.
  expect(drawn.slice(0, 2)).toEqual([1, 50])
  await expect.poll(() => [1, 2, 3].every((frame) => pump.has(frame))).toBe(true)
  expect(shown.map(([frame]) => frame)).toEqual([50])
  pump.dispose()
})

it('gives up a frame that hangs once another is wanted, or an edit changes it', async () => {
  // The clock is faked with the timers, because the pump measures a frame's age by it when a timer
  // fires.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  const picture = new OffscreenCanvas(SIZE.width, SIZE.height)
  picture.getContext('2d')
  const present = vi.fn()
  let isStuck = true
  const pump: FramePump = new FramePump(async () => {
    // The pump sets up its signal before it calls draw, so this one belongs to the frame being
    // drawn.
    const { signal } = pump
    if (isStuck)
      await new Promise((_, reject) => signal!.addEventListener('abort', () => reject(signal!.reason)))
    return { picture, isFinal: true }
  }, present)
  pump.request(10)
  // Age alone does not end a drawing: nothing else is wanted, so frame 10 goes on until 20 is
  // requested.
  await vi.advanceTimersByTimeAsync(60_000)
  isStuck = false
  pump.request(20)
  await vi.waitFor(() => expect(present).toHaveBeenCalledExactlyOnceWith(20, picture))
  isStuck = true
  pump.request(30)
  // The edit outdates the drawing although the same frame is wanted again. It is given up at 3 s:
  // not yet after 2, but by 4.
  pump.invalidate()
  isStuck = false
  pump.request(30)
  await vi.advanceTimersByTimeAsync(2000)
  expect(present).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(2000)
  expect(present).toHaveBeenLastCalledWith(30, picture)
  pump.dispose()
  vi.useRealTimers()
})

it('goes on after a frame that could not be shown', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const picture = new OffscreenCanvas(SIZE.width, SIZE.height)
  picture.getContext('2d')
  const present = vi.fn()
  const pump = new FramePump(async () => ({ picture, isFinal: true }), present)
  for (const times of [1, 2, 3]) {
    if (times === 2) {
      // The third request proves that the loop survived: an error that escaped it would leave the
      // pump marked as running, and later requests would do nothing.
      present.mockImplementationOnce(() => {
        throw new Error('A listener failed')
      })
    }
    pump.request(10)
    await vi.waitFor(() => expect(present).toHaveBeenCalledTimes(times))
  }
  pump.dispose()
})
