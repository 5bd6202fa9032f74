/*
 * Builds the catalogue of motion looks from short tables of relative offsets, stops and
 * behaviours. The tables are filled when the module loads, while keys and behaviours are computed
 * later, when a caller hands in a scene with the layer's pose, the frame size, the duration and
 * the rate. Keyed looks pass their amounts through valuesOf, which makes absolute property values,
 * so one table entry suits layers of different sizes. The two constants must stand above the
 * tables, because the builders read them during loading.
 */
import { type EasingId, titleFromId } from '@quobrix/agent-core/catalogue/easings'
import { VISUAL_AND_CONTROLLER } from '@quobrix/agent-core/catalogue/properties'
import { lengthInFrames, secondsToFrames } from '@/base/seconds-to-frames'
import type { ItemType, LayerBehaviour } from '@/document/records'
import type { MotionModifierType } from '../values/motion-layers'
import type {
  GeneratedEffectKey,
  GeneratedKey,
  MotionLook,
  MotionScene,
  NewBehaviour,
  PresetEffect,
  PresetLabel,
  PresetThumbnail,
} from './records'

/** A value of the layer over time: seconds, then what it is worth then. */
type Stop = readonly [seconds: number, value: number, easing?: EasingId]
type Thumbnail = PresetThumbnail

/**
 * The radius at the blurred end. The effect's range ends at 50, so a strength of 1.25 reaches the
 * limit and more changes nothing.
 */
const BLURRED = 40
const BOXED: readonly ItemType[] = VISUAL_AND_CONTROLLER.filter((kind) => kind !== 'adjustment')

/**
 * The offset is the pose that the layer comes from; its own pose is where it ends. With x at -1 it
 * starts one whole frame width to the left.
 */
const entrances: readonly MotionLook[] = [
  entrance('fade-in', 0.5, { opacity: 0 }, 'ease-out-sine', ['soft', 'basic'], ['fade']),
  entrance('slide-in-left', 0.6, { x: -1, opacity: 0 }, 'ease-out-quart', ['move'], ['slide-in']),
  entrance('slide-in-right', 0.6, { x: 1, opacity: 0 }, 'ease-out-quart', ['move']),
  entrance('slide-in-up', 0.6, { y: 1, opacity: 0 }, 'ease-out-quart', ['move']),
  entrance('slide-in-down', 0.6, { y: -1, opacity: 0 }, 'ease-out-quart', ['move']),
  entrance('rise-in', 0.6, { y: 0.08, opacity: 0 }, 'ease-out-cubic', ['soft', 'calm'], ['rise']),
  entrance('pop-in', 0.45, { scale: 0.5, opacity: 0 }, 'ease-out-back', ['playful', 'scale'], ['pop']),
  entrance('zoom-in', 0.6, { scale: 0.8, opacity: 0 }, 'ease-out-cubic', ['scale'], ['grow']),
  entrance('settle-in', 0.7, { scale: 1.25, opacity: 0 }, 'ease-out-quart', ['scale', 'film'], ['land']),
  entrance('spin-in', 0.7, { rotation: -180, scale: 0.4, opacity: 0 }, 'ease-out-cubic', ['turn', 'playful']),
  entrance('swing-in', 0.9, { rotation: -35, opacity: 0 }, 'ease-out-elastic', ['turn', 'playful']),
  entrance('drop-in', 0.9, { y: -0.6, opacity: 0 }, 'ease-out-bounce', ['playful', 'fall'], ['bounce-in']),
]

const exits: readonly MotionLook[] = [
  exit('fade-out', 0.5, { opacity: 0 }, 'ease-in-sine', ['soft', 'basic']),
  exit('slide-out-left', 0.5, { x: -1, opacity: 0 }, 'ease-in-cubic', ['move'], ['slide-out']),
  exit('slide-out-right', 0.5, { x: 1, opacity: 0 }, 'ease-in-cubic', ['move']),
  exit('slide-out-up', 0.5, { y: -1, opacity: 0 }, 'ease-in-cubic', ['move']),
  exit('slide-out-down', 0.5, { y: 1, opacity: 0 }, 'ease-in-cubic', ['move']),
  exit('sink-out', 0.5, { y: 0.08, opacity: 0 }, 'ease-in-cubic', ['soft', 'calm'], ['sink']),
  exit('pop-out', 0.35, { scale: 0.5, opacity: 0 }, 'ease-in-back', ['playful', 'scale']),
  exit('zoom-out', 0.5, { scale: 1.3, opacity: 0 }, 'ease-in-cubic', ['scale', 'film']),
  exit('spin-out', 0.6, { rotation: 180, scale: 0.4, opacity: 0 }, 'ease-in-cubic', ['turn', 'playful']),
]

/**
 * The opacity and scale here belong to the thumbnail alone. The looks key only the blur radius,
 * hence the empty properties.
 */
const blurs: readonly MotionLook[] = [
  keyed('blur-in', 'in', { motion: 'enter', from: { opacity: 0.2, scale: 1.1 } }, ['focus', 'soft'], {
    properties: [],
    effect: blurEffectKeys({ seconds: 0.7 }, BLURRED, 0, 'entrance'),
  }),
  keyed('blur-out', 'out', { motion: 'exit', to: { opacity: 0.2, scale: 1.1 } }, ['focus', 'soft'], {
    properties: [],
    effect: blurEffectKeys({ seconds: 0.7 }, 0, BLURRED, 'exit'),
  }),
]

/**
 * Amounts are relative to the layer's own pose, and the first and last stops of each look are at
 * rest: 0 for places and turns, 1 for scale and opacity. The layer is thus left as it was found.
 */
const moments: readonly MotionLook[] = [
  scaledMoment('pulse', { motion: 'pulse' }, [0, 1], [0.18, 1.12], [0.5, 1]),
  scaledMoment('heartbeat', { motion: 'pulse' }, [0, 1], [0.12, 1.1], [0.24, 1], [0.36, 1.14], [0.7, 1]),
  moment('shake', 'x', { motion: 'shake' }, ['impact', 'alarm'], swings(0.018, 0.06, 7)),
  moment(
    'bounce',
    'y',
    { motion: 'drift' },
    ['playful'],
    [
      [0, 0, 'ease-out-quad'],
      [0.2, -0.07, 'ease-in-quad'],
      [0.4, 0, 'ease-out-quad'],
      [0.54, -0.025, 'ease-in-quad'],
      [0.68, 0],
    ],
  ),
  moment('wobble', 'rotation', { motion: 'wobble' }, ['playful', 'turn'], swings(7, 0.11, 7)),
  {
    ...moment(
      'flash',
      'opacity',
      { motion: 'flash' },
      ['light', 'alarm'],
      [
        [0, 1, 'ease-out-quad'],
        [0.08, 0.15, 'ease-in-out-quad'],
        [0.3, 1],
      ],
    ),
    flicker: true,
  },
]

/** Moves over the whole clip, like those of a camera. */
const stretches: readonly MotionLook[] = [
  stretch('push-in', { scale: [1, 1.15] }, ['film', 'camera'], ['zoom', 'ken-burns']),
  stretch('pull-out', { scale: [1.15, 1] }, ['film', 'camera']),
  stretch('pan-left', { x: [0.04, -0.04], scale: [1.1, 1.1] }, ['film', 'camera'], ['pan']),
  stretch('pan-right', { x: [-0.04, 0.04], scale: [1.1, 1.1] }, ['film', 'camera']),
  stretch('pan-up', { y: [0.04, -0.04], scale: [1.1, 1.1] }, ['film', 'camera'], ['tilt']),
  stretch('pan-down', { y: [-0.04, 0.04], scale: [1.1, 1.1] }, ['film', 'camera']),
  stretch('drift', { x: [0, -0.008], scale: [1.01, 1.05] }, ['calm', 'ambient']),
]

/**
 * Amplitudes on both axes are shares of the frame's height, so that orbit stays round in a wide
 * frame; its x runs a quarter turn, 90 degrees, ahead of y. The sawtooth of spin goes from -180 to
 * 180, and its jump of 360 degrees lands on the same angle, so another amplitude would show a
 * seam. Modulated looks list no properties, so breathe has to set scalesBox by hand.
 */
const loops: readonly MotionLook[] = [
  modulated('sway', 'sway', { motion: 'sway' }, ['calm', 'float']),
  modulated('handheld', 'noise', { motion: 'jitter' }, ['camera', 'documentary']),
  { ...modulated('breathe', 'pulse', { motion: 'breathe' }, ['calm', 'scale']), scalesBox: true },
  { ...modulated('flicker', 'flicker', { motion: 'flash' }, ['light', 'lamp']), flicker: true },
  looped('float', { motion: 'drift' }, ['y'], ['calm', 'dream'], ({ frame }) => [
    oscillate('y', frame.height * 0.012, 0.35),
  ]),
  looped('orbit', { motion: 'drift' }, ['x', 'y'], ['calm', 'circle'], ({ frame }) => [
    oscillate('x', frame.height * 0.015, 0.3, 90),
    oscillate('y', frame.height * 0.015, 0.3),
  ]),
  looped('spin', { motion: 'spin' }, ['rotation'], ['turn'], () => [
    { ...oscillate('rotation', 180, 0.25), wave: 'sawtooth' },
  ]),
  looped('jitter', { motion: 'jitter' }, ['x', 'y'], ['nervous'], ({ frame }) => [
    wiggle('x', frame.height * 0.006, 1),
    wiggle('y', frame.height * 0.006, 2),
  ]),
]

export const motionLooks: readonly MotionLook[] = [
  ...entrances,
  ...exits,
  ...blurs,
  ...moments,
  ...stretches,
  ...loops,
]

/** A Gaussian blur that runs out at the clip's start, or up at its end. */
export function blurEffectKeys(
  ramp: { seconds: number },
  fromRadius: number,
  toRadius: number,
  direction: 'entrance' | 'exit',
): PresetEffect {
  // The starting radius is also the stored parameter. For an exit that is 0, the value at rest;
  // for an entrance the rest has to be read from the last key instead.
  return {
    gpuEffectType: 'gpu-gaussian-blur',
    params: { radius: fromRadius, samples: 12 },
    ranges: { radius: { min: 0, max: 50 } },
    keys({ durationInFrames, fps }): GeneratedEffectKey[] {
      const length = secondsToFrames(ramp.seconds, fps)
      const last = durationInFrames - 1
      // A clip of one frame has no room for a ramp, and gets no keys.
      if (length <= 0 || last <= 0) return []
      // Frames count from the clip's start. With 60 frames at 30 per second, 0.7 seconds make 21
      // frames: the entrance runs from 0 to 21, the exit from 38 to 59. In a clip of 10 frames
      // both shrink to 0 to 9.
      const [start, end] =
        direction === 'entrance' ? [0, Math.min(last, length)] : [Math.max(0, last - length), last]
      const easing = direction === 'entrance' ? 'ease-out-cubic' : 'ease-in-cubic'
      return [
        { param: 'radius', frame: start, value: fromRadius, easing },
        { param: 'radius', frame: end, value: toRadius, easing: 'linear' },
      ]
    },
  }
}

/** Places as shares of the frame, turns in degrees, sizes as factors. */
interface Offset {
  /**
   * For x, y and rotation 0 means at rest, as they are added to the pose.
   */
  x?: number
  y?: number
  rotation?: number
  /**
   * Scale and opacity multiply the pose, so 1 means at rest and 0.5 is half of the layer's own
   * value.
   */
  scale?: number
  opacity?: number
}

function entrance(
  key: PresetLabel,
  seconds: number,
  from: Offset,
  easing: EasingId,
  tags: string[],
  aliases?: string[],
): MotionLook {
  // The thumbnail knows just three kinds of ease, chosen by the easing's name: ease-out-bounce
  // gives bounce, ease-out-back gives overshoot, ease-out-sine gives smooth.
  const ease = easing.endsWith('bounce') ? 'bounce' : /back|elastic/.test(easing) ? 'overshoot' : 'smooth'
  const thumbnail: Thumbnail = { motion: 'enter', from: thumbnailPose(from), ease }
  return keyed(key, 'in', thumbnail, tags, {
    ...boxFields(from),
    ...(aliases && { aliases }),
    // Away at frame 0, home when the length is over.
    keys: (scene) => offsetKeys(from, scene, [0, lengthOf(seconds, scene)], easing),
  })
}

function exit(
  key: PresetLabel,
  seconds: number,
  to: Offset,
  easing: EasingId,
  tags: string[],
  aliases?: string[],
): MotionLook {
  return keyed(key, 'out', { motion: 'exit', to: thumbnailPose(to) }, tags, {
    ...boxFields(to),
    ...(aliases && { aliases }),
    // The away frame is the later one here, yet offsetKeys puts away keys first, so the keys have
    // to be sorted. Frames run from 0 at rest up to the length, not from the clip's end.
    keys: (scene) =>
      offsetKeys(to, scene, [lengthOf(seconds, scene), 0], easing).sort((a, b) => a.frame - b.frame),
  })
}

function stretch(
  key: PresetLabel,
  path: Partial<Record<'x' | 'y' | 'scale', readonly [from: number, to: number]>>,
  tags: string[],
  aliases?: string[],
): MotionLook {
  const names = Object.keys(path) as (keyof typeof path)[]
  return keyed(key, 'span', { motion: 'drift' }, tags, {
    ...boxFields(path),
    ...(aliases && { aliases }),
    // The two ends fall on frame 0 and on the last frame, which is the duration less one. Push-in
    // on a layer 800 wide in a clip of 100 frames gives 800 at frame 0 and 920 at frame 99. A clip
    // of one frame gets both ends on frame 0.
    keys: (scene) =>
      [0, 1].flatMap((end) =>
        names.flatMap((name) =>
          valuesOf(name, path[name]![end as 0 | 1], scene).map(([property, value]) => ({
            property,
            frame: end * Math.max(0, scene.durationInFrames - 1),
            value,
            easing: 'linear' as const,
          })),
        ),
      ),
  })
}

function moment(
  key: PresetLabel,
  name: 'x' | 'y' | 'rotation' | 'opacity' | 'scale',
  thumbnail: Thumbnail,
  tags: string[],
  stops: readonly Stop[],
): MotionLook {
  // Only the name of the field matters to boxFields; the 1 is never read as an amount.
  return keyed(key, 'emphasis', thumbnail, tags, {
    ...boxFields({ [name]: 1 }),
    // Stops are timed in seconds from frame 0 and are not fitted to the clip's duration. A stop
    // without an easing takes the sine curve.
    keys: (scene) =>
      stops.flatMap(([seconds, amount, easing = 'ease-in-out-sine']) =>
        valuesOf(name, amount, scene).map(([property, value]) => ({
          property,
          frame: secondsToFrames(seconds, scene.fps),
          value,
          easing,
        })),
      ),
  })
}

function scaledMoment(key: PresetLabel, thumbnail: Thumbnail, ...stops: Stop[]): MotionLook {
  return moment(key, 'scale', thumbnail, ['beat', 'scale'], stops)
}

/**
 * The narrow return type lets the loops table spread the result and add flags while it stays a
 * modifier look.
 */
function modulated(
  key: PresetLabel,
  modifier: MotionModifierType,
  thumbnail: Thumbnail,
  tags: string[],
): Extract<MotionLook, { engine: 'modifier' }> {
  return {
    ...headOf(key, 'loop', thumbnail, tags),
    engine: 'modifier',
    properties: [],
    modifier,
  }
}

/**
 * The properties are named by hand because the behaviours exist only once there is a scene. They
 * must match the targets that the function returns.
 */
function looped(
  key: PresetLabel,
  thumbnail: Thumbnail,
  properties: string[],
  tags: string[],
  behaviours: (scene: MotionScene) => NewBehaviour[],
): MotionLook {
  return keyed(key, 'loop', thumbnail, tags, { properties, behaviours })
}

type KeyedLook = Extract<MotionLook, { engine: 'keys' }>

function keyed(
  key: PresetLabel,
  slot: MotionLook['slot'],
  thumbnail: Thumbnail,
  tags: string[],
  more: Pick<KeyedLook, 'properties' | 'scalesBox' | 'aliases' | 'keys' | 'effect' | 'behaviours'>,
): KeyedLook {
  return { ...headOf(key, slot, thumbnail, tags), engine: 'keys', ...more }
}

function headOf(key: PresetLabel, slot: MotionLook['slot'], thumbnail: Thumbnail, tags: string[]) {
  // The key feeds the id, the name and the label, so renaming it also changes the id under which
  // the look is known.
  return {
    id: `motion:${key}`,
    name: titleFromId(key),
    labelKey: key,
    category: slot,
    library: 'motion' as const,
    slot,
    thumbnail,
    tags,
    appliesTo: BOXED,
  }
}

function boxFields(offset: object): Pick<KeyedLook, 'properties' | 'scalesBox'> {
  // Scale is no property of its own here: valuesOf writes it as width and height, and this list
  // must name the same ones.
  const properties = Object.keys(offset).flatMap((name) => (name === 'scale' ? ['width', 'height'] : [name]))
  return { properties, ...('scale' in offset && { scalesBox: true }) }
}

/** The layer away from its pose at the first frame, at rest at the second. */
function offsetKeys(
  offset: Offset,
  scene: MotionScene,
  [away, home]: readonly [away: number, home: number],
  easing: EasingId,
): GeneratedKey[] {
  // An entrance is away first, an exit is at rest first. The curve goes on the earlier key, since
  // that one shapes the way to the next; the later key is linear.
  const early = away < home
  // Fields that are not used must be left out of the offset. One that is present but undefined
  // would still be walked and give NaN.
  return (Object.keys(offset) as (keyof Offset)[]).flatMap((name) => {
    const rest = name === 'scale' || name === 'opacity' ? 1 : 0
    // A fade must not spring back over its end.
    const curve = name === 'opacity' && /back|elastic|bounce/.test(easing) ? 'ease-out-quad' : easing
    // Pop-in on a layer of 400 by 200 with opacity 0.8 keys width 200 to 400, height 100 to 200
    // and opacity 0 to 0.8.
    const start = valuesOf(name, offset[name]!, scene)
    const end = valuesOf(name, rest, scene)
    return [
      ...start.map(([property, value]) => ({
        property,
        frame: away,
        value,
        easing: early ? curve : ('linear' as const),
      })),
      ...end.map(([property, value]) => ({
        property,
        frame: home,
        value,
        easing: early ? ('linear' as const) : curve,
      })),
    ]
  })
}

function valuesOf(
  name: keyof Offset,
  amount: number,
  { pose, frame }: MotionScene,
): readonly (readonly [property: string, value: number])[] {
  // There is no default case, so a new field of Offset needs its own case here. With a frame 1920
  // wide and the layer at x 100, an amount of -1 gives -1820.
  switch (name) {
    case 'x':
      return [['x', pose.x + amount * frame.width]]
    case 'y':
      return [['y', pose.y + amount * frame.height]]
    case 'rotation':
      return [['rotation', pose.rotation + amount]]
    case 'opacity':
      return [['opacity', pose.opacity * amount]]
    case 'scale':
      return [
        ['width', pose.width * amount],
        ['height', pose.height * amount],
      ]
  }
}

/** Swings to both sides that die down. */
function swings(reach: number, seconds: number, count: number): Stop[] {
  // Sides alternate and the reach shrinks evenly. For shake, with 0.018, 0.06 and 7, the first
  // swing is 0.018 at 0.06 seconds, the second about -0.0154 at 0.12, the seventh about 0.0026 at
  // 0.42.
  const stops = Array.from({ length: count }, (_, at): Stop => {
    const side = at % 2 === 0 ? 1 : -1
    return [(at + 1) * seconds, side * reach * (1 - at / count)]
  })
  // Rest is added at both ends; for shake the last stop is 0 at 0.48 seconds.
  return [[0, 0], ...stops, [(count + 1) * seconds, 0]]
}

function thumbnailPose({ x, y, rotation, scale, opacity }: Offset) {
  // The tests are for undefined and not for truth, because an opacity of 0 must reach the
  // thumbnail.
  return {
    ...(x !== undefined && { x }),
    ...(y !== undefined && { y }),
    ...(rotation !== undefined && { rotate: rotation }),
    ...(scale !== undefined && { scale }),
    ...(opacity !== undefined && { opacity }),
  }
}

/**
 * Kept narrower than NewBehaviour so that spin can spread an oscillation and replace its wave. The
 * id and source are added when the behaviour is planned for a layer.
 */
type Oscillation = Omit<Extract<LayerBehaviour, { type: 'oscillate' }>, 'id' | 'presetSource'>

function oscillate(targetProperty: string, amplitude: number, frequency: number, phase = 0): Oscillation {
  return {
    type: 'oscillate',
    targetProperty,
    enabled: true,
    amplitude,
    frequency,
    phase,
    wave: 'sine',
    decay: 0,
  }
}

function wiggle(targetProperty: string, amplitude: number, seed: number): NewBehaviour {
  return {
    type: 'wiggle',
    targetProperty,
    enabled: true,
    frequency: 8,
    amplitude,
    octaves: 1,
    octaveMultiplier: 0.5,
    seed,
  }
}

function lengthOf(seconds: number, { fps }: MotionScene): number {
  return lengthInFrames(seconds, fps)
}
