import type { GraphicPartOverride, GraphicPartOverrides } from '@quobrix/agent-core/graphics/parts'

/** A null takes away what was changed by hand. */
export type PartChange = { [Field in keyof GraphicPartOverride]?: GraphicPartOverride[Field] | null }

/** The changes by hand with one part's renewed; none when nothing is left of them. */
export function changePart(
  parts: GraphicPartOverrides | undefined,
  partId: string,
  change: PartChange,
): GraphicPartOverrides | undefined {
  const { [partId]: before, ...others } = parts ?? {}
  const merged = Object.entries({ ...before, ...change }).filter(([, value]) => value !== null)
  const next = merged.length > 0 ? { ...others, [partId]: Object.fromEntries(merged) } : others
  return Object.keys(next).length > 0 ? next : undefined
}
