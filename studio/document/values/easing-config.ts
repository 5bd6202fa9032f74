/*
 * Builds one reader for stored easing curves out of small field readers, then checks what the
 * chosen type cannot do without. The reader itself requires only `type`; normalizeEasingConfig
 * adds the demands of single types afterwards.
 */
import { EASING_IDS } from '@quobrix/agent-core/catalogue/easings'
import type { EasingConfig } from '../records'
import {
  choiceOf,
  listOf,
  numberWithin,
  type Reader,
  readNumber,
  recordOf,
  wholeWithin,
} from './field-readers'
import { isNumber } from './stored-fields'

const MAX_CURVE_POINTS = 16

/** Out of range there is no curve that was meant. */
const readShare: Reader<number> = (value) => (isNumber(value) && value >= 0 && value <= 1 ? value : undefined)

/**
 * A handle counts only with both coordinates, and neither is limited to 0 to 1.
 */
const readOffset = recordOf({ x: readNumber, y: readNumber }, ['x', 'y'])

const readSteps = recordOf<{ count: number; jump?: 'start' | 'end' | 'none' | 'both' }>(
  { count: wholeWithin(1, 101), jump: choiceOf('start', 'end', 'none', 'both') },
  ['count'],
)

const readConfig = recordOf<EasingConfig>(
  {
    type: choiceOf(...EASING_IDS),
    bezier: recordOf({ x1: readShare, y1: readNumber, x2: readShare, y2: readNumber }, [
      'x1',
      'y1',
      'x2',
      'y2',
    ]),
    spring: recordOf(
      { tension: numberWithin(0, 500), friction: numberWithin(0, 100), mass: numberWithin(0.1, 10) },
      ['tension', 'friction', 'mass'],
    ),
    params: recordOf({
      overshoot: numberWithin(0, 10),
      amplitude: numberWithin(1, 10),
      period: numberWithin(0.01, 10),
    }),
    // 'end' is the jump when none is stored; it stands before the spread so that a stored one
    // replaces it.
    steps: (value) => {
      const steps = readSteps(value)
      return steps && { jump: 'end', ...steps }
    },
    points: listOf(
      recordOf({ x: readShare, y: readNumber, in: readOffset, out: readOffset }, ['x', 'y']),
      MAX_CURVE_POINTS,
    ),
  },
  ['type'],
)

/** The curve with its numbers in range; undefined when it lacks what its type needs. */
export function normalizeEasingConfig(value: unknown): EasingConfig | undefined {
  const config = readConfig(value)
  // Only these two types are tested for missing parts; others pass without their numbers.
  if (config?.type === 'cubic-bezier' && !config.bezier) return undefined
  // A custom curve needs two points to run between, and missing points count as none.
  if (config?.type === 'custom' && (config.points?.length ?? 0) < 2) return undefined
  return config
}
