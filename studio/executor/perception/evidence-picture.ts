import { hashBytes } from '@quobrix/agent-core/hash-bytes'
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import { type EvidenceImage, MAX_EVIDENCE_IMAGE_BYTES } from '@quobrix/agent-core/records'
import { encodeBase64 } from '@/base/base64'
import { context2D } from '@/base/canvas-pool'

type PictureType = EvidenceImage['mimeType']

/** px. */
const MAX_SIDE = 1536
const MAX_ALT_LENGTH = 300
const MAX_ATTEMPTS = 5
const FIRST_QUALITY = 0.86
const QUALITY_STEP = 0.12
const SCALE_STEP = 0.75
/** A JPEG loses quality before it loses size. */
const FULL_SIZE_ATTEMPTS: Record<PictureType, number> = { 'image/jpeg': 2, 'image/png': 0 }

/** Made smaller until it fits what a receipt may carry; the picture tells its real size. */
export async function encodeEvidencePicture(
  canvas: OffscreenCanvas,
  alt: string,
  signal: AbortSignal,
  type: PictureType = 'image/jpeg',
): Promise<EvidenceImage> {
  let picture = scaleToLongEdge(canvas, MAX_SIDE)
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt++) {
    signal.throwIfAborted()
    const quality = FIRST_QUALITY - attempt * QUALITY_STEP
    const bytes = await picture.convertToBlob({ type, quality })
    signal.throwIfAborted()
    const { width, height } = picture
    if (bytes.size <= MAX_EVIDENCE_IMAGE_BYTES) {
      return evidenceImageFromBlob(bytes, { width, height, type, alt }, signal)
    }
    if (attempt < FULL_SIZE_ATTEMPTS[type]) continue
    // A picture of noise would take more steps than there are attempts.
    const needed = type === 'image/png' ? Math.sqrt(MAX_EVIDENCE_IMAGE_BYTES / bytes.size) : 1
    const longEdge = Math.floor(Math.max(width, height) * Math.min(SCALE_STEP, needed))
    picture = scaleToLongEdge(picture, longEdge)
  }
  throw new Error('This image could not fit the safe result budget. Request a smaller frame.')
}

/** Wraps bytes that fit. The id is their SHA-256. */
async function evidenceImageFromBlob(
  blob: Blob,
  { width, height, type, alt }: { width: number; height: number; type: PictureType; alt: string },
  signal: AbortSignal,
): Promise<EvidenceImage> {
  const bytes = new Uint8Array(await blob.arrayBuffer())
  const id = await hashBytes(bytes)
  signal.throwIfAborted()
  return { id, mimeType: type, width, height, data: encodeBase64(bytes), alt: cutText(alt, MAX_ALT_LENGTH) }
}

/** The same canvas when it is no longer than that. Transparency stays. */
export function scaleToLongEdge(canvas: OffscreenCanvas, longEdge: number): OffscreenCanvas {
  const scale = longEdge / Math.max(canvas.width, canvas.height)
  if (scale >= 1) return canvas
  const width = Math.max(1, Math.round(canvas.width * scale))
  const scaled = new OffscreenCanvas(width, Math.max(1, Math.round(canvas.height * scale)))
  const context = context2D(scaled)
  context.imageSmoothingQuality = 'high'
  context.drawImage(canvas, 0, 0, scaled.width, scaled.height)
  return scaled
}
