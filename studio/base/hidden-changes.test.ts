/*
 * Runs two stores through hidden changes in two rounds, with a failed run and an open change
 * between them, then shows the result. The second round builds on the first, so the count goes
 * from 1 to 2 to 4 while outside readers still find 1.
 */
import { expect, test } from 'vitest'
import { HiddenChanges } from './hidden-changes'
import { createStore } from './store'

test('nobody sees changes before they are shown, all at once', () => {
  const clips = createStore(() => ({ count: 1, zoom: 1 }))
  const marks = createStore(() => ({ count: 1 }))
  const heard: string[] = []
  clips.subscribe((now, before) =>
    heard.push(`clips ${before.count} to ${now.count}, marks ${marks.getState().count}`),
  )
  marks.subscribe((now, before) => heard.push(`marks ${before.count} to ${now.count}`))
  const seen = clips.getState()

  const changes = new HiddenChanges()
  const double = () => {
    clips.setState(({ count }) => ({ count: 2 * count }))
    marks.setState({ count: clips.getState().count })
  }
  changes.within(double)
  expect(clips.getState()).toBe(seen)
  expect(() =>
    changes.within(() => {
      throw new Error('failed')
    }),
  ).toThrow('failed')
  clips.setState({ zoom: 3 })
  // The open zoom change has just been heard, so the record starts afresh here.
  heard.length = 0
  changes.within(double)
  expect([clips.getState().count, marks.getState().count, heard]).toEqual([1, 1, []])

  changes.show()
  expect(clips.getState()).toEqual({ count: 4, zoom: 3 })
  expect(heard).toEqual(['clips 1 to 4, marks 4', 'marks 1 to 4'])
})
