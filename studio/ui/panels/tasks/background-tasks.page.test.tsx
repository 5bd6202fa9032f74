/*
 * Runs the task list in a real browser against the real registry, with task kinds whose handlers
 * are fakes. A test registers a 'film' handler, then the task, and follows what the page, the
 * notices and the registry show. The tests share one task key and the global stores, so the setup
 * resets these before each test.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { installNoticePresenter, type Notice } from '@/base/notices'
import { BackgroundTaskRegistry, registerTaskKind } from '@/creation/generation/background-tasks'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import '@/ui/kit/theme.css'
import { BackgroundTasksList } from './background-tasks-list'

/**
 * Taken from the signature of `registerTaskKind`, so the fakes below keep to the type of a real
 * handler.
 */
type Handler = Parameters<typeof registerTaskKind>[1]

const task = { key: 'operation', kind: 'film', title: 'Harbour', projectId: 'open' }
const found = () => BackgroundTaskRegistry.get(task.key)
let notices: Notice[]
let root: Root

beforeEach(async () => {
  localStorage.clear()
  // Set before the translation starts, since the tests look for English texts.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  notices = []
  installNoticePresenter((notice) => notices.push(notice))
  MediaLibraryStore.setState({ currentProjectId: 'open' })
  // The registry outlives a test; without this the task of the one before would still be listed.
  BackgroundTaskRegistry.remove(task.key)
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<BackgroundTasksList />)
})

afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
})

test('work that failed is tried again and lands in its project', async () => {
  // Read by `check` at each call: the task fails until `retry` has run and is completed at the
  // next check.
  let isServiceDown = true
  const retry = vi.fn(async () => {
    isServiceDown = false
  })
  const deliver = vi.fn(async () => true)
  registerTaskKind('film', {
    check: async () =>
      isServiceDown
        ? { status: 'failed', error: { message: 'The service is down.' } }
        : { status: 'completed' },
    retry,
    deliver,
  })
  BackgroundTaskRegistry.register(task)
  await expect.element(page.getByText('The service is down.')).toBeVisible()

  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.element(page.getByText('Ready', { exact: true })).toBeVisible()
  // One retry and one delivery: completion must not hand over the result twice.
  expect([retry.mock.calls.length, deliver.mock.calls.length, found()?.delivered]).toEqual([1, 1, true])
  expect(notices.at(-1)).toMatchObject({ kind: 'success', title: 'Harbour is ready' })

  await page.getByRole('button', { name: 'Dismiss' }).click()
  expect(found()).toBeUndefined()
})

test('a result that cannot be added waits for its project and says why', async () => {
  // Only the first delivery is set to fail; the answer for later ones is set further down, before
  // the project changes.
  const deliver = vi
    .fn<NonNullable<Handler['deliver']>>()
    .mockRejectedValueOnce(new Error('The disk is full'))
  registerTaskKind('film', { check: async () => ({ status: 'completed' }), deliver })
  BackgroundTaskRegistry.register(task)
  await expect.element(page.getByText('Could not be added: The disk is full')).toBeVisible()
  expect(notices.at(-1)?.title).toBe('Harbour is ready but could not be added')

  deliver.mockResolvedValue(true)
  // Leaving the project changes the text of the row, and coming back is what leads to another
  // delivery.
  MediaLibraryStore.setState({ currentProjectId: 'other' })
  await expect.element(page.getByText('Ready in another project')).toBeVisible()
  MediaLibraryStore.setState({ currentProjectId: 'open' })
  // Delivery is asynchronous, so the check is repeated until it holds or times out.
  await vi.waitFor(() => expect(found()).toMatchObject({ delivered: true }))
})

test('what was cancelled stays cancelled, whatever the service answers later', async () => {
  // Becomes the resolver of the pending check, so the test decides when the service answers. Until
  // a check begins it does nothing.
  let answer = (_: { status: 'completed' }) => {}
  const check = () => new Promise<{ status: 'completed' }>((resolve) => (answer = resolve))
  registerTaskKind('film', { check, cancel: async () => {} })
  BackgroundTaskRegistry.register(task)
  // Matches a part of the text, so the last digit of the seconds may be whatever the clock has
  // reached.
  await expect.element(page.getByText('Running · 0:0', { exact: false })).toBeVisible()
  // `query` gives null for a missing element instead of throwing; a running task cannot be
  // dismissed.
  expect(page.getByRole('button', { name: 'Dismiss' }).query()).toBeNull()
  await page.getByRole('button', { name: 'Cancel' }).click()
  answer({ status: 'completed' })
  // A timer fires after the pending promise callbacks, so the late answer has had its chance to
  // change the status before it is read.
  await new Promise((resolve) => setTimeout(resolve))
  expect(found()?.status).toBe('cancelled')
})
