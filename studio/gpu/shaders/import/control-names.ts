import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import { controlNameIssue } from '@/document/values/custom-shader'
import type { WrappedShader } from '../../records'
import { FRAME_BYTES } from '../uniform-block'

/** A point's two numbers are stored under its name with these. */
const PART_SUFFIXES = ['X', 'Y'] as const
const MAX_STEM = 30

/** How GLSL reads a control out of the engine's block, the vectors `fx_u`. */
export function controlReadExpression({ fields }: WrappedShader['layout'], name: string): string {
  const field = fields.find((candidate) => candidate.name === name)
  if (!field) throw new Error(`No control ${name} in the layout.`)
  const place = FRAME_BYTES + field.offset
  const vector = `fx_u[${Math.floor(place / 16)}]`
  const component = 'xyzw'[(place % 16) / 4]!
  switch (field.type) {
    case 'f32':
      return `${vector}.${component}`
    case 'i32':
      return `floatBitsToInt(${vector}.${component})`
    case 'u32':
      return `(floatBitsToUint(${vector}.${component}) != 0u)`
    case 'vec2f':
      return `${vector}.${component === 'x' ? 'xy' : 'zw'}`
    case 'vec4f':
      return vector
  }
}

/** The nearest name to the code's own that a control can have; it is taken from then on. */
export function pickControlName(name: string, taken: Set<string>): string {
  const stem = name.replace(/^[^A-Za-z]+/, '').slice(0, MAX_STEM)
  const lowered = stem.charAt(0).toLowerCase() + stem.slice(1)
  const candidates = [name, lowered, `u${capitalized(stem)}`]
  let chosen = candidates.find((candidate) => isFree(candidate, taken))
  for (let count = 1; chosen === undefined; count++) {
    if (isFree(`control${count}`, taken)) chosen = `control${count}`
  }
  taken.add(chosen)
  return chosen
}

function isFree(name: string, taken: ReadonlySet<string>): boolean {
  if (controlNameIssue(name) || taken.has(name)) return false
  return PART_SUFFIXES.every(
    (suffix) => !taken.has(name + suffix) && !(name.endsWith(suffix) && taken.has(name.slice(0, -1))),
  )
}
