/*
 * Drives the speech dialog in a browser page against a test workspace, with the synthesis worker
 * and the media processing replaced by fixed answers. Each test starts from a timeline with one
 * title, opens the dialog through its store and reads the outcome from the stores and the page.
 * Setting `failure` makes the worker throw until it is cleared again.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { type TextIn, translate } from '@/base/translate'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { ModelLoadReport } from '@/local-ai/models/model-worker'
import { encodeWavPcm16 } from '@/local-ai/synthesis/speech-wav'
import type { SynthesisAnswer, SynthesisRequest } from '@/local-ai/synthesis/synthesis-messages'
import { storeTinyVoiceModel } from '@/local-ai/voice-clone/tiny-voice-model-fixture'
import { answerForWorker } from '@/media/workers/page-worker-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import '@/ui/kit/theme.css'
import { openSpeechDialog, SpeechDialog } from './speech-dialog'

let root: Root

const button = (name: TextIn<'localSpeech'>) =>
  page.getByRole('button', { name: translate(`localSpeech.${name}`), exact: true })
const script = page.getByRole('textbox', { name: 'Text' })
/**
 * At 8,000 samples a second this gives 4,000 silent samples, and at the project's 30 fps a sound
 * of 15 frames.
 */
const SECONDS = 0.5
/**
 * Looks the title up at each call, so a link group set while adding is seen.
 */
const title = () => ItemsStore.getState().itemById.get('title')!
const sounds = () => ItemsStore.getState().items.filter(({ type }) => type === 'audio')
let failure: Error | null = null

beforeAll(async () => {
  await openTestWorkspace()
  await createProject({ name: 'film', description: '', width: 640, height: 360, fps: 30 }, 'film')
  MediaLibraryStore.getState().setCurrentProject('film')
  const metadata = { type: 'audio', duration: SECONDS, codec: 'pcm-s16' } as const
  // The duration given here has to agree with the one the worker answers, because the length of
  // the placed sound is checked against it.
  libraryPorts.processMedia = async () => ({ metadata })
  // The models themselves have tests of their own.
  answerForWorker<SynthesisRequest, SynthesisAnswer | ModelLoadReport>(
    'synthesis.worker',
    async (_, { answer }) => {
      // Sent ahead of the throw, so the failing case is one of speaking and not of loading the
      // model.
      answer({ type: 'model-ready', backend: 'wasm' })
      if (failure) throw failure
      const wav = encodeWavPcm16([new Float32Array(8000 * SECONDS)], 8000)
      answer({ type: 'speech', wav, duration: SECONDS })
    },
  )
})
beforeEach(() => {
  failure = null
  fillTimeline({ items: [makeClip('title', 'V1', 60, 120, { type: 'text', text: 'Good morning' })] })
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<SpeechDialog />)
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
})

test('a title is read aloud, and its voice lies under it in one step', async () => {
  openSpeechDialog(title())
  await expect.element(script).toHaveValue('Good morning')
  await button('generate').click()
  await button('add').click()
  // The form closes only after `addSpeech` has resolved, so the sound can be read without polling
  // from here on.
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  const [sound] = sounds()
  expect(sound).toMatchObject({ from: 60, durationInFrames: Math.round(SECONDS * 30) })
  expect(sound!.linkedGroupId).toBe(title().linkedGroupId)
  expect(MediaLibraryStore.getState().mediaById[sound!.mediaId!]).toMatchObject({
    attribution: { provider: 'Quobrix voiceover' },
  })
  // One undo takes back the sound and its link together, leaving just the title.
  stepEditorHistory('undo')
  expect(ItemsStore.getState().items).toHaveLength(1)
})

test('words of a layer go where the caret is; a failure can be tried again', async () => {
  failure = new Error('Out of memory')
  // No clip is passed below, so the voice has to begin at this frame.
  PlaybackStore.setState({ currentFrame: 15 })
  openSpeechDialog()
  await script.fill('Well, everybody')
  const field = script.element() as HTMLTextAreaElement
  // Offset 5 lies right behind the comma. The words before it end without a space, so one is
  // added; those after it already begin with one.
  field.setSelectionRange(5, 5)
  await button('insertLayerText').click()
  await page.getByRole('menuitem', { name: 'Good morning' }).click()
  await expect.element(script).toHaveValue('Well, Good morning everybody')
  // The caret is set in an animation frame, hence the polling. It stands at 5 plus the 13
  // characters of " Good morning", which is 18.
  await expect.poll(() => [document.activeElement, field.selectionStart]).toEqual([field, 18])
  await button('generate').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Out of memory')
  failure = null
  await button('generate').click()
  await button('add').click()
  await expect.poll(() => sounds().map(({ from }) => from)).toEqual([15])
})

test('a recording lends its voice, with the word of the person who picks it', async () => {
  await storeTinyVoiceModel()
  const recording = encodeWavPcm16([new Float32Array(800).fill(0.2)], 8000)
  // Takes the place of the system's file chooser: a scripted click on a file input puts the
  // recording in and fires `change`.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    const files = new DataTransfer()
    files.items.add(new File([recording], 'Grandma.wav', { type: recording.type }))
    this.files = files.files
    this.dispatchEvent(new Event('change'))
  })
  openSpeechDialog()
  await script.fill('hi')
  await page.getByRole('combobox', { name: 'Voice' }).click()
  await page.getByRole('option', { name: 'Voice of a recording…' }).click()
  // The button stays disabled until the checkbox is ticked.
  await expect.element(button('chooseRecording')).toBeDisabled()
  await page.getByRole('checkbox').click()
  await button('chooseRecording').click()
  // The label is the file name without its extension. The query names no combobox, as the language
  // choice is hidden for a learnt voice and one select remains.
  await expect.element(page.getByRole('combobox')).toHaveTextContent('Grandma')
  await button('generate').click()
  await expect.element(button('add')).toBeVisible()
})
