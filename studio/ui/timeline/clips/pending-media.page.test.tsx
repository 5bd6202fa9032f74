/*
 * Renders the boxes of unfinished results in a real browser page and reads their texts by the
 * status role. Tasks go through the shared registry, so the tests also cover that the component
 * follows updates without being rendered again by its parent. Assertions poll, because React draws
 * after the call returns.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { BackgroundTaskRegistry } from '@/creation/generation/background-tasks'
import { fillTimeline } from '@/document/core/timeline-fixture'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { PendingMedia } from './pending-media'

let root: Root

const shown = () =>
  page
    .getByRole('status')
    .elements()
    .map((place) => place.textContent)

/**
 * The defaults describe a video of 60 frames at frame 30 on V1 of the main timeline; a test passes
 * only the fields in which its task differs.
 */
function start(key: string, data: object, projectId = 'film'): void {
  const placement = {
    placeCompositionId: 'main',
    placeTrackId: 'V1',
    placeKind: 'video',
    placeFrom: 30,
    placeFrames: 60,
    placeLabel: key,
    placeTool: 'generate',
    ...data,
  }
  BackgroundTaskRegistry.register({ key, kind: 'test', title: key, projectId, data: placement })
}

beforeEach(async () => {
  // The expected texts are English, so the language has to be set before the translations load.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  fillTimeline({ items: [] })
  MediaLibraryStore.setState({ currentProjectId: 'film' })
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
  // The registry outlives a test, and a task left in it would show up in the next one.
  for (const { key } of BackgroundTaskRegistry.list()) BackgroundTaskRegistry.remove(key)
})

test('a result that is still being made holds its place on its track, or where the new track will be', async () => {
  start('sunrise', {})
  start('song', { placeTrackId: null, placeKind: 'audio' })
  start('elsewhere', {}, 'other')
  start('nested', { placeCompositionId: 'intro' })
  start('unplaced', { placeFrames: 0 })
  // Of the five tasks only the first fits: the others have no track, another project, another
  // composition or no length.
  root.render(<PendingMedia trackId="V1" />)
  await expect.poll(shown).toEqual(['sunrise · Running'])
  BackgroundTaskRegistry.update('sunrise', { detail: 'Drawing' })
  await expect.poll(shown).toEqual(['sunrise · Drawing'])
  BackgroundTaskRegistry.update('sunrise', { status: 'cancelled' })
  await expect.poll(shown).toEqual([])
  root.render(<PendingMedia newTrack="audio" />)
  await expect.poll(shown).toEqual(['song · Running'])
  root.render(<PendingMedia newTrack="video" />)
  await expect.poll(shown).toEqual([])
})
