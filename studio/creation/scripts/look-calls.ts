/*
 * Turns the named looks of a script, such as fades, slides, pops, zooms and accents, into plain
 * keys or text motions on the run. A look finds its layer, asks `callWindow` for its frames and
 * starts from the resting value or from what the layer shows at that moment, so looks can follow
 * one another. Slides and pops also call `fadeNode` for their opacity. Layers within a group have
 * their own start frames, so windows are worked out or shifted per layer.
 */
import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import type { Point, Rect } from '@/base/geometry'
import type { TimelineItem } from '@/document/records'
import type { SceneLayer } from '@/executor/records'
import {
  type AnimationRun,
  addKey,
  addMove,
  type CallWindow,
  callWindow,
  defaultSeconds,
  drawnLayers,
  ownLayer,
  refuseCall,
  restingValue,
  valueAt,
} from './animation-run'
import type { CallOf } from './call-schema'
import { easingOf, layerOf } from './keyframe-calls'
import type { PictureRect } from './plan-fields'
import { planTextMotion } from './preset-calls'
import { unitPointOf } from './shown-points'

type Side = 'left' | 'right' | 'top' | 'bottom'
type AccentKind = CallOf<'accent'>['accent']

/**
 * The y axis grows downwards, so top is the negative side.
 */
const DIRECTIONS: Record<Side, { axis: 'x' | 'y'; sign: number }> = {
  left: { axis: 'x', sign: -1 },
  right: { axis: 'x', sign: 1 },
  top: { axis: 'y', sign: -1 },
  bottom: { axis: 'y', sign: 1 },
}
/** Of the canvas height. */
const SLIDE_SHARE = 0.08
const SHORTEST_FADE_FRAMES = 6
/**
 * Factors of the resting size: a layer that rests at 1 goes from 0.6 over 1.06 back to 1.
 */
const POP_START = 0.6
const POP_OVERSHOOT = 1.06
/** The share of its time after which it is largest. */
const POP_PEAK = 0.7
const POP_FADE_SHARE = 0.4
const PARALLAX_SHARE = 0.03
/** px within which a layer counts as being in the middle of its group. */
const SAME_CENTRE = 0.5

/** What an accent adds to the size by default, how long it lasts, and where in that time it is largest. */
const ACCENTS: Record<AccentKind, { amount: number; seconds: number; peak: number; stays?: true }> = {
  pulse: { amount: 0.06, seconds: 0.6, peak: 0.4 },
  tick: { amount: 0.04, seconds: 0.25, peak: 0.3 },
  underline: { amount: 0.03, seconds: 0.5, peak: 0.5 },
  highlight: { amount: 0.05, seconds: 0.6, peak: 0.5 },
  push: { amount: 0.08, seconds: 1.5, peak: 1, stays: true },
  reveal: { amount: 0.04, seconds: 0.8, peak: 1, stays: true },
  parallax: { amount: 0, seconds: 2, peak: 1, stays: true },
}

/** A container fades with all that it holds, unless it is drawn as one picture: its opacity is its own alone. */
export function fadeNode(
  run: AnimationRun,
  call: Pick<CallOf<'fadeIn'>, 'recipe' | 'node' | 'at' | 'duration'>,
): void {
  // An entrance fades up to the resting opacity; an exit starts from whatever is shown when it
  // begins, which an earlier key may have changed.
  const isEntrance = call.recipe === 'fadeIn'
  const { item: own } = layerOf(run, call)
  const { start, end } = callWindow(run, call, own, { fromEnd: !isEntrance })
  for (const { item } of fadingLayers(run, call.node)) {
    // Carries the window from the container's frames to those of the layer. With the container at
    // frame 30 and a layer at 20, frames 10–40 become 20–50.
    const later = own.from - item.from
    const window = { start: start + later, end: Math.min(end + later, item.durationInFrames - 1) }
    // What the container shows at another time stays as it is.
    if (window.start < 0 || window.start >= window.end) continue
    const values = isEntrance
      ? ([0, restingValue(run, item, 'opacity')] as const)
      : ([valueAt(run, item, 'opacity', window.start), 0] as const)
    addMove(run, item, 'opacity', window, values)
  }
}

/**
 * Leaves out what lies within a container drawn as one picture. That container fades as a whole,
 * and fading its contents too would apply the fade twice.
 */
function fadingLayers(run: AnimationRun, node: string): SceneLayer[] {
  const layers = drawnLayers(run, node)
  const isWhole = ({ item }: SceneLayer) => item.type === 'controller' && item.groupStyle?.compositeAsOne
  const within = new Set(
    layers
      .filter(isWhole)
      .flatMap((whole) => drawnLayers(run, whole.node).filter((layer) => layer !== whole)),
  )
  return layers.filter((layer) => !within.has(layer))
}

export function slideNode(run: AnimationRun, call: CallOf<'slideIn'> | CallOf<'slideOut'>): void {
  const isEntrance = call.recipe === 'slideIn'
  const { axis, sign } = DIRECTIONS[isEntrance ? call.from : call.to]
  // On a canvas 1080 high the default is 86 px, whichever way the slide goes.
  const offset = sign * (call.distance ?? Math.round(run.canvas.height * SLIDE_SHARE))
  const { item } = layerOf(run, call)
  const window = callWindow(run, call, item, { fromEnd: !isEntrance })
  // An entrance ends where the layer rests, and an exit leaves from where earlier keys have
  // brought it.
  const place = isEntrance ? restingValue(run, item, axis) : valueAt(run, item, axis, window.start)
  const values = isEntrance ? ([place + offset, place] as const) : ([place, place + offset] as const)
  addMove(run, item, axis, window, values, { easing: isEntrance ? 'ease-out' : 'ease-in' })

  const length = call.duration ?? defaultSeconds(call.recipe)
  // The fade takes half of the slide, but at least 6 frames and at most the whole slide. At 30 fps
  // a slide of 0.6 s fades for 0.3 s, and one of 0.3 s for 0.2 s.
  const duration = Math.min(length, Math.max(length / 2, SHORTEST_FADE_FRAMES / run.canvas.fps))
  const { node, at } = call
  // An exit's fade starts late so that it ends with the slide: at 2 with 0.6 s of slide and 0.3 s
  // of fade, it starts at 2.3.
  const ending = at === undefined ? undefined : at + length - duration
  if (isEntrance) fadeNode(run, { recipe: 'fadeIn', node, at, duration })
  else fadeNode(run, { recipe: 'fadeOut', node, at: ending, duration })
}

export function popNode(run: AnimationRun, call: CallOf<'pop'>): void {
  const { node, at, duration = defaultSeconds('pop') } = call
  const grow = ({ item }: SceneLayer) => {
    const { start, end } = callWindow(run, call, item)
    // A resting size of 0 would turn all three keys into 0, so 1 takes its place.
    const resting = restingValue(run, item, 'layerScale') || 1
    const peak = Math.round(start + (end - start) * POP_PEAK)
    const key = (frame: number, factor: number, easing: EasingId) =>
      addKey(run, item, { property: 'layerScale', frame, value: resting * factor, easing })
    key(start, POP_START, 'ease-out')
    // In a window of a frame or two the peak can round onto an end, where it would clash with that
    // end's key.
    if (peak > start && peak < end) key(peak, POP_OVERSHOOT, 'ease-in-out')
    key(end, 1, 'linear')
  }
  const layer = layerOf(run, call)
  const { item } = layer
  // Plain text pops by a text motion, while a counter grows as a layer like the rest.
  if (item.type === 'text' && !item.textCounter) {
    const { start, end } = callWindow(run, call, item)
    planTextMotion(layer, 'pop', { offsetFrames: start, durationFrames: Math.max(1, end - start) })
  } else {
    grow(layer)
    // In this setting texts inside the node get the same growth keys of their own, as the parent's
    // scale is not left to do it.
    const reflows = (run.canvas.textParentScale ?? 'scale') !== 'scale'
    const texts = drawnLayers(run, node).filter((entry) => entry !== layer && entry.item.type === 'text')
    if (reflows) texts.forEach(grow)
  }
  // Done by 40% of the pop, before the size peaks at 70%: 0.5 s of pop has 0.2 s of fade.
  fadeNode(run, { recipe: 'fadeIn', node, at, duration: duration * POP_FADE_SHARE })
}

export function drawOn(run: AnimationRun, call: CallOf<'drawOn'>): void {
  const { item } = layerOf(run, call)
  // Trimming a path shows only on a stroke.
  if (!item.strokeEnabled) {
    refuseCall(`drawOn draws an outline, and “${item.label}” has none: give it a stroke.`)
  }
  addMove(run, item, 'trimPathEnd', callWindow(run, call, item), [0, 100])
}

export function typeNode(run: AnimationRun, call: CallOf<'typewriter'>): void {
  const layer = layerOf(run, call)
  const { start, end } = callWindow(run, call, layer.item)
  // Spreading the text counts a character outside the basic plane, such as many emoji, once and
  // not twice. An empty text counts as one letter, which avoids dividing by zero.
  const letters = Math.max(1, [...(layer.item.text ?? '')].length)
  // Ten letters over 30 frames appear 3 frames apart.
  const staggerFrames = Math.max(1, (end - start) / letters)
  planTextMotion(layer, 'typewriter', { offsetFrames: start, durationFrames: 1, staggerFrames })
}

/** To a size, onto a part of the picture or the middle of the layer; without a part it goes back to its place. */
export function zoomIn(run: AnimationRun, call: CallOf<'zoom'>): void {
  const { item } = layerOf(run, call)
  const window = callWindow(run, call, item)
  const easing = easingOf(call)
  // Measured from the resting size and not from an earlier zoom: a layer that rests at 1.2 with a
  // scale of 2 goes to 2.4, however large it is now.
  const size = (restingValue(run, item, 'layerScale') || 1) * call.scale
  addMove(run, item, 'layerScale', window, [valueAt(run, item, 'layerScale', window.start), size], easing)
  const place = call.rect && placeOfPart(run, item, call.rect, size)
  for (const axis of ['x', 'y'] as const) {
    // Without a part, an axis gets keys only if an earlier zoom moved it and it has to go back.
    // Otherwise moves made by other calls stay untouched.
    const wasZoomed = run.keyframes.some(
      (key) => key.itemId === item.id && key.property === axis && run.origins.get(key)?.call === 'anim.zoom',
    )
    if (!place && !wasZoomed) continue
    const to = place?.[axis] ?? restingValue(run, item, axis)
    addMove(run, item, axis, window, [valueAt(run, item, axis, window.start), to], easing)
  }
}

/** The part in the middle of the canvas, as far as the picture still covers it; a smaller one stays inside. */
function placeOfPart({ canvas }: AnimationRun, item: TimelineItem, part: PictureRect, size: number): Point {
  // A missing anchor is the middle of the layer, which makes the anchor correction below zero.
  const { width = 1, height = 1, anchorX = width / 2, anchorY = height / 2 } = item.transform ?? {}
  const { left = 0, right = 0, top = 0, bottom = 0 } = item.crop ?? {}
  const middle = unitPointOf(item, part)
  const along = (wanted: number, shown: number, frame: number) => {
    // How far the picture may shift before an edge enters the canvas. At 1920 wide and size 2 it
    // shows 3840, so the room is 960; a `middle.x` of 0.4 asks for −1536 and gets −960. For a
    // smaller picture it is the distance to the canvas edge.
    const room = Math.abs(shown - frame) / 2
    return Math.min(room, Math.max(-room, wanted))
  }
  // The crop reduces what is shown, so it also reduces the room. The second term undoes the shift
  // that comes from scaling about an anchor off the middle: with `anchorX` at 0, a width of 1920
  // and size 2, that is 960 px.
  return {
    x:
      along(-middle.x * width * size, width * size * (1 - left - right), canvas.width) -
      (size - 1) * (width / 2 - anchorX),
    y:
      along(-middle.y * height * size, height * size * (1 - top - bottom), canvas.height) -
      (size - 1) * (height / 2 - anchorY),
  }
}

/** A short move while the layer rests. */
export function accent(run: AnimationRun, call: CallOf<'accent'>): void {
  if (call.accent === 'parallax') {
    shiftAside(run, call)
    return
  }
  const own = ownLayer(run, call.node)
  const layers = drawnLayers(run, call.node)
  // A container is left out when it holds other layers, since they swell themselves; a node with a
  // single layer keeps it.
  const leaves = layers.filter((layer) => layer !== own || layers.length === 1)
  // A lone layer grows about its own anchor and needs no common centre.
  const box = leaves.length > 1 ? run.boxes.get(call.node) : undefined
  for (const layer of leaves) swell(run, call, layer, box)
}

function swell(run: AnimationRun, call: CallOf<'accent'>, { item }: SceneLayer, box: Rect | undefined): void {
  const { amount, seconds } = ACCENTS[call.accent]
  const factor = 1 + (call.amount ?? amount)
  const window = callWindow(run, call, item, { seconds })
  const scale = valueAt(run, item, 'layerScale', window.start) || 1
  keySwell(run, item, 'layerScale', call.accent, window, [scale, scale * factor])
  if (!box) return
  // The x and y keys below would compete with a position path, which `checkPathKeys` does not
  // allow either.
  if (run.vectorKeyframes.some(({ itemId, property }) => itemId === item.id && property === 'position')) {
    refuseCall(
      `anim.accent ${call.accent} moves “${item.label}” out from the centre of “${call.node}”, and its position is keyed as a path; ${call.accent} a group around it instead.`,
    )
  }
  // The box is measured from the canvas corner, but x and y from the canvas middle, hence the
  // subtraction.
  const centre = {
    x: box.x + box.width / 2 - run.canvas.width / 2,
    y: box.y + box.height / 2 - run.canvas.height / 2,
  }
  for (const axis of ['x', 'y'] as const) {
    const value = valueAt(run, item, axis, window.start)
    if (Math.abs(value - centre[axis]) <= SAME_CENTRE) continue
    // Layers move away from the centre as they grow, so the group swells as one. With the centre
    // at 100, a value of 300 and a factor of 1.1 it goes to 320.
    const moved = centre[axis] + (value - centre[axis]) * factor
    keySwell(run, item, axis, call.accent, window, [value, moved])
  }
}

/**
 * An accent that stays has two keys and ends at its largest. The others go there and back with
 * three: a pulse over frames 0–18 is largest at 18 × 0.4, rounded to frame 7.
 */
function keySwell(
  run: AnimationRun,
  item: SceneLayer['item'],
  property: string,
  kind: AccentKind,
  { start, end }: CallWindow,
  [from, to]: readonly [number, number],
): void {
  const { peak, stays } = ACCENTS[kind]
  const top = Math.round(start + (end - start) * peak)
  addKey(run, item, { property, frame: start, value: from, easing: 'ease-in-out' })
  if (stays) addKey(run, item, { property, frame: end, value: to })
  else {
    // Without a whole frame between the ends the peak is dropped, leaving two equal keys and no
    // visible move.
    if (top > start && top < end)
      addKey(run, item, { property, frame: top, value: to, easing: 'ease-in-out' })
    addKey(run, item, { property, frame: end, value: from })
  }
}

function shiftAside(run: AnimationRun, call: CallOf<'accent'>): void {
  const { to = 'left', distance = Math.round(run.canvas.width * PARALLAX_SHARE) } = call
  // The field also admits numbers, which name no side to go to.
  if (typeof to === 'number') refuseCall('anim.accent parallax goes to left, right, top or bottom.')
  const { axis, sign } = DIRECTIONS[to]
  const { item } = layerOf(run, call)
  if (run.vectorKeyframes.some(({ itemId, property }) => itemId === item.id && property === 'position')) {
    refuseCall(
      `anim.accent parallax moves “${item.label}” along ${axis}, and its position is keyed as a path; shift a group around it instead.`,
    )
  }
  const window = callWindow(run, call, item, { seconds: ACCENTS.parallax.seconds })
  const value = valueAt(run, item, axis, window.start)
  // The layer stays where the shift ends. On a canvas 1920 wide the default is 58 px, from
  // wherever the layer is when the move starts.
  addMove(run, item, axis, window, [value, value + sign * distance])
}
