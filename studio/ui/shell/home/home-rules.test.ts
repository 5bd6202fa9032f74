/*
 * Checks the small rules behind home with plain values and without rendering: relative times, the
 * order of projects, the limits for a new project, ratio labels and the item that an edit is shown
 * at. `summary` and `item` build short records for the sorting and timeline tests.
 */
import { expect, test, vi } from 'vitest'
import { installTranslator } from '@/base/translate'
import type { TimelineItem } from '@/document/records'
import { textOf } from '@/locales/load-locale'
import type { ProjectSummary } from '@/storage/records'
import { firstChangedItem } from './first-changed-item'
import { aspectRatioLabel } from './frames'
import { newProjectSchema } from './new-project-schema'
import { sortProjects } from './project-sort'
import { formatRelativeTime } from './relative-time'

// Installed before the tests run, as the expected times are English phrases. The language does not
// change here, so `onChange` hands back an empty unsubscribe function.
installTranslator({ translate: (key) => textOf('en', key), language: () => 'en', onChange: () => () => {} })

const SECOND = 1000
const DAY = 86_400 * SECOND

// The rows stand on both sides of a step: 59 seconds are still "just now", 60 make a minute. A
// time 5 seconds ahead also reads "just now", and 29 days stay at 4 weeks because the month begins
// at 30.
test.each([
  [-5 * SECOND, 'just now'],
  [59 * SECOND, 'just now'],
  [60 * SECOND, '1 minute ago'],
  [DAY - 60 * SECOND, '23 hours ago'],
  [DAY, '1 day ago'],
  [28 * DAY, '4 weeks ago'],
  [29 * DAY, '4 weeks ago'],
  [30 * DAY, '1 month ago'],
  [364 * DAY, '12 months ago'],
  [365 * DAY, '1 year ago'],
])('a time %i ms ago reads "%s"', (age, label) => {
  // The clock is fixed so that the age is exact to the millisecond.
  vi.useFakeTimers({ now: 1e12 })
  expect(formatRelativeTime(1e12 - age)).toBe(label)
  vi.useRealTimers()
})

test('projects sort as people read, and equal ones keep their order', () => {
  // Banana and apple have the same number of pixels, 100 × 200 and 200 × 100, so by resolution
  // they tie and must keep this order in both directions. Cherry has no metadata and has to sort
  // as the smallest instead of throwing.
  const projects = [
    summary('Banana', 100, 200),
    summary('apple', 200, 100),
    { ...summary('Cherry', 0, 0), metadata: undefined as unknown as ProjectSummary['metadata'] },
  ]
  const names = (list: readonly ProjectSummary[]) => list.map(({ name }) => name).join(' ')
  expect(names(sortProjects(projects, 'name', 'asc'))).toBe('apple Banana Cherry')
  expect(names(sortProjects(projects, 'resolution'))).toBe('Banana apple Cherry')
  expect(names(sortProjects(projects, 'resolution', 'asc'))).toBe('Cherry Banana apple')
})

// Null means that the values pass. Limits are tried at the edge and just past it: a width of 320
// passes, 319 gives `widthMin`. A rate of 31 lies inside the range but is still refused.
test.each([
  [{ name: 'n'.repeat(100), description: '' }, null],
  [{ width: 320, height: 240 }, null],
  [{ width: 7680, height: 4320 }, null],
  [{ name: '' }, 'nameRequired'],
  [{ name: 'n'.repeat(101) }, 'nameTooLong'],
  [{ name: '   ' }, 'nameWhitespace'],
  [{ description: 'd'.repeat(501) }, 'descriptionTooLong'],
  [{ width: 319 }, 'widthMin'],
  [{ width: 7681 }, 'widthMax'],
  [{ width: 640.5 }, 'widthInteger'],
  [{ width: Number.NaN }, 'widthInteger'],
  [{ height: 239 }, 'heightMin'],
  [{ height: 4321 }, 'heightMax'],
  [{ fps: 0.5 }, 'fpsMin'],
  [{ fps: 241 }, 'fpsMax'],
  [{ fps: 31 }, 'fpsUnsupported'],
  [{ backgroundColor: 'red' }, 'invalidHexColor'],
])('new project values with %j give %s', (patch, rule) => {
  // The patch goes over values that are valid, so a failure can only come from the patch.
  const values = { name: 'Cut', width: 1920, height: 1080, fps: 30, ...patch }
  const checked = newProjectSchema((key) => key).safeParse(values)
  // The translator returns its key, so the message can be compared as a key. Only the first issue
  // counts.
  expect(checked.error?.issues[0]?.message ?? null).toBe(rule && `projects.validation.${rule}`)
})

test.each([
  [1920, 1080, '16:9'],
  [1080, 1350, '4:5'],
  [2560, 1080, '21:9'],
  [1000, 1000, '1:1'],
  [3000, 1000, '3:1'],
  [720, 2000, '1:2.78'],
])('a frame of %i by %i is %s', (width, height, label) => {
  expect(aspectRatioLabel(width, height)).toBe(label)
})

test('the first changed item is the added, moved, changed or removed one, in this order', () => {
  const [a, b, c] = [item('a', 0), item('b', 10), item('c', 20)]
  // A copy with another start, while `b` and `c` stay the same objects and so count as unchanged.
  const movedA = { ...a, from: 5 }
  expect(firstChangedItem([a, b], [a, b])).toBeUndefined()
  expect(firstChangedItem([a, b], [movedA, b, c])).toBe(c)
  expect(firstChangedItem([a, b], [movedA, { ...b, label: 'new' }])).toBe(movedA)
  expect(firstChangedItem([a, b], [a])).toBe(b)
  expect(firstChangedItem([a], [b, c])).toBeUndefined()
  expect(firstChangedItem([], [c, b])).toBe(b)
  expect(firstChangedItem([a], [])).toBeUndefined()
})

function summary(name: string, width: number, height: number): ProjectSummary {
  return { id: name, name, description: '', createdAt: 0, updatedAt: 0, metadata: { width, height, fps: 30 } }
}

function item(id: string, from: number): TimelineItem {
  return { id, from, type: 'text', trackId: 't', durationInFrames: 5, label: id } as TimelineItem
}
