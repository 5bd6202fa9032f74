/*
 * Scales all sizes of a text by one factor, either as a patch to show or as keys and a patch to
 * store. Both begin with the text as evaluated at the frame, so keyed values are scaled from what
 * is seen. For storing, each size that yields a key operation is taken out of the patch.
 */
import { propertyAccess } from '@/animation/properties/property-access'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import type { ItemPatch } from '@/document/core/item-patch'
import type { ItemKeyframes, TextItem } from '@/document/records'
import { autoKeyframeOperation } from '@/editing/keys/auto-keyframes'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import type { AutoKeyframeOperation } from '@/editing/records'
import { scaleTextSizes } from '@/text/layout/item-text'

const KEYED_SIZES = [
  'fontSize',
  'textPadding',
  'backgroundRadius',
  'paragraphSpacing',
  'textIndent',
  'textShadowOffsetX',
  'textShadowOffsetY',
  'textShadowBlur',
  'strokeWidth',
]

interface TextAtFrame {
  item: TextItem
  itemKeyframes: ItemKeyframes | undefined
  /** Of the timeline. */
  frame: number
}

/** All sizes of a text as they show at the frame, by the same factor. */
export function scaledTextSizes({ item, itemKeyframes, frame }: TextAtFrame, factor: number): ItemPatch {
  const { fps } = openTimelineCanvas()
  // Evaluation counts frames from the item's start, hence the subtraction.
  const shown = evaluateItemAtFrame(item, itemKeyframes, frame - item.from, fps) as TextItem
  return changedFields(shown, scaleTextSizes(shown, factor))
}

/** The same to be stored: what has keys gets one at the frame, everything else a value of its own. */
export function splitTextStyleCommit(
  text: TextAtFrame,
  factor: number,
): { autoKeyframeOperations: AutoKeyframeOperation[]; itemUpdates: ItemPatch } {
  const { item, itemKeyframes, frame } = text
  const { fps } = openTimelineCanvas()
  const shown = evaluateItemAtFrame(item, itemKeyframes, frame - item.from, fps) as TextItem
  const scaled = scaleTextSizes(shown, factor)
  // Takes the frame of the timeline, unlike the evaluation above. An empty result means the value
  // belongs in the item itself.
  const keyOf = (property: string, value: number) =>
    autoKeyframeOperation(item, itemKeyframes, property, value, frame)
  // A missing scale counts as 1; a shown 1.5 with factor 2 is keyed as 3.
  const scaleKey = keyOf('textStyleScale', (shown.textStyleScale ?? 1) * factor)
  const autoKeyframeOperations = scaleKey ? [scaleKey] : []
  // Starts from the item's own values, not the shown ones, or a keyed value of this frame would
  // leak into the item.
  let stored = scaleTextSizes(item, factor)
  for (const property of KEYED_SIZES) {
    const access = propertyAccess(property)
    const value = access?.read(scaled)
    const operation = typeof value === 'number' && keyOf(property, value)
    if (!access || !operation) continue
    autoKeyframeOperations.push(operation)
    // Puts the item's own value back, so the patch leaves it out. With an own fontSize of 40, keys
    // that show 60 and factor 1.5, the key gets 90 and the item keeps 40.
    stored = access.write(stored, Number(access.read(item) ?? 0)) as TextItem
  }
  // An animated scale multiplies all sizes that have no keys.
  return { autoKeyframeOperations, itemUpdates: scaleKey ? {} : changedFields(item, stored) }
}

function changedFields(before: TextItem, after: TextItem): ItemPatch {
  // Compared as JSON, so nested values count as equal by content. Fields that are missing from the
  // new text are not reported.
  const fields = (Object.keys(after) as (keyof TextItem)[]).filter(
    (field) => JSON.stringify(after[field]) !== JSON.stringify(before[field]),
  )
  return Object.fromEntries(fields.map((field) => [field, after[field]])) as ItemPatch
}
