/*
 * Turns stored layer records into plain objects that report a layer's text, placement, motion,
 * keys and applied presets. The exported functions work independently: each reads the records it
 * is given, picks or renames fields, and leaves the records unchanged. Long lists are cut to the
 * caps below. Optional facts are spread in by condition, so a missing field means the layer has
 * nothing to report there. Key lists pass each key through one shared formatter, which lets
 * scalar, vector and discrete keys come out in a common shape.
 */
import { isColorProperty } from '@quobrix/agent-core/catalogue/property-keys'
import type { AnimationDiagnosis } from '@/animation/drivers/dependencies'
import { presetApplicationsOf } from '@/animation/presets/apply-presets'
import { easingName } from '@/animation/values/easing'
import type {
  DiscreteKeyframe,
  ItemKeyframes,
  Keyframe,
  TextItem,
  TimelineItem,
  VectorKeyframe,
} from '@/document/records'
import { textStateOf } from '@/document/values/text-changes'

/**
 * Each cap keeps the first entries in their existing order and drops the rest. The cut applies to
 * the report alone, never to the stored record.
 */
const MAX_SPANS = 100
const MAX_LANES = 40
const MAX_KEYS = 100
const MAX_PRESETS = 40

const ISSUE_MESSAGES: Record<AnimationDiagnosis['code'], string> = {
  dependency_cycle: 'It depends on itself, so it does not move.',
  missing_reference: 'It reads a layer that is gone.',
}

export function textDetails(item: TextItem): object {
  // The rest pattern decides what counts as style: whatever the text state holds besides these
  // three names lands in textStyle. The text and spanLayout are taken out just to keep them from
  // it, so a field newly added to the text state is reported as style unless it is excluded here
  // too.
  const { text, textSpans = [], spanLayout, ...style } = textStateOf(item)
  return {
    textStyle: { ...style, counter: item.textCounter, caret: item.textCaret },
    textSpans: textSpans.slice(0, MAX_SPANS),
    ...(textSpans.length > MAX_SPANS && { textSpansTruncated: true }),
    textMotion: item.textMotion,
    textAnimators: item.textAnimators,
    ...(item.textPerspective !== undefined && { textPerspective: item.textPerspective }),
  }
}

/**
 * Fields shared by all layer types are copied even when undefined, while those that suit certain
 * types are added by condition. A video or composition with a missing or zero source side reports
 * sourceSize null, so an unknown size is stated outright instead of being left out. A controller
 * without a group style reports an empty object.
 */
export function transformDetails(item: TimelineItem): object {
  const { type, transform, crop, sourceWidth, sourceHeight, timeRemapExtrapolation } = item
  const { layerStyles, groupStyle, groupStates, masks, trackMatte, constraints, puppet, blendMode } = item
  return {
    transform,
    crop,
    blendMode,
    masks,
    trackMatte,
    constraints,
    layerStyles,
    ...(puppet && { puppetPins: puppet.pins }),
    ...((type === 'video' || type === 'composition') && {
      sourceSize: sourceWidth && sourceHeight ? { width: sourceWidth, height: sourceHeight } : null,
      timeRemapExtrapolation,
    }),
    ...(type === 'controller' && { groupStyle: groupStyle ?? {}, groupStates }),
  }
}

/** What moves the layer besides keys, with what keeps it from working. */
export function animationDetails(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  issues: readonly AnimationDiagnosis[],
): object {
  // A layer without a keyframes record falls back to empty lists, so its flags come out false and
  // its lists empty. The defaults also cover a record that lacks some of these lists.
  const { vectorProperties = [], expressions = [], propertyLinks = [], behaviours = [] } = keyframes ?? {}
  // Motion layers and modifiers are two separate lists, but either one is enough to make the layer
  // count as procedurally moved.
  const { motionLayers = [], motionModifiers = [], transformParent, rig } = item
  return {
    hasVectorAnimation: vectorProperties.length > 0,
    hasExpressions: expressions.length > 0,
    hasProceduralMotion: motionLayers.length + motionModifiers.length > 0,
    hasParenting: Boolean(transformParent?.parentItemId),
    ...(transformParent?.parentItemId && { parentItemId: transformParent.parentItemId }),
    ...(rig && { rig: { ik: rig.ik, follow: rig.parents?.map(({ id, weight }) => ({ id, weight })) } }),
    expressions: expressions.map(({ targetProperty, source, enabled }) => ({
      property: targetProperty,
      source,
      enabled,
    })),
    links: propertyLinks.map(
      ({ targetProperty, sourceItemId, sourceProperty, enabled, timeOffsetFrames }) => ({
        property: targetProperty,
        sourceItemId,
        sourceProperty,
        enabled,
        delayFrames: timeOffsetFrames,
      }),
    ),
    behaviours,
    evaluationIssues: issues
      .filter(({ itemId }) => itemId === item.id)
      .map(({ property, kind, code, cycle }) => ({
        property,
        kind,
        code,
        message: ISSUE_MESSAGES[code],
        ...(cycle && { cycle }),
      })),
  }
}

/** Frames count from the layer's start. */
export function keyframeLists(keyframes: ItemKeyframes | undefined): object[] {
  // Lanes come out as scalar, then discrete, then vector ones. Empty lanes are removed before the
  // cap, so they take no places: of 50 lanes with 5 empty, 45 remain and the first 40 are listed.
  const { properties = [], discreteProperties = [], vectorProperties = [] } = keyframes ?? {}
  return [...properties, ...discreteProperties, ...vectorProperties]
    .filter((lane) => lane.keyframes.length > 0)
    .slice(0, MAX_LANES)
    .map((lane) => {
      // The total is counted before the cut, so a reader can tell how much is absent: a lane of
      // 130 keys gives 100 points, total 130 and truncated true.
      const { property, keyframes: keys } = lane
      const isColor = isColorProperty(property)
      // Some lane kinds have no colorInterpolation field, hence the test before reading it. A
      // colour lane that stores none is reported as oklch; for other lanes the value is left out
      // altogether.
      const interpolation = 'colorInterpolation' in lane ? lane.colorInterpolation : undefined
      return {
        property,
        ...(isColor && { colorInterpolation: interpolation ?? 'oklch' }),
        points: keys.slice(0, MAX_KEYS).map((key) => keyPoint(key, isColor)),
        total: keys.length,
        ...(keys.length > MAX_KEYS && { truncated: true }),
      }
    })
}

export function presetListing(item: TimelineItem, keyframes: ItemKeyframes | undefined): object[] {
  return presetApplicationsOf(item, keyframes)
    .slice(0, MAX_PRESETS)
    .map((application) => {
      // Empty lists and zero counts are omitted below to keep entries short. Animators are given
      // by id, whereas behaviours and effects are reduced to how many there are.
      const { id, presetId, presetName, library, slot, options, animatorIds } = application
      const { keyCount, changeCount, caret, behaviourIds, effectIds, saved } = application
      return {
        applicationId: id,
        presetId,
        name: presetName,
        library,
        slot,
        ...(Object.keys(options).length > 0 && { options }),
        ...(animatorIds.length > 0 && { animatorIds }),
        ...(keyCount > 0 && { keys: keyCount }),
        ...(changeCount > 0 && { textChanges: changeCount }),
        ...(caret && { caret }),
        ...(behaviourIds.length > 0 && { behaviours: behaviourIds.length }),
        ...(effectIds.length > 0 && { effects: effectIds.length }),
        ...(saved && { saved }),
      }
    })
}

/**
 * The value is named color on colour lanes and value elsewhere, so a reader can tell them apart
 * without looking up the property.
 */
function keyPoint(key: Keyframe | VectorKeyframe | DiscreteKeyframe, isColor: boolean): object {
  const { id, frame, value } = key
  const point = { id, frame, ...(isColor ? { color: value } : { value }) }
  // Keys without an easing field are reported as hold. Returning here also narrows the type, which
  // lets the code below read the easing fields.
  if (!('easing' in key)) return { ...point, easing: 'hold' }
  const { easing, easingConfig, temporalEase } = key
  return {
    ...point,
    easing: easingName(easing, easingConfig),
    ...(temporalEase && { velocity: temporalEase }),
    ...('spatial' in key && { spatial: key.spatial }),
    ...('roving' in key && { roving: key.roving }),
  }
}
