/*
 * Runs edits whose views only note their names, then checks when and in what order these draw.
 */
import { expect, test, vi } from 'vitest'
import { drawLater, tellView } from './late-views'

test('views draw a large edit in a later task, all together and once', async () => {
  const drawn: string[] = []
  const viewOf = (name: string) => () => void drawn.push(name)
  const [clip, track, playhead] = [viewOf('clip'), viewOf('track'), viewOf('playhead')]
  const edit = () => {
    tellView(clip)
    // The inner call runs within the outer edit and schedules no drawing of its own.
    drawLater(() => tellView(track))
    tellView(clip)
  }
  drawLater(edit)
  // What follows at once must not bring them back into the task of the edit.
  tellView(playhead)
  // Microtasks run before the timer that draws, so the views are still waiting here.
  await Promise.resolve()
  tellView(track)
  expect(drawn).toEqual([])
  await vi.waitFor(() => expect(drawn).toEqual(['clip', 'track', 'playhead']))

  tellView(clip)
  expect(drawn.slice(3)).toEqual(['clip'])
  const fail = () => {
    edit()
    throw new Error('refused')
  }
  // The error passes through, yet the views told before it still draw.
  expect(() => drawLater(fail)).toThrow('refused')
  await vi.waitFor(() => expect(drawn.slice(4)).toEqual(['clip', 'track']))
})
