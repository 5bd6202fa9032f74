/*
 * Picks the colour that a layer shows for one catalogue key, and gives undefined where the layer's
 * kind or settings leave the key without meaning. The stored value is read first, then the switch
 * decides whether it counts and what stands in when nothing is stored. The three caption keys
 * ignore that stored value and go through `captionColor`, which searches the caption styles
 * instead.
 */
import type { DiscreteValue, TimelineItem } from '@/document/records'
import { plainFieldPath, readField } from '@/document/values/field-paths'

/** The colour that the layer shows under a key of the colour catalogue; undefined where it has none. */
export function readColorProperty(item: TimelineItem, key: string): string | undefined {
  const stored = readField(item, plainFieldPath(key)) as DiscreteValue | undefined
  switch (key) {
    case 'textColor':
      return item.type === 'text' ? String(stored ?? '#ffffff') : undefined
    case 'textBackgroundColor':
      return item.type === 'text' ? textOf(stored) : undefined
    case 'textStrokeColor':
    case 'textShadowColor':
      return item.type === 'text' ? textOf(stored) : undefined
    case 'captionColor':
      return captionColor(item, 'default')
    case 'captionActiveColor':
      // Without an active colour the default role is used, so a subtitle with a caption look still
      // gets a colour. Without `captionPresentation` the result is undefined.
      return item.captionPresentation && (captionColor(item, 'active') ?? captionColor(item, 'default'))
    case 'captionEmphasisColor':
      return item.captionPresentation && (captionColor(item, 'emphasis') ?? captionColor(item, 'default'))
    case 'fillColor':
      // An unset `fillType` counts as solid.
      return item.type === 'shape' && (item.fillType ?? 'solid') === 'solid' ? textOf(stored) : undefined
    case 'strokeColor':
      return item.type === 'shape' && item.strokeEnabled !== false ? textOf(stored) : undefined
    case 'lightColor':
      return item.type === 'light' ? String(stored ?? '#ffffff') : undefined
    case 'extrusionSideColor':
    case 'extrusionBevelColor':
    case 'extrusionBackColor':
      // Side, bevel and back each fall back to the layer's own `color`, then to its `fillColor`.
      return item.extrusion && (textOf(stored) ?? item.color ?? item.fillColor)
    case 'materialColor':
      return isPrimitive(item) ? String(stored ?? '#ffffff') : undefined
    case 'emissiveColor':
      return isPrimitive(item) ? String(stored ?? '#000000') : undefined
    default:
      return textOf(stored)
  }
}

function captionColor(item: TimelineItem, role: 'default' | 'active' | 'emphasis'): string | undefined {
  if (item.type !== 'subtitle') return undefined
  const { wordStyles, recipeSnapshot } = item.captionPresentation ?? {}
  // The item's own word style wins over the recipe's. Only the default role goes on to
  // `item.color` and white; the others give undefined, which lets the caller fall back.
  const color = wordStyles?.[role]?.color ?? recipeSnapshot?.wordStyles[role]?.color
  return color ?? (role === 'default' ? (item.color ?? '#ffffff') : undefined)
}

function isPrimitive(item: TimelineItem): boolean {
  return item.type === 'model' && item.source.kind === 'primitive'
}

function textOf(value: DiscreteValue | undefined): string | undefined {
  return typeof value === 'string' ? value : undefined
}
