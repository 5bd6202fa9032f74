/*
 * Gathers a read-only report on the requested clips. Facts that concern the whole document, namely
 * the animation issues and the 3D layer report, are worked out once and then shared out while each
 * clip is mapped to its own block. Shape and sound settings are picked from the item by field
 * name, and effects and transitions are reshaped so that their IDs have distinct names. Sections
 * with nothing to tell are mostly left out.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { diagnoseAnimationGraph } from '@/animation/drivers/dependencies'
import { easingName } from '@/animation/values/easing'
import { compositionIndex } from '@/document/compositions/compositions'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { layersInOrder } from '@/document/core/tracks'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { EffectEntry, TimelineItem, Transition } from '@/document/records'
import { shaderIdOfEffectType } from '@/document/values/custom-shader'
import { findClips, summarizeClip } from '../../core/edit-transaction'
import { openReviewTimeline } from '../../perception/open-view'
import type { ToolResult } from '../../records'
import { reportLayers3D } from '../scene/scene-3d-report'
import {
  animationDetails,
  keyframeLists,
  presetListing,
  textDetails,
  transformDetails,
} from './layer-details'
import { shaderState } from './shader-options'

/** The fields of a layer that say how it sounds, and those that say how a shape is drawn. */
const SOUND_FIELD = /^(?:audio(?!Src)|volume$|embeddedAudioMuted$|soundRole$)/
/**
 * The first group matches beginnings, so strokeWidth passes through stroke; the second needs the
 * whole name. The lookahead keeps fields that begin with cornerPin out, though others that begin
 * with corner pass.
 */
const SHAPE_FIELD =
  /^(?:fill|stroke|gradient|extra|shape|star|trimPath|taper|corner(?!Pin)|morph|path|mask)|^(?:points|innerRadius|direction|transitionSource|htmlPaint)$/

/** What the finishing tools can change of these clips, with the ids that they take. */
export async function inspectFinishing({ args }: ToolCall<'inspect_finishing'>): Promise<ToolResult> {
  // Without a frame the 3D report is made for where the playhead stands; the other sections do not
  // use this frame.
  const { itemIds, atFrame = PlaybackStore.getState().currentFrame } = args
  const clips = findClips(itemIds)
  const { items, itemById, tracks } = ItemsStore.getState()
  const { keyframes } = KeyframesStore.getState()
  const layers = layersInOrder(items, tracks)
  // Runs over all keyframes and layers, not just the requested clips, as a clip's animation may
  // depend on layers outside the request.
  const issues = diagnoseAnimationGraph(keyframes, (id) => itemById.has(id), layers, compositionIndex())
  const space = reportLayers3D(
    openReviewTimeline(),
    clips.map(({ id }) => id),
    atFrame,
  )
  // Later spreads win where two sections share a field name, so their order matters. A clip
  // without a 3D block spreads undefined, which adds nothing.
  const inspected = clips.map((clip) => {
    const own = KeyframesStore.getState().getKeyframesForItem(clip.id)
    const presets = presetListing(clip, own)
    return {
      ...summarizeClip(clip),
      ...transformDetails(clip),
      ...(clip.type === 'text' && textDetails(clip)),
      ...(clip.type === 'shape' && { shapeStyle: fieldsOf(clip, SHAPE_FIELD) }),
      audio: soundDetails(clip),
      effects: (clip.effects ?? []).map(describeEffect),
      keyframes: keyframeLists(own),
      animation: animationDetails(clip, own, issues),
      ...(presets.length > 0 && { presets }),
      transitions: transitionsOf(clip).map(describeTransition),
      ...space.blocks[clip.id],
      recipe: clip.recipe,
    }
  })
  // The scene summary is added only when at least one inspected clip has a 3D block.
  return {
    summary: `Finishing state of ${counted(clips.length, 'clip')}.`,
    data: { clips: inspected, ...(Object.keys(space.blocks).length > 0 && { scene3D: space.summary }) },
  }
}

export function soundDetails(item: TimelineItem): object | undefined {
  return fieldsOf(item, SOUND_FIELD)
}

function fieldsOf(item: TimelineItem, pattern: RegExp): object | undefined {
  // Drops undefined but keeps other falsy values, so a volume of 0 is still reported. If no field
  // is left the answer is undefined instead of an empty object.
  const fields = Object.entries(item).filter(([field, value]) => value !== undefined && pattern.test(field))
  return fields.length > 0 ? Object.fromEntries(fields) : undefined
}

/**
 * An effect without an enabled flag counts as enabled. Audio pulse settings are reduced to a yes,
 * and shader details appear just for effect types that yield a shader ID.
 */
function describeEffect({ id, enabled = true, effect, audioPulse }: EffectEntry): object {
  const shaderId = shaderIdOfEffectType(effect.gpuEffectType)
  return {
    effectId: id,
    effectType: effect.gpuEffectType,
    enabled,
    params: effect.params,
    ...(audioPulse && { audioReactive: true }),
    ...(shaderId && { shaderId, ...shaderState(shaderId) }),
  }
}

function transitionsOf({ id }: TimelineItem): Transition[] {
  const { transitions } = TransitionsStore.getState()
  // A clip can stand on either side, so a transition between two inspected clips shows up under
  // both.
  return transitions.filter(({ leftClipId, rightClipId }) => leftClipId === id || rightClipId === id)
}

/**
 * The track ID is taken out so that the rest spread does not carry it, and a stored easing is
 * turned into its name.
 */
function describeTransition({ id, easing, trackId: _, ...transition }: Transition): object {
  return { transitionId: id, ...transition, ...(easing && { easing: easingName(easing.type, easing) }) }
}
