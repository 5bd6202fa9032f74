import { afterEach, expect, it, vi } from 'vitest'
import { createExternalDragPreview } from './external-drag-preview'
import { draggedTransitionPayload, setDraggedTransition } from './media-drag'
import { ProjectMediaMatchStore } from './project-media-match'

afterEach(() => setDraggedTransition(null))

const drag = (data: string) => ({ dataTransfer: { getData: () => data } }) as unknown as DragEvent

it.each([
  [
    '{"presentation":"wipe","direction":"left","shaderId":5,"presetId":"p"}',
    { presentation: 'wipe', direction: 'left', presetId: 'p' },
  ],
  ['{"presentation":5}', undefined],
  ['null', undefined],
  ['{broken', undefined],
  ['', undefined],
])('reads a dragged transition from %s', (data, payload) => {
  expect(draggedTransitionPayload(drag(data))).toEqual(payload)
})

it('prefers the transition whose drag began in the page', () => {
  setDraggedTransition({ presentation: 'fade' })
  expect(draggedTransitionPayload(drag('{"presentation":"wipe"}'))).toEqual({ presentation: 'fade' })
})

it('builds the preview of dragged files once and drops what comes too late', async () => {
  const builds: { resolve(items: string[]): void; reject(error: Error): void }[] = []
  const onError = vi.fn()
  const preview = createExternalDragPreview<string, string>({
    keyOf: (entry) => entry,
    buildPreview: () => new Promise((resolve, reject) => builds.push({ resolve, reject })),
    onError,
  })
  preview.primeExternalPreviewEntries(['a'])
  preview.primeExternalPreviewEntries(['a'])
  expect(builds).toHaveLength(1)
  preview.primeExternalPreviewEntries(['b'])
  builds[0]!.reject(new Error('late'))
  builds[1]!.resolve(['picture of b'])
  await Promise.resolve()
  await Promise.resolve()
  expect(onError).not.toHaveBeenCalled()
  expect(preview.externalPreviewItemsRef.current).toEqual(['picture of b'])

  preview.clearExternalPreviewSession()
  preview.primeExternalPreviewEntries(['c'])
  preview.clearExternalPreviewSession()
  builds[2]!.resolve(['picture of c'])
  await Promise.resolve()
  expect(preview.externalPreviewItemsRef.current).toBeNull()

  preview.primeExternalPreviewEntries(['d'])
  builds[3]!.reject(new Error('unreadable'))
  await vi.waitFor(() => expect(onError).toHaveBeenCalledOnce())
  preview.primeExternalPreviewEntries(['d'])
  expect(builds).toHaveLength(5)
})

it('offers a project only once to follow its first video', () => {
  const { requestProjectMediaMatch, close } = ProjectMediaMatchStore.getState()
  const video = { fileName: 'a.mp4', width: 1080, height: 1920, fps: 25 }
  requestProjectMediaMatch('p', video)
  expect(ProjectMediaMatchStore.getState()).toMatchObject({ isOpen: true, offer: { projectId: 'p', video } })
  close()
  requestProjectMediaMatch('p', video)
  expect(ProjectMediaMatchStore.getState().isOpen).toBe(false)
})
