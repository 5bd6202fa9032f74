/*
 * Tests how the registry merges repeated registrations, when it gives up on unknown work and how
 * it reads a placement from task data. The registry is one shared object, so the task is removed
 * before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { BackgroundTask } from '../records'
import { BackgroundTaskRegistry, registerTaskKind } from './background-tasks'

const task = { key: 'operation', kind: 'film', title: 'Harbour', projectId: null }

beforeEach(() => BackgroundTaskRegistry.remove(task.key))

test('a known key keeps its task and takes what is new', () => {
  BackgroundTaskRegistry.register({ ...task, status: 'completed', startedAt: 5, data: { a: 1, b: 1 } })
  BackgroundTaskRegistry.register({ ...task, title: 'Pier', projectId: 'one', data: { b: 2 } })
  // The project is taken from the first registration that names one: null gives way to 'one', and
  // 'two' comes too late.
  BackgroundTaskRegistry.register({ ...task, title: 'Pier', projectId: 'two' })
  expect(BackgroundTaskRegistry.get(task.key)).toMatchObject({
    title: 'Pier',
    projectId: 'one',
    status: 'completed',
    startedAt: 5,
    data: { a: 1, b: 2 },
  })
})

test('only work that the service does not know fails after a while', async () => {
  const check = vi.fn<Parameters<typeof registerTaskKind>[1]['check']>(async () => 'running')
  registerTaskKind('film', { check })
  BackgroundTaskRegistry.register({ ...task, startedAt: Date.now() - 3_600_000 })
  await vi.waitFor(() => expect(check).toHaveBeenCalled())
  expect(BackgroundTaskRegistry.get(task.key)?.status).toBe('active')
  check.mockResolvedValue('unknown')
  // Keeps the start of an hour ago, well past the ten-minute limit, and starts a round at once;
  // the usual pause of five seconds would outlast waitFor.
  BackgroundTaskRegistry.register(task)
  await vi.waitFor(() =>
    expect(BackgroundTaskRegistry.get(task.key)).toMatchObject({
      status: 'failed',
      error: { message: 'This work never reached Quobrix, so nothing was charged.' },
    }),
  )
})

const placement = {
  placeCompositionId: 'main',
  placeTrackId: null,
  placeKind: 'video',
  placeFrom: -3.4,
  placeFrames: 30.6,
  placeLabel: 'Pier',
  placeTool: 'generate_media',
}

// From the base values, -3.4 becomes frame 0 and 30.6 becomes 31 frames; each of the other cases
// spoils one field.
test.each([
  ['rounded and not before the start', {}, { trackId: null, fromFrame: 0, durationInFrames: 31 }],
  ['without a length', { placeFrames: 0 }, null],
  ['on a track with an impossible id', { placeTrackId: '../x' }, null],
  ['of another kind', { placeKind: 'text' }, null],
])('reads a place %s', (_case, fields, expected) => {
  const placed = BackgroundTaskRegistry.placementOf({
    data: { ...placement, ...fields },
  } as unknown as BackgroundTask)
  if (expected) expect(placed).toMatchObject(expected)
  else expect(placed).toBeNull()
})
