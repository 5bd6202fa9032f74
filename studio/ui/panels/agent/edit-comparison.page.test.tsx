import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { HistoryStore, runHistoryCommand } from '@/document/core/history'
import { removeItems, updateItem } from '@/document/core/item-commands'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { Project, TimelineItem } from '@/document/records'
import type { VerdictAnswer, VerifyRequest } from '@/local-ai/descriptions/before-after'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { answerForWorker } from '@/media/workers/page-worker-fixture'
import '@/ui/kit/theme.css'
import EditComparison from './edit-comparison'

let root: Root

beforeEach(async () => {
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  const metadata = { width: 320, height: 180, fps: 30, colorBlending: 'linear', textParentScale: 'scale' }
  CurrentProjectStore.setState({ currentProject: { id: 'compared-film', name: 'Film', metadata } as Project })
  const transform = { x: 0, y: 0, width: 200, height: 100, rotation: 0, opacity: 1 }
  const shape = { type: 'shape', mediaId: undefined, shapeType: 'rectangle', fillColor: '#ff0000', transform }
  fillTimeline({ items: [makeClip('plate', 'V1', 30, 90, shape as Partial<TimelineItem>)] })
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
  CurrentProjectStore.setState({ currentProject: null })
})

function compare(change: Partial<TimelineItem>): void {
  runHistoryCommand('AGENT_EDIT', () => updateItem('plate', change), { callId: 'call' })
  const step = HistoryStore.getState().undoStack.at(-1)!
  // What comes later is no part of it.
  runHistoryCommand('UPDATE_ITEM', () =>
    updateItem('plate', { fillColor: '#ffffff' } as Partial<TimelineItem>),
  )
  root.render(<EditComparison step={step} title="Recolour" onClose={() => {}} />)
}

async function colorOf(name: string): Promise<string> {
  const image = page.getByRole('img', { name })
  await expect.element(image).toBeVisible()
  return colorOfPicture(await (await fetch((image.element() as HTMLImageElement).src)).blob())
}

async function colorOfPicture(picture: Blob): Promise<string> {
  const bitmap = await createImageBitmap(picture)
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  context.drawImage(bitmap, bitmap.width / 2, bitmap.height / 2, 1, 1, 0, 0, 1, 1)
  return [...context.getImageData(0, 0, 1, 1).data].slice(0, 3).join()
}

test('shows the picture before and after an edit, and what a model makes of them', async () => {
  // The model itself takes gigabytes.
  answerForWorker<VerifyRequest, VerdictAnswer>('before-after.worker', async ({ before, after }, task) => {
    const [from, to] = await Promise.all([before, after].map(colorOfPicture))
    task.answer({ type: 'verdict', text: `From ${from} to ${to}.` })
  })
  compare({ fillColor: '#0000ff' } as Partial<TimelineItem>)
  expect([await colorOf('Before'), await colorOf('After')]).toEqual(['255,0,0', '0,0,255'])
  await page.getByRole('button', { name: 'Describe the difference' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('needs WebGPU with 16-bit shader support')
  const adapter = { features: new Set(['shader-f16']) } as object as GPUAdapter
  vi.spyOn(navigator.gpu, 'requestAdapter').mockResolvedValueOnce(adapter)
  await page.getByRole('button', { name: 'Describe the difference' }).click()
  await expect.element(page.getByText('From 255,0,0 to 0,0,255.')).toBeVisible()
})

test('shows a clip that the edit has removed from the end of the film', async () => {
  runHistoryCommand('AGENT_EDIT', () => removeItems(['plate']), { callId: 'call' })
  const step = HistoryStore.getState().undoStack.at(-1)!
  root.render(<EditComparison step={step} title="Remove" onClose={() => {}} />)
  expect([await colorOf('Before'), await colorOf('After')]).toEqual(['255,0,0', '0,0,0'])
})

test('asks no model about pictures that are the same', async () => {
  compare({ label: 'Background' })
  await expect.element(page.getByText('This frame looks the same before and after.')).toBeVisible()
  expect(page.getByRole('button', { name: 'Describe the difference' }).query()).toBeNull()
})
