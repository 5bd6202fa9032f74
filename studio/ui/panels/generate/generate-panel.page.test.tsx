/*
 * Runs the generate panel in a real browser page against a stubbed service, from filling in the
 * form to the finished picture on the timeline. The studio is wired and the project opened once
 * for the file, while each test gets a fresh React root and its own service stubs. The first test
 * follows one generation through a lost answer, a retry and its delivery. The second feeds SVG
 * files to the reference input and checks which of them get shown. Items and media stay in shared
 * stores, so the tests are not fully independent of each other.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { installNoticePresenter } from '@/base/notices'
import { BackgroundTaskRegistry } from '@/creation/generation/background-tasks'
import { followHostedTasks } from '@/creation/generation/hosted-tasks'
import {
  json,
  makeModel,
  makeView,
  openHostedProject,
  stubHostedService,
} from '@/creation/generation/service-fixture'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import '@/ui/kit/theme.css'
import { EditorLayoutStore } from '@/ui/shell/editor/layout-store'
import { wireStudio } from '@/wire'
import { GeneratePanel } from './generate-panel'

/**
 * `seed` and `clean` have no default while `aspect` and `count` do, so the form meets both kinds
 * of setting. The bounds of `count`, 1 to 4, matter for the price checks below.
 */
const MODEL = makeModel({
  params: [
    {
      key: 'aspect',
      type: 'choice',
      label: 'Shape',
      default: '16:9',
      options: ['16:9', '1:1', '9:16'].map((value) => ({ value, label: value })),
    },
    { key: 'count', type: 'integer', label: 'Pictures', min: 1, max: 4, default: 1 },
    { key: 'seed', type: 'integer', label: 'Seed', min: 10, max: 9999 },
    { key: 'clean', type: 'boolean', label: 'Plain background', description: 'Leaves out the scenery.' },
  ],
  inputs: [{ key: 'referenceImages', kind: 'image', label: 'Reference images', max: 2 }],
})

let root: Root

// The language is stored before translation starts, because the tests find buttons and messages by
// their English text.
beforeAll(async () => {
  wireStudio()
  followHostedTasks()
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  await openHostedProject()
})
beforeEach(async () => {
  await page.viewport(320, 900)
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
// React lets go of its tree before the page is emptied; the other way round it would unmount from
// nodes already taken away.
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
  vi.unstubAllGlobals()
})

test('a picture is priced, paid for once and lands where the playhead stood', async () => {
  // Collects the idempotency key of each POST. Its length also steers the stub: the first POST is
  // rejected, and the history stays empty until a second one has come in.
  const operations: string[] = []
  // The handlers read this variable when they are called, so assigning a new view later is how the
  // service "finishes" the job.
  let view = makeView()
  const { requests } = stubHostedService({
    'GET /api/generations/models': () => json({ rateCardVersion: '1', models: [MODEL] }),
    'GET /api/generations': () => json(operations.length > 1 ? [view] : []),
    'POST /api/generations': ({ init }) => {
      operations.push(new Headers(init.headers).get('Idempotency-Key')!)
      // The first answer gets lost on its way.
      return operations.length === 1 ? Promise.reject(new TypeError('lost')) : json(view)
    },
    'GET /api/generations/generation-one': () => json(view),
    'GET /api/generations/generation-one/outputs/0': async () => new Response(await picture()),
  })
  PlaybackStore.getState().setCurrentFrame(45)
  root.render(
    <div className="quobrix-side-panel" style={{ display: 'flex', width: 300, height: 880 }}>
      <GeneratePanel />
    </div>,
  )
  const generate = page.getByRole('button', { name: /^Generate/ })
  await expect.element(generate).toBeDisabled()
  await page.getByRole('textbox', { name: 'Prompt' }).fill('A quiet harbour')
  await expect.element(generate).toHaveTextContent('Generate · 4 credits')
  // 7 lies above the maximum of 4, so the price stays at 4 credits, that of one picture. The 2
  // that follows is accepted and doubles it to 8.
  await userEvent.fill(page.getByRole('spinbutton', { name: 'Pictures' }), '7')
  await expect.element(generate).toHaveTextContent('Generate · 4 credits')
  await userEvent.fill(page.getByRole('spinbutton', { name: 'Pictures' }), '2')
  await expect.element(generate).toHaveTextContent('Generate · 8 credits')

  // This click meets the rejected POST and must end in a visible error, with the button usable
  // again for the next click.
  await generate.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Could not reach the server.')
  await generate.click()
  await vi.waitFor(() => expect(operations).toHaveLength(2))
  // Both attempts carry the same key, which lets a service recognise the second as a repeat of the
  // first and not as a new order.
  expect(operations[0]).toBe(operations[1])
  await expect.element(page.getByText('Queued')).toBeVisible()
  // Playhead and tab are moved away while the job is still queued. Otherwise `from: 45` and the
  // return to the 'create' tab at the end would prove nothing.
  PlaybackStore.getState().setCurrentFrame(0)
  EditorLayoutStore.getState().showPanelTab('text')

  view = makeView({ status: 'completed', outputs: [{ index: 0, kind: 'image', contentType: 'image/png' }] })
  await vi.waitFor(() => expect(ItemsStore.getState().items).toHaveLength(1))
  expect(ItemsStore.getState().items).toMatchObject([{ type: 'image', from: 45, label: 'Harbour' }])
  expect(MediaLibraryStore.getState().mediaItems).toMatchObject([
    {
      attribution: {
        provider: 'Quobrix AI',
        author: 'Harbour · Quay Labs',
        sourceId: 'generation-one:0',
        license: 'AI-generated',
      },
    },
  ])
  // The operation's key is also the task's key in the registry. Delivery is waited for separately,
  // since the item may be on the timeline before the task is marked.
  await vi.waitFor(() => expect(BackgroundTaskRegistry.get(operations[0]!)?.delivered).toBe(true))
  expect(requests.filter((name) => name === 'POST /api/generations')).toHaveLength(2)
  // The result brings the panel back to which it belongs.
  expect(EditorLayoutStore.getState().activeTab).toBe('create')
})

test('a drawing that would hold the page is refused before it is shown', async () => {
  stubHostedService({
    'GET /api/generations/models': () => json({ rateCardVersion: '1', models: [MODEL] }),
    'GET /api/generations': () => json([]),
  })
  const shown = vi.fn()
  installNoticePresenter(shown)
  root.render(<GeneratePanel />)
  // Stands in for the browser's file picker, which a page test cannot operate: the next `click()`
  // on a file input puts the SVG into `files` and fires `change`, as a real choice would. The spy
  // is taken off again after the button press.
  const choose = async (svg: string) => {
    const opened = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (
      this: HTMLInputElement,
    ) {
      const files = new DataTransfer()
      files.items.add(new File([svg], 'leaves.svg', { type: 'image/svg+xml' }))
      this.files = files.files
      this.dispatchEvent(new Event('change'))
    })
    await page.getByRole('button', { name: /^Add a file as/ }).click()
    opened.mockRestore()
  }
  // Each group uses the one before it ten times: `p1` draws `p0` 10 times, `p2` 100 times, and
  // after nine levels `p9` stands for 10^9 rectangles, from a file of only some hundred elements.
  const level = (_: unknown, at: number) => `<g id="p${at + 1}">${`<use href="#p${at}"/>`.repeat(10)}</g>`
  const levels = Array.from({ length: 9 }, level).join('')
  await choose(`<svg xmlns="http://www.w3.org/2000/svg"><rect id="p0"/>${levels}</svg>`)
  await vi.waitFor(() =>
    expect(shown).toHaveBeenCalledWith(
      expect.objectContaining({ description: 'This SVG repeats its parts too often to be drawn.' }),
    ),
  )
  expect(page.getByRole('img', { name: 'leaves.svg' }).elements()).toHaveLength(0)
  // A single small rectangle goes through the same path and is shown, so the refusal above was due
  // to the repetition and not to SVG as such.
  await choose('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect id="p0"/></svg>')
  await expect.element(page.getByRole('img', { name: 'leaves.svg' })).toBeInTheDocument()
})

/**
 * Makes real PNG bytes, as the stubbed output is imported like any other picture.
 */
async function picture(): Promise<Blob> {
  const canvas = new OffscreenCanvas(64, 36)
  canvas.getContext('2d')!.fillRect(0, 0, 64, 36)
  return canvas.convertToBlob({ type: 'image/png' })
}
