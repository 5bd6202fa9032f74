/*
 * Renders the real media library panel in a browser and drives it through the stores it reads.
 * Each test puts a job or a suggestion into a store, then looks for the resulting English text and
 * buttons. Translation and the test workspace are prepared once, while the panel is mounted afresh
 * for every test.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { MediaAnalysisStore } from '@/local-ai/media-analysis'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { FolderIntakeStore } from '@/storage/library/folder-intake'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { FolderIntakeEntry, FolderIntakeRecord, MediaMetadata } from '@/storage/records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import '@/ui/kit/theme.css'
import { MediaLibraryPanel } from './media-library-panel'

let root: Root

beforeAll(async () => {
  // Set before translation starts, because the tests find elements by their English words.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  await openTestWorkspace()
})
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The jobs and suggestions below carry the same project id, "film".
  MediaLibraryStore.setState({ currentProjectId: 'film', isLoading: false, analysisProgress: null })
  // A single sound is the whole library, which is what leaves the first test with nothing to
  // analyse.
  MediaLibraryStore.getState().replaceMediaItems([
    {
      id: 'song',
      fileName: 'song.mp3',
      mimeType: 'audio/mpeg',
      duration: 1,
      tags: [],
    } as object as MediaMetadata,
  ])
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<MediaLibraryPanel />)
})
afterEach(() => {
  // These stores outlive the unmounted panel, so a job left here would show up in the next test.
  FolderIntakeStore.setState({ job: null, error: null })
  MediaAnalysisStore.setState({ job: null, suggested: null, progress: '' })
  root.unmount()
  document.body.replaceChildren()
  vi.restoreAllMocks()
})

test('there is nothing to analyse in sounds', async () => {
  await page.getByRole('button', { name: 'More ways to import' }).click()
  await expect.element(page.getByRole('menuitem', { name: 'Analyze media' })).toHaveAttribute('aria-disabled')
  await expect.element(page.getByRole('menuitem', { name: 'Add media folder' })).toBeEnabled()
})

test('a folder that is partly imported says why, and can be tried again', async () => {
  // An entry is ready unless `fields` says otherwise, as they are spread last.
  const entry = (name: string, fields: Partial<FolderIntakeEntry>) =>
    ({ id: name, name, path: ['Day 1', name], size: 1, status: 'ready', ...fields }) as FolderIntakeEntry
  // The duplicate counts as imported and the failed entry does not, hence "1 of 2". The 41 skipped
  // files run from 0.txt to 40.txt, so the last one is just beyond what is listed at first.
  const job: FolderIntakeRecord = {
    version: 1,
    id: 'job',
    projectId: 'film',
    label: 'Shoot',
    phase: 'paused',
    createdAt: 0,
    updatedAt: 0,
    entries: [
      entry('a.mp4', { duplicate: true }),
      entry('b.mp4', { status: 'failed', message: 'It changed.' }),
    ],
    skipped: Array.from({ length: 41 }, (_, at) => ({ path: [`${at}.txt`], reason: 'unsupported' })),
  }
  FolderIntakeStore.setState({ job })
  await expect.element(page.getByText('1 of 2 files from Shoot')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Retry import' })).toBeVisible()
  await page.getByText('File details').click()
  await expect.element(page.getByText('It changed.')).toBeVisible()
  // Checked after the details are open, so the entry is absent because of the limit and not
  // because the section is closed.
  expect(page.getByText('40.txt (unsupported)').elements()).toEqual([])
  await page.getByRole('button', { name: 'Show more skipped entries' }).click()
  await expect.element(page.getByText('40.txt (unsupported)')).toBeInTheDocument()
})

test('a large batch of new footage is offered, and can wait', async () => {
  // Three ids give "3 new files", 2e9 bytes give "2 GB", and 61 seconds are rounded up to "2 min".
  const suggested = { projectId: 'film', assetIds: ['a', 'b', 'c'], bytes: 2e9, durationSeconds: 61 }
  MediaAnalysisStore.setState({ suggested: { ...suggested, automatic: false } })
  await expect.element(page.getByText('Prepare 3 new files with AI? 2 GB, 2 min.')).toBeVisible()
  await page.getByRole('button', { name: 'Not now' }).click()
  expect(MediaAnalysisStore.getState().suggested).toBeNull()
})
