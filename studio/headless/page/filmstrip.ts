/*
 * Draws chosen or spread frames of a composition into one PNG sheet of labelled cells. The grid is
 * worked out before drawing, as its image size is also the size the frames are rendered at.
 */
import { drawGrid, fitGrid, frameLabel, spreadFrames } from '@/executor/perception/contact-sheet'
import type { HarnessApi } from '../records'
import { drawFrames, filmFrame, pastEndWarnings, preparePicture } from './picture'
import { dataAddressOf } from './pixels'

/** Frames side by side, each drawn as small as it shows. */
export const filmstrip: HarnessApi['filmstrip'] = async (input) => {
  const { range = {}, count = 12, cellSize = 240 } = input
  const { composition, warnings } = await preparePicture(input)
  const { width, height, fps, durationInFrames } = composition
  // An empty composition still gets a range of one frame, 0 to 1.
  const { fromFrame = 0, toFrame = Math.max(1, durationInFrames) } = range
  const frames = input.frames ?? spreadFrames(fromFrame, toFrame, count)
  warnings.push(...pastEndWarnings(frames, composition))
  const grid = fitGrid(frames.length, width / height, cellSize)
  const renderSize = { width: grid.imageWidth, height: grid.imageHeight }
  const sheet = await drawFrames(
    composition,
    async (orchestrator, canvas) => {
      const cells: { canvas: OffscreenCanvas; label: string }[] = []
      for (const [index, frame] of frames.entries()) {
        // One canvas serves all frames, so each cell is taken from it before the next frame is
        // rendered.
        await orchestrator.renderFrame(frame)
        cells.push({ canvas: filmFrame(canvas, composition), label: frameLabel(index, frame, fps) })
      }
      return drawGrid(cells, grid).convertToBlob({ type: 'image/png' })
    },
    { renderSize, frames },
  )
  return { frames, columns: grid.columns, rows: grid.rows, png: await dataAddressOf(sheet), warnings }
}
