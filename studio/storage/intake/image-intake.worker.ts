/*
 * Runs in the worker and answers a message with one reading, chosen by its format. HDR plates are
 * encoded as PNG before they go back.
 */
import { ENVIRONMENT_LIMITS } from '@/assets/environment-limits'
import { workerScope } from '@/base/worker-scope'
import { readHdrPlate } from './hdr-plate'
import type { ImageIntakeRequest, PlateReading } from './image-intake'
import { encodePng } from './png-encoder'
import { readPsdDocument } from './psd-document'

workerScope.addEventListener('message', async ({ data }: MessageEvent<ImageIntakeRequest>) => {
  const reading = await (data.format === 'psd' ? readPsdDocument(data.bytes) : readPlate(data.bytes))
  workerScope.postMessage(reading)
})

async function readPlate(bytes: ArrayBuffer): Promise<PlateReading> {
  const plate = readHdrPlate(bytes, ENVIRONMENT_LIMITS)
  // Refusals and panoramas carry no pixels, so they pass through unchanged.
  if (!plate.ok || plate.kind === 'environment') return plate
  return { ok: true, kind: 'plate', png: await encodePng(plate.rgba, plate) }
}
