/*
 * Turns the easing of a request into the name and optional configuration that a keyframe stores.
 * easingConfigOf reads the accepted forms, a name, a Bézier curve or an object, into one shape,
 * and storedEasing then drops the configuration if it says no more than the name.
 */
import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import type { Easing } from '@quobrix/agent-core/operations/keyframes'
import { DEFAULT_SPRING, resolveEasingName } from '@/animation/values/easing'
import type { EasingConfig } from '@/document/records'

/** An undefined curve clears that of the key before. */
export interface StoredEasing {
  easing: EasingId
  easingConfig: EasingConfig | undefined
}

export function storedEasing(request: Easing): StoredEasing {
  const config = easingConfigOf(request)
  // One key means the type alone, so the name is enough; a cubic-bezier with its bezier part has
  // two and is kept.
  const isTuned = Object.keys(config).length > 1
  return { easing: config.type, easingConfig: isTuned ? config : undefined }
}

export function easingConfigOf(request: Easing): EasingConfig {
  // The schema takes only names that are read here.
  if (typeof request === 'string') return resolveEasingName(request)!
  if ('cubicBezier' in request) {
    const [x1 = 0, y1 = 0, x2 = 1, y2 = 1] = request.cubicBezier
    return { type: 'cubic-bezier', bezier: { x1, y1, x2, y2 } }
  }
  // Whatever is not named here stays in the rest object, from which springOf reads its three
  // numbers.
  const { easing: type, count = 1, jump = 'end', points, overshoot, amplitude, period, ...spring } = request
  if (type === 'spring') return { type, spring: springOf(spring) }
  if (type === 'steps') return { type, steps: { count, jump } }
  if (type === 'custom') return { type, ...(points && { points }) }
  // Compared with undefined so that an explicit 0 survives.
  const params = {
    ...(overshoot !== undefined && { overshoot }),
    ...(amplitude !== undefined && { amplitude }),
    ...(period !== undefined && { period }),
  }
  return { type, ...(Object.keys(params).length > 0 && { params }) }
}

/**
 * A partly given spring is filled up, so the stored one has all three numbers.
 */
function springOf({
  tension = DEFAULT_SPRING.tension,
  friction = DEFAULT_SPRING.friction,
  mass = DEFAULT_SPRING.mass,
}: {
  tension?: number
  friction?: number
  mass?: number
}): NonNullable<EasingConfig['spring']> {
  return { tension, friction, mass }
}
