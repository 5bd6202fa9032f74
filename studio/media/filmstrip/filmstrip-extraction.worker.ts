/*
 * Decodes the asked frames batch by batch in a worker and sends each as an encoded picture along
 * with its bitmap. Encoding runs beside the decoding; the closing answer waits for it, so it
 * follows the last frame.
 */
import { context2D } from '@/base/canvas-pool'
import { answerRequests } from '@/storage/workers/answer-requests'
import { WorkerFrameSource } from '../frames/worker-frame-source'
import { FRAME_SIZE, type FramesAnswer, type FramesRequest, PICTURE_FORMAT } from './frame-messages'

const LOOK = { colorSpace: 'srgb', box: FRAME_SIZE } as const

answerRequests<FramesRequest, FramesAnswer>('FilmstripWorker', async (request, { isWanted, answer }) => {
  const { src, blob, batches } = request
  const source = await WorkerFrameSource.open(src, blob ?? undefined)
  const sending: Promise<void>[] = []
  const send = async (index: number, bitmap: ImageBitmap) => {
    const picture = await encode(bitmap)
    // The transfer takes the bitmap away from this worker, so encoding has to come before it. One
    // that is no longer wanted is closed here instead.
    if (isWanted()) answer({ frame: { index, picture, bitmap } }, [bitmap])
    else bitmap.close()
  }
  try {
    for (const indices of batches) {
      await source.decodeSamplesAtTimestamps(indices, LOOK, isWanted, ({ timestamp, bitmap }) => {
        sending.push(send(timestamp, bitmap))
      })
    }
    await Promise.all(sending)
  } finally {
    source.dispose()
  }
  answer({ isComplete: true })
})

function encode(bitmap: ImageBitmap): Promise<Blob> {
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  context2D(canvas).drawImage(bitmap, 0, 0)
  return canvas.convertToBlob(PICTURE_FORMAT)
}
