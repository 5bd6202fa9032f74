/*
 * Runs the button of loaded models and the setup dialog in a browser page and works them by their
 * accessible names, as a person would. It follows a model being deleted, asked for, partly
 * downloaded and unloaded. The React root is new for each test, but the setup store and the
 * runtime registry are shared by the page, so a test sets the state it depends on or closes what
 * it opened.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { LOCAL_MODELS, modelFileAddress } from '@/local-ai/models/catalogue'
import type { ModelDownloadRequest } from '@/local-ai/models/download-messages'
import { RuntimeRegistry } from '@/local-ai/models/runtimes'
import {
  ensureLocalModelsReady,
  isLocalModelReady,
  LocalModelSetupStore,
  openLocalModelSetup,
} from '@/local-ai/models/setup'
import { openVerifiedModels } from '@/local-ai/models/verified-cache'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { standInForWorker } from '@/media/workers/page-worker-fixture'
import '@/ui/kit/theme.css'
import { LoadedModelsButton } from './loaded-models-button'
import { LocalModelSetup } from './local-model-setup'

beforeAll(async () => {
  // The tests look for English texts, so the language has to be stored before the translation
  // starts.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
})

let root: Root

beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(
    <>
      <LoadedModelsButton />
      <LocalModelSetup />
    </>,
  )
})

// Takes the test's elements off the page. The last test relies on it, as it looks for any button
// in the document.
afterEach(() => root.unmount())

test('what was downloaded can be deleted', async () => {
  const [model] = LOCAL_MODELS
  const address = modelFileAddress(model!, model!.files[0]!.path)
  const cache = await openVerifiedModels()
  await cache.put(address, new Response('weights'))
  // The seven bytes are the length of 'weights', so the store agrees with what was just put into
  // the cache.
  LocalModelSetupStore.setState({ open: true, phase: 'paused', receivedBytes: { [model!.id]: 7 } })
  await page.getByRole('button', { name: /^Delete/ }).click()
  // The click does not wait for the deletion, so the cache is asked until the entry is gone.
  await expect.poll(() => cache.match(address)).toBeUndefined()
  await expect.element(page.getByRole('button', { name: /^Delete/ })).not.toBeInTheDocument()
  LocalModelSetupStore.setState({ open: false })
})

test('whoever needs missing models asks for them, and goes without when the dialog is closed', async () => {
  // With false as the second argument, missing models are answered with false at once and the
  // dialog stays closed.
  expect(await ensureLocalModelsReady(undefined, false)).toBe(false)
  expect(LocalModelSetupStore.getState()).toMatchObject({ phase: 'paused', open: false, gpuSupported: false })

  // Not awaited here: the promise settles only when the dialog is closed further down, so waiting
  // now would hang the test.
  const waiting = ensureLocalModelsReady()
  await expect.element(page.getByText('needs WebGPU with 16-bit shader support')).toBeVisible()
  // The download can still be pressed although the notice about WebGPU is shown.
  await expect.element(page.getByRole('button', { name: 'Download 181 MB' })).toBeEnabled()
  await page.getByRole('button', { name: 'Close' }).click()
  expect(await waiting).toBe(false)
  expect(page.getByRole('dialog').elements()).toEqual([])

  const ending = new AbortController()
  const aborted = ensureLocalModelsReady(ending.signal)
  await expect.element(page.getByRole('dialog')).toBeVisible()
  // An abort rejects with the signal's own reason, unlike closing the dialog, which answers false.
  ending.abort(new Error('left'))
  await expect(aborted).rejects.toThrow('left')
  // The dialog has to open again after an aborted request.
  openLocalModelSetup()
  await expect.element(page.getByRole('dialog')).toBeVisible()
})

test('where one model cannot be downloaded, the others are enough', async () => {
  let hasClip = false
  // One status for each model, in a fixed order. Only the second can become ready, and the last
  // check of this test finds it under 'clip'.
  const models = () => [false, hasClip, false].map((ready) => ({ ready, cachedBytes: ready ? 1 : 0 }))
  standInForWorker('model-download.worker', (port) => {
    port.onmessage = ({ data }: MessageEvent<ModelDownloadRequest>) => {
      const isDownload = data.type === 'download'
      // The download makes one model ready and still ends with an error. The ||= keeps that model
      // ready when a later request of another type arrives.
      hasClip ||= isDownload
      const end = isDownload
        ? { type: 'error', error: { message: 'Download failed (404).' } }
        : { type: 'done' }
      port.postMessage({ ...end, models: models() })
    }
  })
  const waiting = ensureLocalModelsReady()
  await page.getByRole('button', { name: /^Download/ }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Download failed (404).')
  await page.getByRole('button', { name: 'Close' }).click()
  // Closing the dialog answers true this time, since one model is ready; with none, the test above
  // got false.
  expect(await waiting).toBe(true)
  expect(await ensureLocalModelsReady()).toBe(true) // the next file asks no more
  expect((['lfm', 'clip', 'minilm'] as const).filter(isLocalModelReady)).toEqual(['clip'])
})

test('a loaded model can be unloaded', async () => {
  const unload = vi.fn(async () => RuntimeRegistry.unregisterRuntime('voice'))
  const now = Date.now()
  RuntimeRegistry.registerRuntime(
    {
      id: 'voice',
      feature: 'tts',
      featureLabel: 'Voice',
      modelKey: 'voice',
      modelLabel: 'Small',
      backend: 'wasm',
      state: 'ready',
      activeJobs: 0,
      unloadable: true,
      loadedAt: now,
      lastUsedAt: now,
    },
    { unload },
  )
  // An open dialog would bring buttons of its own, and the check below wants none left on the
  // page.
  LocalModelSetupStore.setState({ open: false })
  await page.getByRole('button', { name: 'Voice Small · Ready · WASM' }).click()
  await page.getByRole('button', { name: 'Unload Small' }).click()
  await vi.waitFor(() => expect(document.querySelector('button')).toBeNull())
  expect(unload).toHaveBeenCalledOnce()
})
