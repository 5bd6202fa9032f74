/*
 * Runs the scene browser inside the media library panel, in a real browser. Language and workspace
 * are set up once; each test gets two films with three captions, a reset browser store and a newly
 * mounted panel. The tests cover search by words, file and colour, opening a scene in the source
 * monitor, and the message shown when no captions exist.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { hexToRgbUnit, labOf } from '@/base/color'
import { SceneBrowserStore } from '@/local-ai/search/scene-browser'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { SourceMonitorStore } from '@/render/preview/source-monitor-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaCaption, MediaMetadata } from '@/storage/records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import '@/ui/kit/theme.css'
import { MediaLibraryPanel } from '../media/media-library-panel'

let root: Root

/**
 * Reads the captions in page order. `textContent` joins marked and unmarked parts, so highlighting
 * does not affect the comparison.
 */
const scenes = () => [...document.querySelectorAll('.quobrix-scene-text')].map((text) => text.textContent)

function caption(timeSec: number, text: string, color: string): MediaCaption {
  // The palette is kept in Lab. A single cluster of full weight gives each caption one predictable
  // swatch.
  const [l, a, b] = labOf(hexToRgbUnit(color, [0, 0, 0]))
  return { timeSec, text, palette: [{ l, a, b, weight: 1 }] }
}

function film(id: string, aiCaptions: MediaCaption[]): MediaMetadata {
  const record = {
    id,
    fileName: `${id}.mp4`,
    mimeType: 'video/mp4',
    duration: 10,
    fps: 25,
    tags: [],
    aiCaptions,
  }
  // Only some fields of a media record are filled, hence the cast through `unknown`.
  return record as unknown as MediaMetadata
}

beforeAll(async () => {
  // The tests find elements by their English names, so the language must be set before the
  // translation starts.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  await openTestWorkspace()
})
beforeEach(() => {
  // Keeps warnings and errors out of the test output until the mocks are restored after the test.
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  MediaLibraryStore.getState().replaceMediaItems([
    film('forest', [
      caption(2, 'A woman walks a dog.', '#205020'),
      caption(9.9, 'A river between trees.', '#304060'),
    ]),
    film('harbour', [caption(4, 'A dog on a boat.', '#e08030')]),
  ])
  // The store outlives a test, so an open browser or a chosen scope would carry over into the next
  // one.
  SceneBrowserStore.setState({ isOpen: false, captionSearchMode: 'keyword', scope: null })
  const host = document.body.appendChild(document.createElement('div'))
  Object.assign(host.style, { width: '288px', height: '600px' })
  root = createRoot(host)
  root.render(<MediaLibraryPanel />)
})
afterEach(() => {
  // The source monitor's store is shared between tests as well and would keep the opened film.
  SourceMonitorStore.getState().setMediaId(null)
  root.unmount()
  document.body.replaceChildren()
  vi.restoreAllMocks()
})

test('scenes are found by words, in one file and by colour', async () => {
  await page.getByRole('button', { name: 'Search scenes' }).click()
  const field = page.getByRole('searchbox', { name: 'Search scenes' })
  await expect.element(field).toHaveFocus()
  expect(scenes()).toEqual(['A woman walks a dog.', 'A river between trees.', 'A dog on a boat.'])

  // One matching word is enough: the boat scene has no 'woman' and still appears.
  await userEvent.type(field, 'dog woman')
  await vi.waitFor(() => expect(scenes()).toEqual(['A woman walks a dog.', 'A dog on a boat.']))
  // The marks follow the order of the captions, not that of the typed words.
  expect([...document.querySelectorAll('mark')].map((mark) => mark.textContent)).toEqual([
    'woman',
    'dog',
    'dog',
  ])

  // The button's name states the current scope, so it is looked up under another name after each
  // choice.
  await page.getByRole('button', { name: 'Searching in all media' }).click()
  await page.getByRole('menuitemradio', { name: 'harbour.mp4' }).click()
  await vi.waitFor(() => expect(scenes()).toEqual(['A dog on a boat.']))
  await userEvent.fill(field, 'snow')
  await expect.element(page.getByText('No scene matches')).toBeVisible()

  // The words and the scope are both reset first, so that the colour alone has to narrow three
  // scenes to one.
  await userEvent.clear(field)
  await page.getByRole('button', { name: 'Searching in harbour.mp4' }).click()
  await page.getByRole('menuitemradio', { name: 'All media' }).click()
  // The name holds the caption's colour after its way to Lab and back, which must return the same
  // hex value.
  await page.getByRole('button', { name: 'Scenes in this color: #e08030' }).click()
  await vi.waitFor(() => expect(scenes()).toEqual(['A dog on a boat.']))
})

test('a scene opens beside the timeline with its moment marked', async () => {
  SceneBrowserStore.getState().toggleBrowser()
  await page.getByRole('button', { name: /A river/ }).click()
  // The caption lies at 9.9 s, and 9.9 × 25 = 247.5 gives the in point 248. The out point 250 is
  // the end of the film, 10 × 25.
  expect(SourceMonitorStore.getState()).toMatchObject({ mediaId: 'forest', inPoint: 248, outPoint: 250 })
  await page.getByRole('button', { name: 'Back to assets' }).click()
  await expect.element(page.getByRole('option', { name: 'forest.mp4' })).toBeInTheDocument()
})

test('without descriptions it says how to get them', async () => {
  // Replaces both films with one whose caption list is empty, so there is nothing to search.
  MediaLibraryStore.getState().replaceMediaItems([film('new', [])])
  SceneBrowserStore.getState().toggleBrowser()
  await expect.element(page.getByText('No scenes to search yet')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Analyze media' })).toBeEnabled()
})
