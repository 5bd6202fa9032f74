import { PART_GRID_WGSL, type PartGrid, packPartGrids } from './part-grid'

export type TransitionValues = Readonly<Record<string, unknown>>

export interface LookFrame {
  progress: number
  width: number
  height: number
  /** Counted as in `LOOK_DIRECTIONS`. */
  direction: number
  values: TransitionValues
}

export interface TransitionShaderRecord {
  id: string
  name: string
  category: string
  hasDirection: boolean
  directions?: readonly string[]
  entryPoint: string
  /** Bytes. */
  uniformSize: number
  shader: string
  packUniforms(
    progress: number,
    width: number,
    height: number,
    directionIndex: number,
    values: TransitionValues,
  ): Float32Array<ArrayBuffer>
  /** What lies in parts of the frame alone; empty for most looks. */
  packParts(frame: LookFrame): Float32Array<ArrayBuffer>
}

export const LOOK_DIRECTIONS: readonly string[] = ['from-left', 'from-right', 'from-top', 'from-bottom']

/** What a direction is to a look; without one it starts from the left. */
export function directionIndexOf(direction: string | undefined): number {
  return Math.max(0, LOOK_DIRECTIONS.indexOf(direction ?? ''))
}

/**
 * A look of the catalogue. The numbers that it packs are the fields of `look` in its shader, in the same order: progress,
 * width and height, a direction where it has them, and its settings. Its entry is the id followed by "Fragment".
 */
export function defineLook(look: {
  id: string
  name: string
  category: string
  hasDirection?: true
  settings?(values: TransitionValues): Readonly<Record<string, number>>
  /** For a look that packs other numbers. */
  uniforms?(frame: LookFrame): Readonly<Record<string, number>>
  /** Its shader reads them through `PART_GRID_WGSL`. */
  partGrids?(frame: LookFrame): readonly PartGrid[]
  shader: string
}): TransitionShaderRecord {
  const { id, name, category, hasDirection = false, settings } = look
  const uniformsAt =
    look.uniforms ??
    (({ progress, width, height, direction, values }) => ({
      progress,
      width,
      height,
      ...(hasDirection && { direction }),
      ...settings?.(values),
    }))
  const fields = Object.keys(uniformsAt({ progress: 0, width: 1, height: 1, direction: 0, values: {} }))
  const floats = Math.ceil(fields.length / 4) * 4
  return {
    id,
    name,
    category,
    hasDirection,
    ...(hasDirection && { directions: LOOK_DIRECTIONS }),
    entryPoint: `${id}Fragment`,
    uniformSize: floats * 4,
    shader: /* wgsl */ `
struct Look { ${fields.map((field) => `${field}: f32`).join(', ')} }
@group(0) @binding(3) var<uniform> look: Look;
${look.partGrids ? PART_GRID_WGSL : ''}
${look.shader}`,
    packUniforms(progress, width, height, direction, values) {
      const packed = new Float32Array(floats)
      packed.set(Object.values(uniformsAt({ progress, width, height, direction, values })))
      return packed
    },
    packParts: (frame) => packPartGrids(look.partGrids?.(frame) ?? []),
  }
}
