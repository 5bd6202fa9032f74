/*
 * Turns a Radiance or OpenEXR picture into opaque 8-bit pixels, or finds that it is a panorama.
 * The reader asks `choosePlateSize` for the size to produce, and a panorama leaves it through an
 * exception that is caught here and becomes an answer. Other failures become refusals.
 */
import type { ChooseSize, EnvironmentLimits } from '@/assets/environment-limits'
import { isOpenExr } from '@/assets/exr-header'
import { srgbByteTable } from '@/assets/half-float'
import { readOpenExr } from '@/assets/open-exr'
import { isRadianceHdr, readRadianceHdr } from '@/assets/radiance-hdr'
import type { ReadRefusal } from '@/assets/records'
import { refusalOf } from '@/assets/refusal'
import type { Size } from '@/base/geometry'
import { newReason } from '@/base/text-error'

export type HdrPlate = { ok: true; kind: 'plate'; rgba: Uint8Array } & Size

/** px, of the longer side; larger pictures become smaller. */
const MAX_PLATE_SIDE = 4_096

class PanoramaFound extends Error {}

/** An ordinary picture in 8 bits, or the word that this is a panorama, which lights scenes and stays as it is. */
export function readHdrPlate(
  buffer: ArrayBuffer,
  limits: EnvironmentLimits,
): HdrPlate | { ok: true; kind: 'environment' } | ReadRefusal {
  const bytes = new Uint8Array(buffer)
  if (bytes.length > limits.fileBytes) {
    return { ok: false, code: 'too_large', ...newReason('errors.largeHdr') }
  }
  const read = isRadianceHdr(bytes) ? readRadianceHdr : isOpenExr(bytes) ? readOpenExr : null
  if (!read) {
    return { ok: false, code: 'malformed', ...newReason('errors.notPanorama') }
  }
  try {
    const { width, height, data } = read(bytes, limits, choosePlateSize)
    const byteOf = srgbByteTable()
    const rgba = new Uint8Array(data.length)
    data.forEach((bits, at) => {
      // Each value is the bit pattern of a half float and serves as the index into the table.
      // Every fourth one is alpha and is set to opaque.
      rgba[at] = at % 4 === 3 ? 255 : byteOf[bits]!
    })
    return { ok: true, kind: 'plate', width, height, rgba }
  } catch (error) {
    // Has to come before `refusalOf`, or a panorama would be reported as unreadable.
    if (error instanceof PanoramaFound) return { ok: true, kind: 'environment' }
    return refusalOf(error, 'The HDR image could not be read.')
  }
}

const choosePlateSize: ChooseSize = (width, height) => {
  if (width === height * 2) throw new PanoramaFound()
  // 8192 by 4000 gets a scale of 0.5 and becomes 4096 by 2000; the 1 keeps small pictures from
  // growing.
  const scale = Math.min(1, MAX_PLATE_SIDE / Math.max(width, height))
  // A very thin picture would round to nothing: 10,000 by 1 becomes 4096 by 1.
  const side = (length: number) => Math.max(1, Math.round(length * scale))
  return { width: side(width), height: side(height) }
}
