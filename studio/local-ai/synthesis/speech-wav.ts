import { writeWavHeader } from '@/base/wav'

const FULL_SCALE = 32_767

/** One file of the parts, one after the other, in one channel. */
export function encodeWavPcm16(parts: readonly Float32Array[], sampleRate: number): Blob {
  const length = parts.reduce((sum, part) => sum + part.length, 0)
  const file = writeWavHeader(1, length, sampleRate)
  const view = new DataView(file)
  let offset = file.byteLength - 2 * length
  for (const part of parts) {
    for (const sample of part) {
      view.setInt16(offset, Math.round(Math.min(1, Math.max(-1, sample)) * FULL_SCALE), true)
      offset += 2
    }
  }
  return new Blob([file], { type: 'audio/wav' })
}
