import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { RuntimeRegistry } from '@/local-ai/models/runtimes'
import { SPEECH_MODEL_FOLDER } from '@/local-ai/synthesis/speech-model'
import { storeTinyVoice, TINY_SECONDS } from '@/local-ai/synthesis/tiny-voice-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import '@/ui/kit/theme.css'
import { openSpeechDialog, SpeechDialog } from './speech-dialog'

let root: Root

const button = (name: string) => page.getByRole('button', { name: `localSpeech.${name}`, exact: true })
const script = page.getByRole('textbox', { name: 'localSpeech.text' })
const title = () => ItemsStore.getState().itemById.get('title')!
const sounds = () => ItemsStore.getState().items.filter(({ type }) => type === 'audio')

beforeAll(async () => {
  await openTestWorkspace()
  await createProject({ name: 'film', description: '', width: 640, height: 360, fps: 30 }, 'film')
  MediaLibraryStore.getState().setCurrentProject('film')
  const metadata = { type: 'audio', duration: TINY_SECONDS, codec: 'pcm-s16' } as const
  libraryPorts.processMedia = async () => ({ metadata })
})
beforeEach(async () => {
  await storeTinyVoice()
  fillTimeline({ items: [makeClip('title', 'V1', 60, 120, { type: 'text', text: 'Good morning' })] })
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<SpeechDialog />)
})
afterEach(async () => {
  root.unmount()
  document.body.replaceChildren()
  await RuntimeRegistry.unloadAll()
})

test('a title is read aloud, and its voice lies under it in one step', async () => {
  openSpeechDialog(title())
  await expect.element(script).toHaveValue('Good morning')
  await button('generate').click()
  await button('add').click({ timeout: 30_000 })
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  const [sound] = sounds()
  expect(sound).toMatchObject({ from: 60, durationInFrames: Math.round(TINY_SECONDS * 30) })
  expect(sound!.linkedGroupId).toBe(title().linkedGroupId)
  expect(MediaLibraryStore.getState().mediaById[sound!.mediaId!]).toMatchObject({
    attribution: { provider: 'Quobrix voiceover' },
  })
  stepEditorHistory('undo')
  expect(ItemsStore.getState().items).toHaveLength(1)
})

test('words of a layer go where the caret is; a model that is not to be had says so', async () => {
  const vocoder = new URL('onnx/vocoder.onnx', SPEECH_MODEL_FOLDER)
  const cache = await caches.open('quobrix-model-files')
  await cache.put(vocoder, new Response('no model'))
  PlaybackStore.setState({ currentFrame: 15 })
  openSpeechDialog()
  await script.fill('Well, everybody')
  const field = script.element() as HTMLTextAreaElement
  field.setSelectionRange(5, 5)
  await button('insertLayerText').click()
  await page.getByRole('menuitem', { name: 'Good morning' }).click()
  await expect.element(script).toHaveValue('Well, Good morning everybody')
  await expect.poll(() => [document.activeElement, field.selectionStart]).toEqual([field, 18])
  await button('generate').click()
  await expect
    .element(page.getByRole('alert'), { timeout: 30_000 })
    .toHaveTextContent('localSpeech.modelUnavailable')

  await storeTinyVoice()
  await button('generate').click()
  await button('add').click({ timeout: 30_000 })
  await expect.poll(() => sounds().map(({ from }) => from)).toEqual([15])
})
