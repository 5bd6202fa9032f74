import { expect, test, vi } from 'vitest'
import { drawLater, tellView } from './late-views'

test('views draw a large edit after it, together, and no later than other changes', async () => {
  const drawn: string[] = []
  const [clip, track] = ['clip', 'track'].map((name) => () => void drawn.push(name)) as [
    () => void,
    () => void,
  ]
  const edit = () => {
    tellView(clip)
    drawLater(() => tellView(track))
    tellView(clip)
  }
  drawLater(edit)
  expect(drawn).toEqual([])
  await vi.waitFor(() => expect(drawn).toEqual(['clip', 'track']))

  drawLater(edit)
  tellView(() => drawn.push('playhead'))
  expect(drawn.slice(2)).toEqual(['clip', 'track', 'playhead'])
  const fail = () => {
    edit()
    throw new Error('refused')
  }
  expect(() => drawLater(fail)).toThrow('refused')
  tellView(clip)
  expect(drawn.slice(5)).toEqual(['clip', 'track', 'clip'])
})
