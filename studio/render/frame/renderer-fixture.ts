/*
 * Opens a renderer for tests on an offscreen canvas as large as the composition, and reads single
 * pixels back from it. Media is loaded before the renderer is handed out. Whoever opens it must
 * dispose the orchestrator.
 */
import { context2D } from '@/base/canvas-pool'
import { mapTuple } from '@/base/map-tuple'
import type { ExportComposition, FilmTaker } from '@/media/records'
import { createCompositionRenderer, type RenderOptions, type RenderOrchestrator } from './orchestrator'

export interface TestRenderer {
  orchestrator: RenderOrchestrator
  /** Draws the frame and reads a pixel of it for each place. */
  pixelsAt(
    frame: number,
    ...places: [x: number, y: number][]
  ): Promise<[r: number, g: number, b: number, a: number][]>
}

export async function openTestRenderer(
  composition: ExportComposition,
  options?: RenderOptions,
): Promise<TestRenderer> {
  const canvas = new OffscreenCanvas(composition.width, composition.height)
  // The context is made for reading, since each place costs a call of `getImageData`.
  const context = context2D(canvas, { willReadFrequently: true })
  const orchestrator = await createCompositionRenderer(composition, canvas, context, options)
  await orchestrator.preload()
  return {
    orchestrator,
    async pixelsAt(frame, ...places) {
      // Drawn once, however many places are read.
      await orchestrator.renderFrame(frame)
      return places.map(([x, y]) => {
        const { data } = context.getImageData(x, y, 1, 1)
        return mapTuple([0, 1, 2, 3], (channel) => data[channel]!)
      })
    },
  }
}

/** An encoder that has any film as it was filmed. */
export function makeTaker(take: (film: VideoFrame) => void): FilmTaker {
  // `repeat` does nothing, so `take` is called just for films that are handed over.
  return { fits: () => true, take, repeat() {} }
}
