/*
 * Runs the 3D dock in a real browser page against the real stores: clicks its buttons and checks
 * the items, notices, undo steps and listed models that follow.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { installNoticePresenter } from '@/base/notices'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import '@/ui/kit/theme.css'
import { Scene3DDock } from './scene3d-dock'

let root: Root

// The test finds buttons by their English names, so the texts must be loaded before anything is
// drawn.
beforeAll(async () => {
  await startTranslation()
  await loadEditorTexts()
})
// The media library outlives a test, so it is emptied along with the page.
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
  MediaLibraryStore.getState().replaceMediaItems([])
})

test('solids and up to 32 lights go to the playhead; of the models the last six are listed', async () => {
  const shown: string[] = []
  installNoticePresenter(({ title }) => shown.push(title))
  fillTimeline({ items: [] })
  PlaybackStore.getState().setCurrentFrame(12)
  // Eight models, two more than the dock lists, with only the fields this test needs; hence the
  // cast below.
  const models = Array.from({ length: 8 }, (_, at) => ({
    id: `m${at}`,
    fileName: `chair-${at}.glb`,
    model: { triangles: 1200 },
  }))
  MediaLibraryStore.getState().replaceMediaItems(models as MediaMetadata[])
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<Scene3DDock />)

  await userEvent.click(page.getByRole('button', { name: 'Torus' }))
  const [torus] = ItemsStore.getState().items
  expect(torus).toMatchObject({ type: 'model', from: 12, source: { kind: 'primitive', shape: 'torus' } })

  await userEvent.click(page.getByRole('button', { name: 'Camera' }))
  expect(ItemsStore.getState().items.at(-1)).toMatchObject({ type: 'camera', from: 12 })

  const spotlight = page.getByRole('button', { name: 'Spotlight' }).element() as HTMLElement
  // One click more than the limit, made straight on the element.
  for (let count = 0; count < 33; count++) spotlight.click()
  expect(ItemsStore.getState().items.filter(({ type }) => type === 'light')).toHaveLength(32)
  // 34 undo steps are the torus, the camera and 32 lights; the refused click leaves a notice but
  // no step.
  expect([shown, HistoryStore.getState().undoStack.length]).toEqual([
    ['This composition already has 32 lights.'],
    34,
  ])

  const listed = page.getByTestId('create-dock-library-models').getByRole('button').elements()
  // Last added comes first, so chair-1 and chair-0 fall off. Name and triangle count run together
  // because textContent puts no space between elements.
  expect(listed.map((entry) => entry.textContent)).toEqual(
    [7, 6, 5, 4, 3, 2].map((at) => `chair-${at}.glb1,200 triangles`),
  )
})
