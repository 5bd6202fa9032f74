/*
 * Runs CutOutTool in a browser page with a segmentation worker whose answers are written here. One
 * click is sent to the picture, the next selection is asked for and cut out, and then the stored
 * matte, the request that reached the worker and the closing of the tool are checked. The clip is
 * placed off centre and at half its source size, so a wrong conversion of the pointer's place
 * would show.
 */
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { VideoItem } from '@/document/records'
import { publishTinyModels } from '@/local-ai/models/tiny-models-fixture'
import type { SegmentationAnswer, SegmentationRequest } from '@/local-ai/vision/segmentation-messages'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { answerForWorker } from '@/media/workers/page-worker-fixture'
import { mediaLibraryService } from '@/storage/library/media-library-service'
import '@/ui/kit/theme.css'
import { CutOutTool } from './cut-out-tool'

test('a click on the picture finds the subject in shares of the clip, however it lies', async () => {
  const picks: SegmentationRequest[] = []
  vi.spyOn(mediaLibraryService, 'getMediaFile').mockResolvedValue(new Blob(['film']))
  publishTinyModels('segmentation')
  // Reading a frame is answered but not recorded, so picks holds nothing but the searches and can
  // be compared as a whole list.
  answerForWorker<SegmentationRequest, SegmentationAnswer>('segmentation.worker', async (request, task) => {
    if (request.op === 'frame') return task.answer({ type: 'frame' })
    picks.push(request)
    // The second is empty, which leaves it out.
    const masks = [
      [1, 1, 1, 1],
      [-1, -1, -1, -1],
      [-1, 1, 1, 1],
    ]
    task.answer({
      type: 'masks',
      side: 2,
      masks: masks.map((logits) => ({ logits: new Float32Array(logits), score: 1 })),
    })
  })
  await startTranslation()
  await loadEditorTexts()
  await page.viewport(700, 500)
  const transform = { x: 480, y: 0, width: 960, height: 540, rotation: 0, opacity: 1 }
  fillTimeline({
    items: [makeClip('v', 'V1', 0, 90, { transform, sourceWidth: 1920, sourceHeight: 1080, sourceFps: 30 })],
  })
  const viewer = document.body.appendChild(document.createElement('div'))
  viewer.className = 'quobrix-viewer-picture'
  // CutOutTool finds the viewer by this class and draws nothing while its width is 0, so it must
  // be in the page with a size before the render.
  viewer.style.cssText = 'position:relative;width:640px;height:360px'
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  const close = vi.fn()
  root.render(<CutOutTool item={ItemsStore.getState().itemById.get('v') as VideoItem} onClose={close} />)

  const picture = page.getByRole('button', { name: 'Click what to cut out.' })
  await expect.element(picture).toBeEnabled()
  // The clip fills the right half of the picture, between a quarter and three quarters of its height.
  const { left, top } = viewer.getBoundingClientRect()
  // In viewer pixels the clip starts at 320, 90 and measures 320 by 180. The click therefore lies
  // at (400 - 320) / 320 = 0.25 and (225 - 90) / 180 = 0.75 of it.
  const at = { bubbles: true, pointerId: 1, clientX: left + 400, clientY: top + 225 }
  const button = picture.element() as HTMLButtonElement
  // Browsers refuse to capture a pointer id that is not active, and dispatched events do not make
  // it active.
  button.setPointerCapture = () => {}
  button.dispatchEvent(new PointerEvent('pointerdown', at))
  button.dispatchEvent(new PointerEvent('pointerup', at))
  await page.getByRole('button', { name: 'Another selection' }).click()
  await page.getByRole('button', { name: 'Cut out', exact: true }).click()
  const matte = ItemsStore.getState().itemById.get('v')?.subjectMatte
  // Candidates keep their place in the worker's answer. Without the empty mask the list is 0 and
  // 2, and one press of the button brings 2 to the front.
  expect(matte).toMatchObject({ kind: 'object', cutOut: true, candidate: 2 })
  // The stored point and time must be those the model was asked about, or the matte would describe
  // another subject.
  expect(picks).toMatchObject([{ op: 'candidates', point: matte?.point, frame: { seconds: matte?.at } }])
  expect(matte?.point?.map((share) => Math.round(share * 100) / 100)).toEqual([0.25, 0.75])
  expect(close).toHaveBeenCalledOnce()
  root.unmount()
  viewer.remove()
})
