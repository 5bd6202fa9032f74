import { clamp } from '@/base/clamp'
import { hexToRgbUnit, type RgbaUnit, type RgbUnit } from '@/base/color'
import type { EffectParamSpec, EffectValues, GpuEffectDefinition } from '@/document/records'
import { degreesToRadians, effectTimeSeconds, finiteOr, hexColorToRgba } from './packing'

/** Reads parameters by their keys; a missing or unreadable value counts as the parameter's default. */
export interface ParamReader<Key extends string> {
  /** As it stands, also beyond its range: positions may lie anywhere, and easings overshoot. */
  number(key: Key): number
  /** Within its range, which for a length counts pixels of the composition. */
  limited(key: Key): number
  /** A percentage within its range, as a fraction. */
  share(key: Key): number
  radians(key: Key): number
  /** A place given in fractions of the frame, in pixels. */
  point(x: Key, y: Key): [x: number, y: number]
  /** 1 or 0. */
  flag(key: Key): number
  /** The place of a choice among its options; 0 for an unknown one. */
  index(key: Key): number
  /** A colour with alpha digits counts as unreadable. */
  rgb(key: Key): RgbUnit
  rgba(key: Key): RgbaUnit
  /** Pixels of the picture for each of the composition. */
  lengthScale: number
}

/**
 * An effect of one pass with uniforms of any kind. `pack` gives the floats of the struct that the shader declares at
 * binding 2, in its order; floats that fill up the last row of four may be left out.
 */
export function packedEffect<Params extends Record<string, EffectParamSpec>>(
  effect: Omit<GpuEffectDefinition, 'params' | 'uniformSize' | 'packUniforms'> & {
    params: Params
    pack(read: ParamReader<keyof Params & string>, width: number, height: number, seconds: number): number[]
  },
): GpuEffectDefinition {
  const { pack, ...record } = effect
  const packUniforms = (values: EffectValues, width: number, height: number, timeSeconds?: number) => {
    const floats = pack(
      paramReader(record.params, values, width, height),
      width,
      height,
      effectTimeSeconds(timeSeconds),
    )
    const packed = new Float32Array(Math.ceil(floats.length / 4) * 4)
    packed.set(floats)
    return packed
  }
  return { ...record, packUniforms, uniformSize: packUniforms({}, 1, 1, 0).byteLength }
}

function paramReader(
  specs: Record<string, EffectParamSpec>,
  values: EffectValues,
  width: number,
  height: number,
): ParamReader<string> {
  const specOf = (key: string) => specs[key]!
  const number = (key: string) => finiteOr(values[key], Number(specOf(key).default))
  const lengthScale = finiteOr(values.lengthScale, 1)
  const limited = (key: string) => {
    const { min, max, unit } = specOf(key)
    const scale = unit === 'px' ? lengthScale : 1
    return clamp(number(key), min! * scale, max! * scale)
  }
  return {
    number,
    limited,
    share: (key) => limited(key) / 100,
    radians: (key) => degreesToRadians(number(key)),
    point: (x, y) => [number(x) * width, number(y) * height],
    flag(key) {
      const value = values[key]
      return Number(typeof value === 'boolean' ? value : specOf(key).default)
    },
    index(key) {
      const chosen = values[key] ?? specOf(key).default
      const place = specOf(key).options!.findIndex(({ value }) => value === chosen)
      return Math.max(0, place)
    },
    rgb(key) {
      const text = String(values[key])
      return hexToRgbUnit(text.length > 7 ? '' : text, hexToRgbUnit(String(specOf(key).default), [1, 1, 1]))
    },
    rgba: (key) => hexColorToRgba(values[key], hexColorToRgba(specOf(key).default, [1, 1, 1, 1])),
    lengthScale,
  }
}
