/*
 * Runs the font import in a real browser, from the click on the button in the inspector to the
 * changed text item and the notices. One real font and one file that only has a font's ending are
 * picked together, which covers success and failure in a single run.
 */
import interUrl from '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?url'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { installNoticePresenter, type Notice } from '@/base/notices'
import { ItemsStore } from '@/document/core/items-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import '@/ui/kit/theme.css'
import { wireStudio } from '@/wire'
import { ClipInspector } from '../inspector/clip-inspector'

test('fonts come in from the text section, and the text takes the first of them', async () => {
  // Keeps the console quiet for this test; the spies, including the one on click below, are taken
  // back when it finishes.
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  onTestFinished(() => void vi.restoreAllMocks())
  wireStudio()
  await startTranslation()
  await loadEditorTexts()
  const told: Notice[] = []
  // Collects the notices in an array, in the order they are told, so that they can be compared at
  // the end.
  installNoticePresenter((notice) => told.push(notice))
  await openTestWorkspace()
  const settings = { name: 'Film', description: '', width: 64, height: 36, fps: 30 }
  const { project } = await createProject(settings, 'film')
  // The import reads its project id from this store, so the project has to be there before the
  // button is clicked.
  CurrentProjectStore.setState({ currentProject: project! })
  MediaLibraryStore.getState().setCurrentProject('film')
  const transform = { x: 0, y: 0, width: 800, height: 200, rotation: 0, opacity: 1 }
  const title = makeClip('title', 'V1', 0, 90, { type: 'text', text: 'Sale', fontFamily: 'Lato', transform })
  fillTimeline({ items: [title] })
  // The text is selected before the inspector renders.
  SelectionStore.getState().selectItems(['title'])
  await page.viewport(300, 900)
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<ClipInspector />)

  const picked = new DataTransfer()
  picked.items.add(new File([await (await fetch(interUrl)).blob()], 'Inter.woff2'))
  // Its content is plain text, so it is refused in spite of its ending.
  picked.items.add(new File(['text'], 'notes.ttf'))
  // The system's own dialog is out of a test's reach.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    // Stands in for a person's choice: the input gets the files and then the event that a closed
    // dialog would send.
    this.files = picked.files
    this.dispatchEvent(new Event('change'))
  })
  await userEvent.click(page.getByRole('button', { name: 'Import…' }))
  // The import runs on after the click, so the store is polled until the family arrives.
  await expect.poll(() => ItemsStore.getState().itemById.get('title')).toMatchObject({ fontFamily: 'Inter' })
  // Success is told before the failures, and one bad file does not keep the good one out.
  expect(told.map((notice) => notice.title)).toEqual([
    'Inter was added',
    'notes.ttf could not be added: This is not a font file. Choose a TTF, OTF, WOFF or WOFF2 file.',
  ])
  root.unmount()
})
