import { ENVIRONMENT_LIMITS, type EnvironmentLimits } from './environment-limits'
import { encodeThumbnail } from './environment-thumbnail'
import { isOpenExr } from './exr-header'
import { readOpenExr } from './open-exr'
import { isRadianceHdr, readRadianceHdr } from './radiance-hdr'
import type { EnvironmentImage, ReadRefusal } from './records'
import { refusalOf } from './refusal'

export type EnvironmentReading =
  | {
      ok: true
      image: EnvironmentImage
      /** The size is that of the file. */
      metadata: { format: 'hdr' | 'exr'; width: number; height: number; peak: number; mean: number }
      thumbnail?: Uint8Array
    }
  | ReadRefusal

/** On the calling thread; never throws. */
export function readEnvironmentFile(
  bytes: Uint8Array,
  { thumbnail = false }: { thumbnail?: boolean } = {},
  limits: EnvironmentLimits = ENVIRONMENT_LIMITS,
): EnvironmentReading {
  if (bytes.length > limits.fileBytes) {
    return { ok: false, code: 'too_large', message: 'Environment files may be at most 256 MiB.' }
  }
  const format = isRadianceHdr(bytes) ? 'hdr' : isOpenExr(bytes) ? 'exr' : null
  if (!format) {
    return { ok: false, code: 'malformed', message: 'This is not a Radiance HDR or OpenEXR file.' }
  }
  try {
    const image = format === 'hdr' ? readRadianceHdr(bytes, limits) : readOpenExr(bytes, limits)
    const { sourceWidth: width, sourceHeight: height, peak, mean } = image
    return {
      ok: true,
      image,
      metadata: { format, width, height, peak, mean },
      ...(thumbnail && { thumbnail: encodeThumbnail(image) }),
    }
  } catch (error) {
    return refusalOf(error, 'The environment file could not be read.')
  }
}
