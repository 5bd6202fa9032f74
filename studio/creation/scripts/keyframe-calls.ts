/*
 * Turns calls that key a property directly, or attach a behaviour, into entries on the run.
 * `setKeyframes` places the requested keys on the layer's frames, sorts them and hands them to a
 * function for positions, scales, discrete values or the rest. The colour, font axis and count
 * calls each make one move from a start value to an end value over the window of the call.
 * Whatever cannot be done ends in `refuseCall`, which does not return, so code after a refusal can
 * count on the value it checked.
 */
import {
  discretePropertyDefinition,
  isDiscreteValue,
} from '@quobrix/agent-core/catalogue/discrete-properties'
import { suggestEasingName } from '@quobrix/agent-core/catalogue/easings'
import { behaviourSchema } from '@quobrix/agent-core/operations/behaviours'
import { nearest, tellSchemaIssues } from '@quobrix/agent-core/wording/issues'
import { checkBehaviour, createBehaviour } from '@/animation/drivers/behaviours'
import { spatialTangentsFor } from '@/animation/drivers/spatial-tangents'
import {
  animatableColorKeys,
  animatablePropertiesOf,
  colorPropertyReader,
} from '@/animation/properties/animatable-properties'
import { resolveEasingName } from '@/animation/values/easing'
import { clamp } from '@/base/clamp'
import type { LayerBehaviour, SpatialTangents, TimelineItem } from '@/document/records'
import { textDefaults } from '@/document/values/text-spans'
import { drivenPropertyRefusal } from '@/executor/edits/finishing/driven-properties'
import { tangentRequest } from '@/executor/edits/finishing/keyframe-checks'
import type { SceneKeyframe, SceneLayer } from '@/executor/records'
import { fontAxisValue, fontOptionsOf } from '@/text/fonts/catalogue'
import {
  type AnimationRun,
  addKey,
  addMove,
  callWindow,
  keyedValue,
  ownLayer,
  refuseCall,
  sceneTime,
  valueAt,
} from './animation-run'
import type { CallOf } from './call-schema'
import { hexOfColor } from './script-colors'

type KeyframesCall = CallOf<'keyframes'>
type RequestedKey = KeyframesCall['keys'][number]
type PlacedKey = RequestedKey & { frame: number }

/** Times this near to a whole frame mean it. */
const SAME_FRAME = 1e-6
/** What lays a text's words out anew. */
const REFLOWS = new Set([
  ...['fontSize', 'width', 'height', 'letterSpacing', 'lineHeight', 'textPadding', 'textIndent'],
  ...['paragraphSpacing', 'textStyleScale'],
])

function keyEasing({
  easing = 'linear',
}: Pick<RequestedKey, 'easing'>): Pick<SceneKeyframe, 'easing' | 'easingConfig'> {
  if (typeof easing !== 'string') {
    // Numbers left out fall back to 0, 0, 1, 1, which is a straight line.
    const [x1 = 0, y1 = 0, x2 = 1, y2 = 1] = easing.cubicBezier
    return { easing: 'cubic-bezier', easingConfig: { type: 'cubic-bezier', bezier: { x1, y1, x2, y2 } } }
  }
  const config = resolveEasingName(easing)
  // The full config is kept when the name differs from its type, as the type alone would lose the
  // details that the name stood for.
  if (config) return { easing: config.type, ...(config.type !== easing && { easingConfig: config }) }
  const near = suggestEasingName(easing)
  const hint = near ? `; did you mean “${near}”?` : ''
  return refuseCall(
    `Unknown easing “${easing}”${hint}. Use a registered id, GSAP name, steps(n), none or cubic-bezier(...).`,
  )
}

/**
 * The order matters: all keys are placed and sorted before `checkReflow` and `keyPosition` look at
 * their neighbours. Keys may be written in any order, and nothing is added to the run until they
 * have passed the checks shared by all properties.
 */
export function setKeyframes(run: AnimationRun, call: KeyframesCall): void {
  const { node, property, colorInterpolation } = call
  const layer = ownLayer(run, node)
  // A node can lack a layer of its own, and then there is nothing to put a key on.
  if (!layer) refuseCall(`anim.keyframes keys one layer; “${node}” has no layer of its own.`)
  const { item } = layer
  const isColor = colorPropertyReader(property) !== null
  if (colorInterpolation && !isColor) {
    refuseCall('anim.keyframes colorInterpolation is only valid for colour properties.')
  }
  // Position may have path handles on any key; for other properties this finds the first key that
  // has them, or −1.
  const bent = property === 'position' ? -1 : call.keys.findIndex(({ spatial }) => spatial !== undefined)
  if (bent >= 0) refuseKey(call, bent, 'path handles (spatial) shape position paths only.')
  const keys = call.keys
    .map((key, at) => placeKey(run, call, item, key, at))
    .sort((a, b) => a.frame - b.frame)
  checkReflow(call, item, keys)
  // Position and scale come first because they are names for more than one number, which the
  // general path refuses as vectors.
  if (property === 'position') keyPosition(run, call, item, keys)
  else if (property === 'scale') keyScale(run, call, item, keys)
  else if (discretePropertyDefinition(property)) keySwitch(run, call, item, keys)
  else keyValues(run, call, item, keys)
}

function keyValues(
  run: AnimationRun,
  call: KeyframesCall,
  item: TimelineItem,
  keys: readonly PlacedKey[],
): void {
  const { property, colorInterpolation } = call
  const color = colorPropertyReader(property)
  // Drops the behaviours of other layers, so the refusal weighs just those that act on this one.
  const behaviours = run.behaviours.flatMap(({ itemId, behaviour }) => (itemId === item.id ? behaviour : []))
  const reason = color ? null : drivenPropertyRefusal(item, property, behaviours)
  // Colours are judged by the layer types they apply to, all else by `drivenPropertyRefusal`,
  // where null means that the property can be keyed.
  if (reason !== null || (color && !color.appliesTo.includes(item.type))) refuseProperty(call, item, reason)
  for (const [at, key] of keys.entries()) {
    const { frame } = key
    const value = color ? colorValue(call, key, at) : numberValue(call, key, at)
    // Spreading `false` adds nothing, so the key names a colour space only for srgb.
    const space = colorInterpolation === 'srgb' && { colorInterpolation }
    addKey(run, item, { property, frame, value, ...keyEasing(key), ...space })
  }
}

/**
 * A key's `at` is in seconds of the scene and its `frame` counts from the layer's start; both come
 * out as a frame of the layer. At 30 fps, on a layer that starts at frame 15, an `at` of 1 gives
 * 30 − 15 = 15. A key with neither lands on frame 0.
 */
function placeKey(
  { canvas }: AnimationRun,
  call: KeyframesCall,
  { from, durationInFrames, label }: TimelineItem,
  key: RequestedKey,
  at: number,
): PlacedKey {
  const { fps } = canvas
  const last = durationInFrames - 1
  const refuse = (where: string, span: string) =>
    refuseCall(
      `anim.keyframes “${call.node}” ${call.property} key ${at + 1} at ${where} is outside “${label}” (${span}).`,
    )
  if (key.at === undefined) {
    const { frame = 0 } = key
    return frame <= last ? { ...key, frame } : refuse(`frame ${frame}`, `frames 0 to ${last}`)
  }
  const time = key.at * fps
  const whole = Math.round(time)
  // Rounds away float noise only; a time that truly lies between frames, such as 1.01 s at 30 fps,
  // stays at 30.3.
  const frame = (Math.abs(time - whole) <= SAME_FRAME ? whole : time) - from
  // The layer begins and ends on whole frames, so its own start and end may lie half a frame off.
  if (frame < -0.5 || frame > durationInFrames + 0.5) {
    return refuse(`${key.at} s`, `${sceneTime(from, fps)} to ${sceneTime(from + durationInFrames, fps)}`)
  }
  // The end of a layer is one past its last frame: on a layer of 60 frames a key at 60 moves to
  // 59.
  return { ...key, frame: clamp(frame, 0, last) }
}

/**
 * Needs the keys in order of time, as it compares each with the next. Sizes that stay equal pass,
 * and so does a jump: 40 then 60 is refused with a linear key but accepted when the first one
 * holds.
 */
function checkReflow(
  { node, property }: KeyframesCall,
  item: TimelineItem,
  keys: readonly PlacedKey[],
): void {
  if (item.type !== 'text' || !REFLOWS.has(property)) return
  const moves = keys.some((key, at) => {
    const next = keys[at + 1]
    return next && next.value !== key.value && key.easing !== 'hold'
  })
  if (!moves) return
  refuseCall(
    `anim.keyframes “${node}” animates ${property} on text, which re-lays its words every frame; key scale instead, which draws it larger without moving a line break.`,
  )
}

/**
 * Writes whole points to `run.vectorKeyframes` instead of separate x and y keys, so that the path
 * between them can bend.
 */
function keyPosition(
  run: AnimationRun,
  call: KeyframesCall,
  { id }: TimelineItem,
  keys: readonly PlacedKey[],
): void {
  // All points are read first, because the handles of a key depend on the points before and after
  // it. The first key has no previous point and the last no next.
  const points = keys.map(({ value }, at) => {
    if (!Array.isArray(value)) return refuseKey(call, at, 'give [x, y].')
    return { x: value[0]!, y: value[1]! }
  })
  for (const [at, key] of keys.entries()) {
    const places = { previous: points[at - 1], current: points[at]!, next: points[at + 1] }
    const spatial =
      key.spatial === undefined ? undefined : spatialTangentsFor(tangentRequest(key.spatial), places)
    // A result with a `field` is a refusal, not a pair of handles.
    if (spatial && 'field' in spatial) refuseKey(call, at, spatial.message)
    run.vectorKeyframes.push({
      itemId: id,
      property: 'position',
      frame: key.frame,
      value: points[at]!,
      ...keyEasing(key),
      ...(spatial && { spatial: spatial as SpatialTangents }),
    })
  }
}

/**
 * Equal factors become one `layerScale` key, which needs no size. If a single key differs across
 * and down, all keys of the call become width and height keys, so the move runs on the same
 * properties throughout.
 */
function keyScale(
  run: AnimationRun,
  call: KeyframesCall,
  item: TimelineItem,
  keys: readonly PlacedKey[],
): void {
  const factors = keys.map(({ value }, at) => {
    // A single number counts for both directions, so it can stand in one list with pairs.
    if (typeof value === 'number') return [value, value] as const
    return Array.isArray(value)
      ? ([value[0]!, value[1]!] as const)
      : refuseKey(call, at, 'give a number or [x, y].')
  })
  const isUniform = factors.every(([across, down]) => across === down)
  const { width = 0, height = 0 } = item.transform ?? {}
  // Unequal factors are multiplied by the layer's own size, which has to be above zero for that.
  if (!isUniform && !(width > 0 && height > 0)) {
    refuseCall(`anim.keyframes “${call.node}” scale needs a layer with width and height.`)
  }
  if (!isUniform && item.type === 'text') {
    refuseCall(
      `anim.keyframes “${call.node}” scales text by one factor; give a number, as [x, y] that differ would reflow its words.`,
    )
  }
  for (const [at, key] of keys.entries()) {
    const [across, down] = factors[at]!
    const timing = { frame: key.frame, ...keyEasing(key) }
    if (isUniform) addKey(run, item, { property: 'layerScale', value: across, ...timing })
    else {
      // A layer of 200 by 100 with [1.5, 2] gets a width of 300 and a height of 200.
      addKey(run, item, { property: 'width', value: width * across, ...timing })
      addKey(run, item, { property: 'height', value: height * down, ...timing })
    }
  }
}

/**
 * These values switch at their frame and have nothing in between, so the keys go to a list of
 * their own and carry no easing.
 */
function keySwitch(
  run: AnimationRun,
  call: KeyframesCall,
  item: TimelineItem,
  keys: readonly PlacedKey[],
): void {
  const { property } = call
  // Present without a check, since `setKeyframes` comes here only after finding a definition.
  const definition = discretePropertyDefinition(property)!
  if (!definition.appliesTo.includes(item.type)) refuseProperty(call, item)
  for (const [at, { frame, value }] of keys.entries()) {
    if (Array.isArray(value) || !isDiscreteValue(definition, value)) {
      refuseKey(call, at, `give ${definition.values?.join(', ') ?? 'true or false'}.`)
    }
    run.discreteKeyframes.push({ itemId: item.id, property, frame, value: value as string })
  }
}

function numberValue(call: KeyframesCall, { value }: RequestedKey, at: number): number {
  if (typeof value === 'number') return value
  return refuseKey(
    call,
    at,
    Array.isArray(value) ? 'vector values are only valid for scale.' : 'give a number.',
  )
}

/**
 * Whatever form the colour was written in, the key holds the hex that `hexOfColor` reads from it.
 */
function colorValue(call: KeyframesCall, { value }: RequestedKey, at: number): string {
  if (Array.isArray(value)) refuseKey(call, at, 'vector values are only valid for scale.')
  if (typeof value !== 'string') return refuseKey(call, at, 'give a colour.')
  return hexOfColor(value) ?? refuseKey(call, at, 'invalid colour.')
}

function refuseKey({ node, property }: KeyframesCall, at: number, what: string): never {
  // Keys are counted from 1 in messages, while `at` counts from 0.
  return refuseCall(`anim.keyframes “${node}” ${property} key ${at + 1}: ${what}`)
}

function refuseProperty(
  { node, property }: KeyframesCall,
  item: TimelineItem,
  reason: string | null = null,
): never {
  // `position` and `scale` are offered beside the layer's own properties, because `setKeyframes`
  // handles them by name.
  const near = nearest(property, ['position', 'scale', ...animatablePropertiesOf(item)])
  // A likely misspelling goes before the reason: the reason is told only when no similar name is
  // found.
  const hint = near ? `; did you mean ${near}?` : `.${reason ? ` ${reason}` : ''}`
  return refuseCall(`anim.keyframes “${node}” cannot key ${property} on ${item.type}${hint}`)
}

export function animateColor(run: AnimationRun, call: CallOf<'color'>): void {
  const { node, property, to } = call
  const layer = ownLayer(run, node)
  if (!layer) refuseCall(`anim.color keys one layer's colour; “${node}” has no layer of its own.`)
  const { item } = layer
  const current = colorPropertyReader(property)?.read(item)
  // Undefined covers both a property that is no colour and a colour that this layer lacks.
  if (current === undefined) {
    const colors = animatableColorKeys(item).join(', ') || 'none'
    refuseCall(`“${item.label}” has no ${property} to animate. Its colours: ${colors}.`)
  }
  const window = callWindow(run, call, item)
  // Without a `from` the move sets out from what earlier keys give at its start, or from the
  // layer's current colour, so that it joins on without a jump.
  const start = call.from ?? keyedValue(run, item, property, window.start, current)
  const from = hexOfColor(start)
  // The start may come from the layer itself and not from the call, so it can be something that
  // has no hex form.
  if (!from) refuseCall(`Give anim.color a from colour: “${start}” is not a hex colour.`)
  addMove(run, item, property, window, [from, to])
}

export function animateFontAxis(run: AnimationRun, call: CallOf<'fontAxis'>): void {
  const { item } = layerOf(run, call)
  const property = `fontAxis:${call.axis}`
  const family = item.fontFamily ?? textDefaults.fontFamily
  const { axes } = fontOptionsOf(family)
  // The axes come from the font family, so the same call can work on one text and be refused on
  // another.
  const axis = axes.find(({ tag }) => tag === call.axis)
  if (!axis) {
    const tags = axes.map(({ tag }) => tag).join(', ') || 'none'
    refuseCall(`“${item.label}” is set in ${family}, which has no ${call.axis} axis. Its axes: ${tags}.`)
  }
  const window = callWindow(run, call, item)
  // Falls back to the axis value that the text has now when there is neither a `from` nor an
  // earlier key.
  const from = call.from ?? keyedValue(run, item, property, window.start, fontAxisValue(item, axis))
  addMove(run, item, property, window, [from, call.to], easingOf(call))
}

export function countNumber(run: AnimationRun, call: CallOf<'count'>): void {
  const { item } = layerOf(run, call)
  if (!item.textCounter) refuseCall(`“${item.label}” counts no number: make it with counter().`)
  const window = callWindow(run, call, item)
  const from = call.from ?? valueAt(run, item, 'counterValue', window.start)
  // A count slows towards its end unless told otherwise, whereas `easingOf` alone would give it
  // ease-in-out.
  const easing = call.easing ? easingOf(call) : { easing: 'ease-out' as const }
  addMove(run, item, 'counterValue', window, [from, call.to], easing)
}

/**
 * Builds the behaviour in layers, where later fields win: the defaults of its type, then the
 * call's own fields, then those that need another form. It joins the run only after both the
 * schema and `checkBehaviour` accept it.
 */
export function addBehaviour(run: AnimationRun, call: CallOf<'behaviour'>): void {
  const { item } = layerOf(run, call)
  const { type, targetProperty, amplitude, sourceItemId, pathItemId } = call.behaviour
  // The running number keeps two behaviours of one type on a layer apart.
  const id = [item.id, type, run.behaviours.length + 1].join('-')
  const made = {
    ...createBehaviour(type as LayerBehaviour['type'], id, [targetProperty], []),
    // A recipe that is run again moves as it did.
    ...(type === 'wiggle' && { seed: 0 }),
    ...call.behaviour,
    ...(Array.isArray(amplitude) && { amplitude: { x: amplitude[0], y: amplitude[1] } }),
    ...(typeof sourceItemId === 'string' && { sourceItemId: run.layerIdOf(sourceItemId) }),
    ...(typeof pathItemId === 'string' && { pathItemId: run.layerIdOf(pathItemId) }),
  } as LayerBehaviour
  // On success there is no error, so the list of faults is empty and `checkBehaviour` decides.
  const { error } = behaviourSchema.safeParse(made)
  const [fault] = tellSchemaIssues(error?.issues ?? [], { schema: behaviourSchema, input: made })
  const refusal = fault ?? checkBehaviour(item, made, '')
  if (refusal) refuseCall(`anim.behaviour: ${refusal.message}`)
  run.behaviours.push({ itemId: item.id, behaviour: made })
}

/** The structure was checked: these calls name nodes that draw a layer. */
export function layerOf(run: AnimationRun, { recipe, node }: { recipe: string; node: string }): SceneLayer {
  return ownLayer(run, node) ?? refuseCall(`anim.${recipe} has no layer named “${node}”.`)
}

export function easingOf({
  easing,
}: {
  easing?: CallOf<'zoom'>['easing']
}): Pick<SceneKeyframe, 'easing' | 'easingConfig'> {
  if (easing === undefined) return { easing: 'ease-in-out' }
  // Objects without a `cubicBezier` reach the refusal below.
  if (typeof easing === 'string' || 'cubicBezier' in easing) return keyEasing({ easing })
  return refuseCall('Give the easing of a call as a name or {cubicBezier}.')
}
