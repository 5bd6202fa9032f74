/*
 * Drops the groups whose opacity and blending can be handed inward without a visible change, and
 * multiplies these into the shapes. The first pass must have seen all shapes before the second one
 * decides, since a group's children are spread over them.
 */
import { lookUp } from '@/base/known-entries'
import type { BlendMode } from '@/document/records'

export interface SvgGroup {
  key: string
  label: string
  opacity: number
  blendMode?: BlendMode
}

interface GroupedShape {
  opacity: number
  blendMode?: BlendMode
  groups: readonly SvgGroup[]
}

/** Leaves the groups that must fade or blend as one; what a group does to a single layer, the layer does itself. */
export function flattenGroups<Shape extends GroupedShape>(shapes: readonly Shape[]): Shape[] {
  const insides = new Map<string, { children: Set<unknown>; isBlending: boolean }>()
  for (const shape of shapes) {
    for (const [at, { key }] of shape.groups.entries()) {
      const child = shape.groups[at + 1] ?? shape
      const inside = insides.get(key) ?? { children: new Set(), isBlending: false }
      // Groups count by key, so one met again through several shapes stays a single child.
      inside.children.add('key' in child ? child.key : child)
      inside.isBlending ||= child.blendMode !== undefined
      insides.set(key, inside)
    }
  }

  const emitted = new Map<string, SvgGroup>()
  return shapes.map((shape) => {
    const groups: SvgGroup[] = []
    let opacity = 1
    let blendMode: BlendMode | undefined
    for (const group of shape.groups) {
      const { children, isBlending } = lookUp(insides, group.key)
      opacity *= group.opacity
      blendMode = group.blendMode ?? blendMode
      // A group of several also stays when a child blends, as it limits what lies behind that
      // child.
      if (children.size < 2 || (opacity === 1 && !blendMode && !isBlending)) continue
      const { key, label } = group
      const kept = emitted.get(key) ?? { key, label, opacity, ...(blendMode && { blendMode }) }
      emitted.set(key, kept)
      groups.push(kept)
      // The kept group has taken what was gathered so far, so what lies inside starts afresh.
      opacity = 1
      blendMode = undefined
    }
    const own = shape.blendMode ?? blendMode
    return { ...shape, groups, opacity: shape.opacity * opacity, ...(own && { blendMode: own }) }
  })
}
