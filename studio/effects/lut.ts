import { clampUnit } from '@/base/clamp'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectEntry } from '@/document/records'
import type { EffectsPipeline } from './pipeline'
import type { CubeLut, EffectChainEntry } from './records'

const MIN_SIZE = 2
const MAX_SIZE = 256

/** Refuses what is no 3D `.cube` file. */
export function parseCubeLut(text: string): CubeLut {
  let title: string | undefined
  let size = 0
  let data = new Uint8Array()
  let entries = 0
  let low: readonly number[] = [0, 0, 0]
  let high: readonly number[] = [1, 1, 1]

  for (const rawLine of text.split(/\r?\n/)) {
    const line = rawLine.trim()
    if (line === '' || line.startsWith('#')) continue
    if (line.startsWith('TITLE')) title = readTitle(line)
    else if (line.startsWith('LUT_1D_SIZE')) throw new TextError(newReason('errors.lut1d'))
    else if (line.startsWith('LUT_3D_SIZE')) {
      if (size > 0) throw damaged('Invalid .cube file: LUT_3D_SIZE is given twice')
      size = readSize(line)
      data = new Uint8Array(size ** 3 * 4).fill(255)
    } else if (line.startsWith('DOMAIN_MIN')) low = readDomain(line)
    else if (line.startsWith('DOMAIN_MAX')) high = readDomain(line)
    else if (/^[-+.\d]/.test(line)) {
      if (size === 0) throw damaged('Invalid .cube file: data encountered before LUT_3D_SIZE')
      if (entries === size ** 3) {
        throw damaged(
          `Invalid .cube file: too many data entries (expected ${size ** 3} for LUT_3D_SIZE ${size})`,
        )
      }
      readEntry(line, entries, low, high).forEach((value, channel) => {
        data[entries * 4 + channel] = Math.round(clampUnit(value) * 255)
      })
      entries++
    }
  }

  if (size === 0) throw damaged('Invalid .cube file: missing LUT_3D_SIZE')
  if (entries !== size ** 3) {
    throw damaged(
      `Invalid .cube file: expected ${size ** 3} data entries for LUT_3D_SIZE ${size}, got ${entries}`,
    )
  }
  return { ...(title !== undefined && { title }), size, data }
}

/** `colors` holds three values from 0 to 1 a point, red fastest. */
export function writeCubeLut(title: string, size: number, colors: Float32Array): string {
  const lines = [`TITLE "${title.replace(/"/g, "'").replace(/\s+/g, ' ').trim()}"`, `LUT_3D_SIZE ${size}`]
  for (let index = 0; index < size ** 3 * 3; index += 3) {
    const point = [...colors.subarray(index, index + 3)]
    lines.push(point.map((value) => value.toFixed(6)).join(' '))
  }
  return `${lines.join('\n')}\n`
}

/** A LUT maps colours alone, so it carries what changes each pixel by its own colour. Takes entries as resolved at a frame. */
export function splitLutEffects(effects: readonly EffectEntry[]): {
  baked: EffectEntry[]
  leftOut: EffectEntry[]
} {
  const baked: EffectEntry[] = []
  const leftOut: EffectEntry[] = []
  for (const entry of effects) {
    if (entry.enabled === false) continue
    const definition = getGpuEffect(entry.effect.gpuEffectType)
    const fits = definition?.pointwise === true && definition.category === 'color'
    ;(fits ? baked : leftOut).push(entry)
  }
  return { baked, leftOut }
}

/** Runs the effects over size³ colours from 0 to 1, in 8-bit steps; null when the GPU gives nothing. */
export function bakeLutLattice(
  pipeline: EffectsPipeline,
  effects: readonly EffectChainEntry[],
  size: number,
): Float32Array | null {
  const lattice = new ImageData(size * size, size)
  const level = (step: number) => Math.round((step / (size - 1)) * 255)
  for (let index = 0; index < size ** 3; index++) {
    const [red, green, blue] = [index % size, Math.floor(index / size) % size, Math.floor(index / size ** 2)]
    lattice.data.set([level(red), level(green), level(blue), 255], index * 4)
  }
  const data = gradePixels(pipeline, effects, lattice)?.data
  if (!data) return null
  const colors = new Float32Array(size ** 3 * 3)
  for (let index = 0; index < colors.length; index++) {
    colors[index] = data[Math.floor(index / 3) * 4 + (index % 3)]! / 255
  }
  return colors
}

/** Opaque pixels with the effects on them; null when the GPU gives nothing. */
export function gradePixels(
  pipeline: EffectsPipeline,
  effects: readonly EffectChainEntry[],
  pixels: ImageData,
): ImageData | null {
  const canvas = new OffscreenCanvas(pixels.width, pixels.height)
  const context = canvas.getContext('2d', { willReadFrequently: true })
  context?.putImageData(pixels, 0, 0)
  const graded = context && pipeline.applyEffectsToCanvas(canvas, effects)
  if (!graded) return null
  context.globalCompositeOperation = 'copy'
  const picture = graded.transferToImageBitmap()
  context.drawImage(picture, 0, 0)
  picture.close()
  const result = context.getImageData(0, 0, canvas.width, canvas.height)
  // A lost device leaves the picture blank.
  return result.data.some((part) => part > 0) ? result : null
}

function readTitle(line: string): string {
  return /^TITLE\s+"([^"]*)"$/.exec(line)?.[1] ?? line.slice('TITLE'.length).trim()
}

function readSize(line: string): number {
  const size = Number(line.slice('LUT_3D_SIZE'.length).trim())
  if (Number.isInteger(size) && size >= MIN_SIZE && size <= MAX_SIZE) return size
  throw damaged(`Invalid .cube file: LUT_3D_SIZE must be a whole number from ${MIN_SIZE} to ${MAX_SIZE}`)
}

function readDomain(line: string): number[] {
  const [keyword, ...parts] = line.split(/\s+/)
  const values = parts.map(Number)
  if (values.length === 3 && values.every(Number.isFinite)) return values
  throw damaged(`Invalid .cube file: ${keyword} must hold three numbers`)
}

/** The entry's place within the domain. */
function readEntry(line: string, entry: number, low: readonly number[], high: readonly number[]): number[] {
  const parts = line.split(/\s+/)
  if (parts.length < 3) {
    throw damaged(`Invalid .cube file: data line "${line}" must contain three values`)
  }
  return parts.slice(0, 3).map((part, channel) => {
    const value = Number(part)
    const [from, to] = [low[channel]!, high[channel]!]
    if (!Number.isFinite(value)) throw damaged(`Invalid .cube file: data entry ${entry} is not a number`)
    if (to <= from) throw damaged('Invalid .cube file: DOMAIN_MAX must be above DOMAIN_MIN')
    return (value - from) / (to - from)
  })
}

function damaged(message: string): TextError {
  return new TextError(reasonOf(message, 'errors.lutDamaged'))
}
