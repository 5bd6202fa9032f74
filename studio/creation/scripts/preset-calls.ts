/*
 * Puts animation presets on the layers of a scene. applyPreset finds the preset and the layer,
 * then takes one of two ways: text presets change the text item itself and may add keys, while
 * motion presets become keys, behaviours, effects and modifiers. Both write to the shared run and
 * replace layer.item with a new object, so an item read earlier goes stale. Motion presets already
 * on a layer are read back from the run's keys, which makes the order of calls matter. The code
 * after refuseCall relies on that function not returning.
 */
import {
  findPreset,
  suggestPresetId,
  textMotionEffect,
  textMotionPresetDefinition,
} from '@/animation/presets/catalogue'
import { applicationsByKeys } from '@/animation/presets/preset-applications'
import {
  applySavedMotionPreset,
  applySavedTextPreset,
  applyTextPreset,
  type ExistingApplication,
  emphasisStart,
  meetApplications,
  planPresetApplication,
  presetApplyContext,
} from '@/animation/presets/preset-plans'
import type { AnimationPreset, PresetPlan, SavedPreset, SavedPresetPlan } from '@/animation/presets/records'
import { isSavedPreset } from '@/animation/presets/saved-presets'
import { setTextMotionSlot } from '@/animation/presets/text-units'
import { animatablePropertiesOf } from '@/animation/properties/animatable-properties'
import { createMotionModifier } from '@/animation/values/motion-layers'
import { entryWhere } from '@/base/list-entries'
import { lengthInFrames, secondsToFrames } from '@/base/seconds-to-frames'
import type { Placed, PresetApplyOptions, TextItem, TimelineItem } from '@/document/records'
import type { SceneLayer } from '@/executor/records'
import {
  type AnimationRun,
  addKey,
  drawnLayers,
  keyframesOf,
  refuseCall,
  restingValue,
  type SceneKey,
} from './animation-run'
import type { CallOf } from './call-schema'
import { layerOf } from './keyframe-calls'

type PresetCall = CallOf<'preset'>

/** They time the words of a text. */
const TEXT_OPTIONS = ['basedOn', 'order', 'seed', 'unitAt', 'caret'] as const
/**
 * Emphasis has no entry, so such a preset never finds its opposite in use.
 */
const OPPOSITE: Readonly<Record<string, string>> = { in: 'out', out: 'in' }

/** Puts a look into the text's own motion slot. */
export function planTextMotion(
  layer: SceneLayer,
  lookId: string,
  options: {
    offsetFrames: number
    durationFrames: number
    staggerFrames?: number
  },
): void {
  const { slot } = textMotionPresetDefinition(lookId)
  // The effect calls the offset atFrame; the other timings pass on under their own names.
  const { offsetFrames: atFrame, ...timing } = options
  const effect = textMotionEffect(lookId, { atFrame, ...timing })
  // Without a stagger the text moves as one piece, which replaces the unit and stagger of the
  // look. A stagger of 0 counts as given and keeps the look's unit. Spreading false adds nothing.
  const isWhole = options.staggerFrames === undefined && { unit: 'whole-clip' as const, staggerFrames: 0 }
  // The cast checks nothing: the caller must pass the layer of a text.
  const item = layer.item as Placed<TextItem>
  const { textMotion } = setTextMotionSlot(item, slot, { ...effect, ...isWhole })
  layer.item = { ...item, textMotion }
}

export function applyPreset(run: AnimationRun, call: PresetCall): void {
  const { preset } = findPreset(call.preset)
  if (!preset) {
    // The prefix of the unknown name decides in which library a similar one is searched.
    const library = call.preset.startsWith('text:') ? 'text' : 'motion'
    const near = suggestPresetId(call.preset, library)
    refuseCall(
      `No preset is called ${call.preset}${near ? `; did you mean ${near}?` : '; quobrix docs sdk lists them.'}`,
    )
  }
  const layer = layerOf(run, call)
  // Runs before either way writes anything, so a refused preset leaves the layer as it was.
  if (isSavedPreset(preset)) checkSavedPreset(preset, call)
  if (preset.library === 'text') applyToWords(run, call, preset, layer)
  else applyToLayer(run, call, preset, layer)
}

function checkSavedPreset({ id, library, entry }: SavedPreset, call: PresetCall): void {
  if (entry.capture === 'absolute') {
    refuseCall(
      `${id} was saved before presets had slots and keeps the frames it was saved on; apply_presets puts it on a layer, or save the look again.`,
    )
  }
  // TEXT_OPTIONS leaves stagger out, since checkLayer has a message of its own for it, so it is
  // added here.
  const option = [...TEXT_OPTIONS, 'stagger' as const].find((name) => call[name] !== undefined)
  if (!option) return
  refuseCall(
    library === 'text'
      ? `${id} is a saved preset applied as it was saved; it takes no ${option}.`
      : `${id} is a saved motion preset; it takes at, duration and intensity, and ${option} times text presets only.`,
  )
}

function optionsOf(run: AnimationRun, call: PresetCall, item: TimelineItem): PresetApplyOptions {
  const { at, duration, intensity, stagger, basedOn, order, seed, unitAt, caret } = call
  const { fps } = run.canvas
  // Calls count seconds from the start of the scene, presets count frames from the start of the
  // layer. At 30 fps, 3 s on a layer that starts at frame 60 gives 90 - 60 = 30.
  const frameOf = (seconds: number) => secondsToFrames(seconds, fps) - item.from
  const atFrame = at === undefined ? undefined : frameOf(at)
  // The end is exclusive: a layer of 90 frames takes 0 to 89.
  if (atFrame !== undefined && (atFrame < 0 || atFrame >= item.durationInFrames)) {
    refuseCall(`${call.preset} at ${at} s is outside “${item.label}”.`)
  }
  // Options that the call does not give are left out entirely instead of being set to undefined.
  // Intensity is held between 0 and 2, so 5 becomes 2. Stagger is not rounded: 0.05 s at 30 fps
  // stays 1.5 frames.
  return {
    ...(atFrame !== undefined && { atFrame }),
    ...(duration !== undefined && { durationFrames: lengthInFrames(duration, fps) }),
    ...(intensity !== undefined && { intensity: Math.min(2, Math.max(0, intensity)) }),
    ...(stagger !== undefined && { staggerFrames: stagger * fps }),
    ...(basedOn && { basedOn }),
    ...(order && { order }),
    ...(seed !== undefined && { seed }),
    ...(unitAt && { unitFrames: unitAt.map(frameOf) }),
    ...(caret && { caret }),
  }
}

function applyToWords(
  run: AnimationRun,
  call: PresetCall,
  preset: Extract<AnimationPreset, { library: 'text' }> | SavedPreset,
  layer: SceneLayer,
): void {
  const { item } = layer
  const { id, slot } = preset
  if (item.type !== 'text') refuseCall(`${id} moves the words of a text, and “${item.label}” has none.`)
  // A preset in the out slot is timed from the layer's end, so a start time would contradict it.
  if (slot === 'out' && call.at !== undefined) {
    refuseCall(`${id} ends with its layer and takes no at; end “${item.label}” there.`)
  }
  const context = { fps: run.canvas.fps, applicationId: `scene:${id}` }
  const {
    animators,
    keys = [],
    textChanges,
    caret,
    legacy,
  } = isSavedPreset(preset)
    ? applySavedTextPreset(preset, item, context)
    : applyTextPreset(preset, item, optionsOf(run, call, item), context)
  // One text cannot follow two lists of word changes, and the spread below would drop the first.
  if (textChanges && item.textChanges?.length) {
    refuseCall(`“${item.label}” changes its words over time; ${id} would change them too.`)
  }
  // A legacy result takes over its motion slot and replaces what was there. Animators are added
  // after the existing ones instead, so several text presets can work on one text.
  layer.item = {
    ...item,
    ...(legacy
      ? { textMotion: { ...item.textMotion, [legacy.slot]: legacy.effect } }
      : { textAnimators: [...(item.textAnimators ?? []), ...animators] }),
    ...(textChanges && { textChanges }),
    ...(caret && { textCaret: caret }),
  }
  for (const { property, keyframes } of keys) {
    for (const { id: _id, ...key } of keyframes) addKey(run, item, { property, ...key })
  }
}

/**
 * Plans twice. The draft shows whether the preset fits and which earlier presets are in its way;
 * after those have been squeezed, the second plan reads their moved keys from the run.
 */
function applyToLayer(
  run: AnimationRun,
  call: PresetCall,
  preset: Extract<AnimationPreset, { library: 'motion' }> | SavedPreset,
  layer: SceneLayer,
): void {
  const { id, slot } = preset
  checkLayer(call, preset, layer.item)
  const { item } = layer
  const options = optionsOf(run, call, item)
  const existing = applicationsOn(run, item.id)
  if (slot === 'emphasis' && options.atFrame === undefined) {
    // Changes options in place, so that the draft and the final plan both use the start found
    // here.
    Object.assign(options, emphasisStart(preset.properties ?? [], existing))
  }
  const planNow = (): PresetPlan | SavedPresetPlan => {
    const context = presetApplyContext(item, keyframesOf(run, item.id), {
      applicationId: `scene:${id}`,
      fps: run.canvas.fps,
      frame: run.canvas,
      oppositeSlotUsed: existing.some((application) => application.slot === OPPOSITE[slot]),
    })
    let count = 0
    // The count starts again with each plan, so the final plan gets the same ids as the draft
    // would have had. The part of the preset's id after the colon is used: an id ending in :rise
    // on the item title gives title-rise-1.
    const newId = () => [item.id, id.slice(id.indexOf(':') + 1), ++count].join('-')
    return isSavedPreset(preset)
      ? applySavedMotionPreset(preset, options, { ...context, newId })
      : planPresetApplication(preset, options, { ...context, newId })
  }
  const draft = planNow()
  if (!draft.fits)
    refuseCall(`${id} has no room left on “${item.label}” there; start it earlier or lengthen the layer.`)
  const { replace, squeeze } = meetApplications(draft, existing)
  // An overlap that would need another preset removed is refused, and the message names the first
  // one without its scene: prefix.
  if (replace[0]) {
    const other = replace[0].replace(/^scene:/, '')
    refuseCall(
      `“${item.label}” already has ${other} moving the same settings then; use one, or time them apart.`,
    )
  }
  // Has to come before the final plan, which would otherwise be made from the old frames.
  for (const { id: application, from, to } of squeeze) retime(run, item.id, existing, application, from, to)
  writePlan(run, layer, planNow(), options)
}

function checkLayer(
  call: PresetCall,
  {
    id,
    scalesBox,
    properties = [],
    appliesTo,
  }: Extract<AnimationPreset, { library: 'motion' }> | SavedPreset,
  item: TimelineItem,
): void {
  // Saved presets with these options were refused earlier, so this and the next test answer for
  // presets of the catalogue.
  if (call.stagger !== undefined) {
    refuseCall(`stagger spaces a text preset’s words; ${id} moves its layer whole.`)
  }
  const option = TEXT_OPTIONS.find((name) => call[name] !== undefined)
  if (option) refuseCall(`${option} times text presets only; ${id} moves its layer whole.`)
  const offered = new Set(animatablePropertiesOf(item))
  // A layer type that the preset does not list still passes if its width can be animated.
  if (appliesTo && !appliesTo.includes(item.type) && !offered.has('width')) {
    refuseCall(`${id} moves a layer’s box, and “${item.label}” has none.`)
  }
  if (item.type === 'text' && scalesBox) {
    refuseCall(
      `${id} scales the box “${item.label}”’s words sit in; give text a text preset such as text:pop.`,
    )
  }
  // Names all the missing properties at once instead of stopping at the first.
  const missing = properties.filter((property) => !offered.has(property))
  if (missing.length > 0)
    refuseCall(`${id} moves ${missing.join(', ')}, which “${item.label}” does not have.`)
}

/**
 * Rebuilds the earlier presets of a layer from its keys, each spanning from its first to its last
 * frame. A missing slot becomes an empty text.
 */
function applicationsOn(run: AnimationRun, itemId: string): ExistingApplication[] {
  return Array.from(
    applicationsByKeys(keyframesOf(run, itemId)),
    ([id, { slot = '', settings, frames }]) => ({
      id,
      slot,
      settings,
      from: Math.min(...frames),
      to: Math.max(...frames),
    }),
  )
}

/** Spreads the keys of a look over what is left of its time. */
function retime(
  run: AnimationRun,
  itemId: string,
  existing: readonly ExistingApplication[],
  id: string,
  from: number,
  to: number,
): void {
  const span = entryWhere(existing, (application) => application.id === id)
  // If a look ran from 0 to 30 and now has 0 to 20, the pace is 2/3 and its key at 15 moves to 10.
  // A look whose keys share one frame gets a pace of 0, which avoids dividing by zero and puts
  // them all on the new start.
  const pace = span.to === span.from ? 0 : (to - from) / (span.to - span.from)
  // Sources with a kind are of another form and do not count as belonging to a preset.
  const isOwn = (key: SceneKey) =>
    key.itemId === itemId && key.source && !('kind' in key.source) && key.source.applicationId === id
  // The spread copies the lists but not the keys, so setting a frame changes the key in the run
  // itself.
  for (const key of [...run.keyframes, ...run.vectorKeyframes, ...run.discreteKeyframes]) {
    if (isOwn(key)) key.frame = Math.round(from + (key.frame - span.from) * pace)
  }
}

function writePlan(
  run: AnimationRun,
  layer: SceneLayer,
  plan: PresetPlan | SavedPresetPlan,
  { intensity = 1 }: PresetApplyOptions,
): void {
  const { item } = layer
  for (const key of plan.keys) addKey(run, item, key)
  for (const { property, keyframes } of plan.vectorKeys) {
    for (const { id: _id, ...key } of keyframes)
      run.vectorKeyframes.push({ itemId: item.id, property, ...key })
  }
  // Not every form of plan has discrete keys, hence the test for the field.
  for (const { property, keyframes } of 'discreteKeys' in plan ? plan.discreteKeys : []) {
    for (const { id: _id, ...key } of keyframes)
      run.discreteKeyframes.push({ itemId: item.id, property, ...key })
  }
  run.behaviours.push(...plan.behaviours.map((behaviour) => ({ itemId: item.id, behaviour })))
  const { modifier, effects } = plan
  // Effects and modifiers go after the ones that the item has, so earlier presets keep theirs.
  layer.item = {
    ...item,
    ...(effects.length > 0 && { effects: [...(item.effects ?? []), ...effects] }),
    ...(modifier && {
      motionModifiers: [
        ...(item.motionModifiers ?? []),
        createMotionModifier(modifier, `${item.id}-${modifier}`, intensity),
      ],
    }),
  }
  // Comes after layer.item is replaced, because fadeContent compares against the new item to leave
  // out the container itself.
  fadeContent(run, layer, plan)
}

/** The opacity of a container is its own alone: what it holds fades along. */
function fadeContent(run: AnimationRun, layer: SceneLayer, { keys }: PresetPlan): void {
  // A resting opacity of 0 counts as 1, as the values are divided by it below.
  const shown = restingValue(run, layer.item, 'opacity') || 1
  for (const { item } of drawnLayers(run, layer.node)) {
    // The container got these keys in writePlan already; adding them again would double them.
    if (item === layer.item) continue
    const resting = restingValue(run, item, 'opacity')
    for (const key of keys) {
      if (key.property !== 'opacity') continue
      // Moves the frame from the container's start to the content's own. A key at 10 on a
      // container from 30 lands at 5 on content from 35; on content from 50 it would be -10 and is
      // skipped.
      const frame = key.frame + layer.item.from - item.from
      if (frame < 0 || frame >= item.durationInFrames) continue
      // Keeps the proportion of the fade: with a container resting at 0.5, a key of 0.25 is half
      // of it, so content resting at 0.8 gets 0.4.
      addKey(run, item, { ...key, frame, value: (Number(key.value) / shown) * resting })
    }
  }
}
