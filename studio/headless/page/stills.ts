/*
 * Draws a single frame of a project and hands it over either as a download or as a PNG data
 * address. Both ways prepare the picture first, then settle the frame and the output size, and
 * share one drawing step that renders, scales and encodes. The warnings array made during
 * preparation goes along into the drawing and ends up in the answer.
 */
import { downscaleForThumbnail } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { cleanFileName } from '@/storage/workspace/paths'
import type {
  FrameChoice,
  HarnessApi,
  PictureAnswer,
  PixelProbe,
  ProbedPixels,
  ProjectInput,
} from '../records'
import { compositionFindings } from './composition-findings'
import { offerDownload } from './downloads'
import {
  chosenFrame,
  drawFrames,
  filmFrame,
  type PreparedPicture,
  pastEndWarnings,
  preparePicture,
  wantedFrame,
} from './picture'
import { dataAddressOf, readPixels } from './pixels'
import { repairWarnings } from './render-project'

type WantedSize = Partial<Size>

const log = createLogger('HarnessStills')

/** One frame as a file behind a download link. */
export async function grabFrame(
  input: Parameters<HarnessApi['grabFrame']>[0],
): ReturnType<HarnessApi['grabFrame']> {
  const { format = 'image/png', quality = 1, probes = [] } = input
  const prepared = await preparePicture(input)
  const { loaded, composition, warnings } = prepared
  const findings = [...repairWarnings(loaded), ...(await compositionFindings(composition))]
  const frame = chosenFrame(input, composition)
  const size = outputSize(input, composition)
  const { picture, pixels } = await drawStill({ picture: prepared, frame, size, format, quality, probes })
  // The extension comes from the type of the blob that was written, not from the requested format,
  // so name and content agree even when the browser fell back to PNG.
  const fileName = `${cleanFileName(loaded.project.name, 'frame')}-${frame}.${extensionOf(picture.type)}`
  offerDownload(fileName, picture)
  const facts = { frame, ...size, format: picture.type, fileSize: picture.size }
  log.info('Headless frame grab complete', facts)
  const atSeconds = frame / composition.fps
  // The warnings are spread after the drawing, because drawFrames was handed the same array and
  // may still add to it.
  return { ok: true, ...facts, atSeconds, fileName, pixels, warnings: [...findings, ...warnings] }
}

/** One frame as it is exported, to be written by the engine. */
export async function frameImage(input: ProjectInput & FrameChoice & WantedSize): Promise<PictureAnswer> {
  const prepared = await preparePicture(input)
  const { composition, warnings } = prepared
  const frame = chosenFrame(input, composition)
  const size = outputSize(input, composition)
  const { picture } = await drawStill({
    picture: prepared,
    frame,
    size,
    format: 'image/png',
    quality: 1,
    probes: [],
  })
  const atSeconds = frame / composition.fps
  // This looks at the frame that was asked for, while the picture shows the one chosenFrame
  // settled on.
  warnings.push(...pastEndWarnings([wantedFrame(input, composition)], composition))
  return { frame, atSeconds, ...size, png: await dataAddressOf(picture), warnings }
}

/** Drawn at the project's size, then scaled; probes count pixels of the project. */
async function drawStill(request: {
  picture: Pick<PreparedPicture, 'composition' | 'warnings'>
  frame: number
  size: Size
  format: string
  quality: number
  probes: readonly PixelProbe[]
}): Promise<{ picture: Blob; pixels: ProbedPixels }> {
  const { picture, frame, size, format, quality, probes } = request
  const { composition } = picture
  return drawFrames(
    picture,
    async (orchestrator, canvas, context) => {
      // The frame must be finished before the canvas is scaled and probed; both read what it left
      // there.
      await orchestrator.renderFrame(frame)
      const scaled = downscaleForThumbnail(canvas, size.width, size.height, composition.colorSpace)
      const picture = await filmFrame(scaled, composition).convertToBlob({ type: format, quality })
      // Probes read the unscaled context, so a smaller output size doesn't shift their
      // coordinates.
      return { picture, pixels: readPixels(context, probes) }
    },
    { frames: [frame] },
  )
}

/** One side follows from the other. */
function outputSize({ width, height }: WantedSize, canvas: Size): Size {
  // With a 1920 by 1080 canvas and only width 640, the height is 640 / (16 / 9) = 360. With both
  // sides given, each is taken as it is and the ratio may change.
  const ratio = canvas.width / canvas.height
  const wide = width ?? (height === undefined ? canvas.width : height * ratio)
  const high = height ?? (width === undefined ? canvas.height : width / ratio)
  // Rounding could reach zero: width 1 on a 4000 by 1000 canvas gives height 0.25, which is lifted
  // to 1.
  return { width: Math.max(1, Math.round(wide)), height: Math.max(1, Math.round(high)) }
}

/** The browser writes a PNG where it doesn't know the type asked for. */
function extensionOf(mimeType: string): string {
  return mimeType === 'image/jpeg' ? 'jpg' : mimeType.slice('image/'.length)
}
