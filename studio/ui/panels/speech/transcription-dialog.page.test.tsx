/*
 * Opens the captions dialog from a clip's menu in the real timeline panel and takes one clip
 * through stopping, failing, trying again and success. The speech recognizer is replaced by one
 * that reports some progress and then hands over to `hear`, which the test sets anew before each
 * start. Results are read from the stores and the page.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { newReason } from '@/base/text-error'
import { type TextIn, translate } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { ModelUnavailableError, type SpeechSegment, speechPorts } from '@/text/speech/ports'
import '@/ui/kit/theme.css'
import { TimelinePanel } from '@/ui/timeline/timeline-panel'

let root: Root
let mediaId: string
/** What the stand-in for the speech model does next. */
let hear: (signal: AbortSignal) => Promise<SpeechSegment[]>

/**
 * "Good" lasts from 0 to 0.8 and "morning" from 1 to 1.8, both inside the segment of 0 to 2
 * seconds used below.
 */
const WORDS = ['Good', 'morning'].map((text, at) => ({ text, start: at, end: at + 0.8 }))
const captions = () => ItemsStore.getState().items.filter(({ type }) => type === 'subtitle')
const clip = () => document.querySelector<HTMLElement>('[data-item-id="shot"]')!
const button = (name: string) => page.getByRole('button', { name, exact: true })

beforeAll(async () => {
  await openTestWorkspace()
  await createProject({ name: 'film', description: '', width: 1920, height: 1080, fps: 30 }, 'film')
  MediaLibraryStore.getState().setCurrentProject('film')
  const metadata = { type: 'video', duration: 10, width: 64, height: 36, fps: 30, codec: 'avc' } as const
  // The imported file holds just the word "film", so its properties have to be supplied here.
  libraryPorts.processMedia = async () => ({ metadata })
  const [media] = await MediaLibraryStore.getState().importMediaFromFile(new File(['film'], 'talk.mp4'))
  // Kept for the clips, which are made anew for each test but all refer to this one import.
  mediaId = media!.id
  speechPorts.speechRecognizer = {
    transcribe: (_file, { signal, onProgress }) => ({
      collect() {
        // The dialog multiplies by 100, so this appears as 40 on the progress bar.
        onProgress?.({ stage: 'transcribing', progress: 0.4 })
        return hear(signal!)
      },
    }),
  }
})
beforeEach(async () => {
  await page.viewport(1000, 700)
  fillTimeline({ items: [makeClip('shot', 'V1', 0, 300, { mediaId })] })
  const host = document.body.appendChild(document.createElement('div'))
  // In a page 700 pixels high, this leaves the lower 400 to the panel.
  Object.assign(host.style, { position: 'fixed', inset: '300px 0 0' })
  root = createRoot(host)
  root.render(<TimelinePanel />)
  await expect.element(page.getByRole('toolbar')).toBeVisible()
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
})

async function openFromClip(row: TextIn<'timeline.contextMenu'>): Promise<void> {
  await userEvent.click(clip(), { button: 'right', position: { x: 20, y: 8 } })
  await page.getByRole('menuitem', { name: translate(`timeline.contextMenu.${row}`) }).click()
}

test('a clip gets captions from its menu; the work can be stopped and says what is missing', async () => {
  // Settles only through the abort, so the status can return to idle only if cancelling reaches
  // the recognizer's signal.
  hear = (signal) =>
    new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason), { once: true }))
  await openFromClip('generateCaptions')
  await button('Generate captions').click()
  await expect.element(page.getByRole('progressbar')).toHaveAttribute('aria-valuenow', '40')
  await button('Cancel').click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  // Polled, since the dialog may be gone before the aborted work has settled.
  await expect.poll(() => MediaLibraryStore.getState().transcriptStatus[mediaId]).toBe('idle')

  // The reason carried by the error has to reach the alert as a readable sentence, and the start
  // button then offers another try.
  hear = () => Promise.reject(new ModelUnavailableError(newReason('errors.modelSpace')))
  await openFromClip('generateCaptions')
  await button('Generate captions').click()
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('There is not enough local storage for these models. Free space and retry.')
  hear = async () => [{ text: '', start: 0, end: 2, words: WORDS }]
  await button('Try again').click()
  // Two words close together make a single caption, and the dialog closes by itself after success.
  await expect.poll(captions).toHaveLength(1)
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  // Finding this row in the menu is the check: the clip is now known to have captions.
  await openFromClip('regenerateCaptions')
})
