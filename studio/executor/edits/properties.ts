/*
 * Sets numeric properties on layers, as a resting value or, where a timeline frame is given, as a
 * keyframe. The edits are checked in full before any is written, once for the plan and again at
 * commit, because the timeline may change in between. Checking and writing both look up which clip
 * really owns a property, so the sound of a linked video goes to the clip that is heard. Most
 * checks guard against a value that would be stored but not seen, because of a link, existing
 * keyframes or a missing 3D switch.
 */
import {
  PROPERTY_KEYS,
  propertyDefinition,
  TRANSFORM_PROPERTY_KEYS,
} from '@quobrix/agent-core/catalogue/properties'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolArgs } from '@quobrix/agent-core/tools/catalogue'
import { nearest } from '@quobrix/agent-core/wording/issues'
import { outsideText, quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { propertyMatches } from '@/animation/properties/animatable-properties'
import { laneLabelOf } from '@/animation/properties/lane-labels'
import { updateItem } from '@/document/core/item-commands'
import type { ItemPatch } from '@/document/core/item-patch'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { isOutsideTransitionRegion } from '@/document/core/transition-repair'
import type { TimelineItem } from '@/document/records'
import { fieldPathOf, readField } from '@/document/values/field-paths'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { writeLaneKeyframe, writeOwnValue, writePropertyAtFrame } from '@/editing/keys/property-writer'
import { findClip, findEditableClips, runAgentEdit } from '../core/edit-transaction'
import { refuseInvalid } from '../core/errors'
import { fact } from '../core/facts'
import type { ToolPlan } from '../records'
import { layersName, ownerOfProperty } from './edit-targets'
import { missing3DSwitch, wayToPlace } from './finishing/driven-properties'

/**
 * Every value in set goes to every layer in itemIds, so two layers and three properties make six
 * writes.
 */
export interface PropertyEdit {
  itemIds: string[]
  set: Record<string, number>
  /** Of the timeline. Without it the value is the one at which the layer rests. */
  atFrame?: number
}

export async function editProperties({ callId, args }: CapabilityCall): Promise<ToolPlan> {
  const { summary, override, edits } = args as Omit<ToolArgs<'edit_properties'>, 'edits'> & {
    edits: PropertyEdit[]
  }
  checkPropertyEdits(edits)
  return {
    summary,
    details: [
      ...edits.flatMap(tellPropertyEdit),
      ...(override
        ? [fact('override', 'Overrides changes you made to these properties in the editor.')]
        : []),
      'Changes layer properties only, as one Undo step. No media, uploads or paid work.',
    ],
    commit() {
      // The check at planning lets the details be shown; this one covers what has changed since
      // then.
      checkPropertyEdits(edits)
      const write = () => {
        applyPropertyEdits(edits)
        return { edits: edits.length }
      }
      return runAgentEdit(callId, summary, write, undefined, { allowOverride: override })
    },
  }
}

/**
 * Throws at the first problem and writes nothing, so callers can run it as often as they need. The
 * property is checked against its owner, which may be another clip than the one named.
 */
export function checkPropertyEdits(edits: readonly PropertyEdit[]): void {
  for (const { itemIds, set, atFrame } of edits) {
    for (const item of findEditableClips(itemIds, { compound: true })) {
      for (const property of Object.keys(set))
        checkProperty(ownerOfProperty(item, property), property, atFrame)
    }
  }
}

/** Inside an edit, after the check. */
export function applyPropertyEdits(edits: readonly PropertyEdit[]): void {
  for (const { itemIds, set, atFrame } of edits) {
    // The clips are looked up again for each edit, so a later edit works on what an earlier one
    // left.
    for (const item of findEditableClips(itemIds, { compound: true })) {
      for (const [property, value] of Object.entries(set)) {
        const { id, label } = ownerOfProperty(item, property)
        // The check does not look at transitions, so this is where a keyframe inside one is
        // refused.
        if (setItemProperty(id, property, value, atFrame)) continue
        refuseInvalid(
          `${property} of ${quoteOutside(label)} takes no keyframe at frame ${atFrame}, which lies in a transition. Choose a frame outside it.`,
        )
      }
    }
  }
}

/** At a frame of the timeline a keyframe, else the layer's own value. False where no keyframe may stand. */
function setItemProperty(itemId: string, property: string, value: number, atFrame?: number): boolean {
  // The parent setting has to exist before one of its fields is written. For a text without a
  // shadow, textShadowBlur 9 first adds a shadow with blur 0 and then sets the 9.
  const started = settingStartedBy(findClip(itemId), property)
  if (started) updateItem(itemId, started)
  if (atFrame === undefined) {
    writeOwnValue(itemId, property, value)
    return true
  }
  // Read again, because starting the setting may have changed the item.
  const item = findClip(itemId)
  // Transition regions count from the clip's start: for a clip at 50, timeline frame 80 is tested
  // as 30.
  if (!isOutsideTransitionRegion(itemId, atFrame - item.from)) return false
  // A property without keyframes needs the lane writer, which makes its first one.
  if (isKeyed(item, property)) writePropertyAtFrame(item, property, value, atFrame)
  else writeLaneKeyframe(item, property, value, atFrame)
  return true
}

/**
 * Runs from the general to the particular: the property exists, fits the layer type, can be set
 * here, has its style and 3D switch, and is not linked. The frame comes last, since its rule
 * differs for resting values and keyframes.
 */
function checkProperty(item: TimelineItem, property: string, atFrame: number | undefined): void {
  const { type, label, from, durationInFrames } = item
  const definition = propertyDefinition(property)
  if (!definition) {
    // Transform properties are tried first, so a misspelt name is matched to one of them before
    // the full list is searched.
    const near = nearest(property, TRANSFORM_PROPERTY_KEYS) ?? nearest(property, PROPERTY_KEYS)
    const hint = near ? ` Did you mean ${near}?` : ''
    refuseInvalid(`There is no property ${property}.${hint} Read describe_properties.`)
  }
  const { appliesTo, group } = definition
  if (!appliesTo.some((kind) => kind === type)) {
    refuseInvalid(
      `${property} does not apply to ${type} layers such as ${quoteOutside(label)}, but to ${appliesTo.join(', ')}.${wayToPlace(item, property)}`,
    )
  }
  if (property === 'timeRemap' || property === 'speedRamp') {
    refuseInvalid(`Set ${property} with set_time_remap or set_speed_ramp of edit_timeline.`)
  }
  const path = fieldPathOf(property) ?? []
  // A style field sits inside an object that must already be there. The path without its last part
  // is read to find that object, and its second part names the style, such as dropShadow for
  // dropShadowSize.
  if (group === 'style' && path.length > 2 && !readField(item, path.slice(0, -1))) {
    refuseInvalid(
      `${quoteOutside(label)} has no ${path[1]} style yet. Turn it on with set_layer_styles of finish_timeline.`,
    )
  }
  const needs3D = missing3DSwitch(item, property)
  if (needs3D) refuseInvalid(needs3D)
  // Tested apart from the hidden value note below, because a link also hides keyframes and so
  // rules out both ways of setting a value.
  if (isLinked(item, property)) {
    refuseInvalid(`${hiddenValueNote(item, property)}. Remove the link with set_property_link first.`)
  }
  // Tested against undefined, since frame 0 is a real frame.
  if (atFrame === undefined) {
    const hidden = hiddenValueNote(item, property)
    if (!hidden) return
    refuseInvalid(`${hidden}. Give atFrame, or use set_keyframes of finish_timeline.`)
  }
  // The start counts and the end does not: a layer from 50 with 50 frames takes 50 to 99.
  if (atFrame >= from && atFrame < from + durationInFrames) return
  refuseInvalid(
    `Frame ${atFrame} is outside ${quoteOutside(label)}, which shows from ${from} to ${from + durationInFrames}.`,
  )
}

/** Why the layer's own value of the property can't be seen; null where it can. */
export function hiddenValueNote(item: TimelineItem, property: string): string | null {
  const needs3D = missing3DSwitch(item, property)
  // The full stop goes because callers continue the sentence or add their own.
  if (needs3D) return needs3D.replace(/\.$/, '')
  const subject = `${property} of ${quoteOutside(item.label)}`
  if (isLinked(item, property)) return `${subject} follows another layer, so its own value does not show`
  return isKeyed(item, property) ? `${subject} has keyframes, so its resting value does not show` : null
}

function isLinked({ id }: TimelineItem, property: string): boolean {
  const { propertyLinks = [] } = KeyframesStore.getState().getKeyframesForItem(id) ?? {}
  // A link that is switched off is ignored, as the layer's own value shows again.
  return propertyLinks.some((link) => link.enabled && propertyMatches(link.targetProperty, property))
}

/** What a layer without the setting starts from. */
function settingStartedBy(item: TimelineItem, property: string): ItemPatch | undefined {
  // Depth 0 is only a starting point; the value asked for is written right after. A layer that has
  // an extrusion keeps it untouched.
  if (/^extrusion|^holeBevel/.test(property)) return item.extrusion ? undefined : { extrusion: { depth: 0 } }
  // The settings below belong to text, so other layers have nothing to start.
  if (item.type !== 'text') return undefined
  if (property.startsWith('textShadow') && !item.textShadow) {
    return { textShadow: { offsetX: 0, offsetY: 0, blur: 0, color: '#000000' } }
  }
  // Starts at width 0 with a colour, so setting strokeWidth to 3 gives a complete stroke and not a
  // width alone.
  if (property === 'strokeWidth' && !item.stroke) return { stroke: { color: '#111827', width: 0 } }
  return property === 'counterValue' && !item.textCounter ? { textCounter: {} } : undefined
}

function isKeyed({ id }: TimelineItem, property: string): boolean {
  return findKeyframeLane(KeyframesStore.getState().getKeyframesForItem(id), property) !== null
}

/** A line for each value. */
function tellPropertyEdit({ itemIds, set, atFrame: frame }: PropertyEdit): Reason[] {
  // Names the layers as they are at planning, cleaned by outsideText because labels are free text.
  const layer = itemIds.map((id) => outsideText(findClip(id).label)).join(', ')
  const where = `on ${layersName(itemIds)}${frame === undefined ? '' : ` at frame ${frame}`}`
  return Object.entries(set).map(([key, value]) => {
    const property = { message: laneLabelOf(key), key: `keyframes.properties.${key}` }
    const values = { layer, property, value }
    const english = `Set ${key} ${value} ${where}`
    // A value at rest and a value at a frame are separate facts, and only the second carries the
    // frame.
    return frame === undefined
      ? fact('value', english, values)
      : fact('valueAtFrame', english, { ...values, frame })
  })
}
