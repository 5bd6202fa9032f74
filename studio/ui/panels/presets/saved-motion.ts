/*
 * Picks the one motion, with an angle for a slide, that stands for a saved animation. Keyframe
 * lanes of either capture and the offsets of text animators are first brought into one form, the
 * values of each property in order, and pictureOfCourses judges how these rise and fall.
 * Behaviours without lanes go to pictureOfRules instead. Place is weighed before size and size
 * before rotation, and fade is what remains.
 */
import type { SavedPreset } from '@/animation/presets/records'
import { VECTOR_COMPONENTS, vectorPropertyOf } from '@/animation/properties/vector-components'
import type { LayerBehaviour, VectorProperty } from '@/document/records'

type StripMotion =
  | 'fade'
  | 'slide'
  | 'scale-up'
  | 'scale-down'
  | 'spin'
  | 'bounce'
  | 'pulse'
  | 'shake'
  | 'micro-shake'
  | 'wobble'
  | 'drift'
  | 'wiggle'

export interface SavedMotionPicture {
  motion: StripMotion
  /** Degrees, clockwise from the right: where a slide goes. */
  angle?: number
}

/** The values of each number, one after another. */
type Courses = ReadonlyMap<string, readonly number[]>

interface KeptLane<Value> {
  property: string
  keys: readonly { value: Value }[]
}

/** What a saved animation does most visibly. */
export function savedMotionPicture({ entry, slot }: Pick<SavedPreset, 'entry' | 'slot'>): SavedMotionPicture {
  if (entry.capture === 'absolute') {
    const { properties, vectorProperties = [] } = entry.legacy
    // Renames keyframes to keys, so that coursesOf can read both forms. It is generic because it
    // serves numbers and points alike.
    const kept = <Value>(lane: { property: string; keyframes: readonly { value: Value }[] }) => ({
      property: lane.property,
      keys: lane.keyframes,
    })
    return pictureOfCourses(coursesOf(properties.map(kept), vectorProperties.map(kept)))
  }
  const { content } = entry
  if (content.kind === 'motion') {
    const { lanes, vectorLanes, behaviours } = content
    // Behaviours decide only where there is no lane at all; beside a single lane they are passed
    // over.
    const isRuled = lanes.length + vectorLanes.length === 0 && behaviours.length > 0
    return isRuled ? pictureOfRules(behaviours) : pictureOfCourses(coursesOf(lanes, vectorLanes))
  }
  const { animators } = content
  if (animators.some(({ selectors }) => selectors.some(({ type }) => type === 'wiggly'))) {
    return { motion: 'wiggle' }
  }
  // A letter comes from what its animator gives it, or goes there.
  const course = (away: number, rest: number) => (slot === 'out' ? [rest, away] : [away, rest])
  // Scale rests at 100 and the others at 0, so letters that enter from a scale of 0 run 0, 100 and
  // show as scale-up. If several animators set the same property, the last one stands, as a Map
  // keeps the last value of a key.
  return pictureOfCourses(
    new Map(
      animators.flatMap(({ properties: { position, scale, rotation } }) => [
        ...(position ? [['x', course(position[0], 0)] as const, ['y', course(position[1], 0)] as const] : []),
        ...(scale ? [['width', course(scale[0], 100)] as const] : []),
        ...(rotation ? [['rotation', course(rotation, 0)] as const] : []),
      ]),
    ),
  )
}

function coursesOf(
  lanes: readonly KeptLane<number | string>[],
  vectorLanes: readonly KeptLane<{ x: number; y: number }>[],
): Courses {
  // Text that isn't a number becomes NaN, which yields no step further on and so counts as not
  // moving.
  return new Map([
    ...lanes.map(({ property, keys }) => [property, keys.map(({ value }) => Number(value))] as const),
    ...vectorLanes.flatMap(({ property, keys }) => {
      // A vector lane is split into one course for each axis, so it can be judged like two plain
      // lanes.
      const [first, second] = VECTOR_COMPONENTS[property as VectorProperty]
      return [
        [first, keys.map(({ value }) => value.x)] as const,
        [second, keys.map(({ value }) => value.y)] as const,
      ]
    }),
  ])
}

function pictureOfCourses(courses: Courses): SavedMotionPicture {
  const way = (property: string) => {
    const values = courses.get(property) ?? []
    // The index is one behind after slice(1), so values[at] is the value before. Equal neighbours
    // give 0 and are dropped, so a hold is no turn. For 0, 0.1, -0.1, 0 the steps are 1, -1, 1:
    // two turns, with a distance of 0.
    const steps = values.slice(1).flatMap((value, at) => Math.sign(value - values[at]!) || [])
    return {
      moves: steps.length > 0,
      turns: steps.filter((step, at) => at > 0 && step !== steps[at - 1]).length,
      distance: (values.at(-1) ?? 0) - (values[0] ?? 0),
    }
  }
  const [x, y, rotation] = [way('x'), way('y'), way('rotation')]
  if (x.moves || y.moves) {
    if (x.turns > 0) return { motion: 'shake' }
    if (y.turns > 0) return { motion: 'bounce' }
    // The angle comes from first and last value alone: x from -1 to 0 has a distance of 1 and
    // gives 0 degrees, to the right.
    return { motion: 'slide', angle: Math.round((Math.atan2(y.distance, x.distance) * 180) / Math.PI) }
  }
  // Height counts only where the width holds still.
  const size = way('width').moves ? way('width') : way('height')
  if (size.moves) {
    if (size.turns > 0) return { motion: 'pulse' }
    return { motion: size.distance > 0 ? 'scale-up' : 'scale-down' }
  }
  if (rotation.moves) return { motion: rotation.turns > 0 ? 'wobble' : 'spin' }
  return { motion: 'fade' }
}

function pictureOfRules(behaviours: readonly LayerBehaviour[]): SavedMotionPicture {
  // A single axis is counted under its vector, so a rule on x is a rule on position; what belongs
  // to no vector keeps its own name.
  const moved = new Set<string>(
    behaviours.map(({ targetProperty }) => vectorPropertyOf(targetProperty) ?? targetProperty),
  )
  const has = (type: LayerBehaviour['type']) => behaviours.some((behaviour) => behaviour.type === type)
  // These two types settle it whatever property they drive, so they are asked before the
  // properties.
  if (has('bounce') || has('inertia')) return { motion: 'bounce' }
  if (moved.has('position')) {
    if (!has('wiggle')) return { motion: 'drift' }
    return { motion: moved.has('rotation') ? 'micro-shake' : 'wiggle' }
  }
  if (moved.has('scale')) return { motion: 'pulse' }
  return { motion: moved.has('rotation') ? 'wobble' : 'fade' }
}
