/*
 * Checks that previews share one pipeline, and that drawing without the GPU either replaces the
 * card's picture or leaves it untouched. The first test expects a real pipeline, so the page it
 * runs in needs WebGPU.
 */
import { expect, it, vi } from 'vitest'
import { pixelAt, testCanvas } from '../pixels-fixture'
import { transitionRegistry } from './registry'
import {
  drawCanvasTransitionPreview,
  ensureTransitionPreviewPipeline,
  TRANSITION_PREVIEW_SIZE,
} from './transition-preview'

it('keeps one pipeline for all previews', async () => {
  const pipeline = await ensureTransitionPreviewPipeline()
  expect(pipeline).not.toBeNull()
  expect(await ensureTransitionPreviewPipeline()).toBe(pipeline)
})

it('draws a card without the GPU, and leaves it alone when the drawing fails', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const [a, b] = ['#f00', '#00f'].map((color) => {
    const sample = new OffscreenCanvas(TRANSITION_PREVIEW_SIZE.width, TRANSITION_PREVIEW_SIZE.height)
    sample.getContext('2d')!.drawImage(testCanvas(color), 0, 0, sample.width, sample.height)
    return sample
  }) as [OffscreenCanvas, OffscreenCanvas]
  const card = testCanvas('#0f0')
  const holder = {}
  const draw = (presentationId: string) =>
    drawCanvasTransitionPreview(card.getContext('2d')!, card, { a, b }, { presentationId }, holder, 0.5)

  draw('wipe')
  // Halfway through the wipe the left edge already shows `b`, blue, and the right edge still shows
  // `a`, red.
  expect([pixelAt(card, 2), pixelAt(card, card.width - 2)]).toEqual([
    [0, 0, 255, 255],
    [255, 0, 0, 255],
  ])
  const failing = () => {
    throw new Error('no')
  }
  // Borrows the definition of the wipe, so only the renderer differs.
  transitionRegistry.register('failing', transitionRegistry.getDefinition('wipe')!, { renderCanvas: failing })
  draw('failing')
  transitionRegistry.unregister('failing')
  // Still blue from the wipe: the error came before the card was cleared.
  expect(pixelAt(card, 2)).toEqual([0, 0, 255, 255])
  expect(warn).toHaveBeenCalledOnce()
  warn.mockRestore()
})
